// The order in which the teams of a class get their start numbers: block after block, and by lot
// within a block. Teams without a block come before block 0.
#pragma once

#include "startlists/rules/StartField.h"

#include <functional>

// Where vacant places go; as the settings store it.
enum TVakantPlatz {
    vpVorne,    // before everybody
    vpAuslosen, // into their own block, else any but the last
    vpHinten,
};

// Gives numbers from 0 up to, but not including, 1.
using TRandomSource = std::function<double()>;
TRandomSource NewRandomSource(); // each one gives other numbers

struct TLos {
    int StBlock;
    double Wert;
    int IdNr;

    auto operator<=>(const TLos&) const = default;
};
using TLosList = std::vector<TLos>;

TLosList DrawLots(const std::vector<TStartTeam>& teams, TVakantPlatz platz,
                  const TRandomSource& random);
