// A full disk: as long as it lives no file of this process can grow beyond so many bytes.
#pragma once

#include <csignal>
#include <sys/resource.h>

class TDiskLimit {
public:
    explicit TDiskLimit(rlim_t bytes) {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &FBefore);
        const rlimit limit = {bytes, FBefore.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~TDiskLimit() { setrlimit(RLIMIT_FSIZE, &FBefore); }
    TDiskLimit(const TDiskLimit&) = delete;
    TDiskLimit& operator=(const TDiskLimit&) = delete;

private:
    rlimit FBefore = {};
};
