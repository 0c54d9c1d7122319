// Programs on other systems don't see Windows' sharing modes. So each user of a file also locks the
// byte that those programs lock (SysOpenByte).
//
// On Windows, other users can't read or write a locked byte. SysOpenByte is behind the file's end,
// so its lock disturbs nobody.

#include "base/LongPathWindows.h"
#include "base/Text.h"
#include "engine/files/PrivateFile.h"
#include "engine/files/SysFileParts.h"
#include "engine/support/errors/ErrorCodes.h"

#include <algorithm>
#include <utility>
#include <windows.h>

namespace kartei {

namespace {

const int MaxAttempts = 10; // to open a file that others rename, delete or create meanwhile

// Virus scanners and indexing open every new file for a moment, so opening is retried.
const int ForeignAttempts = 50;
const DWORD ForeignPause = 20; // milliseconds

const DWORD ShareAll = FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE;

std::wstring WidePath(const std::string& name) {
    const std::u16string text = Utf8ToUnicode(name);
    return LongPath({text.begin(), text.end()});
}

HANDLE ToHandle(TSysFile file) {
    return reinterpret_cast<HANDLE>(file);
}

bool SetLastErrorAndFail(DWORD error) {
    SetLastError(error);
    return false;
}

// A file handle that closes itself unless it is released. Closing doesn't change the last error.
class TOpenedFile {
public:
    explicit TOpenedFile(HANDLE file = INVALID_HANDLE_VALUE) : FFile(file) {}
    TOpenedFile(TOpenedFile&& other) : FFile(std::exchange(other.FFile, INVALID_HANDLE_VALUE)) {}
    ~TOpenedFile() {
        const DWORD error = GetLastError();
        if (FFile != INVALID_HANDLE_VALUE) CloseHandle(FFile);
        SetLastError(error);
    }

    explicit operator bool() const { return FFile != INVALID_HANDLE_VALUE; }
    HANDLE Get() const { return FFile; }
    TSysFile Release() {
        return reinterpret_cast<TSysFile>(std::exchange(FFile, INVALID_HANDLE_VALUE));
    }

private:
    HANDLE FFile;
};

OVERLAPPED OverlappedAt(std::int64_t position) {
    OVERLAPPED place = {};
    place.Offset = static_cast<DWORD>(position);
    place.OffsetHigh = static_cast<DWORD>(position >> 32);
    return place;
}

// For an exclusive lock, the file must be open for writing. Otherwise, a server that doesn't run
// Windows grants only a shared lock.
bool LockOpenByte(HANDLE file, bool exclusive) {
    OVERLAPPED place = OverlappedAt(SysOpenByte);
    return LockFileEx(file, LOCKFILE_FAIL_IMMEDIATELY | (exclusive ? LOCKFILE_EXCLUSIVE_LOCK : 0),
                      0, 1, 0, &place);
}

struct TWish {
    DWORD Access = GENERIC_READ;
    bool Exclusive = false;
    DWORD Disposition = OPEN_EXISTING;
    DWORD Flags = FILE_ATTRIBUTE_NORMAL;
};

// Locks the file's SysOpenByte. Child processes don't inherit the handle.
TOpenedFile OpenAndLock(const std::wstring& name, const TWish& wish) {
    const DWORD share = wish.Exclusive ? 0 : FILE_SHARE_READ | FILE_SHARE_WRITE;
    TOpenedFile file(CreateFileW(name.c_str(), wish.Access, share, nullptr, wish.Disposition,
                                 wish.Flags, nullptr));
    return file && LockOpenByte(file.Get(), wish.Exclusive) ? std::move(file) : TOpenedFile();
}

// Returns whether the file is in use only by programs that don't lock its SysOpenByte, such as
// virus scanners. Locks the byte meanwhile, so that other users can't open the file.
bool IsUsedOnlyByForeignPrograms(const std::wstring& name) {
    for (const DWORD access : {GENERIC_READ | GENERIC_WRITE, GENERIC_READ}) {
        const TOpenedFile file(
            CreateFileW(name.c_str(), access, ShareAll, nullptr, OPEN_EXISTING, 0, nullptr));
        if (file) return LockOpenByte(file.Get(), true);
    }
    return false;
}

// Call this after locking a byte of the file. Returns false if the file was renamed, deleted or
// replaced before that, as programs on the server itself can do.
bool IsStillNamed(HANDLE file, const std::wstring& name) {
    const TOpenedFile again(
        CreateFileW(name.c_str(), 0, ShareAll, nullptr, OPEN_EXISTING, 0, nullptr));
    BY_HANDLE_FILE_INFORMATION opened, named;
    if (!again) return GetLastError() != ERROR_FILE_NOT_FOUND;
    return !GetFileInformationByHandle(file, &opened) ||
           !GetFileInformationByHandle(again.Get(), &named) ||
           (opened.nFileIndexLow == named.nFileIndexLow &&
            opened.nFileIndexHigh == named.nFileIndexHigh);
}

TOpenedFile Open(const std::string& path, const TWish& wish) {
    const std::wstring name = WidePath(path);
    const bool isOnNetwork = SysIsOnNetwork(path);
    for (int attempt = 1;; ++attempt) {
        TOpenedFile file = OpenAndLock(name, wish);
        if (file) {
            if (!isOnNetwork || attempt >= MaxAttempts || IsStillNamed(file.Get(), name))
                return file;
            continue;
        }
        const DWORD error = GetLastError();
        const bool isBriefly = error == ERROR_LOCK_VIOLATION
                                   ? attempt < MaxAttempts && !wish.Exclusive
                                   : error == ERROR_SHARING_VIOLATION &&
                                         attempt < ForeignAttempts &&
                                         IsUsedOnlyByForeignPrograms(name);
        if (!isBriefly) return SetLastError(error), TOpenedFile();
        Sleep(error == ERROR_LOCK_VIOLATION ? 1 : ForeignPause);
    }
}

// Opens the file exclusively. On a share this needs the right to write it: see LockOpenByte().
TOpenedFile OpenToRenameOrDelete(const std::string& path) {
    const auto open = [&](DWORD access) {
        return Open(path, {.Access = access | DELETE,
                           .Exclusive = true,
                           .Flags = FILE_ATTRIBUTE_NORMAL | FILE_FLAG_WRITE_THROUGH});
    };
    TOpenedFile file = open(GENERIC_READ | GENERIC_WRITE);
    if (file || GetLastError() != ERROR_ACCESS_DENIED) return file;
    if (!SysIsOnNetwork(path)) return open(GENERIC_READ);
    SetLastError(ERROR_ACCESS_DENIED);
    return file;
}

DWORD Attributes(bool temporary, bool hidden) {
    const DWORD attributes =
        (temporary ? FILE_ATTRIBUTE_TEMPORARY : 0) | (hidden ? FILE_ATTRIBUTE_HIDDEN : 0);
    return attributes ? attributes : FILE_ATTRIBUTE_NORMAL;
}

// Never replaces a file.
bool RenameOpened(HANDLE file, const std::wstring& newName) {
    const std::size_t length = newName.size() * sizeof(wchar_t);
    std::vector<std::uint8_t> buffer(sizeof(FILE_RENAME_INFO) + length);
    auto* info = reinterpret_cast<FILE_RENAME_INFO*>(buffer.data());
    info->FileNameLength = static_cast<DWORD>(length);
    std::copy(newName.begin(), newName.end(), info->FileName);
    return SetFileInformationByHandle(file, FileRenameInfo, info,
                                      static_cast<DWORD>(buffer.size()));
}

} // namespace

std::string PathAsOnDisk(const std::string& path) {
    return BackToForwardSlashes(path); // the system ignores letter case itself
}

TSysFile SysOpenFile(const std::string& name, bool readOnly, bool exclusive, bool temporary,
                     bool hidden) {
    return Open(name, {.Access = readOnly ? GENERIC_READ : GENERIC_READ | GENERIC_WRITE,
                       .Exclusive = exclusive,
                       .Flags = Attributes(temporary, hidden)})
        .Release();
}

// Opens the file before emptying it, so that a file in use keeps its contents.
TSysFile SysCreateFile(const std::string& name, bool temporary, bool hidden) {
    if (SysFileReadOnly(name) == 1) return SetLastErrorAndFail(ERROR_ACCESS_DENIED), InvalidSysFile;
    TOpenedFile file = Open(name, {.Access = GENERIC_READ | GENERIC_WRITE,
                                   .Exclusive = true,
                                   .Disposition = OPEN_ALWAYS,
                                   .Flags = Attributes(temporary, hidden)});
    const auto handle = reinterpret_cast<TSysFile>(file.Get());
    const bool isEmpty = file && (SysFileSize(handle) == 0 || SysTruncateFile(handle, 0));
    return isEmpty ? file.Release() : InvalidSysFile;
}

// On Windows, the folder's rights determine who may read the file.
TSysFile SysCreatePrivateFile(const std::string& name) {
    return Open(name, {.Access = GENERIC_READ | GENERIC_WRITE,
                       .Exclusive = true,
                       .Disposition = CREATE_NEW})
        .Release();
}

bool SysCloseFile(TSysFile file) {
    return CloseHandle(ToHandle(file));
}

int SysReadFile(TSysFile file, std::int64_t position, void* buffer, int count) {
    OVERLAPPED place = OverlappedAt(position);
    DWORD done = 0;
    if (ReadFile(ToHandle(file), buffer, count, &done, &place)) return static_cast<int>(done);
    return GetLastError() == ERROR_HANDLE_EOF ? 0 : -1;
}

int SysWriteFile(TSysFile file, std::int64_t position, const void* buffer, int count) {
    OVERLAPPED place = OverlappedAt(position);
    DWORD done = 0;
    const BOOL written = WriteFile(ToHandle(file), buffer, count, &done, &place);
    return written ? static_cast<int>(done) : -1;
}

std::int64_t SysFileSize(TSysFile file) {
    LARGE_INTEGER size;
    return GetFileSizeEx(ToHandle(file), &size) ? size.QuadPart : -1;
}

bool SysTruncateFile(TSysFile file, std::int64_t size) {
    FILE_END_OF_FILE_INFO end;
    end.EndOfFile.QuadPart = size;
    return SetFileInformationByHandle(ToHandle(file), FileEndOfFileInfo, &end, sizeof end);
}

bool SysFlushFile(TSysFile file) {
    // A file that is opened only for reading has nothing to flush.
    return FlushFileBuffers(ToHandle(file)) || GetLastError() == ERROR_ACCESS_DENIED;
}

bool SysIsReplaced(TSysFile, const std::string&) {
    return false;
}

bool SysIsDiskPulledOut(TSysFile, const std::string&) {
    return false; // reads fail, too
}

bool SysLockFile(TSysFile file, std::int64_t offset, std::int64_t length) {
    OVERLAPPED place = OverlappedAt(offset);
    return LockFileEx(ToHandle(file), LOCKFILE_EXCLUSIVE_LOCK | LOCKFILE_FAIL_IMMEDIATELY, 0,
                      static_cast<DWORD>(length), static_cast<DWORD>(length >> 32), &place);
}

bool SysUnlockFile(TSysFile file, std::int64_t offset, std::int64_t length) {
    OVERLAPPED place = OverlappedAt(offset);
    return UnlockFileEx(ToHandle(file), 0, static_cast<DWORD>(length),
                        static_cast<DWORD>(length >> 32), &place);
}

bool SysFileExists(const std::string& name) {
    const DWORD attributes = GetFileAttributesW(WidePath(name).c_str());
    return attributes != INVALID_FILE_ATTRIBUTES &&
           (!(attributes & FILE_ATTRIBUTE_DIRECTORY) || SetLastErrorAndFail(ERROR_FILE_NOT_FOUND));
}

int SysFileReadOnly(const std::string& name) {
    const DWORD attributes = GetFileAttributesW(WidePath(name).c_str());
    if (attributes == INVALID_FILE_ATTRIBUTES) return -1;
    return attributes & FILE_ATTRIBUTE_READONLY ? 1 : 0;
}

std::vector<std::string> SysFileNames(const std::string& folder) {
    const DWORD others = FILE_ATTRIBUTE_DIRECTORY | FILE_ATTRIBUTE_HIDDEN | FILE_ATTRIBUTE_SYSTEM;
    std::vector<std::string> names;
    WIN32_FIND_DATAW entry;
    const HANDLE search = FindFirstFileW(WidePath(folder + '*').c_str(), &entry);
    if (search == INVALID_HANDLE_VALUE) return names;
    do {
        const std::wstring_view name = entry.cFileName;
        if (!(entry.dwFileAttributes & others))
            names.push_back(UnicodeToUtf8(std::u16string(name.begin(), name.end())));
    } while (FindNextFileW(search, &entry));
    FindClose(search);
    return names;
}

bool SysDeleteFile(const std::string& name) {
    const TOpenedFile file = OpenToRenameOrDelete(name);
    FILE_DISPOSITION_INFO info = {TRUE};
    return file && SetFileInformationByHandle(file.Get(), FileDispositionInfo, &info, sizeof info);
}

bool SysRenameFile(const std::string& name, const std::string& newName) {
    const std::wstring target = WidePath(newName);
    {
        const TOpenedFile file = OpenToRenameOrDelete(name);
        if (!file) return false;
        if (RenameOpened(file.Get(), target)) return true;
        if (GetLastError() != ERROR_NOT_SAME_DEVICE) return false;
    }
    return MoveFileExW(WidePath(name).c_str(), target.c_str(),
                       MOVEFILE_COPY_ALLOWED | MOVEFILE_WRITE_THROUGH);
}

bool SysRenameAndReplace(const std::string& name, const std::string& newName) {
    return MoveFileExW(WidePath(name).c_str(), WidePath(newName).c_str(),
                       MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH);
}

bool SysFlushFolder(const std::string&) {
    return true; // not needed, since the functions that rename files write to the disk at once
}

bool SysIsOnNetwork(const std::string& folder) {
    return BackToForwardSlashes(folder).starts_with("//") ||
           GetDriveTypeW(WidePath(folder.substr(0, 3)).c_str()) == DRIVE_REMOTE;
}

// On Windows, files inherit the access rights of their folder.
void SysCopyMergedRights(const std::string&, const std::vector<std::string>&, bool) {}

bool SysFolderAnswers(TFolderAnswer& folder) {
    return folder.Answers() || SetLastErrorAndFail(ERROR_SEM_TIMEOUT);
}

int SysLastError() {
    return static_cast<int>(GetLastError());
}

bool SysIsInUse(int systemError) {
    return systemError == ERROR_SHARING_VIOLATION || systemError == ERROR_LOCK_VIOLATION;
}

TKarteiErrorCode SysErrorToEngineError(int systemError) {
    switch (systemError) {
    case ERROR_FILE_NOT_FOUND:
    case ERROR_PATH_NOT_FOUND:
    case ERROR_INVALID_NAME: // contains a character that names can't have, such as "*"
        return KARTEI_OSENOENT;
    case ERROR_TOO_MANY_OPEN_FILES:
        return KARTEI_OSEMFILE;
    case ERROR_ACCESS_DENIED:
    case ERROR_SHARING_VIOLATION:
    case ERROR_LOCK_VIOLATION:
    case ERROR_NETWORK_ACCESS_DENIED:
    case ERROR_ALREADY_EXISTS:
    case ERROR_FILE_EXISTS:
        return KARTEI_OSEACCES;
    case ERROR_INVALID_HANDLE:
        return KARTEI_OSEBADF;
    case ERROR_NOT_ENOUGH_MEMORY:
    case ERROR_OUTOFMEMORY:
        return KARTEI_OSENOMEM;
    case ERROR_INVALID_DRIVE:
        return KARTEI_OSENODEV;
    case ERROR_NOT_SAME_DEVICE:
        return KARTEI_OSENOTSAM;
    default:
        return KARTEI_OSUNKNOWN;
    }
}

} // namespace kartei
