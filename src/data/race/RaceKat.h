// A class with the starts of its legs. On leg 1 all teams start together. On later legs runners
// start at the handover, in a mass restart or a chasing start.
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

// Returns the leg's value, or the value at index 0 ("none") if the leg doesn't exist.
template <class T>
const T& ValueOfLeg(const TByLeg<T>& values, int lNr) {
    return values[lNr >= 1 && lNr <= MaxLegs ? lNr : 0];
}

constexpr TZeitByLeg NoTimes = [] {
    TZeitByLeg zeiten;
    zeiten.fill(Zeit::Keine);
    return zeiten;
}();

// The chasing start of a leg. From then on, the class's clock continues from the leader's total.
struct TRestart {
    int LNr = -1;                  // -1 if there was none
    int LeaderTotal = Zeit::Keine; // the leader's total before that leg
};

struct TRaceKat {
    int KatNr = 0;
    QString KatKurz = {}, KatLang = {}, KatTx = {};
    QVariant KatTyp1 = {};
    int AnzL = 0; // 1 to MaxLegs; 0 if there is no such class
    int StartZ1 = Zeit::Keine;
    // The mass restart and chasing start of each leg, or Zeit::Keine.
    TZeitByLeg Notstart = NoTimes;
    TZeitByLeg RestartZ = NoTimes;
    TZeitByLeg RestartL = NoTimes; // maximum gap to the leader; others start in the mass restart
    TByLeg<int> BahnNr = {};       // 0 if the leg has no course
    TByLeg<bool> Xtra = {};        // the leg may have extra runners

    bool IsReserve() const { return KatNr == ReserveKatNr; }
    bool HasStart() const { return StartZ1 < Zeit::Keine; }
    bool HasNotstart() const { return std::ranges::min(Notstart) < Zeit::Keine; }
    bool HasXtra(int lNr) const { return lNr >= 1 && lNr <= AnzL && Xtra[lNr]; }
    bool IsRestartLeg(int lNr) const {
        return lNr >= 2 && lNr <= AnzL && RestartZ[lNr] < Zeit::Keine;
    }
    int LastRestartLNr(int lNr) const; // the last chasing-start leg up to this one, or -1
    bool HatRestart() const { return LastRestartLNr(AnzL) > 0; }
    // If true, the mass restart is first, and all runners of the leg start in it.
    bool IsNotstartBeforeRestart(int lNr) const {
        return IsRestartLeg(lNr) && Notstart[lNr] < RestartZ[lNr];
    }
    std::vector<int> Bahnen() const;
    // Returns the legs from 2 on that have the time `zeit` in `zeiten` (Notstart or RestartZ).
    std::vector<int> LegsWithZeit(const TZeitByLeg& zeiten, int zeit) const;
    // Returns how long the class has been running at `zeit`. After a chasing start, this is the
    // leader's total plus the time since the chasing start.
    int ElapsedGesamtzeit(int zeit, const TRestart& restart) const;
};

using TRaceKats = std::deque<TRaceKat>; // so that pointers stay valid when a class is added

TRaceKat ReadKat(TDataSet& katDB); // reads the current record
// Returns the classes in the table's order, without the reserve class. Moves the current record.
TRaceKats ReadKats(TDataSet& katDB);
// Returns the classes' distinct times in `zeiten`, such as all mass restarts.
std::set<int> DistinctZeiten(const TRaceKats& kats, TZeitByLeg TRaceKat::*zeiten);

QString LegsText(const std::vector<int>& legs); // "2,3"
