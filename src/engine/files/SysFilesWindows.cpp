#ifdef _WIN32

#include "base/Text.h"
#include "engine/files/SysFiles.h"
#include "engine/support/ErrorCodes.h"

#include <algorithm>
#include <windows.h>

namespace kartei {

namespace {

std::wstring Wide(const std::string& name) {
    const std::u16string text = Utf8ToUnicode(name);
    return {text.begin(), text.end()};
}

HANDLE ToHandle(TSysFile file) {
    return reinterpret_cast<HANDLE>(file);
}

// Where a read, write or lock begins.
OVERLAPPED At(std::int64_t position) {
    OVERLAPPED place = {};
    place.Offset = static_cast<DWORD>(position);
    place.OffsetHigh = static_cast<DWORD>(position >> 32);
    return place;
}

DWORD Attributes(bool temporary, bool hidden) {
    const DWORD attributes =
        (temporary ? FILE_ATTRIBUTE_TEMPORARY : 0) | (hidden ? FILE_ATTRIBUTE_HIDDEN : 0);
    return attributes ? attributes : FILE_ATTRIBUTE_NORMAL;
}

// Without the right to inherit the handle.
TSysFile Open(const std::string& name, DWORD access, DWORD share, DWORD disposition,
              DWORD attributes) {
    return reinterpret_cast<TSysFile>(
        CreateFileW(Wide(name).c_str(), access, share, nullptr, disposition, attributes, nullptr));
}

} // namespace

std::string FindPath(const std::string& path) {
    return BackToForwardSlashes(path); // the system ignores letter case itself
}

TSysFile SysOpenFile(const std::string& name, bool readOnly, bool exclusive, bool temporary,
                     bool hidden) {
    return Open(name, readOnly ? GENERIC_READ : GENERIC_READ | GENERIC_WRITE,
                exclusive ? 0 : FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING,
                Attributes(temporary, hidden));
}

TSysFile SysCreateFile(const std::string& name, bool temporary, bool hidden) {
    return Open(name, GENERIC_READ | GENERIC_WRITE, 0, CREATE_ALWAYS,
                Attributes(temporary, hidden));
}

bool SysCloseFile(TSysFile file) {
    return CloseHandle(ToHandle(file));
}

int SysReadFile(TSysFile file, std::int64_t position, void* buffer, int count) {
    OVERLAPPED place = At(position);
    DWORD done = 0;
    if (ReadFile(ToHandle(file), buffer, count, &done, &place)) return static_cast<int>(done);
    return GetLastError() == ERROR_HANDLE_EOF ? 0 : -1;
}

int SysWriteFile(TSysFile file, std::int64_t position, const void* buffer, int count) {
    OVERLAPPED place = At(position);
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
    return FlushFileBuffers(ToHandle(file));
}

bool SysLockFile(TSysFile file, std::int64_t offset, std::int64_t length) {
    OVERLAPPED place = At(offset);
    return LockFileEx(ToHandle(file), LOCKFILE_EXCLUSIVE_LOCK | LOCKFILE_FAIL_IMMEDIATELY, 0,
                      static_cast<DWORD>(length), static_cast<DWORD>(length >> 32), &place);
}

bool SysUnlockFile(TSysFile file, std::int64_t offset, std::int64_t length) {
    OVERLAPPED place = At(offset);
    return UnlockFileEx(ToHandle(file), 0, static_cast<DWORD>(length),
                        static_cast<DWORD>(length >> 32), &place);
}

bool SysFileExists(const std::string& name) {
    const DWORD attributes = GetFileAttributesW(Wide(name).c_str());
    if (attributes == INVALID_FILE_ATTRIBUTES) return false;
    SetLastError(ERROR_FILE_NOT_FOUND);
    return !(attributes & FILE_ATTRIBUTE_DIRECTORY);
}

int SysFileReadOnly(const std::string& name) {
    const DWORD attributes = GetFileAttributesW(Wide(name).c_str());
    if (attributes == INVALID_FILE_ATTRIBUTES) return -1;
    return attributes & FILE_ATTRIBUTE_READONLY ? 1 : 0;
}

bool SysDeleteFile(const std::string& name) {
    return DeleteFileW(Wide(name).c_str());
}

bool SysRenameFile(const std::string& name, const std::string& newName) {
    return MoveFileExW(Wide(name).c_str(), Wide(newName).c_str(), MOVEFILE_COPY_ALLOWED);
}

bool SysFlushFolder(const std::string&) {
    return true; // folders can't be flushed here
}

bool SysIsOnNetwork(const std::string& folder) {
    return BackToForwardSlashes(folder).starts_with("//") ||
           GetDriveTypeW(Wide(folder.substr(0, 3)).c_str()) == DRIVE_REMOTE;
}

// Files inherit the rights of their folder.
void SysTakeRights(const std::string&, const std::vector<std::string>&, bool) {}

int SysLastError() {
    return static_cast<int>(GetLastError());
}

bool SysIsInUse(int systemError) {
    return systemError == ERROR_SHARING_VIOLATION || systemError == ERROR_LOCK_VIOLATION;
}

int SysErrorToEngineError(int systemError) {
    switch (systemError) {
    case ERROR_FILE_NOT_FOUND:
    case ERROR_PATH_NOT_FOUND:
        return KARTEI_OSENOENT;
    case ERROR_TOO_MANY_OPEN_FILES:
        return KARTEI_OSEMFILE;
    case ERROR_ACCESS_DENIED:
    case ERROR_SHARING_VIOLATION:
    case ERROR_NETWORK_ACCESS_DENIED:
    case ERROR_ALREADY_EXISTS:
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

std::string SysComputerName() {
    wchar_t name[MAX_COMPUTERNAME_LENGTH + 1];
    DWORD length = MAX_COMPUTERNAME_LENGTH + 1;
    if (!GetComputerNameW(name, &length)) return {};
    return UnicodeToUtf8(std::u16string(name, name + length));
}

std::uint32_t SysProcessID() {
    return GetCurrentProcessId();
}

std::uint32_t SysThreadID() {
    return GetCurrentThreadId();
}

} // namespace kartei

#endif
