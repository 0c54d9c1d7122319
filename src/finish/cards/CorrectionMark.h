// The mark of a card (ChipManzeit): somebody has corrected it, or has decided which result code its
// runner gets. What runs over many cards leaves both alone.
//
// Who takes that back leaves no mark. So until the program ends this PC remembers how a card was
// before, as long as no other one changes it.
#pragma once

#include "finish/cards/Decision.h"

// In both the card has its new punches, and the caller stores it afterwards. The tables stand on
// its runner, who has his former result yet. ncKen is the code if one was decided now.
//
// When the former punches are back, and the former code, the card gets all that it had before. Then
// the first returns what people had decided by then. Else it returns nothing: it is a correction.
std::optional<TDecision> TakeCorrectionBack(TCardTables& db, TChipSatz& card,
                                            std::optional<int> ncKen);
void MarkCorrected(TCardTables& db, TChipSatz& card, std::optional<int> ncKen);

// The runner whom the tables stand on has started after all: returns the result code that was
// decided before "N Ang", or else the one that his card gives. The mark of "N Ang" goes too.
int TakeAbsenceBack(TCardTables& db);
