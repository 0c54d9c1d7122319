// A class as the race needs it: when its legs start. The first one starts together, later ones at
// the handover, in a mass start or in a restart.
#pragma once

#include "data/schema/QVTables.h"
#include "framework/basics/WKZeit.h"
#include "tables/dataset/Dataset.h"

#include <array>
#include <deque>
#include <set>
#include <vector>

template <class T>
using TByLeg = std::array<T, MaxLegs + 1>; // legs count from 1
using TZeitByLeg = TByLeg<int>;

// What stands at 0, which is none, for a number that no leg has.
template <class T>
const T& ValueOfLeg(const TByLeg<T>& values, int lNr) {
    return values[lNr >= 1 && lNr <= MaxLegs ? lNr : 0];
}

constexpr TZeitByLeg NoTimes = [] {
    TZeitByLeg zeiten;
    zeiten.fill(Zeit::Keine);
    return zeiten;
}();

// From where on a class's clock shows the time of a restart's leader.
struct TRestart {
    int LNr = -1;
    int LeaderTotal = Zeit::Keine; // his total before that leg
};

struct TRaceKat {
    int KatNr = 0;
    QString KatKurz = {}, KatLang = {}, KatTx = {};
    QVariant KatTyp1 = {};
    int AnzL = 0; // 1 to MaxLegs; 0 stands for a class that isn't there
    int StartZ1 = Zeit::Keine;
    // Zeit::Keine where there is none, and so in leg 1 and behind the last one.
    TZeitByLeg Notstart = NoTimes;
    TZeitByLeg RestartZ = NoTimes;
    TZeitByLeg RestartL = NoTimes;    // the largest gap to the leader that still restarts
    TByLeg<int> BahnNr = {};          // 0 without a course
    TByLeg<bool> Xtra = {};           // others may run the leg beside the team's runner

    bool IsReserve() const { return KatNr == ReserveKatNr; }
    bool HasStart() const { return StartZ1 < Zeit::Keine; }
    bool HasNotstart() const { return std::ranges::min(Notstart) < Zeit::Keine; } // in any leg
    bool HasXtra(int lNr) const { return lNr >= 1 && lNr <= AnzL && Xtra[lNr]; }
    bool IsRestartLeg(int lNr) const {
        return lNr >= 2 && lNr <= AnzL && RestartZ[lNr] < Zeit::Keine;
    }
    int LastRestartLNr(int lNr) const; // at or before the leg; -1 without one
    bool HatRestart() const { return LastRestartLNr(AnzL) > 0; }
    // Everybody would start the leg in its mass start, whatever was calculated for him.
    bool IsNotstartBeforeRestart(int lNr) const {
        return IsRestartLeg(lNr) && Notstart[lNr] < RestartZ[lNr];
    }
    std::vector<int> Bahnen() const; // of its legs
    // Those from 2 on that have this time, or this lack of one, in Notstart or RestartZ.
    std::vector<int> LegsWithZeit(const TZeitByLeg& zeiten, int zeit) const;
    // The time that the class has been running at that moment. After a restart it is the leader's
    // time at the restart and the time since.
    int ElapsedZeit(int zeit, const TRestart& restart) const;
};

using TRaceKats = std::deque<TRaceKat>; // whatever is added, teams can point to their classes

TRaceKat ReadKat(TDataSet& katDB); // of the active record
// In the table's order, without the reserve class. The table is moved.
TRaceKats ReadKats(TDataSet& katDB);
// The times that any of the classes has there.
std::set<int> DistinctZeiten(const TRaceKats& kats, TZeitByLeg TRaceKat::*zeiten);

QString LegsText(const std::vector<int>& legs); // "2,3"
