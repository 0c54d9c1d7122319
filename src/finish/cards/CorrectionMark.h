// The mark of a card (ChipManzeit): somebody has corrected it, or has decided which result code its
// runner gets. What runs over many cards leaves both alone.
//
// Who takes that back leaves no mark. So until the program ends this PC remembers how a card was
// before, as long as no other one changes it.
#pragma once

#include "finish/cards/Decision.h"

// Marks a card that has its new punches, and stores it. The tables stand on its runner, who has his
// former result yet. ncKen is the code if one was decided now.
//
// When the former punches are back, and the former code, the card is as it was. Then this returns
// what people had decided before, else nothing.
std::optional<TDecision> MarkCorrected(TCardTables& db, TChipSatz& card, std::optional<int> ncKen);

// The finish that was typed or taken beside the card until its runner was said not to have started:
// "N Ang" takes it away.
std::optional<int> ZielBeforeAbsence(TCardTables& db, const TChipSatz& card);
