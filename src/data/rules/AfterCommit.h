// Runs work once a change is committed, even if the change is a part of a larger transaction:
//
//     transaction.Commit();
//     RunAfterCommit(*table.Database(), [] { … });
//
// If no TTableTransaction of the database is open any more, the work runs at once. Otherwise it
// runs after the outermost one is committed, or never if that is rolled back. It must not throw.
#pragma once

#include <functional>
#include <vector>

class TKarteiDatabase;

void RunAfterCommit(TKarteiDatabase& database, std::function<void()> work);

// --- For TTableTransaction ---

void BeginDeferringWork(TKarteiDatabase& database);
std::vector<std::function<void()>> EndDeferringWork(TKarteiDatabase& database);
