#include "base/SystemCalls.h"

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

// The shortest sleep lasts some milliseconds here.
void GiveWay() {
    if (!SwitchToThread()) Sleep(0);
}
