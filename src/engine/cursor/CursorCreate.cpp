/*
 * Makes the table that a cursor names and leaves it open in this cursor if asked. A remote cursor
 * passes the definition on. A lasting local table is built by TKarteiNewTable and takes its name
 * under a write lock, after a second check of that name. A temporary table, or one with
 * StandsAside set, is made in place, and the cursor holds it while its text settings are stored.
 */
#include "engine/cursor/Cursor.h"

#include "engine/maintenance/NewTable.h"
#include "engine/maintenance/TextSettings.h"
#include "engine/remote/client/RemoteCursor.h"
#include "engine/support/TextRoutines.h"

#include <utility>

namespace kartei {

void TKarteiCursor::CreateTable(TKarteiTableDefinition definition, bool overwriteExisting,
                                bool leaveOpen) {
    CheckTransaction();
    CheckExclusive();
    CheckNotReadOnly();
    CheckNotOpen();
    // Both sizes go up to a multiple of 8 before they are verified, so 1001 becomes 1008 and 1008
    // stays.
    definition.IndexPageSize = static_cast<int>(RoundUp(definition.IndexPageSize, 8));
    definition.BlobBlockSize = static_cast<int>(RoundUp(definition.BlobBlockSize, 8));
    VerifyTableParams(definition, false);
    if (FRemote) {
        FRemote->CreateTable(definition, overwriteExisting);
        if (leaveOpen) OpenCursor();
        return;
    }
    const auto checkName = [&] {
        if (!overwriteExisting && FDatabaseManager.TableExists(FTableName, false, Temporary))
            RaiseTableError(KARTEI_TABLEEXISTS);
    };
    checkName();
    // Half a table could neither be opened nor repaired. So it is made under another name, and an
    // old one goes only when the new one is complete.
    if (!Temporary && !StandsAside) {
        FDatabaseManager.CheckNotReadOnly(FTableName);
        TKarteiTableLockManager& locks = FDatabaseManager.LockManager().AddTable(FTableName);
        locks.WriteLock(true);
        TKarteiScopeGuard unlock([&] { locks.WriteUnlock(true); });
        checkName(); // another PC may have been at it too
        TKarteiNewTable newTable(FDatabaseManager, FDatabaseManager, FTableName);
        newTable.Cursor().ResultSet = ResultSet; // which leaves a transaction open
        newTable.Create(std::move(definition));
        newTable.TakePlace(false);
        unlock.Run();
        if (leaveOpen) OpenCursor();
        return;
    }

    // A temporary table gets DeleteOnClose only if it stays open. Otherwise the CloseTable at the
    // end would delete it at once.
    FTableManager = &FDatabaseManager.CreateTable(
        FTableName, definition,
        {.Temporary = Temporary, .DeleteOnClose = Temporary && leaveOpen, .ResultSet = ResultSet});
    FTableManager->ErrorTableName = FErrorTableName;
    FOpenedBySystem = false;
    // If storing the settings fails, this closes the table and leaves FTableManager null.
    TKarteiScopeGuard close(
        [&] { FDatabaseManager.CloseTable(*std::exchange(FTableManager, nullptr), true); });
    TKarteiTextSettings textSettings;
    textSettings.Take(definition);
    textSettings.Store(Index());
    close.Dismiss();
    if (leaveOpen)
        InitializeCursor();
    else
        FDatabaseManager.CloseTable(*std::exchange(FTableManager, nullptr));
}

} // namespace kartei
