// Provides runners and their starts for the start lists and the lists of mass restarts.
#pragma once

#include "data/export/QVExport.h"
#include "data/race/Race.h"
#include "startlists/rules/RestartTeams.h"

namespace Zeit {
constexpr int NichtAngetreten = 360000002; // shown if a runner didn't start; never stored
}

struct TStlStart {
    const TRaceTeam* Staffel;
    const TRaceRunner* Laeufer;

    const TRaceLeg& Strecke() const { return Staffel->Leg(Laeufer->Leg()); }
    const TRaceLeg& PreviousLeg() const { return Staffel->Leg(Laeufer->Leg() - 1); }
    int ZielOfPreviousLeg() const;      // or Zeit::NichtAngetreten
    bool IsTeamNichtAngetreten() const; // no earlier runner of the team has started or will start
    // Returns whether the runner's start is the mass restart. Only for legs with a mass restart.
    bool IsImNotstart() const { return Strecke().Start == Strecke().NotstartZeit; }
    bool IsWaiting() const { return Strecke().Start == Zeit::Keine && !IsTeamNichtAngetreten(); }
    // Returns whether a runner of a restarted leg could start, but has no start yet. False for
    // vacant places.
    bool LacksStart() const { return IsWaiting() && !Staffel->IsVakantWithoutZiel(); }
};

QString AKPrefix(const TRaceTeam& staffel); // "AK " for a team outside the competition

class TStartliste {
public:
    // The tables must not be filtered.
    TStartliste(const TQVExportDBs& dbs, int nameLayout, std::optional<int> onlyKatNr = {});

    const TRaceKat* FindKat(int katNr) const { return race_.Kat(katNr); }
    const TRaceTeam* FindStaffel(int idNr) const { return race_.Team(idNr); }
    std::optional<TStlStart> FindLaeufer(int idNr) const;
    int CountStaffeln(int katNr) const { return counts_.value(katNr); }

    // Returns the teams in the order of their table, without the reserve class.
    using TStaffeln = std::vector<const TRaceTeam*>;
    TStaffeln Staffeln(const std::function<bool(const TRaceTeam&)>& isWanted = {}) const;
    // Returns the runners of all restarted legs, or only of leg onlyLNr.
    static std::vector<TStlStart> RestartLaeufer(const TStaffeln& staffeln, int onlyLNr = 0);
    // Returns the teams whose start time would change if the chasing start were calculated again.
    // If the chasing start has begun, returns none.
    std::vector<TChangedStart> FindOutdatedStarts(const TRaceKat& kat, int lNr) const;
    // Returns the runners of all legs whose mass restart is at `zeit`, sorted by bib number and
    // leg. Includes runners who had already started at their handover. Leaves out vacant places
    // unless they have a finish time.
    std::vector<TStlStart> LaeuferOfNotstartLegs(int zeit) const;

private:
    TRace race_;
    QHash<int, int> counts_; // number of teams, by class
    QHash<int, TStlStart> laeufer_;
    TStaffeln order_;
};
