#include "support/engine/DiskLimit.h"

#include <csignal>
#include <sys/resource.h>

static std::uint64_t SetLimit(std::uint64_t bytes) {
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    const std::uint64_t before = limit.rlim_cur;
    limit.rlim_cur = bytes;
    setrlimit(RLIMIT_FSIZE, &limit);
    return before;
}

TDiskLimit::TDiskLimit(std::uint64_t bytes) {
    std::signal(SIGXFSZ, SIG_IGN);
    FBefore = SetLimit(bytes);
}

TDiskLimit::~TDiskLimit() {
    SetLimit(FBefore);
}
