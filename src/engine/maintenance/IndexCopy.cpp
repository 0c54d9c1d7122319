#include "engine/maintenance/IndexCopy.h"

#include "engine/maintenance/TableSwap.h"
#include "engine/session/DatabaseManager.h"
#include "engine/session/EngineManager.h"
#include "engine/support/ScopeGuard.h"

namespace kartei {

TKarteiIndexCopy::TKarteiIndexCopy(TKarteiTableManager& table)
    : FTable(table), FFileName(UnusedFileName(table.IndexFile().FileName)) {
    TKarteiScopeGuard deleteCopy([&] { Delete(); });
    table.FlushBuffers(false, false, false, false);
    table.IndexFile().CopyToFile(FFileName, 0);
    deleteCopy.Dismiss();
}

TKarteiIndexCopy::~TKarteiIndexCopy() {
    if (!FIsNeeded) Delete();
}

void TKarteiIndexCopy::Restore() {
    FIsNeeded = true;
    FTable.PrepareUnjournaledWrite();
    FTable.IndexFile().CopyFromFile(FFileName);
    FIsNeeded = false;
}

void TKarteiIndexCopy::Delete() {
    const TKarteiDatabaseManager& database = FTable.DatabaseManager();
    database.Engine().Files.DeleteFile(FFileName, database.InMemory());
}

} // namespace kartei
