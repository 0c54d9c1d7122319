// What the layers without Qt ask of the system, beside files.
#pragma once

#include <cstdint>
#include <ctime>
#include <string>

int SystemCodePage(); // of 8-bit texts; 0 where the system has none of its own
int SystemLanguage(); // its number for language and country
std::tm ToLocalTime(std::time_t time);
std::string SystemComputerName(); // UTF-8
std::uint32_t SystemProcessID();
std::uint32_t SystemThreadID(); // of the calling thread
// Milliseconds since the system has started, with the time that it slept: nobody can set this
// clock.
std::int64_t SystemUptime();
// Asks for the folder where it lies, whatever the system remembers of it; that may take minutes.
// False when nobody there answers.
bool IsFolderReached(const std::string& folder);
void GiveWay(); // lets others work for a moment, while this thread waits for something
