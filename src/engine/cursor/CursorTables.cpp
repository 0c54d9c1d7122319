// Creates, empties, renames and deletes whole tables, and reads all their records.

#include "engine/cursor/Cursor.h"

#include "engine/cursor/TextIndex.h"
#include "engine/session/Progress.h"

#include <algorithm>

namespace kartei {

void TKarteiCursor::CreateFiles(const TKarteiTableDefinition& definition, bool leaveOpen) {
    // A temporary table that isn't left open is closed at the end of this method and must outlive
    // that. So it is deleted on close only if it stays open.
    FTableManager = &FDatabaseManager.CreateTable(
        FTableName, definition,
        {.Temporary = Temporary, .DeleteOnClose = Temporary && leaveOpen, .ResultSet = ResultSet});
    FTableManager->ErrorTableName = FErrorTableName;
    FOpenedBySystem = false;
    // If storing the text settings fails, closes the new table. The exchange sets FTableManager to
    // null before the call, so the cursor doesn't keep a pointer to a closed table.
    TKarteiScopeGuard close(
        [&] { FDatabaseManager.CloseTable(*std::exchange(FTableManager, nullptr), true); });
    TKarteiTextSettings textSettings;
    textSettings.ApplyDefinition(definition);
    textSettings.Store(Index());
    close.Dismiss();
    if (leaveOpen)
        InitializeCursor();
    else
        FDatabaseManager.CloseTable(*std::exchange(FTableManager, nullptr));
}

// Reads the header first, which throws if the table is encrypted and its password isn't known.
void TKarteiCursor::DeleteTable() {
    CheckTransaction();
    CheckNotOpen();
    TKarteiDataHeader header;
    GetDataHeader(header);
    FDatabaseManager.DeleteTable(FTableName);
}

// Reads the header for the same reason as DeleteTable: a missing password must stop the call
// before any file is renamed.
void TKarteiCursor::RenameTable(std::string_view newTableName) {
    CheckTransaction();
    CheckNotOpen();
    TKarteiDataHeader header;
    GetDataHeader(header);
    FDatabaseManager.RenameTable(FTableName, FDatabaseManager, std::string(newTableName));
}

void TKarteiCursor::EmptyTable() {
    CheckTransaction();
    CheckExclusive();
    CheckNotReadOnly();
    TKarteiTextSettings textSettings;
    // Loads the settings before the table is emptied, and the callback stores them again. Ignores
    // the result, so damaged settings don't prevent emptying, whereas ReadTextIndexSettings raises
    // an error for them.
    textSettings.LoadUnlessDamaged(Index());
    FTableManager->EmptyTable([&] { textSettings.Store(Index()); });
    SynchLastUpdateStamps();
    // The bitmaps and bounds still describe the old records, so they must be rebuilt before the
    // cursor moves to the beginning.
    RefreshRangeAndFilters();
    SetToBegin();
}

TKarteiTextSettings TKarteiCursor::ReadTextIndexSettings() {
    TKarteiTextSettings settings;
    if (!settings.LoadUnlessDamaged(Index())) Index().RaiseCorruptError();
    return settings;
}

void TKarteiCursor::EmptyIndex() {
    FTableManager->EmptyIndex();
    TextIndex().ForgetSettings();
}

// All records

// The table must be locked or open exclusively.
void TKarteiCursor::VisitShownRecords(const std::function<void(int recordNumber)>& visit) {
    // Physical navigation visits the records by ascending number, and can include deleted ones.
    // Otherwise they come in the order of the current index.
    if (IsPhysicalNavigation()) {
        for (int number = 0; FFilterBitmap.NextBitSet(number);) visit(number);
        return;
    }
    // This loop counts the records to detect a damaged index, which may lack records or never end.
    int count = 0;
    TKarteiIndexTree tree(Index(), Keys());
    TKarteiIndexPlace place = FindShownRecord(tree, nullptr, dirForward);
    for (bool found = bool(place); found;
         found = tree.Next(place) && SkipHiddenKeys(tree, place, dirForward)) {
        if (++count > PhysicalRecordsUsed()) Index().RaiseCorruptError();
        visit(place.RecordNumber());
    }
    // Only without a range and filters must the index lead to every record. Otherwise hidden keys
    // make the count smaller for good reason.
    if (!FRangeInEffect && !FFiltersInEffect && count != TotalRecordCount())
        Index().RaiseCorruptError();
}

// Holds the read lock that VisitShownRecords requires. Returns how many records reached `visit`,
// which can be fewer than the numbers visited, as deleted ones are skipped.
int TKarteiCursor::ReadShownRecords(TKarteiProgress& progress, const TVisitRecord& visit) {
    ReadLockTable();
    TKarteiScopeGuard unlock([&] { ReadUnlockTable(); });
    std::vector<std::uint8_t> record(RecordSize());
    const int count = RecordCount();
    int done = 0;
    VisitShownRecords([&](int number) {
        ReadRecordInto(number, record.data(), dirForward);
        if (RecordHeader(record.data()).Status == rsDeleted) return;
        CalcExpressionFields(record.data());
        visit(number, record.data());
        done++;
        // Raises the total along with `done` if more records turn up than RecordCount() announced,
        // so that progress doesn't pass 100 percent.
        progress.Reached(done, std::max(count, done));
    });
    unlock.Run();
    return done;
}

} // namespace kartei
