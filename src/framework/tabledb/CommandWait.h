// Waits for commands on other PCs, such as imports, which lock a whole table for some seconds.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <functional>

// Call this if a record couldn't be locked. Waits some seconds for another PC's command to unlock
// the table, and returns whether the record can be locked. Never waits in a transaction, since the
// other PC may be waiting for the transaction.
bool WaitUntilRecordLockable(TKarteiTable& table, const EKarteiEngineError& error);
// Runs `work`, which must be a single transaction. If a command has locked the table, waits for it
// and runs `work` again.
void RunWithLockRetry(TKarteiTable& table, const std::function<void()>& work);
