// Defines functions with the names of system functions. The program calls these instead. They count
// the calls and forward them to the system.

#include "FileCalls.h"

#include <atomic>
#include <chrono>
#include <cstdarg>
#include <cstdlib>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace {

// Counts file calls by standing in for the system's functions. Each one passes its arguments to
// Counted, which adds one to the shared counter and calls the system's function of the same name.
// The total only grows, so a measurement needs the difference of two readings.
std::atomic<std::int64_t> callCount = 0;

template <auto& Function, class... TArguments>
auto Counted(const char* name, TArguments... arguments) {
    // RTLD_NEXT skips the definitions in this program; without it, the call could come back to
    // Counted without end. Each instantiation keeps its own pointer, looked up on first use.
    static const auto ofSystem = reinterpret_cast<decltype(&Function)>(dlsym(RTLD_NEXT, name));
    callCount.fetch_add(1, std::memory_order_relaxed);
    return ofSystem(arguments...);
}

} // namespace

std::int64_t FileCallCount() {
    return callCount;
}

extern "C" ssize_t pread(int file, void* bytes, size_t count, off_t position) {
    return Counted<pread>("pread", file, bytes, count, position);
}

extern "C" ssize_t pwrite(int file, const void* bytes, size_t count, off_t position) {
    return Counted<pwrite>("pwrite", file, bytes, count, position);
}

extern "C" int fsync(int file) {
    static const char* const delay = std::getenv("QV_FLUSH_MS");
    if (delay) std::this_thread::sleep_for(std::chrono::milliseconds(std::atoi(delay)));
    return Counted<fsync>("fsync", file);
}

extern "C" int statx(int file, const char* path, int flags, unsigned mask,
                     struct statx* info) noexcept {
    return Counted<statx>("statx", file, path, flags, mask, info);
}

extern "C" int fcntl(int file, int command, ...) {
    va_list arguments;
    va_start(arguments, command);
    void* const argument = va_arg(arguments, void*);
    va_end(arguments);
    return Counted<fcntl>("fcntl", file, command, argument);
}
