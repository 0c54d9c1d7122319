// How a statement gets at its tables: what a written table reference means, and the one place where
// the database of such a table is opened.
#pragma once

#include "engine/cursor/Cursor.h"

#include <string>
#include <string_view>

namespace kartei {

struct TKarteiTablePlace {
    std::string Directory;         // UTF-8, with its slash; empty for the in-memory database
    std::string TableName;         // 8-bit, without extension
    std::string DatabaseName = {}; // on a server, unless it is the statement's own

    bool IsSameTable(const TKarteiTablePlace& other) const;
};

// "Teiln" and "Teiln.dat" lie in the statement's database, "Memory\Teiln" and "/wk/Teiln" say
// where. For a server's client that is the name of a database, never a folder.
TKarteiTablePlace ResolveTableReference(const TKarteiDatabaseManager& database,
                                        std::string_view reference);

// For a temporary table, which has no name yet. In memory it needs no files, except on a server;
// there its user has all rights on it.
TKarteiTablePlace TemporaryPlace(const TKarteiDatabaseManager& database, bool inMemory);

// A cursor, closed at first, with its database open for as long as it lives. Where that is the
// statement's own, it is that very object, with its transaction. A server's user must have the
// right on it (KARTEI_REMOTENOTAUTH).
class TKarteiStatementCursor {
public:
    TKarteiStatementCursor(TKarteiDatabaseManager& statementDatabase,
                           const TKarteiTablePlace& place, TDatabaseRight right);
    ~TKarteiStatementCursor(); // a temporary table goes with it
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
