// What people have decided about a runner's result. When the result is computed anew, these
// decisions stay, and everything else follows the card.
//
//     const TManualDecision decision = ManualDecisionOf(db, &former); // the stored card
//     db.Check(card);                                                 // the new card
//     const TLegResult result = ResultFromCard(card, decision, IsTrialReading(db, card));
//     StoreRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);
//
// TeilnSt::Gesagt stores the result code that people have set for the runner. "N Ang" (not started)
// is an exception: it is stored only in the result, and Gesagt keeps the former code. The former
// code counts again when it turns out that the runner has started: he gets a finish, his card shows
// a run, or somebody sets "OK".
#pragma once

#include "data/rules/times/LegResult.h"
#include "finish/cards/CardTables.h"

struct TRaceTeam;

struct TManualDecision {
    std::optional<int> Ziel; // typed or taken at the finish, not punched
    std::optional<int> NCKen;
};

std::optional<int> ManualNCKen(const TDataSet& teilnStDB);
// If ncKen is std::nullopt, the card decides the result code.
void StoreManualNCKen(TKarteiTable& teilnStDB, std::optional<int> ncKen);
// Returns the finish and the result code that people have set for the current runner. `card` is the
// runner's stored card, or null.
TManualDecision ManualDecisionOf(const TCardTables& db, const TChipSatz* card);
// Returns the result code that people have set, or else the card's. If finish punches count and
// people have set no finish, adds the card's finish. A card that was read as a test
// (`isTrialReading`) gives "OK" and no finish. Call TCardTables::Check() for the card first.
TLegResult ResultFromCard(const TChipSatz& card, const TManualDecision& decision,
                          bool isTrialReading);

// Call this when people set the current runner's result code or change his finish (Zeit::Keine
// deletes it). Returns his new result code, which the caller must store. Remembers the code set by
// people, unless the card gives the same.
int StoreManualAndComputeNCKen(TCardTables& db, const TLegResult& change);
// Calls StoreManualAndComputeNCKen() for teilnStDB's current runner, and returns `change` with the
// new result code. Opens its own tables in the caller's transaction.
TLegResult StoreManualAndAddNCKen(const TDataSet& teilnDB, const TDataSet& teilnStDB,
                                  TLegResult change);

// Returns whether the card was only tried out at the reader, not read after a run:
//
// - if it was read before the start of the runner or, if that isn't known, of his class;
// - if more than half of the controls are missing, and the runner still waits for his handover or
//   has started less than 15 minutes ago;
// - if it was read in a rehearsal before the day of the race, and that day has come.
//
// Returns false for the reserve class. Locate the runner and call db.Check(card) first.
bool IsTrialReading(TCardTables& db, const TChipSatz& card);

// What IsTrialReading() must know about a runner's start.
struct TTrialReadingFacts {
    int Leg = 1;
    int KatStart = Zeit::Keine;
    bool IsPredecessorBackWithoutOK =
        false; // the leg before has ended, but gives him no start time
};
TTrialReadingFacts TrialReadingFactsOf(const TRaceTeam& team, int leg);
bool IsTrialReading(const TQVWKDaten& wk, const TChipSatz& card, const TTrialReadingFacts& runner);

int FirstStart(const TQVWKDaten& wk); // the earliest of all classes
bool CountsAsReadBeforeRace(TCardTables& db, const TChipSatz& card);
// Returns whether more than half of the course's controls are missing on the card. If the course is
// unknown, returns whether the card has less than three punches.
bool HasTooFewPunchesForRun(const TChipSatz& card);
