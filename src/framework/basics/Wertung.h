// The result codes: their numbers, ranks and words.
//
// Tables, files and other PCs have the numbers, and not all are of this list: whatever is read from
// there stays an int.
#pragma once

#include <iterator>

namespace Wertung {

enum TCode : int {
    OK = 0,
    NichtAngetreten = 1,
    Aufgegeben = 2,
    Fehlstempel = 3,
    Disqu = 4, // also of a complete card without its finish punch
    ZeitUeberschritten = 5,
    Absolviert = 6,
    User1 = 7, // people choose the words of these three
    User2 = 8,
    User3 = 9,
    AK = 10, // out of competition. The team's AKKen says it, and nobody chooses it as a result
};
inline constexpr int Anzahl = AK; // of those that officials choose from

struct TArt {
    const char* Wort; // key of the text table; null: the time is shown
    int Rang;         // in lists of results
    const char* IOF2; // in IOF XML 2.0.3
    const char* IOF3; // and 3.0
};

inline constexpr TArt Arten[] = {
    {"OK", 0, "OK", "OK"},
    {"N Ang", 6, "DidNotStart", "DidNotStart"},
    {"Aufg", 5, "DidNotFinish", "DidNotFinish"},
    {"Fehlst", 3, "MisPunch", "MissingPunch"},
    {"Disqu", 4, "Disqualified", "Disqualified"},
    {"ZeitUeb", 2, "OverTime", "OverTime"},
    {"Swe_Res_OK", 1, "6", "OverTime"},
    {"nc_User1", 7, "7", "Inactive"},
    {"nc_User2", 8, "8", "Inactive"},
    {"nc_User3", 9, "9", "Inactive"},
    {nullptr, 7, "NotCompeting", "NotCompeting"},
};
static_assert(std::size(Arten) == AK + 1);

// Null for a number that isn't one of them.
constexpr const TArt* Art(int code) {
    return code >= 0 && code < int(std::size(Arten)) ? &Arten[code] : nullptr;
}

} // namespace Wertung
