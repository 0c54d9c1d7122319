// The test program calls the functions defined here instead of the system's functions with the same
// names.

#include "support/engine/FileCalls.h"

#include <cerrno>
#include <csignal>
#include <cstdarg>
#include <dlfcn.h>
#include <fcntl.h>
#include <filesystem>
#include <mutex>
#include <unistd.h>
#include <utility>

namespace {

std::function<TFileCalls::TFate(const TFileCall&)>* decision = nullptr;
TFileCalls::TScope watched = TFileCalls::Changes;
std::recursive_mutex deciding;

template <class TFunction>
TFunction* OfSystem(const char* name) {
    return reinterpret_cast<TFunction*>(dlsym(RTLD_NEXT, name));
}

std::filesystem::path PathOf(int file) {
    return std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file));
}

std::filesystem::path PathOf(const char* name) {
    return name;
}

template <class TFile, class TWhole, class THalf>
auto Call(TFileCall::TKind kind, TFile file, TWhole whole, THalf half) -> decltype(whole()) {
    const bool isChange = kind != TFileCall::Read && kind != TFileCall::Lock;
    if (!decision || (!isChange && watched == TFileCalls::Changes)) return whole();
    const auto path = PathOf(file);
    const TFileCalls::TFate fate = [&] {
        const std::lock_guard oneByOne(deciding); // files are flushed on several threads
        return (*decision)({kind, path.filename().string()});
    }();
    if (fate == TFileCalls::Pass) return whole();
    if (fate != TFileCalls::Fail) half();
    if (fate == TFileCalls::DieHalfway) raise(SIGKILL);
    errno = EIO;
    return -1;
}

} // namespace

TFileCalls::TFileCalls(std::function<TFate(const TFileCall& call)> decide, TScope scope) {
    watched = scope;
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

extern "C" ssize_t pread(int file, void* bytes, size_t count, off_t position) {
    static const auto read = OfSystem<decltype(pread)>("pread");
    return Call(
        TFileCall::Read, file, [&] { return read(file, bytes, count, position); }, [] {});
}

extern "C" int fcntl(int file, int command, ...) {
    static const auto control = OfSystem<decltype(fcntl)>("fcntl");
    va_list arguments;
    va_start(arguments, command);
    void* const argument = va_arg(arguments, void*);
    va_end(arguments);
    const auto whole = [&] { return control(file, command, argument); };
    return command == F_OFD_SETLK ? Call(TFileCall::Lock, file, whole, [] {}) : whole();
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

extern "C" int renameat2(int folder, const char* name, int newFolder, const char* newName,
                         unsigned flags) noexcept {
    static const auto move =
        OfSystem<int(int, const char*, int, const char*, unsigned)>("renameat2");
    return Call(
        TFileCall::Rename, name, [&] { return move(folder, name, newFolder, newName, flags); },
        [] {});
}
