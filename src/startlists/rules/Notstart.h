// Stores the mass starts of later legs. In a mass start, all runners who still wait for their
// handover start together. Any leg from 2 on may have one. It may not be before the class's own
// start or the mass start of an earlier leg.
//
// Each function stores everything or, if it throws, nothing.
#pragma once

#include "data/race/RaceKat.h"
#include "data/rules/TableChanges.h"

#include <map>
#include <optional>

class TUrWKDaten;

struct TLegFehler {
    int LNr;
    QString Text; // native
};
// Returns the errors of the class that have the most important kind; empty if there are none.
std::vector<TLegFehler> CheckNotstarts(const TRaceKat& kat);

// Changes the time of all legs whose mass start is at `from`. Moves mass starts of other legs that
// would otherwise be in the wrong order. If `from` is Zeit::Keine, only sets the time of legs
// without one.
void ShiftNotstart(TRaceKat& kat, int from, int to);
// `legs` must be sorted and have the same time.
void ShiftNotstart(TRaceKat& kat, const std::vector<int>& legs, int to);

// --- The current class ---

void StoreNotstarts(TKarteiTable& katDB, const TRaceKat& kat);

// --- Of all classes ---

struct TKatFehler {
    QString KatKurz;
    QString Text; // native
};
// Moves the mass starts at `from` in all classes. If a class can't have the new time, changes
// nothing and returns the error.
std::optional<TKatFehler> MoveNotstart(const TKarteiTable& katDB, int from, int to);

// Counts the teams whose results a change of the classes would alter. A runner with a handover
// before the old and the new mass start keeps his times.
int CountChangedResults(const TUrWKDaten& wk, const std::function<void(TRaceKat& kat)>& change);

// --- Runners ---

// Puts runners into the mass start of their leg regardless of their handover, and releases them
// again. Create a new object for each command, since it caches the leaders of restarts.
class TNotstartFixer {
public:
    TNotstartFixer(const TKarteiTable& teilnDB, const TKarteiTable& katDB);

    // Does nothing if the team doesn't exist. A released runner starts at the handover again. If
    // the leg has a restart, he starts with his gap, or has no start while his team has no total.
    void SetFixed(int stIdNr, int lNr, bool isFixed);
    // Returns whether the team has finish times and SetFixed() would give the runner another start.
    bool ChangesResults(int stIdNr, int lNr, bool isFixed);

private:
    int StartAfterRelease(int lNr);

    TTableCursor teams_, kats_, runners_, chips_;
    std::map<std::pair<int, int>, int> leaders_; // totals of the leading teams, by class and leg
};

// A runner who is in the mass start regardless of his handover. A user or the calculation of a
// restart has put him there.
struct TFixedStart {
    int StIdNr, LNr;
};
std::vector<TFixedStart> FixedStartsOf(const TKarteiTable& teilnDB, int katNr);

// Removes the mass starts of all legs of the class. Releases the runners who were put into one,
// since they would have no start and their teams no time. Runners of a restarted leg stay assigned,
// and are in the mass start again once its time is entered again.
void RemoveNotstarts(const TKarteiTable& katDB, const TKarteiTable& teilnDB, int katNr);
