// Decides who made a punch if several runners are entered with the same card: on two legs of a
// team, or in two teams that run one after the other.
#pragma once

#include "framework/basics/WKZeit.h"

#include <optional>
#include <span>

// A runner who is entered with the card in question. Unknown times are Zeit::Keine.
struct TCardHolder {
    int IdNr = -1;
    int Punch = Zeit::Keine;    // time of the punch; if a card was read, of its first punch
    int KatStart = Zeit::Keine; // start of the runner's class
    int Start = Zeit::Keine;    // start of the runner's leg
    int Ziel = Zeit::Keine;     // finish, or another time when the runner was back
    bool IsOut = false;         // entered as not started or as given up
};

// Two punches at the same station within this time are from the same runner.
constexpr int MaxSameRunGap = 3 * Zeit::Minute;

// Returns the index of the runner who most likely made the punch. Prefers, in this order, a runner
// - whose class had started
// - who was still running, or back for less than three minutes
// - who came back last, if all were back
// - whose leg started last, then whose class started last
std::optional<std::size_t> FindLikeliestHolder(std::span<const TCardHolder> holders);
