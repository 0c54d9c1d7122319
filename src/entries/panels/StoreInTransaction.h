#pragma once

#include "data/rules/TableChanges.h"

class QWidget;

// Runs a change in one transaction. What fails is told and aborts.
void StoreInTransaction(QWidget* owner, const std::vector<TTableCursor*>& tables,
                        const std::function<void()>& store);
// Deletes the table's active runner or club with its addresses in that way, and refreshes both.
void DeleteRecordAndAdressen(QWidget* window, TKarteiTable& table, TKarteiTable& adressDB);
