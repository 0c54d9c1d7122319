/*
 * Stores changes to several tables in one transaction, and turns a database error into a message
 * and an abort. DeleteOwner deletes a record and its addresses this way, then refreshes both
 * tables whether or not it succeeded. The list of tables must not be empty, since its first table
 * is used for waiting and for the message.
 */
#include "entries/panels/StoreDetails.h"

#include "base/Abort.h"
#include "entries/rules/ClubDetails.h"
#include "framework/tabledb/CommandWait.h"
#include "framework/tabledb/DBErrors.h"

#include <QScopeGuard>

void StoreDetails(QWidget* owner, const std::vector<TOwnTable*>& tables,
                  const std::function<void()>& store) {
    try {
        RunBesideCommands(*tables.front(), [&] {
            for (TOwnTable* table : tables) table->Cancel(); // of the last try
            TTableTransaction transaction(tables);
            store();
            // Not reached if store throws, so a change is never committed in part.
            transaction.Commit();
        });
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(owner, error, tables.front()->TableName());
        Abort();
    }
}

void DeleteOwner(QWidget* window, TKarteiTable& table, TKarteiTable& adressDB) {
    // After a refusal too: people have to see what another PC has changed.
    const auto refresh = qScopeGuard([&] {
        for (TKarteiTable* shown : {&adressDB, &table}) {
            TryChanges(*shown, [&] { shown->Refresh(); });
        }
    });
    TOwnTable owners(table), addresses(adressDB);
    StoreDetails(window, {&owners, &addresses},
                 [&] { DeleteWithAdressen(owners, addresses, table); });
}
