#pragma once

#include "chips/card/ChipSatz.h"

// Copies punches of a runner's second card (chip2) into the gaps of his first card (chip1). Returns
// whether punches were copied. If not, stores nothing unless doSave is set.
//
// Stores chip1, and moves chip2 to the team for additional cards (mergedStIdNr, see
// CheckMergeChipTeam). If chip2 belonged to a reserve team, deletes this team. The caller has to
// update the runner's result.
//
// chip1 needs the runner's IdNr, course and spare controls. If chip2 is stored, it needs the IdNr
// of its present runner.
//
// If the function throws, tables and cards are unchanged. Refresh open datasets afterwards.
bool DoMergeChips(const TQVWKDaten& wk, bool doSave, int mergedStIdNr, TChipSatz& chip1,
                  TChipSatz& chip2);
