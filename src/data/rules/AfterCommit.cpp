#include "data/rules/AfterCommit.h"

#include <map>

namespace {

using TWork = std::vector<std::function<void()>>;

// Deferred work by folder, while a transaction is open.
std::map<TKarteiDatabase*, TWork>& DeferredWorkByFolder() {
    static std::map<TKarteiDatabase*, TWork> open;
    return open;
}

} // namespace

void RunAfterCommit(TKarteiDatabase& database, std::function<void()> work) {
    const auto open = DeferredWorkByFolder().find(&database);
    if (open == DeferredWorkByFolder().end()) return work();
    open->second.push_back(std::move(work));
}

void BeginDeferredWork(TKarteiDatabase& database) {
    DeferredWorkByFolder()[&database].clear();
}

std::vector<std::function<void()>> EndDeferredWork(TKarteiDatabase& database) {
    const auto open = DeferredWorkByFolder().extract(&database);
    return open ? open.mapped() : TWork();
}
