// What people have decided about a run, beside what the card gives. Code that updates many runners
// must ask here: a decision stays, and all else follows the card.
//
//     const TManualDecision decision = ManualDecisionOf(db, &former); // the card as it was checked
//     db.Check(card);                                                 // the card as it is now
//     const TLegResult result = ResultFromCard(card, decision, IsTrialReading(db, card));
//     WriteRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);
//
// TeilnSt::Gesagt stores the result code that people have set for the runner. Only "N Ang" (not
// started) is stored in the result instead. It ends when the runner gets a finish, when his card
// shows a run, or when somebody sets "OK". Then the code in Gesagt counts again.
#pragma once

#include "data/rules/times/LegResult.h"
#include "finish/cards/CardTables.h"

struct TRaceTeam;

struct TManualDecision {
    std::optional<int> Ziel;  // typed or taken at the finish, not punched
    std::optional<int> NCKen; // the result code that people have set
};

std::optional<int> ManualNCKen(const TDataSet& teilnStDB);
// If ncKen is std::nullopt, the card decides the result code.
void SetManualNCKen(TKarteiTable& teilnStDB, std::optional<int> ncKen);
// Returns the decisions about the current runner. `card` is his card as it was checked for his
// present result, or null if he has none.
TManualDecision ManualDecisionOf(const TCardTables& db, const TChipSatz* card);
// Returns the result code and, if finish punches count, the finish of the card. A decided code
// replaces the card's. A decided finish is already stored, so it isn't returned. A card that was
// only tried out gives "OK" and removes its former finish. The card must be checked.
TLegResult ResultFromCard(const TChipSatz& card, const TManualDecision& decision,
                          bool wasOnlyTried);

// Call this when somebody sets a result code for the current runner, or when his finish changes
// (Zeit::Keine deletes it). Returns the code that he has then; the caller must store it in the
// result. Remembers a code that people have set, except "OK" and "Fehlst" if the card gives them
// too.
int ApplyManualNCKen(TCardTables& db, const TLegResult& change);
// Completes a manual change with the result code that is to be stored. See ApplyManualNCKen().
// Opens its own tables for the current runner of teilnStDB. They take part in the caller's
// transaction.
TLegResult CompleteManualResult(const TDataSet& teilnDB, const TDataSet& teilnStDB,
                                TLegResult change);

// Returns whether the card was only tried out at the reader, maybe with last week's run on it.
// Otherwise somebody has run with it.
//
// - A card that was read before the runner's start was tried out. If his start isn't known, the
//   start of his class counts.
// - A card with less than half of the course was tried out if the runner is still waiting for his
//   teammate, or if he has started less than 15 minutes ago.
// - A card that was read on a day before the race counts as a run until the race begins.
//
// The card must be checked, and its runner the current record. Returns false for the reserve class.
bool IsTrialReading(TCardTables& db, const TChipSatz& card);

// What IsTrialReading() must know about the start of a runner who comes from a list.
struct TStartState {
    int Leg = 1;
    int KatStart = Zeit::Keine;     // of his class
    bool IsPredecessorBack = false; // the leg before has ended, but without a time for his start
};
TStartState StartStateOf(const TRaceTeam& team, int leg);
bool IsTrialReading(const TQVWKDaten& wk, const TChipSatz& card, const TStartState& runner);

int FirstStart(const TQVWKDaten& wk); // of all classes
// Returns whether the card was read before the first start of all classes. Then it can't contain a
// borrower's run either.
bool WasReadBeforeRace(TCardTables& db, const TChipSatz& card);
// Returns whether the card has less than half of the course or, if that isn't known, less than
// three punches. People who only try out a card punch no more.
bool HasFewControls(const TChipSatz& card);
