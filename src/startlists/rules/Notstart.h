// Stores the mass starts of later legs. A mass start can't be before the class's start or an
// earlier leg's mass start.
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
// Checks the class's mass starts. Returns only the errors of the most important kind.
std::vector<TLegFehler> CheckNotstarts(const TRaceKat& kat);

// Changes the mass start of all legs that have the time `from`, which may be Zeit::Keine. Moves
// other mass starts that would be in the wrong order.
void ShiftNotstartKeepingOrder(TRaceKat& kat, int from, int to);
// Changes the mass start of these legs. `legs` must be sorted, and all must have the same mass
// start.
void ShiftNotstartKeepingOrder(TRaceKat& kat, const std::vector<int>& legs, int to);

// --- The current class ---

void StoreNotstarts(TKarteiTable& katDB, const TRaceKat& kat);

// --- Of all classes ---

struct TKatFehler {
    QString KatKurz;
    QString Text; // German; translated when shown
};
// Moves the mass starts at `from` in all classes. If a class can't have the new time, returns the
// error and changes nothing.
std::optional<TKatFehler> MoveNotstartsAt(const TKarteiTable& katDB, int from, int to);

// Counts the teams whose results `change` would alter. Results stay if the handover was before both
// the old and the new mass start.
int CountTeamsWithChangedResults(const TUrWKDaten& wk,
                                 const std::function<void(TRaceKat& kat)>& change);

// --- Runners ---

// Puts runners into their leg's mass start regardless of their handover, and releases them again.
// Create an object for each command, since it caches the leaders of restarts.
class TNotstartFixer {
public:
    TNotstartFixer(const TKarteiTable& teilnDB, const TKarteiTable& katDB);

    // Assigns the runner to the mass start of his leg, or releases him from it. A released runner
    // starts at the handover. On a restarted leg he starts with his team's gap, or has no start
    // while the team has no total time.
    void StoreFixedToNotstart(int stIdNr, int lNr, bool isFixed);
    // Returns whether StoreFixedToNotstart() would change a start of a team with finish times.
    bool WouldChangeResults(int stIdNr, int lNr, bool isFixed);

private:
    int StartAfterRelease(int lNr);

    TTableCursor teams_, kats_, runners_, chips_;
    std::map<std::pair<int, int>, int> leaders_; // totals of the leading teams, by class and leg
};

// A runner whom a user or the calculation of a restart has put into the mass start.
struct TFixedStart {
    int StIdNr, LNr;
};
std::vector<TFixedStart> StartsFixedToNotstart(const TKarteiTable& teilnDB, int katNr);

// Removes the mass starts of all legs of the class, and releases the runners assigned to them. On a
// restarted leg, the runners stay assigned, in case the leg gets another mass start.
void RemoveNotstarts(const TKarteiTable& katDB, const TKarteiTable& teilnDB, int katNr);
