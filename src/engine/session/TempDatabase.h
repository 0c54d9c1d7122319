// Chooses the database for temporary tables and files: the given one if it is in memory or the
// engine's setting TempTablesInDatabase is true, otherwise the session's private folder.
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
