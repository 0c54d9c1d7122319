#include "base/SystemCalls.h"

#include <cerrno>
#include <chrono>
#include <thread>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

int SystemCodePage() {
    return 0;
}

int SystemLanguageOrGerman() {
    const int german = 1031;
    return german;
}

std::tm ToLocalTime(std::time_t time) {
    std::tm local = {};
    localtime_r(&time, &local);
    return local;
}

std::string SystemComputerName() {
    char name[256] = {};
    gethostname(name, sizeof name - 1);
    return std::string(name).substr(0, 15);
}

std::uint32_t SystemProcessID() {
    return static_cast<std::uint32_t>(getpid());
}

std::uint32_t SystemThreadID() {
    return static_cast<std::uint32_t>(gettid());
}

std::int64_t SystemUptime() {
    timespec time = {};
    clock_gettime(CLOCK_BOOTTIME, &time);
    return std::int64_t(time.tv_sec) * 1000 + time.tv_nsec / 1000000;
}

bool WaitForStorageAnswer(const std::string& folder) {
    struct statx info;
    const char* const name = folder.empty() ? "." : folder.c_str();
    return statx(AT_FDCWD, name, AT_STATX_FORCE_SYNC, STATX_BASIC_STATS, &info) == 0 ||
           errno == ENOENT || errno == ENOTDIR || errno == EACCES || errno == EPERM;
}

// Sleeps instead of yielding, so that a loop that waits for another PC's lock doesn't keep a
// processor busy.
void YieldThread() {
    std::this_thread::sleep_for(std::chrono::microseconds(50));
}
