// Draws the order in which the teams of a class get their start numbers. Blocks follow one another,
// and the order within a block is random. Teams without a block come before block 0.
#pragma once

#include "startlists/rules/StartData.h"

#include <functional>

// Position of the vacant places. The settings store these values.
enum TVakantPosition {
    vpFront, // before all teams
    vpByLot, // in their own block, otherwise in any block but the last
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
