// Writes the files of an older table in the current format, under another name. Meanwhile, nobody
// else can open the old files, which aren't changed.
//
// The new table must be repaired afterwards: it has no keys yet, and its BLOBs may lack signatures.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/session/Progress.h"
#include "engine/storage/OldFormats.h"

namespace kartei {

class TKarteiTableUpgrade {
public:
    // Pass closed cursors here and to ConvertInto(). They only specify the tables.
    TKarteiTableUpgrade(const TKarteiCursor& oldTable, TKarteiLogEvent onLog,
                        TKarteiSteppedProgressEvent onSteppedProgress);

    int VersionNum() const { return FOldHeader.VersionNum; }
    void ConvertInto(const TKarteiCursor& newTable); // only for older versions
    void Close() { FOldData.CloseFile(); }

private:
    struct TField {
        TKarteiFieldDefinition Definition;
        int OldOffset = 0;
    };

    void ConvertFields();
    void WriteData(TKarteiEngineFile& file);
    void ConvertRecord(int number, const std::uint8_t* old, std::uint8_t* record);
    void ConvertBlobReference(std::uint8_t* value, bool isDeleted);

    void WriteIndexDefinitions(TKarteiEngineFile& file);

    void WriteBlobs(TKarteiEngineFile& file);
    void CopyBlobChain(int firstBlock, TKarteiEngineFile& old, TKarteiEngineFile& file,
                       std::vector<bool>& isTaken);
    void WriteBlock(TKarteiEngineFile& file, int number, const TKarteiBlockHeader& header,
                    std::span<const std::uint8_t> content) const;
    int BlockNumber(std::int32_t reference) const;

    void LogUpgraded(const std::string& what) const;
    TKarteiProgress Progress(const std::string& what) const;

    const TKarteiCursor& FOldTable;
    const TKarteiLogEvent FOnLog;
    const TKarteiSteppedProgressEvent FOnSteppedProgress;
    TKarteiEngineFile FOldData;
    TKarteiOldDataHeader FOldHeader;
    TKarteiDataHeader FHeader;
    std::vector<TField> FFields;
    std::vector<int> FFirstBlocks; // of the BLOBs that records have
};

} // namespace kartei
