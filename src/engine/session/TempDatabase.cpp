#include "engine/session/TempDatabase.h"

#include "engine/session/EngineManager.h"
#include "engine/session/SessionManager.h"

namespace kartei {

TKarteiTempDatabase::TKarteiTempDatabase(TKarteiDatabaseManager& database)
    : FIsOwn(!database.InMemory() && !database.Engine().TempTablesInDatabase),
      FTempDatabase(FIsOwn ? database.Session().OpenDatabase(
                                 "Temp", database.Session().PrivateDirectory(), false, true)
                           : database) {}

TKarteiTempDatabase::~TKarteiTempDatabase() {
    if (FIsOwn) FTempDatabase.Session().CloseDatabase(FTempDatabase);
}

} // namespace kartei
