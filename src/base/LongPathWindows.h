// Paths of any length, for Windows' own functions.
#pragma once

#include <string>
#include <windows.h>

// Returns long paths (260 characters or more) with the prefix "\\?\" that Windows demands.
inline std::wstring LongPath(std::wstring path) {
    // The size includes the terminating 0.
    const DWORD size = GetFullPathNameW(path.c_str(), 0, nullptr, nullptr);
    if (size <= MAX_PATH || path.starts_with(LR"(\\?\)")) return path;
    std::wstring whole(size, L'\0');
    whole.resize(GetFullPathNameW(path.c_str(), size, whole.data(), nullptr));
    return whole.starts_with(LR"(\\)") ? LR"(\\?\UNC)" + whole.substr(1) : LR"(\\?\)" + whole;
}
