// What people have decided for a run, beside what its card says. Whoever runs over many records
// asks here: a decision stays, and all else follows the card.
//
//     const TDecision decided = DecisionOf(db, &former); // the card as it was checked until now
//     db.Check(card);                                    // … and as it is now
//     const TLegResult result = ResultOf(card, decided, WasOnlyTried(db, card));
//     WriteRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);
//
// The tables keep results and no reasons. A result code is a decision when no card gives it, and
// beside a card that is marked (ChipManzeit) also when one could have given it. That somebody
// hasn't started is none any more once there is a finish of his, or a card that shows his run.
#pragma once

#include "data/rules/times/LegResult.h"
#include "finish/cards/CardTables.h"

struct TRaceTeam;

struct TDecision {
    std::optional<int> Ziel;  // typed or taken, and not the card's own
    std::optional<int> NCKen; // typed or chosen

    // When the card goes, or another run takes its place. What was said of its punches goes too.
    TDecision WithoutCard() const;
};

// What the card gives its runner beside that: its finish where finish punches count, and the result
// code. One that was only tried gives neither, and takes back what it had given. The card is
// checked. A decided finish isn't in the result, since it stands already.
TLegResult ResultOf(const TChipSatz& card, const TDecision& decided, bool wasOnlyTried);

// Of the runner whom the tables stand on. card is his, as it was checked when he got his result;
// null when he has none.
TDecision DecisionOf(TCardTables& db, const TChipSatz* card);
// For those who have his values from a list.
TDecision DecisionOf(const TWKZeit& stored, const TChipSatz* card, bool wasOnlyTried = false);

// A card that is stored beside a decision which it could have given itself has to be marked, or
// nobody would know it for one any more.
void MarkDecided(TChipSatz& card, const TDecision& decided);

// Has somebody run with a card, or only tried it, maybe with last week's run on it? Whoever wants
// to know asks here. Each sign may deceive: the clock of the PC that has read it, those of the
// stations, and controls that other races had too. So two of three have to agree: it was read after
// his start, it was punched between the two, and what was punched is his course. While his start
// isn't known, that of his class counts. Whoever waits for a mate must have half of the course, and
// so must everybody soon after his start.
//
// When his start comes or changes it is looked at again (CardRecheck.h). On a day before the race's
// all are tried. When the race's day isn't that of the reading, in a demonstration or a copy, the
// day of reading counts.
//
// card is checked, and the tables stand on its runner. Cards in the reserve class are no trials.
bool WasOnlyTried(TCardTables& db, const TChipSatz& card);

// For those who have the runner from a list.
struct TCardRunner {
    int Leg = 1;
    int KatStart = Zeit::Keine; // of his class
    bool IsMateBack = false;    // from the leg before, without a time that would be his start
};
TCardRunner RunnerOf(const TRaceTeam& team, int leg);
bool WasOnlyTried(const TQVWKDaten& wk, const TChipSatz& card, const TCardRunner& runner);

// Before all classes: then it can't be the run of a borrower either.
bool WasReadBeforeRace(TCardTables& db, const TChipSatz& card);
// Nobody tries more: half of the course, or three where none is known.
bool HasFewControls(const TChipSatz& card);

// The runner's code beside another finish that comes without one, Zeit::Keine for none. Nothing
// when it stays: only what followed from his card follows it again, and "N Ang" gives way to a
// finish.
std::optional<int> NCKenBeside(int runner, const TRaceZeit& stored, int ziel);
