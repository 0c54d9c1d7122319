#include "base/SystemCalls.h"

#include "base/LongPathWindows.h"
#include "base/Text.h"

#include <algorithm>
#include <atomic>
#include <iterator>
#include <windows.h>

int SystemCodePage() {
    return static_cast<int>(GetACP());
}

int SystemLanguageOrGerman() {
    return static_cast<int>(GetSystemDefaultLCID());
}

std::tm ToLocalTime(std::time_t time) {
    std::tm local = {};
    localtime_s(&local, &time);
    return local;
}

std::string SystemComputerName() {
    wchar_t name[MAX_COMPUTERNAME_LENGTH + 1];
    DWORD length = MAX_COMPUTERNAME_LENGTH + 1;
    if (!GetComputerNameW(name, &length)) return {};
    return UnicodeToUtf8(std::u16string(name, name + length));
}

std::uint32_t SystemProcessID() {
    return GetCurrentProcessId();
}

std::uint32_t SystemThreadID() {
    return GetCurrentThreadId();
}

std::int64_t SystemUptime() {
    return static_cast<std::int64_t>(GetTickCount64());
}

// Tests whether the drive or server answers, by looking for a file that doesn't exist. Each call
// uses a new file name, since Windows caches which files are missing. A fixed disk always counts as
// answering, even if it has to spin up first.
bool WaitForStorageAnswer(const std::string& folder) {
    const std::u16string root = Utf8ToUnicode(folder.substr(0, 2) + '\\');
    if (GetDriveTypeW(std::wstring(root.begin(), root.end()).c_str()) == DRIVE_FIXED) return true;
    static std::atomic<std::uint64_t> number = GetTickCount64();
    const std::u16string name = Utf8ToUnicode(folder + '~' + std::to_string(++number));
    if (GetFileAttributesW(LongPath({name.begin(), name.end()}).c_str()) != INVALID_FILE_ATTRIBUTES)
        return true;
    const DWORD answers[] = {ERROR_FILE_NOT_FOUND, ERROR_PATH_NOT_FOUND, ERROR_ACCESS_DENIED,
                             ERROR_INVALID_NAME};
    return std::ranges::count(answers, GetLastError()) > 0;
}

// Yields instead of sleeping, since the shortest sleep on Windows lasts some milliseconds.
void YieldThread() {
    if (!SwitchToThread()) Sleep(0);
}
