// Types that a cursor exchanges with its callers.
#pragma once

#include "engine/storage/TableContext.h"

#include <cstdint>
#include <exception>
#include <functional>
#include <string>

namespace kartei {

class TKarteiCursor;

// Why a record or a value couldn't be kept while a table was rebuilt.
enum TDataLossCause : std::uint8_t {
    dlUnknown = 0,
    dlKeyViolation = 1,      // the context names the index
    dlValidityCheckFail = 2, // the context names the field
    dlFieldDeletion = 3,     // the context names the field
    dlFieldConversion = 4    // the context names the field
};

using TKarteiProgressEvent = std::function<void(int percentDone)>;
using TKarteiSteppedProgressEvent = std::function<void(const std::string& step, int percentDone)>;
// Asks whether data may be lost. Set `proceed` to false to end the operation. If you set
// stopAsking, the answer applies to all further losses too.
using TKarteiDataLostEvent = std::function<void(TDataLossCause cause, const std::string& context,
                                                bool& proceed, bool& stopAsking)>;

enum TKarteiCacheResponse : std::uint8_t { crFail = 0, crAbort = 1, crRetry = 2, crContinue = 3 };
enum TKarteiCacheOperation : std::uint8_t { coInsert = 0, coUpdate = 1, coDelete = 2 };
// Called if one of the cached updates can't be applied to the table. The handler may change
// `record`, the updated record. oldRecord is the record in the table, or empty if it was deleted.
// If the error is KARTEI_KEYORRECDELETED, a retry overwrites the record in the table.
using TKarteiCacheErrorEvent = std::function<TKarteiCacheResponse(
    int recordNumber, std::uint8_t* record, std::uint8_t* oldRecord, const std::exception& error,
    TKarteiCacheOperation operationType, bool retrying)>;

// Returns whether the record passes the filter.
using TKarteiFilterEvent =
    std::function<bool(TKarteiCursor& cursor, const std::uint8_t* record, int recordNumber)>;

// The list of fields to which a field number refers. The two lists differ in query results, and
// while a table is being altered.
enum TKarteiNumbering : bool {
    fnCursor, // the cursor's own list, with computed fields
    fnStored  // the table's list
};

struct TKarteiAppendOptions {
    bool RefreshFilter = true; // updates range, filters and position
    bool SetRecordHash = true;
    bool SkipKeyChecks = false; // doesn't look for duplicates of unique keys
    bool SkipKeys = false;      // the caller adds all keys at the end
    bool SkipAutoInc = false;
    bool CopyRecordNo = false; // takes the record number from the caller's record
};

struct TKarteiModifyOptions {
    bool UnlockIt = true; // ends the edit
    bool RefreshFilter = true;
    bool SkipKeyChecks = false;
};

// A text file with one record in each line. For the formats see support/text/FormattedTexts.h.
struct TKarteiTextFormat {
    char Delimiter = ',';
    bool Headers = false; // the first line names the fields
    std::string DateFormat = "yyyy-mm-dd";
    std::string TimeFormat = "hh:mm:ss";
    char DecSeparator = '.';
    int TwoDigitYearWindow = 50;
};

enum TKarteiStreamMode : std::uint8_t {
    smPlain = 0,    // values only
    smPopulate = 1, // with the numbers, IDs and hashes of the records, for cached updates
    smChanges = 2   // like smPopulate, but only records changed by cached updates
};

} // namespace kartei
