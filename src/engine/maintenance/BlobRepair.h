// Checks and repairs the BLOB fields and blocks of a table, record by record. No block may belong
// to two BLOBs.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/maintenance/RepairOptions.h"
#include "engine/storage/HeaderFindings.h"
#include "engine/support/SparseBitmap.h"

#include <cstdint>
#include <string>
#include <vector>

namespace kartei {

class TKarteiBlobRepair {
public:
    TKarteiBlobRepair(TKarteiCursor& cursor, const TKarteiRepairOptions& options,
                      THeaderFindings& findings);

    // Repairs the blocks in the file and the fields in `record`, which the caller must write back.
    void CheckRecord(int recordNumber, std::uint8_t* record);
    void CheckAndRepairFreeBlocks(); // after all records

private:
    struct TContent;

    void CheckAndRepairField(int fieldPos, std::uint8_t* record);
    void VerifyBlobChain(std::int32_t& firstBlock, int signature);
    void CheckAndRepairLength(TKarteiBlock& block, TContent& content);
    void CheckAndRepairTotal(TKarteiBlock& firstBlock, const TContent& content);
    std::string LinkProblem(const TKarteiBlock& block);
    bool MayFollow(const TKarteiBlock& block, int previous);
    bool IsBlockNumber(int number) const {
        return number >= 1 && number <= FCursor.Blob().IOBlocksUsed();
    }
    bool ReportAndMayRepair(const std::string& problem) {
        return FFindings.ReportAndMayRepair(problem + FPlace);
    }

    TKarteiCursor& FCursor;
    const TKarteiRepairOptions& FOptions;
    THeaderFindings& FFindings;
    std::vector<int> FFields;                          // positions of the BLOB fields
    TKarteiSparseBitmap FBlockOffsetBitmap{INT32_MAX}; // the blocks met so far
    std::string FPlace;                                // names the record in the log
};

} // namespace kartei
