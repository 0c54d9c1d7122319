// The locales that a table can have, with the names under which people and SQL know them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace kartei {

struct TKarteiLocale {
    int ID;                // as Windows counts them
    std::string Name;      // "German (Germany)", 8-bit text
    std::string ShortName; // "DEU"
};

// By name, behind "ANSI Standard", which is no locale.
const std::vector<TKarteiLocale>& GetLocales();

// Letter case doesn't count in names. An unknown name is 0, an unknown number the empty name.
bool IsValidLocaleConstant(std::string_view name);
int ConvertLocaleConstantToID(std::string_view name);
std::string ConvertIDToLocaleConstant(int localeID);

// What new tables get unless somebody chose another: the system's locale on Windows, German
// (Germany) elsewhere.
int SystemLocaleID();

} // namespace kartei
