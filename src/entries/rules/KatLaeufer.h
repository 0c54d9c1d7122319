// Finds what is lost when teams move to another class, or when their class gets fewer legs.
#pragma once

#include "data/race/RaceKat.h"
#include "data/rules/Inconsistencies.h"
#include "data/rules/StaffelTables.h"
#include "data/rules/Verluste.h"

#include <set>

// Counts the data of the runners whom TStaffelTables::AdjustTeamToKat would delete. katDB's class
// and the runner `edited` may be unsaved.
TVerluste VerlusteIfAdjustedToKat(const TUrWKDaten& wk, const TDataSet& katDB,
                                  const std::function<bool(int team)>& isAdjustedTeam,
                                  const TDataSet* edited = nullptr);

std::optional<TRaceKat> FindKat(const QVariant& katNr, const TKarteiTable& katDB);
QString KatAndStartText(const QVariant& katNr, const TKarteiTable& katDB); // "H21 10:00:00"
// Shown if teams with results move to a class with a chasing start.
inline constexpr char NeustartBerechnenText[] =
    "Berechnen Sie danach den Neustart der neuen Kategorie noch einmal.";
// Returns a warning that results of `staffelCount` teams may change in their new class. Also lists
// changed start times. Empty for 0 teams.
QString ChangedResultsWarning(int staffelCount, const QVariant& katNrVon, const QVariant& katNrNach,
                              const TKarteiTable& katDB);

// Returns whether the team would run a different course on any leg if it moved to the class
// `katNr`. Ignores legs whose maps can't be printed yet. `stand` must have been read before the
// move.
bool WouldRunOtherBahnInKat(const TWKSnapshot& stand, const TRaceTeam& team, int katNr);
// Returns a warning if moved teams have printed maps that aren't valid in the new class.
QString WrongMapsWarning(const TQVWKDaten& wk, int katNrVon, int katNrNach,
                         const std::function<bool(int team)>& isMovedTeam);

std::set<int> TeamIdNrsOfKat(const TKarteiTable& teilnDB, int katNr);
std::function<bool(int team)> TeamFilterForKat(const TKarteiTable& teilnDB, int katNr);
