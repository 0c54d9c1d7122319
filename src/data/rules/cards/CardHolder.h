// Whose punch it is when several are entered with a card: on two legs of a team, or in two teams
// that run one after the other.
#pragma once

#include "framework/basics/WKZeit.h"

#include <optional>
#include <span>

// What is known of one of them. Zeit::Keine is nothing.
struct TCardHolder {
    int IdNr = -1;
    int Punch = Zeit::Keine;    // as a competition time if it is his; of a card the run's first one
    int KatStart = Zeit::Keine; // of his class
    int Start = Zeit::Keine;    // of his leg
    int Ziel = Zeit::Keine;     // or what else shows that he was back
    bool IsOut = false;         // he is said not to have started, or to have given up
};

// Closer together, two punches at the finish or at a control are of one runner.
constexpr int MaxSameRunGap = 3 * Zeit::Minute;

// The index of the one who was running then: his class had started, he hasn't been back for three
// minutes, and of those his leg, or else his class, had started last. When all are back, who came
// last. Of equals it is the first.
std::optional<std::size_t> FindRunningHolder(std::span<const TCardHolder> holders);
