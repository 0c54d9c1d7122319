// The rows of SpPunch, for all who write them: the server, the reconciliation and the keyboard.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <optional>

struct TSpPunch {
    int StIdNr; // of the team
    int LNr;    // the leg, also of an extra runner
    int opTyp;
    int CodeNr;
    int ChipNr;
    int WKZeit;
};

// The latest time in the rows of that team, leg, type and code; where a leg has several runners, of
// that chip too. Null without a row.
std::optional<int> LastSpPunchZeit(TKarteiTable& spPunchDB, const TSpPunch& punch, bool byChip);
// A new row that isn't transferred, to be posted with PostWithNewIdNr.
void AppendSpPunch(TKarteiTable& spPunchDB, const TSpPunch& punch);
