// Corrects many runners at once: checks all cards again, credits a control to everybody, or marks
// the runners who never started.
//
// Other PCs may have changed the runners since they were chosen. So each function checks every
// runner again in its transaction. Typed and measured finishes never change.
#pragma once

#include "data/race/RaceReader.h"
#include "data/rules/times/LegResult.h"
#include "finish/cards/CardTables.h"
#include "finish/checks/ZielSnapshot.h"

#include <span>

// Number of runners corrected in one transaction. Other PCs can't save during a transaction.
constexpr std::size_t CorrectionBatchSize = 25;

// --- Cards. They must have been checked against their course ---

// Credits the control wherever it is missing on the card. Returns false if it isn't missing.
bool CreditControl(TChipSatz& card, int codeNr);
// Returns the card's result if it must replace `stored`, otherwise std::nullopt. Adds a missing
// finish, but never removes one, and keeps result codes that cards can't give. Don't call this for
// runners whose result code people have set.
std::optional<TLegResult> CorrectedResult(const TChipSatz& card, const TWKZeit& stored);

struct TCorrectedRunner {
    int IdNr;
    int CurrentIdNr; // the runner's record afterwards
    TRaceLauf Lauf;
};
// Each call is one transaction and returns the changed runners.
std::vector<TCorrectedRunner> CorrectResultsFromCards(TCardTables& db, std::span<const int> idNrs);
std::vector<TCorrectedRunner> CreditControlForRunners(TCardTables& db, std::span<const int> idNrs,
                                                      int codeNr);

// --- Runners who didn't start ---

// Changes the result code from OK to "N Ang" (not started), or back, in batches. Returns the
// runners whom it has left unchanged, because they have a finish or another result code.
std::vector<int> SetNotStartedAndListSkipped(TCardTables& db, std::span<const int> idNrs,
                                             bool isNotStarted);
