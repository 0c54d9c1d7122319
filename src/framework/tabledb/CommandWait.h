// Waits for short locks. If a record is locked, but nobody is known to edit it, a command such as
// an import on another PC may have locked the whole table for some seconds. Waiting spares the user
// an error message while he types on.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <functional>

// Call this after the table's current record couldn't be locked. Returns whether it can be locked
// now. Must not be called within a transaction, because the command that holds the lock needs one
// too.
bool WaitForRecordLock(TKarteiTable& table, const EKarteiEngineError& error);
// Runs `work`, which must be a single transaction. If a command has locked the table, waits for it
// and runs `work` again, but only once: a person may also be editing another record that `work`
// needs.
void RunWithLockRetry(TKarteiTable& table, const std::function<void()>& work);
