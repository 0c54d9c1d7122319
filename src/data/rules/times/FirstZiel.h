// Whether a team has a finish, for whoever reads more of its record than the race has (data/race/).
#pragma once

#include "data/schema/QVTables.h"
#include "framework/basics/WKZeit.h"

#include <QVariant>

// The first leg that has one; 0 without any. ziel gives the field's value for a leg.
template <class Ziel>
int FirstZielLNr(const Ziel& ziel, int fromLeg = 1) {
    for (int lNr = std::max(fromLeg, 1); lNr <= MaxLegs; ++lNr) {
        const QVariant value = ziel(lNr);
        if (!value.isNull() && value.toInt() < Zeit::Keine) return lNr;
    }
    return 0;
}
