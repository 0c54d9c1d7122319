// Who starts when: the race as the start lists and the lists of mass starts show it.
#pragma once

#include "data/export/QVExport.h"
#include "data/race/Race.h"
#include "startlists/rules/RestartTeams.h"

namespace Zeit {
constexpr int NichtAngetreten = 360000002; // never stored: shown for who didn't start
}

// A runner with his team.
struct TStlStart {
    const TRaceTeam* Staffel;
    const TRaceRunner* Laeufer;

    const TRaceLeg& Strecke() const { return Staffel->Leg(Laeufer->Leg()); }
    int PreviousZiel() const;      // the finish of the leg before, or Zeit::NichtAngetreten
    bool IsTeamNotStarted() const; // nobody of his team has started before him, or will
    // Of those of a mass start: he is in it, or will be unless his handover comes first.
    bool IsImNotstart() const { return Strecke().Start == Strecke().NotstartZeit; }
    bool IsWaiting() const { return Strecke().Start == Zeit::Keine && !IsTeamNotStarted(); }
    // In a restart: nothing says when he starts, though he can. Not of vacant places.
    bool LacksStart() const { return IsWaiting() && !Staffel->IsVakantWithoutZiel(); }
};

QString AKPrefix(const TRaceTeam& staffel); // "AK " for a team outside the competition

class TStartliste {
public:
    // The tables must have no filter. With a class, only its teams are read.
    TStartliste(const TQVExportDBs& dbs, int nameLayout, std::optional<int> onlyKatNr = {});

    const TRaceKat* FindKat(int katNr) const { return race_.Kat(katNr); } // or null
    const TRaceTeam* FindStaffel(int idNr) const { return race_.Team(idNr); }
    std::optional<TStlStart> FindLaeufer(int idNr) const;
    int CountStaffeln(int katNr) const { return counts_.value(katNr); }

    // In the order that the table of teams had; none of the reserve class.
    using TStaffeln = std::vector<const TRaceTeam*>;
    TStaffeln Staffeln(const std::function<bool(const TRaceTeam&)>& isWanted = {}) const;
    // Of these teams, in their order: the runners of all restarted legs, or of one of them.
    static std::vector<TStlStart> RestartLaeufer(const TStaffeln& staffeln, int onlyLNr = 0);
    // Whom a new calculation of the restart would give another start, since results or the largest
    // gap have changed; nobody any more once it is under way.
    std::vector<TChangedStart> FindChangedStarts(const TRaceKat& kat, int lNr) const;
    // The runners of the legs whose mass start is at that time, also those who were sent off before
    // it, by start number and leg. Without vacant places that never finished a leg.
    std::vector<TStlStart> NotstartLaeufer(int zeit) const;

private:
    TRace race_;
    QHash<int, int> counts_; // of teams, by class
    QHash<int, TStlStart> laeufer_;
    TStaffeln order_;
};
