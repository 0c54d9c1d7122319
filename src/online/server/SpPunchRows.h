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

// Returns the latest stored time with the team, leg, type and code of `punch`. With onlyThisCard,
// the card must match too, for legs with several runners.
std::optional<int> LastSpPunchZeit(TKarteiTable& spPunchDB, const TSpPunch& punch,
                                   bool onlyThisCard);
// Appends a row for a punch that isn't forwarded yet. Post it with PostWithNewIdNr().
void AppendUnpostedSpPunch(TKarteiTable& spPunchDB, const TSpPunch& punch);
