// Stores the mass restarts of all legs but the first. A mass restart can't be before the class's
// start or an earlier leg's mass restart.
//
// If a function throws, it has stored nothing.
#pragma once

#include "data/race/RaceKat.h"
#include "data/rules/TableChanges.h"

#include <map>
#include <optional>

class TUrWKDaten;

struct TLegFehler {
    int LNr;
    QString Text; // German; translated when shown
};
// Returns only the errors of the most important kind.
std::vector<TLegFehler> CheckNotstarts(const TRaceKat& kat);

// Calls the function below for all legs whose mass restart is at `formerZeit`, which may be
// Zeit::Keine.
void MoveNotstartKeepingOrder(TRaceKat& kat, int formerZeit, int newZeit);
// Moves the mass restart of `legs` to `newZeit`. If mass restarts of other legs are then in the
// wrong order, moves them too. `legs` must be sorted and have the same mass restart.
void MoveNotstartKeepingOrder(TRaceKat& kat, const std::vector<int>& legs, int newZeit);

// --- The current class ---

void StoreNotstarts(TKarteiTable& katDB, const TRaceKat& kat);

// --- Of all classes ---

struct TKatFehler {
    QString KatKurz;
    QString Text; // German; translated when shown
};
// Moves the mass restarts at `formerZeit` in all classes. If a class can't have the new time,
// returns the error and changes nothing.
std::optional<TKatFehler> MoveNotstartsAt(const TKarteiTable& katDB, int formerZeit, int newZeit);

// Counts the teams whose results `change` would alter.
int CountTeamsWithChangedResults(const TUrWKDaten& wk,
                                 const std::function<void(TRaceKat& kat)>& change);

// --- Runners ---

// Assigns runners to their leg's mass restart regardless of their handover, or undoes this. Create
// an object for each command, since it caches the leaders' totals.
class TNotstartFixer {
public:
    TNotstartFixer(const TKarteiTable& teilnDB, const TKarteiTable& katDB);

    // Assigns the runner to the mass restart of his leg, or releases him. A released runner starts
    // at the handover. On a leg with a chasing start, he starts with his team's gap to the leader,
    // or has no start while the team has no total time.
    void StoreFixedToNotstart(int stIdNr, int lNr, bool isFixed);
    // Returns whether StoreFixedToNotstart() would change a start although the team has finish
    // times. Returns false for a runner who has neither a start nor a finish.
    bool WouldChangeResults(int stIdNr, int lNr, bool isFixed);

private:
    int StartWithoutNotstart(int lNr);

    TTableCursor teams_, kats_, runners_, chips_;
    std::map<std::pair<int, int>, int> leaders_; // totals of the leading teams, by class and leg
};

// A runner whom a user or the calculation of a chasing start has put into the mass restart.
struct TFixedStart {
    int StIdNr, LNr;
};
std::vector<TFixedStart> StartsFixedToNotstart(const TKarteiTable& teilnDB, int katNr);

// Removes the times of the class's mass restarts, and releases the runners assigned to them. On
// legs with a chasing start, runners stay assigned, and are listed without a start time.
void RemoveNotstarts(const TKarteiTable& katDB, const TKarteiTable& teilnDB, int katNr);
