// Paths of any length, for Windows' own functions.
#pragma once

#include <string>
#include <windows.h>

// Adds the prefix "\\?\", which Windows demands for paths of 260 characters or more.
inline std::wstring LongPath(std::wstring path) {
    // The size includes the terminating 0.
    const DWORD size = GetFullPathNameW(path.c_str(), 0, nullptr, nullptr);
    if (size <= MAX_PATH || path.starts_with(LR"(\\?\)")) return path;
    std::wstring whole(size, L'\0');
    whole.resize(GetFullPathNameW(path.c_str(), size, whole.data(), nullptr));
    return whole.starts_with(LR"(\\)") ? LR"(\\?\UNC)" + whole.substr(1) : LR"(\\?\)" + whole;
}
