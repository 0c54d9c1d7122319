#include "data/rules/AfterCommit.h"

#include <map>

namespace {

using TWork = std::vector<std::function<void()>>;

std::map<TKarteiDatabase*, TWork>& Open() { // deferred work by folder, while a transaction is open
    static std::map<TKarteiDatabase*, TWork> open;
    return open;
}

} // namespace

void RunAfterCommit(TKarteiDatabase& database, std::function<void()> work) {
    const auto open = Open().find(&database);
    if (open == Open().end()) return work();
    open->second.push_back(std::move(work));
}

void BeginDeferredWork(TKarteiDatabase& database) {
    Open()[&database].clear();
}

std::vector<std::function<void()>> EndDeferredWork(TKarteiDatabase& database) {
    const auto open = Open().extract(&database);
    return open ? open.mapped() : TWork();
}
