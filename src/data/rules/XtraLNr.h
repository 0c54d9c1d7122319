// The leg numbers of extra runners. The runner of leg 2 has the LNr 2; those who run that leg
// beside him, outside the team's result, have 201, 202 …
#pragma once

#include <QString>

#include <algorithm>
#include <limits>

constexpr int LNrsPerLeg = 100;

// The LNr of the nth extra runner of a leg. With n = 0 it is the number by which the leg's own
// runner is sorted before them.
constexpr int XtraLNr(int leg, int n) {
    using TLimits = std::numeric_limits<int>; // a file may name any leg
    return static_cast<int>(
        std::clamp<qint64>(qint64(leg) * LNrsPerLeg + n, TLimits::min(), TLimits::max()));
}

struct TLegOfLNr {
    int Leg;
    int XtraNr; // 0 for the leg's own runner
};
// Of any LNr, and of a number for sorting: 2 and 200 give {2, 0}, 201 gives {2, 1}.
constexpr TLegOfLNr SplitLNr(int lNr) {
    if (lNr < LNrsPerLeg) return {lNr, 0};
    return {lNr / LNrsPerLeg, lNr % LNrsPerLeg};
}

// Puts a team's runners in the order of their legs, extra runners behind the leg's own.
constexpr int SortLNr(int lNr) {
    return XtraLNr(SplitLNr(lNr).Leg, SplitLNr(lNr).XtraNr);
}

// As lists show it: "2", and "*2" for an extra runner. Empty without a leg.
inline QString LegText(int lNr) {
    const auto [leg, xtraNr] = SplitLNr(lNr);
    return leg <= 0 ? QString() : (xtraNr > 0 ? "*" : "") + QString::number(leg);
}
