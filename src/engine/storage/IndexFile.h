// The index file of a table: the definitions of its indexes, the numbers of their root pages, and
// the pages. The data file must be open.
#pragma once

#include "engine/storage/BufferedFile.h"
#include "engine/storage/IndexPage.h"

#include <array>
#include <string_view>

namespace kartei {

class TKarteiDataFile;
class TKarteiEngineFiles;
class THeaderFindings;

class TKarteiIndexFile final : public TKarteiBufferedFile {
public:
    TKarteiIndexFile(TKarteiEngineFiles& engine, TKarteiTableContext& table,
                     const TKarteiDataFile& dataFile);

    void OpenFile() override;
    // Afterwards, set the definitions, then call WriteHeader(), WriteIndexDefinitions() and
    // InitializeBuffers().
    void CreateFile() override;
    void CloseFile() override;

    TKarteiPage* GetPage(TKarteiBlockReader* reader, int definitionPos, int pageNum);
    std::unique_ptr<TKarteiPage> CreatePage(int indexPos); // outside of the cache

    void GetHeader(TKarteiIndexHeader& header) const { header = FHeader; }
    void SetHeader(const TKarteiIndexHeader& header) { FHeader = header; } // for a remote table

    int IndexCount() const; // secondary indexes
    void SetIndexCount(int value);
    bool AutoPrimaryIndex() const; // the table has no primary index of its own

    void ReadIndexDefinitions();
    bool WriteIndexDefinitions(bool force); // false if there was nothing to write

    const TKarteiIndexDefinition& GetIndexDefinition(int indexPos) const {
        return FIndexDefinitions.at(indexPos);
    }
    void SetIndexDefinition(int indexPos, const TKarteiIndexDefinition& buffer);
    // Changes only the name and the key fields.
    void UpdateIndexDefinition(int indexPos, const TKarteiIndexDefinition& buffer);
    void AddPrimaryIndex(const TKarteiIndexDefinition& newIndexDefinition);
    void AddSecondaryIndex(const TKarteiIndexDefinition& newIndexDefinition);
    // Free the index's pages first: this only removes the definition. The automatic primary index
    // replaces a deleted primary index.
    void DeleteIndex(int indexPos, bool adjustIndexDefinitions);
    bool IndexExists(std::string_view newName) const;

    int GetRootPageNumber(int indexPos) const { return FHeader.RootPages[indexPos]; } // 0 if empty
    void SetRootPageNumber(int indexPos, int value) { Set(FHeader.RootPages[indexPos], value); }
    int GetDataRootPageNumber(int indexPos) const { return FHeader.DataRootPages[indexPos]; }
    void SetDataRootPageNumber(int indexPos, int value) {
        Set(FHeader.DataRootPages[indexPos], value);
    }
    // Returns the number of the first free page, or else the number behind the last page.
    int GetNextFreePageNumber() const;
    // `value` is 0 if no page is free.
    void SetNextFreePageNumber(int value) { Set(FHeader.NextFreePage, value); }

    bool Enciphered() const;

    int IOBlockSize() const override;
    int BufferSize() const override;
    std::int64_t HeaderSize() const override { return IndexHeaderSize; }
    int IOBlocksUsed() const override { return BlocksBefore(FHeader.NextEndingPage); }
    std::int32_t LastUpdateStamp() const override { return FHeader.UpdateStamp; }

    void ReadHeader() override;
    bool WriteHeader(bool forceHeader) override;
    void UpdateHeaderStamp() override;
    void ClearHeader() override; // the definitions stay
    void CheckHeader() override;
    bool RepairHeader(const TKarteiLogEvent& log, bool verifyOnly) override;
    [[noreturn]] void RaiseCorruptError() const override; // KARTEI_INDEXCORRUPT

protected:
    std::unique_ptr<TKarteiBuffer> CreateBuffer() override;
    void CheckGrowth() const override;
    void AddBlock() override;
    int GetMaxBuffers() const override;
    int BufferExpand() const override { return 4; }
    void WriteDefinitions() override { WriteIndexDefinitions(false); }

private:
    using TDefinitions = std::array<TKarteiIndexDefinition, IndexDefinitionCount>;

    void Set(TKarteiInt32& field, int value) {
        if (field == value) return;
        field = value;
        FHeaderIsDirty = true;
    }
    bool IsValidPage(int pageNum) const;
    void StartEmptyIndex(int indexPos, const TKarteiIndexDefinition& definition);
    void CheckKeyFields(const TKarteiIndexDefinition& definition, std::string_view name) const;
    [[noreturn]] void RaiseForIndex(TKarteiErrorCode code, std::string_view indexName,
                                    std::string_view fieldName = {}) const;
    bool NameIsTaken(int indexPos, std::string_view name) const;

    void CheckAndRepairIndexCount(THeaderFindings& findings);
    void CheckAndRepairIndexes(THeaderFindings& findings);
    void CheckAndRepairName(THeaderFindings& findings, int indexPos);
    void CheckAndRepairPrimaryIndexDef(THeaderFindings& findings);
    void CheckAndRepairTextIndex(THeaderFindings& findings);
    void CheckAndRepairKeyFields(THeaderFindings& findings, int indexPos);
    void CheckAndRepairKeySize(THeaderFindings& findings, int indexPos, int computed);
    void CheckRootPages(THeaderFindings& findings, int indexPos);

    TKarteiEngineFiles& FEngine;
    const TKarteiDataFile& FDataFile;
    TKarteiIndexHeader FHeader;
    TDefinitions FIndexDefinitions;
    int FStoredIndexCount = 0; // number of secondary definitions in the file
};

// Returns the primary index of tables that define none. Its key is the record ID.
TKarteiIndexDefinition AutoPrimaryIndexDefinition();
// Every table has a full-text index. Returns its definition for a table without full-text fields.
TKarteiIndexDefinition EmptyTextIndexDefinition();

} // namespace kartei
