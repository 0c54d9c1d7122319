#include "entries/panels/StoreInTransaction.h"

#include "base/Abort.h"
#include "entries/rules/ClubDetails.h"
#include "framework/tabledb/CommandWait.h"
#include "framework/tabledb/DBErrors.h"

#include <QScopeGuard>

void StoreInTransaction(QWidget* owner, const std::vector<TTableCursor*>& tables,
                        const std::function<void()>& store) {
    try {
        RunWithLockRetry(*tables.front(), [&] {
            for (TTableCursor* table : tables) table->Cancel(); // of the last try
            TTableTransaction transaction(tables);
            store();
            transaction.Commit();
        });
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(owner, error, tables.front()->TableName());
        Abort();
    }
}

void DeleteRecordAndAdressen(QWidget* window, TKarteiTable& table, TKarteiTable& adressDB) {
    // After a refusal too: people have to see what another PC has changed.
    const auto refresh = qScopeGuard([&] {
        for (TKarteiTable* shown : {&adressDB, &table}) {
            TryChanges(*shown, [&] { shown->Refresh(); });
        }
    });
    TTableCursor owners(table), addresses(adressDB);
    StoreInTransaction(window, {&owners, &addresses},
                       [&] { DeleteWithAdressen(owners, addresses, table); });
}
