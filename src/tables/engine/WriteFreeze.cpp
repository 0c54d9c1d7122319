#include "tables/engine/WriteFreeze.h"

#include "engine/files/SysFiles.h"
#include "engine/session/DatabaseManager.h"
#include "engine/support/ScopeGuard.h"
#include "tables/dataset/Dataset.h"
#include "tables/engine/KarteiDatabase.h"

using namespace kartei;

// Shared tables needn't be flushed, since each post writes them.
static void FlushExclusiveTables(TKarteiDatabaseManager& database) {
    for (const std::string& name : database.ListTableNames()) {
        if (!database.TableExists(name, true)) continue;
        TKarteiTableManager& table = database.OpenTable(name, {.SystemOpen = true});
        TKarteiScopeGuard close([&] { database.CloseTable(table, false, true); });
        if (table.Exclusive) table.FlushBuffers(false, false, false, false);
        close.Run();
    }
}

TWriteFreeze::TWriteFreeze(const QString& folder)
    : database_(GetDefaultSession().OpenDatabase(folder)) {
    try {
        FlushExclusiveTables(*database_.Handle());
        // Throws if this user may only read a folder on the network, since others may write there.
        if (!database_.Handle()->ReadOnly() || SysIsOnNetwork(folder.toStdString()))
            database_.StartTransaction();
        isLocked_ = database_.InTransaction();
        database_.Handle()->Journal().UndoUnfinishedWrite();
    } catch (...) {
        Release();
        throw;
    }
}

TWriteFreeze::~TWriteFreeze() {
    Release();
}

void TWriteFreeze::Release() noexcept {
    try {
        TKarteiScopeGuard close([this] { database_.Session().CloseDatabase(database_); });
        if (isLocked_) database_.Rollback();
        close.Run();
    } catch (...) {
        TDataSet::HandleException();
    }
}
