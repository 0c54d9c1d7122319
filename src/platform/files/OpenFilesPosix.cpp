#include "platform/files/OpenFiles.h"

#include <algorithm>
#include <climits>
#include <fcntl.h>
#include <sys/resource.h>

static constexpr int Reserve = 200; // file handles; copying a competition needs about 100

// The system assigns the lowest free file handles. So free ones are found soonest from the highest
// handle down.
bool AreFileHandlesScarce() {
    rlimit limit{};
    getrlimit(RLIMIT_NOFILE, &limit);
    int file = static_cast<int>(std::min<rlim_t>(limit.rlim_cur, INT_MAX));
    int missing = std::min(Reserve, file / 2);
    while (missing > 0 && file > 0) {
        if (fcntl(--file, F_GETFD) < 0) --missing;
    }
    return missing > 0;
}
