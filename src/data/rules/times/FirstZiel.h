// Finds a team's first finish, for callers that only read the team's record and not the whole race.
#pragma once

#include "data/schema/QVTables.h"
#include "framework/basics/WKZeit.h"

#include <QVariant>

// Returns the first leg from `fromLeg` on with a finish, or 0. `ziel` returns the field's value for
// a leg.
template <class Ziel>
int FirstZielLNr(const Ziel& ziel, int fromLeg = 1) {
    for (int lNr = std::max(fromLeg, 1); lNr <= MaxLegs; ++lNr) {
        const QVariant value = ziel(lNr);
        if (!value.isNull() && value.toInt() < Zeit::Keine) return lNr;
    }
    return 0;
}
