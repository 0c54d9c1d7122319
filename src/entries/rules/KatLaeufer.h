// What it costs when teams get the legs of another class, or fewer legs in theirs, and which starts
// they have there.
#pragma once

#include "data/race/RaceKat.h"
#include "data/rules/StaffelTables.h"
#include "data/rules/Unstimmigkeiten.h"
#include "data/rules/Verluste.h"
#include "data/rules/times/LegResult.h"

#include <map>
#include <set>

// The runners whom TStaffelTables::AdjustLaeufer would delete: katDB stands on the class, which may
// be being edited.
TVerluste KatLaeuferVerluste(const TUrWKDaten& wk, const TDataSet& katDB,
                             const std::function<bool(int team)>& teams);

std::optional<TRaceKat> FindKat(const QVariant& katNr, const TKarteiTable& katDB);
QString KatStartText(const QVariant& katNr, const TKarteiTable& katDB); // "H21 10:00:00"
// Before teams with results get another class: how many they are, and what differs between the
// starts, mass starts and restarts; translated. Empty without any.
QString ErgebnisseText(int staffeln, const QVariant& katNrVon, const QVariant& katNrNach,
                       const TKarteiTable& katDB);

// Whether that class has another course on a leg for which the team has a combination, or needs
// none. stand has the team in its former class.
bool HasAndereBahn(const TWettkampfStand& stand, const TRaceTeam& team, int katNr);
// Before these teams of a class get another one: that the maps which are printed for them don't
// count there; translated. Empty when all do.
QString KartenText(const TQVWKDaten& wk, int katNrVon, int katNrNach,
                   const std::function<bool(int team)>& teams);

// The starts of a team that has got another class: its handovers, or where a leg restarts that of
// its gap, if the others there have theirs. In any restart somebody who has run keeps the start by
// which he went. Whoever was put into a mass start that isn't there is released until his team is
// in a class again that has one on that leg: the other class may have been mistyped.
//
// Make one for each command: it remembers the leaders of restarts.
class TStartWechsel {
public:
    TStartWechsel(TStaffelTables& staffeln, const TKarteiTable& katDB)
        : staffeln_(staffeln), kats_(katDB) {}

    // Of the team that staffeln.Teiln stands on. Nothing when one of its classes is gone.
    void TakeOver(int formerKatNr);

private:
    int NeustartOf(const TRaceKat& kat, int lNr);

    TStaffelTables& staffeln_;
    TOwnTable kats_;
    std::map<std::pair<int, int>, int> leaders_; // their totals, by class and leg
};

// Behind the change, once it is stored: the cards of teams that have another class are checked with
// its courses, and who restarts there and when follows from that. Never raises.
void CheckKatWechsel(const TKatStartChange& cards, const TKarteiTable& katDB,
                     const std::set<int>& teams);

// How many teams each class has, with its vacant places.
struct TPlaetze {
    int Alle = 0, Vakant = 0;
};
QHash<int, TPlaetze> PlaetzeOf(const TKarteiTable& teilnDB);
// What classes plan follows teams that have come or gone. One that planned as many vacant places as
// it had plans as many as it has now: its start numbers still fit. One that has lost its last team
// plans none: the next draw would make them. Never raises.
void FolgeVakant(const TKarteiTable& katDB, const TKarteiTable& teilnDB,
                 const QHash<int, TPlaetze>& before);

// All teams that have this class now.
std::set<int> IdNrsOf(const TKarteiTable& teilnDB, int katNr);
std::function<bool(int team)> StaffelnOf(const TKarteiTable& teilnDB, int katNr);
