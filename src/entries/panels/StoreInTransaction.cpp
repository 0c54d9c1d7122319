/*
 * Runs a change of several tables in one transaction, tries again if a table is locked, and
 * reports a database error before it aborts. The deletion of a runner or club with its addresses
 * is built on this. The list of tables must not be empty.
 */
#include "entries/panels/StoreInTransaction.h"

#include "base/Abort.h"
#include "entries/rules/ClubDetails.h"
#include "framework/tabledb/CommandWait.h"
#include "framework/tabledb/DBErrors.h"

#include <QScopeGuard>

void StoreInTransactionOrAbort(QWidget* owner, const std::vector<TTableCursor*>& tables,
                               const std::function<void()>& store) {
    try {
        RunWithLockRetry(*tables.front(), [&] {
            // Discards the edits of a failed attempt.
            for (TTableCursor* table : tables) table->Cancel();
            TTableTransaction transaction(tables);
            // May run once for each attempt, so it must not rely on being called a single time.
            store();
            transaction.Commit();
        });
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(owner, error, tables.front()->TableName());
        Abort();
    }
}

void DeleteWithAdressenOrAbort(QWidget* window, TKarteiTable& table, TKarteiTable& adressDB) {
    // Refreshes the tables after a failure too, so that the user sees what another PC has changed.
    const auto refresh = qScopeGuard([&] {
        for (TKarteiTable* dataset : {&adressDB, &table}) {
            TryChanges(*dataset, [&] { dataset->Refresh(); });
        }
    });
    // Declared after the guard, so both cursors are gone when the tables are refreshed.
    TTableCursor owners(table), addresses(adressDB);
    StoreInTransactionOrAbort(window, {&owners, &addresses},
                              [&] { DeleteWithAdressen(owners, addresses, table); });
}
