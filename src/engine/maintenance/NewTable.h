// A table that is built under another name, and replaces an old one when it is complete.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/fulltext/TextSettings.h"
#include "engine/session/Progress.h"
#include "engine/session/TempDatabase.h"

namespace kartei {

class TKarteiNewTable {
public:
    // Error messages contain `tableName`, not the new table's temporary name.
    TKarteiNewTable(TKarteiDatabaseManager& tempDatabase, TKarteiDatabaseManager& database,
                    std::string_view tableName);
    ~TKarteiNewTable(); // deletes the table if it hasn't replaced the old one
    TKarteiNewTable(const TKarteiNewTable&) = delete;
    TKarteiNewTable& operator=(const TKarteiNewTable&) = delete;

    // The cursor is exclusive and fires no triggers. Records keep their IDs.
    TKarteiCursor& Cursor() const { return FCursor; }
    void Create(TKarteiTableDefinition definition); // the table stays open
    // Call it after all records have been added.
    void BuildIndexes(const TKarteiTableDefinition& definition,
                      const TKarteiTextSettings& textSettings);

    // Closes Cursor(), then calls closeOldTable.
    void ReplaceOldTable(bool keepBackup, const std::function<void()>& closeOldTable = {});

private:
    TKarteiDatabaseManager& FDatabase;
    TKarteiCursor& FCursor;
    std::string FTableName;
    bool FIsCreated = false;
};

// Throws if the cursor is open or read-only, or isn't exclusive. Commits an open transaction.
void CheckCanReplaceTable(TKarteiCursor& cursor);

TKarteiTableDefinition DefinitionOf(const TKarteiCursor& cursor);
// Removes the indexes from a definition. If a table gets many records, building its indexes
// afterwards is several times as fast. keepUnique keeps unique indexes, which find duplicate keys.
TKarteiTableDefinition WithoutIndexes(TKarteiTableDefinition definition, bool keepUnique);
const TKarteiIndexDefinition& IndexAt(const TKarteiTableDefinition& definition, int indexPos);
// Copies the last record ID and auto-increment value, from which new records continue.
void CopyCounters(const TKarteiCursor& source, TKarteiCursor& target);

// Builds the definition's indexes at `positions`. The table must already have the other indexes.
// Returns false if two records have the same key in a unique index.
bool BuildIndexesIfUnique(TKarteiCursor& cursor, const TKarteiTableDefinition& definition,
                          const std::vector<int>& positions, TKarteiProgress* progress);

} // namespace kartei
