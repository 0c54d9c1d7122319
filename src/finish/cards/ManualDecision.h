// What people have decided about a runner's result. When the result is computed anew, these
// decisions stay, and everything else follows the card.
//
//     const TManualDecision decision = ManualDecisionOf(db, &former); // the card as it was checked
//     db.Check(card);                                                 // the card as it is now
//     const TLegResult result = ResultFromCard(card, decision, IsTrialReading(db, card));
//     StoreRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);
//
// TeilnSt::Gesagt stores the result code that people have set for the runner. Only "N Ang" (not
// started) is stored in the result instead, until the runner gets a finish, his card shows a run,
// or somebody sets "OK". Then the code in Gesagt counts again.
#pragma once

#include "data/rules/times/LegResult.h"
#include "finish/cards/CardTables.h"

struct TRaceTeam;

struct TManualDecision {
    std::optional<int> Ziel;  // typed or taken at the finish, not punched
    std::optional<int> NCKen; // the result code set by people
};

std::optional<int> ManualNCKen(const TDataSet& teilnStDB);
// If ncKen is std::nullopt, the card decides the result code.
void StoreManualNCKen(TKarteiTable& teilnStDB, std::optional<int> ncKen);
// Returns the finish and the result code that people have set for the current runner. `card` is the
// runner's card, checked with the stored result, or null if the runner has no card.
TManualDecision ManualDecisionOf(const TCardTables& db, const TChipSatz* card);
// Returns the result code that people have set, or else the card's. If finish punches count and no
// finish was set, adds the card's finish. If wasOnlyTried is set, the card was read before the run,
// and gives "OK" without a finish. Call Check() for the card first.
TLegResult ResultFromCard(const TChipSatz& card, const TManualDecision& decision,
                          bool wasOnlyTried);

// Call this when people set the current runner's result code or change his finish (Zeit::Keine
// deletes it). Returns his new result code, which the caller must store. Remembers the code set by
// people, unless the card gives the same.
int RememberAndComputeNCKen(TCardTables& db, const TLegResult& change);
// Completes `change`, a manual change of teilnStDB's current runner, with the result code that
// RememberAndComputeNCKen() returns. Opens its own tables in the caller's transaction.
TLegResult RememberAndCompleteResult(const TDataSet& teilnDB, const TDataSet& teilnStDB,
                                     TLegResult change);

// Returns whether the card was only tried out at the reader:
//
// - if it was read before the start of the runner or, if that isn't known, of his class;
// - if it has less than half of the course, and the runner still waits for his teammate or has
//   started less than 15 minutes ago.
//
// A card that was read on a day before the race counts as a run until the race begins. Returns
// false for the reserve class. Locate the runner and call db.Check(card) first.
bool IsTrialReading(TCardTables& db, const TChipSatz& card);

// What IsTrialReading() must know about a runner's start.
struct TStartState {
    int Leg = 1;
    int KatStart = Zeit::Keine;     // of his class
    bool IsPredecessorBack = false; // the leg before has ended, but gives him no start time
};
TStartState StartStateOf(const TRaceTeam& team, int leg);
bool IsTrialReading(const TQVWKDaten& wk, const TChipSatz& card, const TStartState& runner);

int FirstStart(const TQVWKDaten& wk); // of all classes
// Returns whether the card was read before the first start of all classes.
bool WasReadBeforeRace(TCardTables& db, const TChipSatz& card);
// Returns whether the card has less than half of the course or, if the course is unknown, less than
// three punches.
bool HasTooFewPunchesForRun(const TChipSatz& card);
