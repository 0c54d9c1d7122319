// The data file of a table: its description, its fields and its records.
//
// The header's counters live in memory until the table flushes them. Locks on records are ranges
// far behind the end of the file, seen by every PC that has it open.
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

    void OpenFile() override; // finds the password of an enciphered table
    // Then UpdateHeader, SetFieldDefinitions, WriteHeader, WriteFieldDefinitions,
    // InitializeBuffers.
    void CreateFile() override;
    void CloseFile() override;

    TKarteiRecord* GetRecord(TKarteiBlockReader* reader, int recordNum, bool readAhead = false,
                             TKarteiDirection direction = dirNone);
    // False where the file would have to be read for it. The copy takes no place in the cache: who
    // walks through the table needs each record once.
    bool CopyRecord(int recordNum, std::uint8_t* record);
    std::unique_ptr<TKarteiRecord> CreateRecord(); // one of its own, outside the cache

    void GetHeader(TKarteiDataHeader& header) const { header = FHeader; }
    void SetHeader(const TKarteiDataHeader& header) { FHeader = header; } // of a remote table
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
    void SetBlockSizes(int indexPageSize, int blobBlockSize); // for a repair that knows better
    int LocaleID() const { return FHeader.LocaleID; }
    int UserMajorVersion() const { return FHeader.UserMajorVersion; }
    int UserMinorVersion() const { return FHeader.UserMinorVersion; }
    int VersionNum() const { return FHeader.VersionNum; }

    // Their DataSize and Offset must be set.
    void SetFieldDefinitions(const std::vector<TKarteiFieldDefinition>& definitions);
    void ReadFieldDefinitions();
    bool WriteFieldDefinitions(); // false when there was nothing to write

    // Null when there is none. Positions and numbers count from 1; RecordIDFieldNum and
    // RecordHashFieldNum give the two fields that every table has. FieldPos is always set.
    const TKarteiFieldDefinition* GetFieldDefinitionByPos(int fieldIndex) const;
    const TKarteiFieldDefinition* GetFieldDefinitionByNumber(int fieldNum) const;
    const TKarteiFieldDefinition* GetFieldDefinitionByName(std::string_view nameOfField) const;
    int GetFieldNumber(std::string_view nameOfField) const; // 0 when there is none
    // Type, length and place in the record stay.
    void UpdateFieldDefinitionByPos(int fieldIndex, const TKarteiFieldDefinition& buffer);

    int RecordCount() const { return FHeader.RecordCount; }
    void SetRecordCount(int value) { SetCounter(&TKarteiDataHeader::RecordCount, value); }
    void IncRecordCount() { CountRecords(1); }
    void DecRecordCount() { CountRecords(-1); }
    // The Next ones count on; after the highest number comes 1.
    int GetLastRecordID() const { return FHeader.LastRecordID; }
    void SetLastRecordID(int value) { SetCounter(&TKarteiDataHeader::LastRecordID, value); }
    int GetNextRecordID() { return Advance(&TKarteiDataHeader::LastRecordID); }
    int GetLastAutoIncID() const { return FHeader.LastAutoIncID; }
    void SetLastAutoIncID(int value) { SetCounter(&TKarteiDataHeader::LastAutoIncID, value); }
    int GetLastBlobSignature() const { return FHeader.LastBlobSignature; }
    void SetLastBlobSignature(int value) {
        SetCounter(&TKarteiDataHeader::LastBlobSignature, value);
    }
    int GetNextBlobSignature() { return Advance(&TKarteiDataHeader::LastBlobSignature); }
    // Where the next record goes: the first deleted one, or behind the last.
    int GetNextFreeRecordNumber() const;
    // The table was emptied, and a crash may have left old blocks behind the ends of its files.
    void MarkAsEmptied() { SetLastRecordID(INT32_MAX); }
    bool IsMarkedAsEmptied() const {
        return IOBlocksUsed() == 0 && RecordCount() == 0 && GetLastRecordID() == INT32_MAX;
    }
    // 0: no record is deleted.
    void SetNextFreeRecordNumber(int value) {
        SetCounter(&TKarteiDataHeader::NextFreeRecord, value);
    }

    // Records that got into the file without its header: they lie behind the last one that the
    // header knows, and have later IDs. Empty when anything else is wrong there.
    std::vector<std::unique_ptr<TKarteiRecord>> ReadUnfinishedRecords();
    bool IsUnfinished(const TKarteiRecord& record) const {
        return record.Status() != rsDeleted && record.ID() > GetLastRecordID();
    }

    // One attempt each, never waiting.
    bool LockRecords(int first, int last);
    bool UnlockRecords(int first, int last); // as they were locked
    bool LockTable();                        // every record at once
    bool UnlockTable();
    bool LockSemaphore(int semaphore); // 1 to 1024
    bool UnlockSemaphore(int semaphore);

    int IOBlockSize() const override;
    int BufferSize() const override { return IOBlockSize(); }
    std::int64_t HeaderSize() const override;
    int IOBlocksUsed() const override { return BlocksBefore(FHeader.NextEndingRecord); }
    std::int32_t LastUpdateStamp() const override { return FHeader.UpdateStamp; }

    // The file has the stamp that was read last. False also when it can't be read.
    bool HasSameStamp();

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
    int Advance(TKarteiInt32 TKarteiDataHeader::*counter);
    void CountRecords(int difference);
    void FieldsChanged();
    void CheckFields(THeaderFindings& findings);
    void CheckName(THeaderFindings& findings, TKarteiFieldDefinition& field);
    void CheckType(THeaderFindings& findings, TKarteiFieldDefinition& field);
    void CheckValueTexts(THeaderFindings& findings, TKarteiFieldDefinition& field);
    void CheckRecords(THeaderFindings& findings);
    void CheckOtherFiles(THeaderFindings& findings);

    TKarteiEngineFiles& FEngine;
    TKarteiDataHeader FHeader;
    std::vector<TKarteiFieldDefinition> FFieldDefinitions;
    int FFieldsEnd = RecordHeaderSize; // no record may be shorter
    TKarteiFieldDefinition FRecordIDField;
    TKarteiFieldDefinition FRecordHashField;
};

} // namespace kartei
