// Finds the tables that an SQL statement names, and opens their databases.
#pragma once

#include "engine/cursor/Cursor.h"

#include <string>
#include <string_view>

namespace kartei {

struct TKarteiTableLocation {
    std::string Directory;         // UTF-8, ends with a slash; empty for the in-memory database
    std::string TableName;         // 8-bit, without extension
    std::string DatabaseName = {}; // only on a server, for other databases than the statement's

    bool IsSameTable(const TKarteiTableLocation& other) const;
};

// Finds the table that a statement names. "Teiln" and "Teiln.dat" are in the statement's own
// database, "Memory\Teiln" is in the database "Memory", and "/wk/Teiln" in the folder "/wk". On a
// server, clients can't name folders, only databases.
TKarteiTableLocation ResolveTableReference(const TKarteiDatabaseManager& database,
                                           std::string_view reference);

// Returns the location for a temporary table that has no name yet. On a server, the table is never
// in memory, and the user has all rights on it.
TKarteiTableLocation TemporaryLocation(const TKarteiDatabaseManager& database, bool inMemory);

// Creates a cursor, which the caller must open, and keeps the cursor's database open. On a server,
// the constructor throws KARTEI_REMOTENOTAUTH if the user lacks `right`.
class TKarteiStatementCursor {
public:
    TKarteiStatementCursor(TKarteiDatabaseManager& statementDatabase,
                           const TKarteiTableLocation& place, TDatabaseRight right);
    ~TKarteiStatementCursor(); // also deletes a temporary table
    TKarteiStatementCursor(const TKarteiStatementCursor&) = delete;
    TKarteiStatementCursor& operator=(const TKarteiStatementCursor&) = delete;

    TKarteiCursor& operator*() const { return *FCursor; }
    TKarteiCursor* operator->() const { return FCursor; }

private:
    void CloseDatabase();

    TKarteiDatabaseManager& FDatabase;
    const bool FIsOwnDatabase;
    TKarteiCursor* FCursor = nullptr;
};

} // namespace kartei
