/*
 * Builds a temporary table in memory with the structure of the cursor's table, and moves records
 * between the two as streams. One kind of stream fills the copy, another carries only the changes
 * back. The copy lives in a session of its own, which the cursor's PrivateCopy owns.
 */
#include "engine/transfer/CachedUpdates.h"

#include "engine/cursor/TextIndex.h"
#include "engine/maintenance/CopyPlan.h"
#include "engine/maintenance/TableWork.h"
#include "engine/transfer/Streams.h"

namespace kartei {

TKarteiCursor& GetCachedUpdatesCursor(TKarteiCursor& cursor) {
    TKarteiCursor::TPrivateCopy& privateCopy = cursor.PrivateCopy;
    if (privateCopy.Cursor) return *privateCopy.Cursor;
    // Discards a half-built copy if a step below throws. Otherwise the next call would return it
    // as finished.
    TKarteiScopeGuard drop([&] { privateCopy = {}; });
    privateCopy.Session = std::make_unique<TKarteiSessionManager>(cursor.Engine());
    TKarteiDatabaseManager& memory = privateCopy.Session->OpenDatabase("Memory", "", false, false);
    TKarteiCursor& copy = memory.AddCursor(std::make_unique<TKarteiCursor>(memory));
    privateCopy.Cursor = &copy;
    copy.SetTableName(memory.GetTempTableName());
    copy.SetErrorTableName(cursor.ProperTableName());
    copy.CachedUpdates = copy.Temporary = copy.Exclusive = copy.SuppressTriggers = true;

    TKarteiTableDefinition definition = PlanCopy(cursor, true).Definition;
    definition.Encrypted = false;
    definition.Password.clear();
    CreateTable(copy, std::move(definition), true, true);
    cursor.TextIndex().Settings().Store(copy.Index());
    if (!cursor.IsPhysicalNavigation() && copy.IndexExists(cursor.IndexName()))
        copy.SetIndexName(cursor.IndexName());
    // PrivateCopy.Cursor is already set, so this loads the records and doesn't call back here.
    PopulateCachedUpdates(cursor);
    drop.Dismiss();
    return copy;
}

void PopulateCachedUpdates(TKarteiCursor& cursor) {
    if (!cursor.PrivateCopy.Cursor) {
        GetCachedUpdatesCursor(cursor);
        return;
    }
    TKarteiCursor& copy = *cursor.PrivateCopy.Cursor;
    // Reads the table before the copy is emptied, so if reading fails, the copy still has its
    // records.
    const TKarteiBytes records = SaveToStream(cursor, smPopulate);
    // Off while loading, and on again afterwards even if loading fails.
    copy.CachedUpdates = false;
    TKarteiScopeGuard show([&] {
        copy.CachedUpdates = true;
        copy.ForceRefresh();
        copy.SetToBegin();
    });
    copy.EmptyTable();
    LoadFromStream(copy, records, smPopulate);
    copy.Data().SetLastAutoIncID(cursor.LastAutoIncID());
    show.Run();
}

void ApplyCachedUpdatesToCursor(TKarteiCursor& copy, TKarteiCursor& destCursor) {
    if (copy.CachedUpdates) LoadFromStream(destCursor, SaveToStream(copy, smChanges), smChanges);
}

} // namespace kartei
