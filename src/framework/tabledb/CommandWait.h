// Waits for short locks. A command on another PC, such as an import, may lock a whole table for
// some seconds.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <functional>

// Call this if the table's current record couldn't be locked. Returns whether it can be locked now.
// Doesn't wait within a transaction, because another PC may be waiting for the transaction's end.
bool WaitUntilRecordLockable(TKarteiTable& table, const EKarteiEngineError& error);
// Runs `work`, which must be a single transaction. If it fails because a command has locked the
// table, waits for the command and runs `work` once more.
void RunWithLockRetry(TKarteiTable& table, const std::function<void()>& work);
