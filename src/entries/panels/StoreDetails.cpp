#include "entries/panels/StoreDetails.h"

#include "base/Abort.h"
#include "framework/tabledb/DBErrors.h"

void StoreDetails(QWidget* owner, const std::vector<TOwnTable*>& tables,
                  const std::function<void()>& store) {
    try {
        TTableTransaction transaction(tables);
        store();
        transaction.Commit();
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(owner, error, tables.front()->TableName());
        Abort();
    }
}
