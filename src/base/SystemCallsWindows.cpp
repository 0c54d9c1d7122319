#include "base/SystemCalls.h"

#include "base/Text.h"

#include <windows.h>

int SystemCodePage() {
    return static_cast<int>(GetACP());
}

int SystemLanguage() {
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

// The shortest sleep lasts some milliseconds here.
void GiveWay() {
    if (!SwitchToThread()) Sleep(0);
}
