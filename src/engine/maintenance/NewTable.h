// A table that is built beside another one, to take its place when it is complete.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/fulltext/TextSettings.h"
#include "engine/session/Progress.h"
#include "engine/session/TempDatabase.h"

namespace kartei {

class TKarteiNewTable {
public:
    // Messages name the table whose place it is to take.
    TKarteiNewTable(TKarteiDatabaseManager& tempDatabase, TKarteiDatabaseManager& database,
                    std::string_view tableName);
    ~TKarteiNewTable(); // nothing is left of a table that hasn't taken its place
    TKarteiNewTable(const TKarteiNewTable&) = delete;
    TKarteiNewTable& operator=(const TKarteiNewTable&) = delete;

    // Exclusive, without triggers; records keep the IDs that they bring.
    TKarteiCursor& Cursor() const { return FCursor; }
    void Create(TKarteiTableDefinition definition); // and leaves it open
    // When it has got its records.
    void BuildIndexes(const TKarteiTableDefinition& definition,
                      const TKarteiTextSettings& textSettings);

    void TakePlace(bool keepBackup, const std::function<void()>& closeOldTable = {}); // closes it

private:
    TKarteiDatabaseManager& FDatabase;
    TKarteiCursor& FCursor;
    std::string FTableName;
    bool FIsCreated = false;
};

// Raises unless the cursor may put another table in the place of its own, which is closed.
void CheckHasTableToItself(TKarteiCursor& cursor);

// The settings, fields and indexes of an open table, for another one like it.
TKarteiTableDefinition DefinitionOf(const TKarteiCursor& cursor);
// The same, for a table that gets many records: building the indexes afterwards is several times as
// fast as adding the keys of each record. Unique ones are needed where keys are checked.
TKarteiTableDefinition WithoutIndexes(TKarteiTableDefinition definition, bool keepUnique);
const TKarteiIndexDefinition& IndexAt(const TKarteiTableDefinition& definition, int indexPos);
// The numbers that new records count on from.
void CopyCounters(const TKarteiCursor& source, TKarteiCursor& target);

// Gives the table the definition's indexes, with new keys for those at the positions. False when a
// unique one has no place for all records.
bool BuildIndexes(TKarteiCursor& cursor, const TKarteiTableDefinition& definition,
                  const std::vector<int>& positions, TKarteiProgress* progress);

} // namespace kartei
