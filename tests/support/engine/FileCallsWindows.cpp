// Defines the __imp_ variables of the system's file functions. The linker prefers these variables
// to those of the import libraries, so the program's file calls come here.

#include "support/engine/DiskLimit.h"
#include "support/engine/FileCalls.h"

#include <algorithm>
#include <filesystem>
#include <mutex>
#include <utility>
#include <windows.h>

namespace {

std::function<TFileCalls::TFate(const TFileCall&)>* decision = nullptr;
TFileCalls::TScope watched = TFileCalls::Changes;
std::recursive_mutex deciding;
std::uint64_t diskLimit = UINT64_MAX;

template <class TFunction>
TFunction OfSystem(TFunction, const char* name) {
    return reinterpret_cast<TFunction>(
        reinterpret_cast<void*>(GetProcAddress(GetModuleHandleW(L"kernel32"), name)));
}

std::string NameOf(HANDLE file) {
    wchar_t name[MAX_PATH] = L"";
    GetFinalPathNameByHandleW(file, name, MAX_PATH, 0);
    return std::filesystem::path(name).filename().string();
}

template <class TWhole, class THalf>
BOOL Call(TFileCall::TKind kind, HANDLE file, TWhole whole, THalf half) {
    const bool isChange = kind != TFileCall::Read && kind != TFileCall::Lock;
    if (!decision || (!isChange && watched == TFileCalls::Changes)) return whole();
    const TFileCalls::TFate fate = [&] {
        const std::lock_guard oneByOne(deciding); // files are flushed on several threads
        return (*decision)({kind, NameOf(file)});
    }();
    if (fate == TFileCalls::Pass) return whole();
    if (fate != TFileCalls::Fail) half();
    if (fate == TFileCalls::DieHalfway) TerminateProcess(GetCurrentProcess(), 9);
    SetLastError(ERROR_IO_DEVICE);
    return FALSE;
}

BOOL IsFull() {
    SetLastError(ERROR_DISK_FULL);
    return FALSE;
}

BOOL WINAPI OurWriteFile(HANDLE file, LPCVOID bytes, DWORD count, LPDWORD done,
                         LPOVERLAPPED place) {
    static const auto write = OfSystem(&OurWriteFile, "WriteFile");
    const auto whole = [&] {
        if (!place) return write(file, bytes, count, done, place);
        const std::uint64_t start = std::uint64_t{place->OffsetHigh} << 32 | place->Offset;
        if (start + count <= diskLimit) return write(file, bytes, count, done, place);
        const std::uint64_t fitting = diskLimit - std::min(start, diskLimit);
        if (fitting > 0) write(file, bytes, static_cast<DWORD>(fitting), done, place);
        return IsFull();
    };
    return Call(TFileCall::Write, file, whole, [&] { write(file, bytes, count / 2, done, place); });
}

BOOL WINAPI OurReadFile(HANDLE file, LPVOID bytes, DWORD count, LPDWORD done, LPOVERLAPPED place) {
    static const auto read = OfSystem(&OurReadFile, "ReadFile");
    return Call(
        TFileCall::Read, file, [&] { return read(file, bytes, count, done, place); }, [] {});
}

BOOL WINAPI OurLockFileEx(HANDLE file, DWORD flags, DWORD zero, DWORD low, DWORD high,
                          LPOVERLAPPED place) {
    static const auto lock = OfSystem(&OurLockFileEx, "LockFileEx");
    return Call(
        TFileCall::Lock, file, [&] { return lock(file, flags, zero, low, high, place); }, [] {});
}

BOOL WINAPI OurSetInformation(HANDLE file, FILE_INFO_BY_HANDLE_CLASS kind, LPVOID info,
                              DWORD size) {
    static const auto set = OfSystem(&OurSetInformation, "SetFileInformationByHandle");
    const auto whole = [&] {
        const auto* end = static_cast<const FILE_END_OF_FILE_INFO*>(info);
        const bool isTooLong = kind == FileEndOfFileInfo &&
                               static_cast<std::uint64_t>(end->EndOfFile.QuadPart) > diskLimit;
        return isTooLong ? IsFull() : set(file, kind, info, size);
    };
    switch (kind) {
    case FileEndOfFileInfo:
        return Call(TFileCall::Truncate, file, whole, [] {});
    case FileRenameInfo:
        return Call(TFileCall::Rename, file, whole, [] {});
    default:
        return whole();
    }
}

BOOL WINAPI OurFlushFileBuffers(HANDLE file) {
    static const auto flush = OfSystem(&OurFlushFileBuffers, "FlushFileBuffers");
    return Call(
        TFileCall::Flush, file, [&] { return flush(file); }, [] {});
}

} // namespace

extern "C" {
extern const auto __imp_WriteFile = &OurWriteFile;
extern const auto __imp_ReadFile = &OurReadFile;
extern const auto __imp_LockFileEx = &OurLockFileEx;
extern const auto __imp_SetFileInformationByHandle = &OurSetInformation;
extern const auto __imp_FlushFileBuffers = &OurFlushFileBuffers;
}

TFileCalls::TFileCalls(std::function<TFate(const TFileCall& call)> decide, TScope scope) {
    watched = scope;
    decision = new std::function(std::move(decide));
}

TFileCalls::~TFileCalls() {
    delete std::exchange(decision, nullptr);
}

TDiskLimit::TDiskLimit(std::uint64_t bytes) : FBefore(std::exchange(diskLimit, bytes)) {}

TDiskLimit::~TDiskLimit() {
    diskLimit = FBefore;
}
