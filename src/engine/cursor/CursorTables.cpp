// Whole tables: copying, rewriting in the order of an index, emptying, renaming, deleting and
// measuring them.

#include "engine/cursor/Cursor.h"

#include "engine/files/PathNames.h"
#include "engine/fulltext/TextIndex.h"
#include "engine/maintenance/CopyPlan.h"
#include "engine/maintenance/NewTable.h"
#include "engine/maintenance/Progress.h"
#include "engine/maintenance/RecordCopier.h"
#include "engine/maintenance/TextSettings.h"
#include "engine/remote/client/RemoteCursor.h"

#include <algorithm>

namespace kartei {

// Reading the header refuses tables that nobody here may open.
void TKarteiCursor::DeleteTable() {
    CheckTransaction();
    CheckNotOpen();
    if (FRemote) return void(FRemote->Call({REQUEST_DELETETABLE}, FTableName));
    TKarteiDataHeader header;
    GetDataHeader(header);
    FDatabaseManager.DeleteTable(FTableName);
}

void TKarteiCursor::RenameTable(std::string_view newTableName) {
    CheckTransaction();
    CheckNotOpen();
    if (FRemote) return void(FRemote->Call({REQUEST_RENAMETABLE}, FTableName, newTableName));
    TKarteiDataHeader header;
    GetDataHeader(header);
    FDatabaseManager.RenameTable(FTableName, FDatabaseManager, std::string(newTableName));
}

void TKarteiCursor::EmptyTable() {
    CheckTransaction();
    CheckExclusive();
    if (FRemote) return FRemote->EmptyTable();
    CheckNotReadOnly();
    TKarteiTextSettings textSettings;
    textSettings.Load(Index());
    FTableManager->EmptyTable([&] { textSettings.Store(Index()); });
    SynchLastUpdateStamps();
    RefreshRangeAndFilters();
    SetToBegin();
}

void TKarteiCursor::EmptyIndex() {
    FTableManager->EmptyIndex();
    TextIndex().ForgetSettings();
}

// Copying records

// All records that the cursor shows, in their order. It doesn't move for that. The table is locked,
// or open exclusively.
void TKarteiCursor::VisitShownRecords(const std::function<void(int recordNumber)>& visit) {
    if (IsPhysicalNavigation()) {
        for (int number = 0; FFilterBitmap.NextBitSet(number);) visit(number);
        return;
    }
    // A damaged index must neither cost records nor lead in a circle.
    int count = 0;
    TKarteiIndexTree tree(Index(), Keys());
    TKarteiIndexPlace place = FindPassing(tree, nullptr, dirForward);
    for (bool found = bool(place); found;
         found = tree.Next(place) && StepToPassing(tree, place, dirForward)) {
        if (++count > PhysicalRecordsUsed()) Index().RaiseCorruptError();
        visit(place.RecordNumber());
    }
    if (!FRangeInEffect && !FFiltersInEffect && count != TotalRecordCount())
        Index().RaiseCorruptError();
}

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
        progress.Reached(done, std::max(count, done));
    });
    unlock.Run();
    return done;
}

// The result is how many they were.
int TKarteiCursor::CopyRecords(TKarteiRecordCopier& copier, bool keepHash,
                               TKarteiProgress& progress) {
    return ReadShownRecords(
        progress, [&](int, const std::uint8_t* record) { copier.Append(record, keepHash); });
}

int TKarteiCursor::OptimizeTable(std::string_view optimizeIndexName, bool suppressBackups) {
    CheckTransaction();
    CheckNotOpen();
    CheckExclusive();
    CheckNotReadOnly();
    if (FRemote) {
        FRemote->OptimizeTable(optimizeIndexName, suppressBackups);
        return 0; // a server doesn't tell
    }
    TKarteiProgress progress(Session(), OnProgress);
    const TKarteiTempDatabase tempDatabase(FDatabaseManager);
    TKarteiNewTable newTable(tempDatabase, FDatabaseManager, FTableName);

    OpenCursor();
    TKarteiScopeGuard close([&] { CloseCursor(); });
    CheckNotReadOnly();
    SetIndexName(optimizeIndexName);
    const TKarteiTableDefinition definition = DefinitionOf(*this);
    newTable.Create(WithoutIndexes(definition, false));
    TKarteiRecordCopier copier(*this, newTable.Cursor());
    const int copied = CopyRecords(copier, false, progress);
    CopyCounters(*this, newTable.Cursor());
    TKarteiTextSettings textSettings;
    textSettings.Load(Index());
    newTable.Cursor().BuildAllIndexes(definition, textSettings);
    newTable.TakePlace(!suppressBackups, [&] { close.Run(); });
    progress.Finish();
    return copied;
}

// Copying tables

// The name is a folder, and on a server that of a database.
static TKarteiDatabaseManager& OpenTarget(TKarteiDatabaseManager& source, std::string_view name) {
    TKarteiSessionManager& session = source.Session();
    if (name.empty()) {
        ++source.UseCount;
        return source;
    }
    if (session.KnowsByName(name)) return session.OpenServerDatabase(std::string(name), false);
    return session.OpenDatabase(name, IsMemoryDatabase(name) ? "" : name, false, false);
}

void TKarteiCursor::CopyTable(std::string_view newDatabaseName, std::string_view newTableName,
                              bool copyIndexes, bool copyData) {
    CheckTransaction();
    if (FRemote) return FRemote->CopyTable(newDatabaseName, newTableName, copyIndexes, copyData);
    TKarteiProgress progress(Session(), OnProgress);
    TKarteiDatabaseManager& database = OpenTarget(FDatabaseManager, newDatabaseName);
    TKarteiScopeGuard closeDatabase([&] { Session().CloseDatabase(database); });
    if (Session().ServesClient()) Session().OnCheckRights(database, drCreate);
    {
        TKarteiNewTable newTable(database, database, newTableName);
        ReadLockTable();
        TKarteiScopeGuard unlock([&] { ReadUnlockTable(); });
        TKarteiCopyPlan plan = PlanCopy(*this, copyIndexes);
        newTable.Create(WithoutIndexes(plan.Definition, false));
        if (copyData) {
            TKarteiRecordCopier copier(*this, std::move(plan.SourceFields), newTable.Cursor());
            CopyRecords(copier, !ResultSet, progress); // a query's rows may have no hashes
            CopyCounters(*this, newTable.Cursor());
        }
        TKarteiTextSettings textSettings;
        textSettings.Load(Index());
        unlock.Run();
        newTable.Cursor().BuildAllIndexes(plan.Definition, textSettings);
        newTable.TakePlace(false);
    }
    closeDatabase.Run();
    progress.Finish();
}

// Measuring

std::int64_t TKarteiCursor::GetBlobSpaceUsed() {
    if (BlobFieldCount() == 0) return 0;
    std::vector<int> offsets;
    for (int i = 1; i <= PhysicalFieldCount(); i++) {
        const TKarteiFieldDefinition& field = GetPhysicalFieldDefinitionByPos(i);
        if (field.DataType == dtBlob) offsets.push_back(field.Offset);
    }
    ReadLockTable();
    TKarteiScopeGuard unlock([&] { ReadUnlockTable(); });
    std::int64_t blocks = 0;
    std::vector<std::uint8_t> record(RecordSize());
    for (int number = 1; number <= PhysicalRecordsUsed(); number++) {
        ReadRecordInto(number, record.data(), dirForward);
        for (const int offset : offsets) {
            const auto firstBlock = LoadValue<std::int32_t>(&record[offset + 1]);
            if (record[offset] == 0 || firstBlock == 0) continue;
            const int length = Blob().StoredLength(*GetTableBlock(firstBlock));
            blocks += (length + BlobBlockBufferSize() - 1) / BlobBlockBufferSize();
        }
    }
    // A damaged chain of free blocks can go in circles.
    const int used = PhysicalBlocksUsed();
    int free = Blob().GetNextFreeBlockNumber();
    for (int i = 0; i < used && free >= 1 && free <= used; i++, blocks++)
        free = GetTableBlock(free)->NextNumber();
    unlock.Run();
    return blocks * BlobBlockSize();
}

} // namespace kartei
