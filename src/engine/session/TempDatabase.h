// Chooses the database for tables and files that are only needed for a while. This is the given
// database if it is in memory, or if the engine's setting TempTablesInDatabase is true. Otherwise
// it is the session's private folder.
#pragma once

#include "engine/session/DatabaseManager.h"

namespace kartei {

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

} // namespace kartei
