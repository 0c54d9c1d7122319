// System calls for the layers that don't use Qt, except those for files.
#pragma once

#include <cstdint>
#include <ctime>
#include <string>

int SystemCodePage();         // for 8-bit texts; 0 if the system has none
int SystemLanguageOrGerman(); // Windows' number for language and country
std::tm ToLocalTime(std::time_t time);
std::string SystemComputerName(); // UTF-8
std::uint32_t SystemProcessID();
std::uint32_t SystemThreadID(); // of the calling thread
// Milliseconds since the system's start, including sleep. Setting the clock doesn't change them.
std::int64_t SystemUptime();
// Returns whether the folder's disk or server answers, even if the folder doesn't exist. Bypasses
// the system's caches, so the call may take minutes.
bool WaitForStorageAnswer(const std::string& folder);
void YieldThread(); // lets other threads run; for loops that wait
