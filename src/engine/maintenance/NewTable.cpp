/*
 * Builds a table under an unused name in a temporary database and swaps it in for the old one.
 * Create makes the files, the caller appends records through Cursor(), BuildIndexes then indexes
 * them, and ReplaceOldTable closes the cursor and does the swap. Until the swap has succeeded,
 * FIsCreated makes the destructor delete the unfinished table. The free functions help callers to
 * derive a definition from a cursor, to leave indexes out while records are added, and to build
 * chosen indexes later.
 */
#include "engine/maintenance/NewTable.h"

#include "engine/cursor/TableStructure.h"
#include "engine/cursor/TextIndex.h"
#include "engine/maintenance/TableSwap.h"

#include <numeric>
#include <utility>

namespace kartei {

TKarteiNewTable::TKarteiNewTable(TKarteiDatabaseManager& tempDatabase,
                                 TKarteiDatabaseManager& database, std::string_view tableName)
    : FDatabase(database),
      FCursor(tempDatabase.AddCursor(std::make_unique<TKarteiCursor>(tempDatabase))) {
    FCursor.SetErrorTableName(tableName); // strips folder and extension
    FTableName = FCursor.ErrorTableName();
    FCursor.SetTableName(UnusedTableName(FTableName));
    FCursor.Exclusive = true;
    FCursor.SuppressRecordIDs = true;
    FCursor.SuppressTriggers = true;
}

// Discards unwritten changes: they aren't needed, and a full disk can't take them.
TKarteiNewTable::~TKarteiNewTable() {
    // Both are read now because RemoveCursor destroys the cursor, and the table is deleted after
    // that.
    TKarteiDatabaseManager& tempDatabase = FCursor.DatabaseManager();
    const std::string name = FCursor.TableName();
    try {
        if (FCursor.IsOpen()) FCursor.FreeBuffers(false, false, false);
        FCursor.CloseCursor();
    } catch (const std::exception&) {
        // If closing fails, the cursor's destructor tries again.
    }
    tempDatabase.RemoveCursor(FCursor);
    try {
        if (FIsCreated) tempDatabase.DeleteTable(name);
    } catch (const std::exception&) {
        // Ignore that the unfinished table can't be deleted: the earlier error says more.
    }
}

void TKarteiNewTable::Create(TKarteiTableDefinition definition) {
    FCursor.CheckTransaction();
    VerifyTableParams(FCursor, definition, false);
    FCursor.CreateFiles(definition, true);
    FIsCreated = true;
}

void TKarteiNewTable::BuildIndexes(const TKarteiTableDefinition& definition,
                                   const TKarteiTextSettings& textSettings) {
    // One entry for the primary index and one for each secondary index: two secondary indexes give
    // three positions, counted up from PrimaryIndexPos.
    std::vector<int> positions(definition.SecondaryIndexes.size() + 1);
    std::iota(positions.begin(), positions.end(), PrimaryIndexPos);
    FCursor.SelectIndexPos(NaturalOrderPos);
    FCursor.EmptyIndex();
    textSettings.Store(FCursor.Index());
    FCursor.Index().SetIndexDefinition(TextIndexPos, definition.TextIndex);
    // Two records with the same unique key are treated as corruption here, not as a result to
    // report, so the caller has to exclude them earlier.
    if (!BuildIndexesIfUnique(FCursor, definition, positions, nullptr))
        FCursor.Index().RaiseCorruptError();
    FCursor.TextIndex().AddAllEntries();
}

void TKarteiNewTable::ReplaceOldTable(bool keepBackup, const std::function<void()>& closeOldTable) {
    FCursor.CloseCursor();
    ReplaceTable(FCursor.DatabaseManager(), FCursor.TableName(), FDatabase, FTableName, keepBackup,
                 closeOldTable);
    // Cleared only after success: if ReplaceTable throws, the destructor still deletes the new
    // table.
    FIsCreated = false;
}

void CheckCanReplaceTable(TKarteiCursor& cursor) {
    cursor.CheckTransaction();
    cursor.CheckNotOpen();
    cursor.CheckExclusive();
    cursor.CheckNotReadOnly();
}

TKarteiTableDefinition DefinitionOf(const TKarteiCursor& cursor) {
    TKarteiTableDefinition definition;
    definition.LocaleID = cursor.LocaleID();
    definition.UserMajorVersion = cursor.UserMajorVersion();
    definition.UserMinorVersion = cursor.UserMinorVersion();
    definition.Encrypted = cursor.Encrypted();
    definition.Password = cursor.Password();
    definition.Description = cursor.Description();
    definition.IndexPageSize = cursor.IndexPageSize();
    definition.BlobBlockSize = cursor.BlobBlockSize();
    definition.LastAutoIncID = cursor.LastAutoIncID();
    for (int i = 1; i <= cursor.PhysicalFieldCount(); i++)
        definition.Fields.push_back(cursor.GetPhysicalFieldDefinitionByPos(i));
    definition.PrimaryIndex = cursor.GetIndexDefinition(PrimaryIndexPos);
    for (int i = 1; i <= cursor.IndexCount(); i++)
        definition.SecondaryIndexes.push_back(cursor.GetIndexDefinition(i));
    definition.TextIndex = cursor.GetIndexDefinition(TextIndexPos);
    return definition;
}

const TKarteiIndexDefinition& IndexAt(const TKarteiTableDefinition& definition, int indexPos) {
    return indexPos == PrimaryIndexPos ? definition.PrimaryIndex
                                       : definition.SecondaryIndexes[indexPos - 1];
}

TKarteiTableDefinition WithoutIndexes(TKarteiTableDefinition definition, bool keepUnique) {
    if (!keepUnique) definition.PrimaryIndex = AutoPrimaryIndexDefinition();
    definition.TextIndex = EmptyTextIndexDefinition();
    // Removing an index shifts the ones behind it. With keepUnique, a unique index at position 2
    // moves to 1 if the one before it isn't unique, so positions in the full definition don't fit
    // the result.
    std::erase_if(definition.SecondaryIndexes, [=](const TKarteiIndexDefinition& index) {
        return !keepUnique || !index.KeyUnique;
    });
    return definition;
}

void CopyCounters(const TKarteiCursor& source, TKarteiCursor& target) {
    target.Data().SetLastAutoIncID(source.Data().GetLastAutoIncID());
    target.Data().SetLastRecordID(source.Data().GetLastRecordID());
}

bool BuildIndexesIfUnique(TKarteiCursor& cursor, const TKarteiTableDefinition& definition,
                          const std::vector<int>& positions, TKarteiProgress* progress) {
    // Takes the count of the whole definition, not just of `positions`, because the table may
    // already have the other indexes.
    cursor.Index().SetIndexCount(static_cast<int>(definition.SecondaryIndexes.size()));
    for (const int indexPos : positions)
        cursor.Index().SetIndexDefinition(indexPos, IndexAt(definition, indexPos));
    cursor.ResetIndexKeys();

    // Takes the cursor's own progress event away during the builds. The guard puts it back, also
    // on the early return for duplicates and after an exception.
    TKarteiScopeGuard restoreProgress([&, onProgress = std::exchange(cursor.OnProgress, nullptr)] {
        cursor.OnProgress = onProgress;
    });
    const auto count = static_cast<int>(positions.size());
    for (int i = 0; i < count; i++) {
        if (progress)
            cursor.OnProgress = [=](int percent) {
                // Joins the builds into one scale: with three indexes, 50 percent of the second is
                // 150 of 300.
                progress->Reached(100 * i + percent, 100 * count);
            };
        if (!cursor.BuildIndexAndFindDuplicates(positions[i], true).empty()) return false;
    }
    return true;
}

} // namespace kartei
