// Lists by club print the teams without a club, or with a deleted one, as one group.
#pragma once

#include "data/race/Race.h"
#include "data/schema/OLTables.h"
#include "framework/basics/ZNML.h"

constexpr int NoClubGroupNr = BckClubNr + 1; // never stored, and never shown
constexpr auto NoClubGroupText = "- ohne Verein -";

inline int ListClubNr(const TRaceClub& club) {
    return club.IsKnown ? club.ClubNr : NoClubGroupNr;
}

inline QString ListClubText(const TRaceClub& club) {
    return club.IsKnown ? club.Text(true) : MLText(NoClubGroupText);
}
