// Corrections of many runners in one go: all cards are checked again, a control counts for
// everybody, who never started is marked.
//
// Lists are made from a TZielSnapshot, and others go on working meanwhile. So what stores looks at
// each runner again, inside its transaction. A finish that isn't the card's never changes. Failures
// are raised.
#pragma once

#include "data/race/RaceReader.h"
#include "data/rules/times/LegResult.h"
#include "finish/cards/CardTables.h"
#include "finish/checks/ZielSnapshot.h"

#include <span>

// So many runners make one transaction: other PCs wait for it.
constexpr std::size_t CorrectionBatchSize = 25;

// --- Cards. They have their course and are checked ---

// Punches without a time for that control, wherever it is missing. False when it is nowhere.
bool CreditControl(TChipSatz& card, int codeNr);
// What the card of a run says, if that differs from a stored code that a card can give. Where
// people have said that one, it stays. Whoever has no finish gets that of his card; nobody loses
// his.
std::optional<TLegResult> CorrectedResult(const TChipSatz& card, const TWKZeit& stored);

struct TCorrectedRunner {
    int IdNr;
    int CurrentIdNr; // on a leg with extra runners
    TRaceLauf Lauf;
};
// Each is one transaction and returns whom it has changed. The second leaves alone who didn't miss
// that control.
std::vector<TCorrectedRunner> RecheckCards(TCardTables& db, std::span<const int> idNrs);
std::vector<TCorrectedRunner> CreditControlForRunners(TCardTables& db, std::span<const int> idNrs,
                                                      int codeNr);

// --- Runners who didn't start ---

// From OK to "N Ang", or back, in batches. Returns those whom it has left as they are, because they
// have a finish or another result code: beside "N Ang" somebody has decided that it doesn't count.
std::vector<int> SetNotStarted(TCardTables& db, std::span<const int> idNrs, bool isNotStarted);
