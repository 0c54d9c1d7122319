// Mass starts of later legs. Any leg from 2 on may have one, which is neither before the class's
// own start nor before that of an earlier leg. In a leg without one everybody waits for his
// handover.
//
// What is changed is on the disk afterwards, or nothing is; failures are raised.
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
// The faults of the first kind that the class has; none when it is in order.
std::vector<TLegFehler> CheckNotstarts(const TRaceKat& kat);

// The legs that have the one time get the other, and take along those that they would overtake.
// From Zeit::Keine it fills the empty legs and leaves the others.
void ShiftNotstart(TRaceKat& kat, int from, int to);
void ShiftNotstart(TRaceKat& kat, const std::vector<int>& legs, int to); // of one time, in order

// --- Of the class that the table stands on ---

void StoreNotstarts(TKarteiTable& katDB, const TRaceKat& kat);

// --- Of all classes ---

struct TKatFehler {
    QString KatKurz;
    QString Text; // native
};
// Shifts the time in every class that has it. When one of them can't have the new time, none is
// changed and that one is returned.
std::optional<TKatFehler> MoveNotstart(const TKarteiTable& katDB, int from, int to);

// Teams whose times are others once the classes are changed so. Whoever got his handover before
// both times of a mass start keeps his.
int CountChangedResults(const TUrWKDaten& wk, const std::function<void(TRaceKat& kat)>& change);

// --- Runners ---

// Puts runners into the mass start of their leg, whenever their handover is, and takes them out.
// Make one for each command: it remembers the leaders of restarts.
class TNotstartFixer {
public:
    TNotstartFixer(const TKarteiTable& teilnDB, const TKarteiTable& katDB);

    // A released runner starts at the handover again. In a restart he gets the start of his gap, and
    // none as long as his team has no total. Nothing for a team that is gone.
    void SetFixed(int stIdNr, int lNr, bool isFixed);
    // Returns whether the team has finish times and SetFixed() would give the runner another start.
    bool ChangesResults(int stIdNr, int lNr, bool isFixed);

private:
    int StartAfterRelease(int lNr);

    TTableCursor teams_, kats_, runners_, chips_;
    std::map<std::pair<int, int>, int> leaders_; // their totals, by class and leg
};

// Who is in the mass start of a leg, whenever the handover is: put there by a person, or by the
// calculation of a restart.
struct TFixedStart {
    int StIdNr, LNr;
};
std::vector<TFixedStart> FixedStartsOf(const TKarteiTable& teilnDB, int katNr);

// Of all legs of the class. Who is in one is released: without a mass start he would have no start,
// and his team no time. In a restart he has his back once the mass start is entered again.
void RemoveNotstarts(const TKarteiTable& katDB, const TKarteiTable& teilnDB, int katNr);
