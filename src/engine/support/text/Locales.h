// The locales that a table can have, and their names.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace kartei {

struct TKarteiLocale {
    int ID;                // Windows' number
    std::string Name;      // "German (Germany)", 8-bit text
    std::string ShortName; // "DEU"
};

// Returns all locales by name. The first entry, "ANSI Standard", means no locale.
const std::vector<TKarteiLocale>& GetLocales();

// Names are compared without letter case. An unknown name gives 0, an unknown number an empty name.
bool IsValidLocaleConstant(std::string_view name);
int ConvertLocaleConstantToID(std::string_view name);
std::string ConvertIDToLocaleConstant(int localeID);

// Returns the default locale of new tables: the system's on Windows, German (Germany) elsewhere.
int DefaultLocaleID();

} // namespace kartei
