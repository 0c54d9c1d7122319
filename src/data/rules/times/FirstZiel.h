// Finds a team's first finish, for callers that only read the team's record and not the whole race.
#pragma once

#include "data/schema/QVTables.h"
#include "framework/basics/WKZeit.h"

#include <QVariant>

// Returns the first leg from `fromLeg` on that has a finish time, or 0. `ziel(leg)` must return the
// value of the leg's finish field.
template <class Ziel>
int FirstZielLNr(const Ziel& ziel, int fromLeg = 1) {
    for (int lNr = std::max(fromLeg, 1); lNr <= MaxLegs; ++lNr) {
        const QVariant value = ziel(lNr);
        if (!value.isNull() && value.toInt() < Zeit::Keine) return lNr;
    }
    return 0;
}
