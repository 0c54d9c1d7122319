// Checks a table record by record: headers, record IDs and checksums, BLOBs, indexes and counters.
// Logs each problem, and repairs it unless the table is only verified.
//
// The cursor must have the table open exclusively, with Repairing set. Damage that can't be
// repaired ends the repair with an engine error, so the caller should work on a copy.
#pragma once

#include "engine/fulltext/TextSettings.h"
#include "engine/maintenance/BlobRepair.h"
#include "engine/session/Progress.h"

#include <optional>
#include <unordered_set>

namespace kartei {

class TKarteiTableRepair {
public:
    TKarteiTableRepair(TKarteiCursor& cursor, const TKarteiRepairOptions& options,
                       TKarteiLogEvent onLog, TKarteiSteppedProgressEvent onSteppedProgress);

    void CheckAndRepair();
    bool WasSound() const { return FHeadersAreValid && !FFindings.HasProblems(); }

private:
    void CheckHeaders();
    void RepairDataHeader();

    void CheckAndRepairRecords();
    void CheckRecord(int number);
    bool IsBlank(int number);
    void CheckAndRepairRecordID(int number);
    void CheckAndRepairActiveRecord(int number);
    bool IsNewID(int recordID) const;
    bool VerifyKeysAndCountWords(int recordNumber);

    void CheckAndRepairIndexes();
    void ReindexAndDeleteDuplicates();
    void EmptyIndexes();
    bool BuildIndexesIfUnique(TKarteiProgress& progress);
    void AddKeysOrDeleteRecords(TKarteiProgress& progress);
    void AddKeysOrDeleteRecord(TKarteiRecord& record);
    bool IsDuplicate(const std::uint8_t* record);

    void CheckAndRepairCounters();
    bool CheckCounterAndMayRepair(int counter, int highest, const char* name);

    void Log(const std::string& line) const {
        if (FOnLog) FOnLog(line);
    }
    TKarteiProgress Progress(const std::string& step) const;
    const char* Doing() const { return FOptions.VerifyOnly ? "Verifying " : "Repairing "; }

    TKarteiCursor& FCursor;
    const TKarteiRepairOptions FOptions;
    const TKarteiLogEvent FOnLog;
    const TKarteiSteppedProgressEvent FOnSteppedProgress;

    THeaderFindings FFindings;
    bool FHeadersAreValid = true;
    bool FDataHeaderIsMended = false;
    bool FIndexValid = true;
    TKarteiTextSettings FTextSettings;

    std::optional<TKarteiBlobRepair> FBlobs;
    std::vector<std::uint8_t> FRecord;              // the record being checked
    std::vector<int> FAutoIncFields;                // positions
    TKarteiSparseBitmap FRecordIDBitmap{INT32_MAX}; // the IDs met so far
    int FLastRecordID = 0;                          // new records continue from it
    int FHighestRecordID = 0;
    int FHighestAutoIncID = 0;
    int FRecordCount = 0;              // without deleted ones
    int FSoundRecords = 0;             // with correct checksums
    int FWordCount = 0;                // keys that the full-text index must have
    std::unordered_set<int> FDoubtful; // numbers of records whose checksum didn't fit
};

} // namespace kartei
