// The leg numbers of runners. The regular runner of leg 2 has the LNr 2. The leg's extra runners
// have 201, 202 …
#pragma once

#include <QString>

#include <algorithm>
#include <limits>

constexpr int LNrsPerLeg = 100;

// Returns the LNr of the nth extra runner of a leg. n = 0 gives a sort key for the leg's regular
// runner, such as 200 for leg 2.
constexpr int XtraLNr(int leg, int n) {
    using TLimits = std::numeric_limits<int>; // a file may name any leg
    return static_cast<int>(
        std::clamp<qint64>(qint64(leg) * LNrsPerLeg + n, TLimits::min(), TLimits::max()));
}

struct TLegOfLNr {
    int Leg;
    int XtraNr; // 0 for the leg's regular runner
};
// Splits an LNr into leg and extra number: 201 gives {2, 1}, 2 gives {2, 0}, and so does the sort
// key 200.
constexpr TLegOfLNr SplitLNr(int lNr) {
    if (lNr < LNrsPerLeg) return {lNr, 0};
    return {lNr / LNrsPerLeg, lNr % LNrsPerLeg};
}

// Returns a number that sorts runners by leg, with extra runners after the leg's regular runner.
constexpr int SortLNr(int lNr) {
    return XtraLNr(SplitLNr(lNr).Leg, SplitLNr(lNr).XtraNr);
}

// Returns the LNr for lists: "2", or "*2" for an extra runner. Empty if there is no leg.
inline QString LegText(int lNr) {
    const auto [leg, xtraNr] = SplitLNr(lNr);
    return leg <= 0 ? QString() : (xtraNr > 0 ? "*" : "") + QString::number(leg);
}
