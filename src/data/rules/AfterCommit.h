// What is to be done once a change is on the disk, although it may be part of a larger one:
//
//     transaction.Commit();
//     RunAfterCommit(*table.Database(), [] { … });
//
// It is done at once where no TTableTransaction of the folder is open any more, else after the
// outermost one has been committed, and never when that is undone. Nothing may be raised.
#pragma once

#include <functional>
#include <vector>

class TKarteiDatabase;

void RunAfterCommit(TKarteiDatabase& database, std::function<void()> work);

// --- For TTableTransaction ---

void BeginDeferredWork(TKarteiDatabase& database);
// What has been left until then.
std::vector<std::function<void()>> EndDeferredWork(TKarteiDatabase& database);
