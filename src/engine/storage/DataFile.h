// The data file of a table: its description, its fields and its records.
//
// Record locks are locks on bytes of this file, far behind its end. So all PCs see them.
#pragma once

#include "engine/storage/BufferedFile.h"
#include "engine/storage/Record.h"

#include <string_view>

namespace kartei {

class THeaderFindings;
class TKarteiEngineFiles;

class TKarteiDataFile final : public TKarteiBufferedFile {
public:
    TKarteiDataFile(TKarteiEngineFiles& engine, TKarteiTableContext& table);

    void OpenFile() override; // finds the password of an encrypted table
    // Afterwards, call UpdateHeader(), SetFieldDefinitions(), WriteHeader(),
    // WriteFieldDefinitions() and InitializeBuffers().
    void CreateFile() override;
    void CloseFile() override;

    TKarteiRecord* GetRecord(TKarteiBlockReader* reader, int recordNum, bool readAhead = false,
                             TKarteiDirection direction = dirNone);
    // Copies a record if it is in memory, otherwise returns false. Adds nothing to the cache,
    // because callers read each record only once.
    bool CopyRecordIfCached(int recordNum, std::uint8_t* record);
    std::unique_ptr<TKarteiRecord> CreateRecord(); // outside of the cache

    void GetHeader(TKarteiDataHeader& header) const { header = FHeader; }
    void SetHeader(const TKarteiDataHeader& header) { FHeader = header; } // for a remote table
    void UpdateHeader(int newLocaleID, int newUserMajorVersion, int newUserMinorVersion,
                      bool newEncrypted, const TMD5Digest& newDigest,
                      std::string_view newDescription, int newIndexPageSize, int newBlobBlockSize,
                      int newLastAutoIncID);

    std::string Description() const { return FHeader.Description.Str(); }
    double LastUpdated() const { return FHeader.LastUpdated + LastUpdatedShift; } // local time
    bool Encrypted() const { return FHeader.Encrypted; }
    int RecordLength() const { return FHeader.RecordLength; }
    int FieldCount() const { return FHeader.FieldCount; }
    int BlobFieldCount() const { return FHeader.BlobFieldCount; }
    int BlobBlockSize() const { return FHeader.BlobBlockSize; }
    int IndexPageSize() const { return FHeader.IndexPageSize; }
    void SetBlockSizes(int indexPageSize, int blobBlockSize);
    int LocaleID() const { return FHeader.LocaleID; }
    int UserMajorVersion() const { return FHeader.UserMajorVersion; }
    int UserMinorVersion() const { return FHeader.UserMinorVersion; }
    int VersionNum() const { return FHeader.VersionNum; }

    // DataSize and Offset of the definitions must be set.
    void SetFieldDefinitions(const std::vector<TKarteiFieldDefinition>& definitions);
    void ReadFieldDefinitions();
    bool WriteFieldDefinitions(); // false if there was nothing to write

    // Return nullptr if there is no such field. Positions and numbers begin with 1.
    const TKarteiFieldDefinition* GetFieldDefinitionByPos(int fieldIndex) const;
    const TKarteiFieldDefinition* GetFieldDefinitionByNumber(int fieldNum) const;
    const TKarteiFieldDefinition* GetFieldDefinitionByName(std::string_view nameOfField) const;
    int GetFieldNumber(std::string_view nameOfField) const; // 0 if there is none
    // Doesn't change the field's type, length and position.
    void UpdateFieldDefinitionByPos(int fieldIndex, const TKarteiFieldDefinition& buffer);

    int RecordCount() const { return FHeader.RecordCount; }
    void SetRecordCount(int value) { SetCounter(&TKarteiDataHeader::RecordCount, value); }
    void IncRecordCount() { AdjustRecordCount(1); }
    void DecRecordCount() { AdjustRecordCount(-1); }
    // GetNext… increments the counter and returns it. The highest number is followed by 1.
    int GetLastRecordID() const { return FHeader.LastRecordID; }
    void SetLastRecordID(int value) { SetCounter(&TKarteiDataHeader::LastRecordID, value); }
    int GetNextRecordID() { return AdvanceCounter(&TKarteiDataHeader::LastRecordID); }
    int GetLastAutoIncID() const { return FHeader.LastAutoIncID; }
    void SetLastAutoIncID(int value) { SetCounter(&TKarteiDataHeader::LastAutoIncID, value); }
    int GetLastBlobSignature() const { return FHeader.LastBlobSignature; }
    void SetLastBlobSignature(int value) {
        SetCounter(&TKarteiDataHeader::LastBlobSignature, value);
    }
    int GetNextBlobSignature() { return AdvanceCounter(&TKarteiDataHeader::LastBlobSignature); }
    // Returns the number of the first deleted record, or else the number behind the last record.
    int GetNextFreeRecordNumber() const;
    // Marks the table as emptied, before its files are cut. If a crash prevents the cut, the next
    // opening sees the mark and removes the old blocks.
    void MarkAsEmptied() { SetLastRecordID(INT32_MAX); }
    bool IsMarkedAsEmptied() const {
        return IOBlocksUsed() == 0 && RecordCount() == 0 && GetLastRecordID() == INT32_MAX;
    }
    // `value` is 0 if no record is deleted.
    void SetNextFreeRecordNumber(int value) {
        SetCounter(&TKarteiDataHeader::NextFreeRecord, value);
    }

    // Returns the unfinished records that a crash has left at the end of the file. Returns none if
    // other data is among them.
    std::vector<std::unique_ptr<TKarteiRecord>> ReadUnfinishedRecords();
    bool IsUnfinished(const TKarteiRecord& record) const {
        return record.Status() != rsDeleted && record.ID() > GetLastRecordID();
    }

    // Try once and never wait.
    bool LockRecords(int first, int last);
    bool UnlockRecords(int first, int last); // same range as in LockRecords
    bool LockTable();                        // locks all records at once
    bool UnlockTable();
    bool LockSemaphore(int semaphore); // 1 to 1024
    bool UnlockSemaphore(int semaphore);

    int IOBlockSize() const override;
    int BufferSize() const override { return IOBlockSize(); }
    std::int64_t HeaderSize() const override;
    int IOBlocksUsed() const override { return BlocksBefore(FHeader.NextEndingRecord); }
    std::int32_t LastUpdateStamp() const override { return FHeader.UpdateStamp; }

    // Returns whether the file still has the stamp that was read last, or false if it can't be
    // read.
    bool IsStampUnchanged();

    void ReadHeader() override;
    bool WriteHeader(bool forceHeader) override;
    void UpdateHeaderStamp() override;
    void ClearHeader() override;
    void CheckHeader() override;
    bool RepairHeader(const TKarteiLogEvent& log, bool verifyOnly) override;
    [[noreturn]] void RaiseCorruptError() const override; // KARTEI_FILECORRUPT

protected:
    std::unique_ptr<TKarteiBuffer> CreateBuffer() override;
    void CheckGrowth() const override;
    void AddBlock() override;
    int GetMaxBuffers() const override;
    int GetMaxReadAheadBuffers() const override;
    int GetReadAheadCount(TKarteiBlockReader& reader, TKarteiDirection direction) const override;
    int BufferExpand() const override { return 64; }
    bool ReadsPieces() const override { return !InMemory; }
    void WriteDefinitions() override { WriteFieldDefinitions(); }

private:
    void SetCounter(TKarteiInt32 TKarteiDataHeader::*counter, int value);
    int AdvanceCounter(TKarteiInt32 TKarteiDataHeader::*counter);
    void AdjustRecordCount(int difference);
    void NumberFieldsAndComputeEnd();
    void CheckAndRepairFields(THeaderFindings& findings);
    void CheckAndRepairName(THeaderFindings& findings, TKarteiFieldDefinition& field);
    void CheckTypeAndRepairLength(THeaderFindings& findings, TKarteiFieldDefinition& field);
    void CheckAndRepairValueTexts(THeaderFindings& findings, TKarteiFieldDefinition& field);
    void CheckAndRepairRecordNumbers(THeaderFindings& findings);
    void CheckAndRepairIndexAndBlobSettings(THeaderFindings& findings);

    TKarteiEngineFiles& FEngine;
    TKarteiDataHeader FHeader;
    std::vector<TKarteiFieldDefinition> FFieldDefinitions;
    int FFieldsEnd = RecordHeaderSize; // end of the last field; no record may be shorter
    TKarteiFieldDefinition FRecordIDField;
    TKarteiFieldDefinition FRecordHashField;
};

} // namespace kartei
