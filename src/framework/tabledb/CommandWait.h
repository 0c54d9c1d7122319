// Where nobody is known to edit a record, a command may have the whole table, such as an import on
// another PC, and is soon through. Whoever types on without looking loses nothing by the wait.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <functional>

// The table's active record couldn't be locked. True: now it can. There must be no transaction
// meanwhile, which the command needs too.
bool WaitForRecordLock(TKarteiTable& table, const EKarteiEngineError& error);
// Does the work, which is one transaction, again when a command on that table has been in its way:
// once, since it may also be a person who has another record that the work needs.
void RunWithLockRetry(TKarteiTable& table, const std::function<void()>& work);
