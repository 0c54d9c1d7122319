// The test program has functions with the names of the system's, and so these are called.

#include "support/engine/FileCalls.h"

#include <cerrno>
#include <csignal>
#include <dlfcn.h>
#include <filesystem>
#include <unistd.h>

namespace {

std::function<TFileCalls::TFate(const TFileCall&)>* decision = nullptr;

template <class TFunction>
TFunction* OfSystem(const char* name) {
    return reinterpret_cast<TFunction*>(dlsym(RTLD_NEXT, name));
}

template <class TWhole, class THalf>
auto Call(TFileCall::TKind kind, int file, TWhole whole, THalf half) -> decltype(whole()) {
    if (!decision) return whole();
    const auto path = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file));
    const TFileCalls::TFate fate = (*decision)({kind, path.filename().string()});
    if (fate == TFileCalls::Pass) return whole();
    if (fate != TFileCalls::Fail) half();
    if (fate == TFileCalls::DieHalfway) raise(SIGKILL);
    errno = EIO;
    return -1;
}

} // namespace

TFileCalls::TFileCalls(std::function<TFate(const TFileCall& call)> decide) {
    decision = new std::function(std::move(decide));
}

TFileCalls::~TFileCalls() {
    delete std::exchange(decision, nullptr);
}

extern "C" ssize_t pwrite(int file, const void* bytes, size_t count, off_t position) {
    static const auto write = OfSystem<decltype(pwrite)>("pwrite");
    return Call(
        TFileCall::Write, file, [&] { return write(file, bytes, count, position); },
        [&] { write(file, bytes, count / 2, position); });
}

extern "C" int ftruncate(int file, off_t size) noexcept {
    static const auto truncate = OfSystem<int(int, off_t)>("ftruncate");
    return Call(
        TFileCall::Truncate, file, [&] { return truncate(file, size); }, [] {});
}

extern "C" int fsync(int file) {
    static const auto flush = OfSystem<decltype(fsync)>("fsync");
    return Call(
        TFileCall::Flush, file, [&] { return flush(file); }, [] {});
}
