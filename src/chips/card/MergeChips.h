// A runner has run with two cards: what the second one has fills the gaps of the first.
#pragma once

#include "chips/card/ChipSatz.h"

// chip1 is the runner's card, with his IdNr, course and reserve controls. chip2 has the IdNr of the
// runner under whom it is stored, if it is. mergedStIdNr is the team's additional-chip team
// (CheckMergeChipTeam).
//
// chip1 is stored; what it is worth now is up to the caller. chip2 moves to the additional-chip
// team; a reserve team that held it goes, and any other runner loses its number. Returns whether
// punches were taken over. When none were, that all happens only with doSave.
//
// It is one transaction: when it raises, tables and cards are as they were. Datasets that show
// these records see the changes after a refresh.
bool DoMergeChips(const TQVWKDaten& wk, bool doSave, int mergedStIdNr, TChipSatz& chip1,
                  TChipSatz& chip2);
