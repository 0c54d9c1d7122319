// Decides who made a punch if several runners are entered with the same card: on two legs of a
// team, or in two teams that run one after the other.
#pragma once

#include "framework/basics/WKZeit.h"

#include <optional>
#include <span>

// A runner who is entered with the card in question. Unknown times are Zeit::Keine.
struct TCardHolder {
    int IdNr = -1;
    int Punch = Zeit::Keine;    // competition time of the punch; of a read card the first punch
    int KatStart = Zeit::Keine; // start of the runner's class
    int Start = Zeit::Keine;    // start of the runner's leg
    int Ziel = Zeit::Keine;     // finish, or another time when the runner was back
    bool IsOut = false;         // entered as not started or as given up
};

// Two punches at the same station within this time are from the same runner.
constexpr int MaxSameRunGap = 3 * Zeit::Minute;

// Returns the index of the runner who made the punch: his class had started, and he was still
// running or had come back less than three minutes before. If there are several, returns the one
// whose leg, or else class, started last. If all were back, returns the last to come back.
std::optional<std::size_t> FindLikeliestHolder(std::span<const TCardHolder> holders);
