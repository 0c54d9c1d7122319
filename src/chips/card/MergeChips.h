#pragma once

#include "chips/card/ChipSatz.h"

// Copies punches of a runner's second card (chip2) into the gaps of his first card (chip1). Returns
// whether punches were copied. If there is nothing to copy, changes the tables only if doSave is
// set.
//
// Stores chip1, and moves chip2 to the team for additional cards (mergedStIdNr, see
// CheckMergeChipTeam). If chip2 belonged to a reserve team, deletes this team. The caller has to
// update the runner's result.
//
// Before the call, set the runner's IdNr, course and spare controls in chip1. If chip2 is already
// stored for a runner, set this runner's IdNr in chip2.
//
// If the function throws, tables and cards are unchanged. Refresh open datasets afterwards.
bool DoMergeChips(const TQVWKDaten& wk, bool doSave, int mergedStIdNr, TChipSatz& chip1,
                  TChipSatz& chip2);
