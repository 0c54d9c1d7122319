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
void GiveWay(); // lets others work for a moment, while this thread waits for something
