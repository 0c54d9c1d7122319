#pragma once

#include <cstdint>
#include <string>

namespace kartei {

struct TKarteiRepairOptions {
    bool VerifyOnly = false; // only reports problems
    // Sets missing or wrong signatures of BLOBs to those of the records, without reporting them.
    // Older table formats have no signatures.
    bool FixBlobSignatures = false;
    bool ForceIndexRebuild = false;
    bool RecoverDeletedRecords = false;
};

inline std::string RecordLogText(int recordNumber, std::int32_t recordID) {
    return " for physical record # " + std::to_string(recordNumber) + " (logical record ID of " +
           std::to_string(recordID) + ")";
}

} // namespace kartei
