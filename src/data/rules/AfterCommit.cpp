#include "data/rules/AfterCommit.h"

#include <map>

namespace {

using TWork = std::vector<std::function<void()>>;

// Has an entry for each database with an open transaction.
std::map<TKarteiDatabase*, TWork>& DeferredWorkByDatabase() {
    static std::map<TKarteiDatabase*, TWork> open;
    return open;
}

} // namespace

void RunAfterCommit(TKarteiDatabase& database, std::function<void()> work) {
    const auto open = DeferredWorkByDatabase().find(&database);
    if (open == DeferredWorkByDatabase().end()) return work();
    open->second.push_back(std::move(work));
}

void BeginDeferringWork(TKarteiDatabase& database) {
    DeferredWorkByDatabase()[&database].clear();
}

std::vector<std::function<void()>> EndDeferringWork(TKarteiDatabase& database) {
    const auto open = DeferredWorkByDatabase().extract(&database);
    return open ? open.mapped() : TWork();
}
