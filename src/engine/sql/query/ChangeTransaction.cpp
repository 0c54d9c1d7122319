#include "engine/sql/query/ChangeTransaction.h"

#include "engine/session/EngineManager.h"

#include <algorithm>
#include <utility>

namespace kartei {

static int DefaultCommitInterval(const TKarteiCursor& cursor) {
    const TKarteiEngineSettings& settings = cursor.Engine();
    return static_cast<int>(
        std::min<std::int64_t>(2LL * settings.MaxDataBufferSize / cursor.PhysicalRecordSize(),
                               settings.MaxDataBufferCount));
}

TKarteiChangeTransaction::TKarteiChangeTransaction(TKarteiQueryManager& query)
    : FQuery(query),
      FTarget(query.MasterSourceTable().Cursor()),
      FDatabase(FTarget.DatabaseManager()),
      FIsOwn(!FDatabase.InTransaction()) {
    if (FIsOwn || query.CommitInterval)
        FCommitInterval =
            std::max(1, query.CommitInterval.value_or(DefaultCommitInterval(FTarget)));
    if (FIsOwn) FDatabase.StartTransaction({FTarget.TableName()});
}

TKarteiChangeTransaction::~TKarteiChangeTransaction() {
    try {
        Rollback();
    } catch (...) {
        // Ignores this error: the exception that caused the rollback is more important.
    }
}

void TKarteiChangeTransaction::CountRowAndCommitIfDue() {
    FCount++;
    if (!FIsOwn) FQuery.RowsAffected = FCount;
    if (FCommitInterval == 0 || FCount % FCommitInterval != 0) return;
    FDatabase.CommitTransaction(FQuery.CommitFlush, false);
    FQuery.RowsAffected = FCount;
    // The committed records need no locks any more: other users can't write the table before the
    // transaction ends.
    if (FIsOwn) FTarget.TableManager()->ReleaseTransactionLocks();
    // Makes the cursor read the table's new stamp. Otherwise it would take the commit for another
    // user's change.
    if (FTarget.InTransaction()) FTarget.FlushBuffers(false, false, false, false, false);
}

void TKarteiChangeTransaction::Commit() {
    if (!FIsOwn) return;
    FDatabase.CommitTransaction(FQuery.CommitFlush);
    FIsOwn = false;
    FQuery.RowsAffected = FCount;
}

void TKarteiChangeTransaction::Rollback() {
    if (std::exchange(FIsOwn, false)) FDatabase.RollbackTransaction();
}

} // namespace kartei
