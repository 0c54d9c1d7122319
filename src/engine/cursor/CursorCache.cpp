// Cached updates. The private copy is a temporary table in memory, in a session of its own, so that
// it takes no part in the locks and transactions of the table.
//
// Its records keep the number, ID and hash that they had in the table (a new one has the number 0),
// their status tells what has happened to them, and the place of a deleted one isn't used again.

#include "engine/cursor/Cursor.h"

#include "engine/fulltext/TextIndex.h"
#include "engine/maintenance/CopyPlan.h"

namespace kartei {

TKarteiCursor& TKarteiCursor::GetCachedUpdatesCursor() {
    if (FCacheCursor) return *FCacheCursor;
    TKarteiScopeGuard drop([&] { FreeCachedUpdatesCursor(); });
    FCacheSessionManager = std::make_unique<TKarteiSessionManager>(Engine());
    TKarteiDatabaseManager& memory = FCacheSessionManager->OpenDatabase("Memory", "", false, false);
    TKarteiCursor& copy = memory.AddCursor(std::make_unique<TKarteiCursor>(memory));
    FCacheCursor = &copy;
    copy.SetTableName(memory.GetTempTableName());
    copy.SetErrorTableName(ProperTableName());
    copy.CachedUpdates = copy.Temporary = copy.Exclusive = copy.SuppressTriggers = true;

    TKarteiTableDefinition definition = PlanCopy(*this, true).Definition;
    definition.Encrypted = false;
    definition.Password.clear();
    copy.CreateTable(std::move(definition), true, true);
    TextIndex().Settings().Store(copy.Index());
    if (!IsPhysicalNavigation() && copy.IndexExists(IndexName())) copy.SetIndexName(IndexName());
    PopulateCachedUpdates();
    drop.Dismiss();
    return copy;
}

void TKarteiCursor::PopulateCachedUpdates() {
    if (!FCacheCursor) {
        GetCachedUpdatesCursor();
        return;
    }
    TKarteiCursor& copy = *FCacheCursor;
    const TKarteiBytes records = SaveToStream(smPopulate);
    copy.CachedUpdates = false;
    TKarteiScopeGuard show([&] {
        copy.CachedUpdates = true;
        copy.ForceRefresh();
        copy.SetToBegin();
    });
    copy.EmptyTable();
    copy.LoadFromStream(records, smPopulate);
    copy.Data().SetLastAutoIncID(LastAutoIncID());
    show.Run();
}

void TKarteiCursor::ApplyCachedUpdatesToCursor(TKarteiCursor& destCursor) {
    if (CachedUpdates) destCursor.LoadFromStream(SaveToStream(smChanges), smChanges);
}

// Its database closes the copy, which deletes it.
void TKarteiCursor::FreeCachedUpdatesCursor() {
    FCacheCursor = nullptr;
    FCacheSessionManager.reset();
}

} // namespace kartei
