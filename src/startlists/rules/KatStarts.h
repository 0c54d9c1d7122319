// When the legs of a class start: the first one together, later ones at the handover, in a mass
// start or in a restart. A copy of the class's record.
#pragma once

#include "data/schema/QVTables.h"
#include "framework/basics/WKZeit.h"
#include "tables/dataset/Dataset.h"

#include <array>
#include <set>
#include <vector>

namespace Zeit {
// Neither is ever stored.
constexpr int NichtAngetreten = 360000002; // shown for a team whose first runner didn't start
constexpr int HinterAllen = 360000101;     // ranks a team without a total behind all others
} // namespace Zeit

using TByLeg = std::array<int, MaxLegs + 1>; // legs count from 1

struct TKatStarts {
    int KatNr = 0;
    QString KatKurz = {}, KatLang = {}, KatTx = {};
    QVariant KatTyp1 = {};
    int AnzL = 1; // 1 to MaxLegs
    int StartZ1 = Zeit::Keine;
    // Zeit::Keine where there is none, and so in leg 1 and behind the last one.
    TByLeg Notstart = {};
    TByLeg RestartZ = {};
    TByLeg RestartL = {}; // the largest gap to the leader that still restarts
    TByLeg BahnNr = {};   // 0 without a course

    bool IsReserve() const { return KatNr == ReserveKatNr; }
    bool HasStart() const { return StartZ1 < Zeit::Keine; }
    bool HasNotstart() const { return std::ranges::min(Notstart) < Zeit::Keine; } // in any leg
    bool IsRestartLeg(int lNr) const {
        return lNr >= 2 && lNr <= AnzL && RestartZ[lNr] < Zeit::Keine;
    }
    // Everybody would start the leg in its mass start, whatever was calculated for him.
    bool IsNotstartFirst(int lNr) const {
        return IsRestartLeg(lNr) && Notstart[lNr] < RestartZ[lNr];
    }
    // Those from 2 on that have this time, or this lack of one, in Notstart or RestartZ.
    std::vector<int> LegsAt(const TByLeg& zeiten, int zeit) const;
};

TKatStarts KatStartsOf(TDataSet& katDB); // of the active record
// In the table's order, without the reserve class. The table is moved.
std::vector<TKatStarts> ReadKatStarts(TDataSet& katDB);
// The times that any of the classes has there.
std::set<int> ZeitenOf(const std::vector<TKatStarts>& kats, TByLeg TKatStarts::*zeiten);

QString LegsText(const std::vector<int>& legs); // "2,3"
