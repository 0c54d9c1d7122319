// Draws the order in which a class's teams get their bib numbers, at random within each start
// block. Teams without a block come first, then block 0, and so on.
#pragma once

#include "startlists/rules/StartData.h"

#include <functional>

// Position of the vacant places, as stored in the settings.
enum TVakantPosition {
    vpFront, // before all teams
    vpByLot, // in their start block; without one, in any block but the last
    vpBack,  // after all teams
};

// Returns random numbers from 0 to below 1.
using TRandomSource = std::function<double()>;
TRandomSource CreateRandomSource(); // with a random seed

struct TLos {
    int StBlock;
    double Wert;
    int IdNr;

    auto operator<=>(const TLos&) const = default;
};
using TLosList = std::vector<TLos>;

TLosList DrawLots(const std::vector<TStartTeam>& teams, TVakantPosition platz,
                  const TRandomSource& random);
