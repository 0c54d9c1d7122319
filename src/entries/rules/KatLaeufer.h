// What it costs when teams get the legs of another class, or fewer legs in theirs. TeamFollowUp.h
// has what follows.
#pragma once

#include "data/race/RaceKat.h"
#include "data/rules/Inconsistencies.h"
#include "data/rules/StaffelTables.h"
#include "data/rules/Verluste.h"

#include <set>

// The runners whom TStaffelTables::MatchTeamToKat would delete: katDB stands on the class, which
// may be being edited, and so may one of them.
TVerluste VerlusteInKat(const TUrWKDaten& wk, const TDataSet& katDB,
                        const std::function<bool(int team)>& teams,
                        const TDataSet* edited = nullptr);

std::optional<TRaceKat> FindKat(const QVariant& katNr, const TKarteiTable& katDB);
QString KatStartText(const QVariant& katNr, const TKarteiTable& katDB); // "H21 10:00:00"
// For teams with results that get into a class with a restart.
inline constexpr char NeustartBerechnenText[] =
    "Berechnen Sie danach den Neustart der neuen Kategorie noch einmal.";
// Before teams with results get another class: how many they are, and what differs between the
// starts, mass starts and restarts; translated. Empty without any.
QString ChangedResultsWarning(int staffeln, const QVariant& katNrVon, const QVariant& katNrNach,
                              const TKarteiTable& katDB);

// Whether that class has another course on a leg for which the team has a combination, or needs
// none. stand has the team in its former class.
bool HasOtherBahn(const TWKSnapshot& stand, const TRaceTeam& team, int katNr);
// Before these teams of a class get another one: that the maps which are printed for them don't
// count there; translated. Empty when all do.
QString WrongMapsWarning(const TQVWKDaten& wk, int katNrVon, int katNrNach,
                         const std::function<bool(int team)>& teams);

// All teams that have this class now.
std::set<int> TeamIdNrsOfKat(const TKarteiTable& teilnDB, int katNr);
std::function<bool(int team)> TeamFilterForKat(const TKarteiTable& teilnDB, int katNr);
