#pragma once

#include "data/rules/TableChanges.h"

class QWidget;

// Runs `store` in one transaction. If it fails, shows a message and aborts.
void StoreInTransactionOrAbort(QWidget* owner, const std::vector<TTableCursor*>& tables,
                               const std::function<void()>& store);
// Deletes the table's current runner or club with its addresses in one transaction. Refreshes both
// tables.
void DeleteWithAdressenOrAbort(QWidget* window, TKarteiTable& table, TKarteiTable& adressDB);
