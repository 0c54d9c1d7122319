#pragma once

#include "tables/engine/KarteiTable.h"

#include <optional>

struct TSpPunch {
    int StIdNr;
    int LNr; // 2 also for the extra runner 201
    int opTyp;
    int CodeNr;
    int ChipNr;
    int WKZeit;
};

// Returns the latest time stored for the team, leg, type and code of `punch`. If the leg has
// several runners, set onlyThisCard to find only punches of the same card.
std::optional<int> LastSpPunchZeit(TKarteiTable& spPunchDB, const TSpPunch& punch,
                                   bool onlyThisCard);
// Appends a row for `punch`, but doesn't post it: call PostWithNewIdNr().
void AppendUnpostedSpPunch(TKarteiTable& spPunchDB, const TSpPunch& punch);
