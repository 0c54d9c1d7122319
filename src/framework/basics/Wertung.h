// The result codes, with their numbers, ranks and texts.
//
// Tables, files and other PCs may contain other numbers, so code that reads them uses int.
#pragma once

#include <iterator>

namespace Wertung {

enum TCode : int {
    OK = 0,
    NichtAngetreten = 1,
    Aufgegeben = 2,
    Fehlstempel = 3,
    Disqu = 4, // also for a complete card without a finish punch
    ZeitUeberschritten = 5,
    Absolviert = 6,
    User1 = 7, // User1 to User3: the user chooses their texts
    User2 = 8,
    User3 = 9,
    AK = 10, // out of competition. Set by the team's AKKen, never chosen as a result
};
inline constexpr int Anzahl = AK; // officials choose from the codes below this number

struct TArt {
    const char* Wort; // key of the text table; null if the time is shown instead
    int Rang;         // order in result lists
    const char* IOF2; // in IOF XML 2.0.3
    const char* IOF3; // in IOF XML 3.0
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

constexpr const TArt* Art(int code) {
    return code >= 0 && code < int(std::size(Arten)) ? &Arten[code] : nullptr;
}

} // namespace Wertung
