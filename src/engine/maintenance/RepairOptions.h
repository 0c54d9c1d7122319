// What a repair of a table is asked to do.
#pragma once

#include <cstdint>
#include <string>

namespace kartei {

struct TKarteiRepairOptions {
    bool VerifyOnly = false; // reports and changes nothing
    // A BLOB whose signature isn't that of its record gets it without a word. Tables of an older
    // format have none.
    bool FixBlobSignatures = false;
    bool ForceIndexRebuild = false;
    bool RecoverDeletedRecords = false;
};

// How lines of the log name a record.
inline std::string RecordPlace(int recordNumber, std::int32_t recordID) {
    return " for physical record # " + std::to_string(recordNumber) + " (logical record ID of " +
           std::to_string(recordID) + ")";
}

} // namespace kartei
