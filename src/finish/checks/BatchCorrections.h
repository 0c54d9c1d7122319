// Corrects many runners at once: checks all cards again, credits a control to everybody, or marks
// the runners who never started.
//
// The lists that choose the runners come from a TZielSnapshot, while other PCs go on working. So
// each function checks every runner again inside its transaction. A finish that isn't the card's
// never changes. Failures are thrown.
#pragma once

#include "data/race/RaceReader.h"
#include "data/rules/times/LegResult.h"
#include "finish/cards/CardTables.h"
#include "finish/checks/ZielSnapshot.h"

#include <span>

// Runners per transaction. The number is small because other PCs wait meanwhile.
constexpr std::size_t CorrectionBatchSize = 25;

// --- Cards. They must have been checked against their course ---

// Credits the control wherever it is missing on the card, by punches without a time. Returns false
// if it isn't missing.
bool CreditControl(TChipSatz& card, int codeNr);
// Returns the result that the card gives, if it differs from the stored one. Returns std::nullopt
// if the stored result code is one that cards can't give. A runner without a finish gets that of
// his card, and nobody loses his finish. Don't call this for runners whose code people have set.
std::optional<TLegResult> CorrectedResult(const TChipSatz& card, const TWKZeit& stored);

struct TCorrectedRunner {
    int IdNr;
    int CurrentIdNr; // the record that the runner has afterwards
    TRaceLauf Lauf;
};
// Each call is one transaction and returns the runners whom it has changed.
// CreditControlForRunners() changes only runners who miss the control.
std::vector<TCorrectedRunner> RecheckCards(TCardTables& db, std::span<const int> idNrs);
std::vector<TCorrectedRunner> CreditControlForRunners(TCardTables& db, std::span<const int> idNrs,
                                                      int codeNr);

// --- Runners who didn't start ---

// Changes the result code from OK to "N Ang" (not started), or back, in batches. Returns the
// runners whom it has left unchanged, because they have a finish or another result code. If a
// runner has both a finish and "N Ang", somebody has decided that the finish doesn't count.
std::vector<int> SetNotStarted(TCardTables& db, std::span<const int> idNrs, bool isNotStarted);
