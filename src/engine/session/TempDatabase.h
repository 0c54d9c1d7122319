// Where tables and files are built that are only needed for a while: beside the tables when the
// engine keeps temporary ones there or the database is in memory, else in the session's private
// folder.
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
