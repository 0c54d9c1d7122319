#pragma once

#include "chips/card/ChipSatz.h"

// Copies punches of a runner's second card (chip2) into the gaps of his first one (chip1). chip1
// needs his IdNr, course and spare controls. chip2 has the IdNr of the runner under whom it is
// stored, if any. mergedStIdNr is the team for additional cards (CheckMergeChipTeam).
//
// Stores chip1; the caller has to update the runner's result. Moves chip2 from its former runner to
// the team for additional cards, and deletes a reserve team that held it. Returns whether punches
// were copied. If not, stores nothing unless doSave is set.
//
// If it throws, tables and cards are unchanged. Refresh open datasets afterwards.
bool DoMergeChips(const TQVWKDaten& wk, bool doSave, int mergedStIdNr, TChipSatz& chip1,
                  TChipSatz& chip2);
