// The results of the whole competition at one moment: the race with the places of teams and
// runners.
//
//     const TErgebnisse ergebnisse(dbs, {.NotstartAmEnde = true});
//     for (const TErgStaffel* staffel : ergebnisse.Staffeln(isOfMyClub)) …
//
// Reserve teams are left out.
#pragma once

#include "data/export/QVExport.h"
#include "data/race/Race.h"
#include "data/rules/times/Ranking.h"

#include <QHash>

#include <deque>

struct TErgLaeufer : TRaceRunner {
    TErgWert Ergebnis; // an extra runner has no place
};

struct TErgStrecke {
    int Start = Zeit::Keine, Ziel = Zeit::Keine;
    TErgWert Einzel;
    TErgWert Gesamt;         // the team's total after this leg
    bool ImNotstart = false; // mass restart on this leg or an earlier one
};

struct TErgStaffel : TRaceTeam {
    std::vector<TErgStrecke> Strecken; // one for each leg of the class
    std::vector<TErgLaeufer> Laeufer;  // by leg; extra runners only with a result

    // The runners are in Laeufer instead.
    const TRaceRunner* Runner(int) const = delete;
    const TRaceRunner* RunnerById(int) const = delete;
    int ZielOf(int) const = delete;

    const TErgWert& Gesamt() const { return Strecken.back().Gesamt; }
    const TErgStrecke& StreckeOf(const TErgLaeufer& laeufer) const {
        return Strecken.at(laeufer.Leg() - 1);
    }
    int BahnOf(const TErgLaeufer& laeufer) const { return ValueOfLeg(Kat->BahnNr, laeufer.Leg()); }
    int LastFinishedLeg() const; // the last leg with a total time, or 0
    bool HasResult() const { return Legs.HasErgebnis(); }
};

struct TErgTeamRunner {
    const TErgStaffel* Staffel = nullptr;
    const TErgLaeufer* Laeufer = nullptr;
};

struct TErgOptions {
    bool NotstartAmEnde = false;
    // Ranks together all teams with the same courses, and all runners with the same course on the
    // same leg, whatever their class.
    bool ByBahnen = false;
    int NameLayout = 0;
    bool WithVakantPlaces = false; // lists vacant places even without a result
};

class TErgebnisse {
public:
    // The tables must be open and unfiltered. They stay open.
    TErgebnisse(const TQVExportDBs& dbs, const TErgOptions& options);
    TErgebnisse(const TErgebnisse&) = delete;

    const TRaceKats& Kategorien() const { return race_.Kats; }
    const TRaceKat* FindKat(int katNr) const { return race_.Kat(katNr); }

    // Returns the teams in the order of result lists: by place, then teams out of competition,
    // running teams (the most legs first), and teams with a result code.
    using TStaffeln = std::vector<const TErgStaffel*>;
    TStaffeln Staffeln(const std::function<bool(const TErgStaffel&)>& isWanted) const;
    // Returns runners sorted by their leg results, with the same rules as Staffeln().
    std::vector<TErgTeamRunner>
    Laeufer(const std::function<bool(const TErgTeamRunner&)>& isWanted) const;

    const TErgStaffel* FindStaffel(int idNr) const { return staffelById_.value(idNr); }
    // Returns two null pointers if not found.
    TErgTeamRunner FindLaeufer(int idNr) const { return laeuferById_.value(idNr); }

    // Returns the class, or with ByBahnen the course, within which this leg is ranked.
    int KatOrBahnNrOf(const TErgStaffel& staffel, int leg) const;

private:
    void AddStaffel(TRaceTeam&& team);
    void RechneErgebnisse();

    const TErgOptions options_;
    TRace race_; // without its teams, which are in staffeln_
    std::deque<TErgStaffel> staffeln_;
    QHash<int, TErgStaffel*> staffelById_;
    QHash<int, TErgTeamRunner> laeuferById_;
};
