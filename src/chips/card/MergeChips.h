// Merges the two cards of a runner: punches of the second card fill the gaps of the first one.
#pragma once

#include "chips/card/ChipSatz.h"

// chip1 is the runner's card, with his IdNr, course and replacement controls. chip2 has the IdNr of
// the runner under whom it is stored, if any. mergedStIdNr is the team for additional cards
// (CheckMergeChipTeam).
//
// Stores chip1; the caller has to update the runner's result. Moves chip2 to the team for
// additional cards, and takes it from its former runner. Deletes a reserve team that held it.
// Returns whether punches were copied. If none were, stores changes only with doSave.
//
// If it throws, tables and cards are unchanged. Refresh open datasets afterwards.
bool DoMergeChips(const TQVWKDaten& wk, bool doSave, int mergedStIdNr, TChipSatz& chip1,
                  TChipSatz& chip2);
