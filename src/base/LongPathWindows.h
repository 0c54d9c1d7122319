// Paths of any length, for Windows' own functions.
#pragma once

#include <string>
#include <windows.h>

// One of 260 letters and more needs a mark at its start, and must be whole.
inline std::wstring LongPath(std::wstring path) {
    const DWORD size = GetFullPathNameW(path.c_str(), 0, nullptr, nullptr); // with the end's 0
    if (size <= MAX_PATH || path.starts_with(LR"(\\?\)")) return path;
    std::wstring whole(size, L'\0');
    whole.resize(GetFullPathNameW(path.c_str(), size, whole.data(), nullptr));
    return whole.starts_with(LR"(\\)") ? LR"(\\?\UNC)" + whole.substr(1) : LR"(\\?\)" + whole;
}
