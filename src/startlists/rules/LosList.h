// The order in which the teams of a class get their start numbers: block after block, and by lot
// within a block. Teams without a block come before block 0.
#pragma once

#include "startlists/rules/StartData.h"

#include <functional>

// Where vacant places go; as the settings store it.
enum TVakantPosition {
    vpFront, // before everybody
    vpByLot, // into their own block, else any but the last
    vpBack,
};

// Gives numbers from 0 up to, but not including, 1.
using TRandomSource = std::function<double()>;
TRandomSource CreateRandomSource(); // each one gives other numbers

struct TLos {
    int StBlock;
    double Wert;
    int IdNr;

    auto operator<=>(const TLos&) const = default;
};
using TLosList = std::vector<TLos>;

TLosList DrawLots(const std::vector<TStartTeam>& teams, TVakantPosition platz,
                  const TRandomSource& random);
