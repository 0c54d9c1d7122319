// A table that is built beside another one, to take its place when it is complete.
#pragma once

#include "engine/cursor/Cursor.h"

#include <string>

namespace kartei {

// Where such tables are built: beside the old ones when the engine keeps temporary tables there or
// the database is in memory, else in the session's private folder.
class TKarteiTempDatabase {
public:
    explicit TKarteiTempDatabase(TKarteiDatabaseManager& database);
    ~TKarteiTempDatabase();
    TKarteiTempDatabase(const TKarteiTempDatabase&) = delete;
    TKarteiTempDatabase& operator=(const TKarteiTempDatabase&) = delete;

    operator TKarteiDatabaseManager&() const { return FTempDatabase; }

private:
    const bool FIsOwn;
    TKarteiDatabaseManager& FTempDatabase;
};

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

    void TakePlace(bool keepBackup, const std::function<void()>& closeOldTable = {}); // closes it

private:
    TKarteiDatabaseManager& FDatabase;
    TKarteiCursor& FCursor;
    std::string FTableName;
    bool FIsCreated = false;
};

// The settings, fields and indexes of an open table, for another one like it.
TKarteiTableDefinition DefinitionOf(const TKarteiCursor& cursor);
// The same, for a table that gets many records: building the indexes afterwards is several times as
// fast as adding the keys of each record. Unique ones are needed where keys are checked.
TKarteiTableDefinition WithoutIndexes(TKarteiTableDefinition definition, bool keepUnique);
// The numbers that new records count on from.
void CopyCounters(const TKarteiCursor& source, TKarteiCursor& target);

} // namespace kartei
