// What people have decided for a run, beside what its card says. Whoever runs over many records
// asks here: a decision stays, and all else follows the card.
//
//     const TManualDecision decided = ManualDecisionOf(db, &former); // the card as it was checked
//     until now db.Check(card);                                    // … and as it is now const
//     TLegResult result = ResultFromCard(card, decided, IsTrialReading(db, card));
//     WriteRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);
//
// TeilnSt::Gesagt has the result code that people have said of him. "N Ang" isn't kept there: it
// stands in the result alone, and what was said before holds again when he has started, since there
// is a finish of his or a card that shows his run, or somebody says "OK" instead.
#pragma once

#include "data/rules/times/LegResult.h"
#include "finish/cards/CardTables.h"

struct TRaceTeam;

struct TManualDecision {
    std::optional<int> Ziel;  // typed or taken, and not the card's own
    std::optional<int> NCKen; // said
};

std::optional<int> ManualNCKen(const TDataSet& teilnStDB);
void SetManualNCKen(TKarteiTable& teilnStDB, std::optional<int> ncKen); // none: his card tells
// Of the runner whom the tables stand on. card is his, as it was checked when he got his result;
// null when he has none.
TManualDecision ManualDecisionOf(const TCardTables& db, const TChipSatz* card);
// What the card gives its runner beside that: its finish where finish punches count, and the result
// code. One that was only tried gives neither, and takes back what it had given. The card is
// checked. A decided finish isn't in the result, since it stands already.
TLegResult ResultFromCard(const TChipSatz& card, const TManualDecision& decided, bool wasOnlyTried);

// Somebody says a result code of the runner whom the tables stand on, or there is another finish of
// his (Zeit::Keine for none): returns the code that he has then. What was said is stored, and the
// result isn't yet. "OK" and "Fehlst" aren't kept when the card gives them too.
int ApplyManualNCKen(TCardTables& db, const TLegResult& said);
// The whole result that is to be stored then. It opens tables of its own, for the runner that
// teilnStDB stands on and for the caller's transaction.
TLegResult CompleteManualResult(const TDataSet& teilnDB, const TDataSet& teilnStDB,
                                TLegResult said);

// Has somebody run with a card, or only tried it, maybe with last week's run on it? Whoever wants
// to know asks here. What was read before his start was tried. While that isn't known the start of
// his class counts, but whoever waits for a mate must have half of the course, and so must
// everybody in the quarter of an hour after his start.
//
// What was read on a day before the race's counts until the race begins.
//
// card is checked, and the tables stand on its runner. Cards in the reserve class are no trials.
bool IsTrialReading(TCardTables& db, const TChipSatz& card);

// For those who have the runner from a list.
struct TStartState {
    int Leg = 1;
    int KatStart = Zeit::Keine;     // of his class
    bool IsPredecessorBack = false; // from the leg before, without a time that would be his start
};
TStartState StartStateOf(const TRaceTeam& team, int leg);
bool IsTrialReading(const TQVWKDaten& wk, const TChipSatz& card, const TStartState& runner);

int FirstStart(const TQVWKDaten& wk); // of all classes
// Before all classes: then it can't be the run of a borrower either.
bool WasReadBeforeRace(TCardTables& db, const TChipSatz& card);
// Nobody tries more: half of the course, or three where none is known.
bool HasFewControls(const TChipSatz& card);
