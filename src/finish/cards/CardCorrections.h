// Assigns stored cards to runners and corrects them.
//
// Each function is one transaction. It throws an EError if another PC has changed the card since
// the user saw it.
#pragma once

#include "data/rules/Strecken.h"
#include "finish/cards/CardIntake.h"

#include <functional>

// A card as a list showed it to the user.
struct TListedCard {
    int IdNr;   // of the card's runner
    int ChipNr; // 0 if the runner had no card
    // By this key, an extra runner is found even if his IdNr has changed.
    std::optional<TPersonKey> Laeufer = {};
};

// Runs a command that moves cards to other runners, and moves their punches at radio controls too.
// The default only runs the command.
using TRunAndReassignRadioPunches = void(const std::vector<TListedCard>& cards,
                                         const std::function<void()>& command);
extern std::function<TRunAndReassignRadioPunches> RunAndReassignRadioPunches;

// Makes the card's runner the current record, or returns false if he isn't found. Updates seen.IdNr
// if his IdNr has changed.
bool LocateCardRunner(TCardTables& db, TListedCard& seen);

// Assigns a card of the reserve class to the runner, as if he had read it. Moves his former card to
// a reserve team. The runner keeps a typed finish. Each card keeps an "OK" or "Fehlst" that people
// have set for it.
TStoredCard AssignCard(TCardTables& db, const TListedCard& reserve, const TListedCard& runner);
// Merges a card of the reserve class into the runner's card. See MergeSecondCard.
TStoredCard MergeCards(TCardTables& db, const TListedCard& reserve, const TListedCard& runner);
// Moves the card of a runner who didn't run with it to a reserve team. Removes the card's results
// and number from the runner, so that the next reading doesn't assign it to him again. The runner
// keeps a typed finish.
TStoredCard UnassignCard(TCardTables& db, const TListedCard& runner);

struct TSwappedCards {
    TStoredCard EarlierLeg, LaterLeg;
};
TSwappedCards SwapCards(TCardTables& db, const TListedCard& first, const TListedCard& second);

// std::nullopt leaves a value as it is.
struct TCardCorrection {
    std::optional<TTeilnStempelList> Stempel = {};
    std::optional<int> Ziel = {}; // replaces the card's finish punch too, if finish punches count
    std::optional<int> NCKen = {};
};

// Applies the correction to `seen`, the card as LocateAndLoadCard() returned it. If people haven't
// set a result code, the corrected card decides it. Returns the runner's IdNr, which may change on
// a leg with extra runners.
int CorrectCardAndGetRunnerIdNr(TCardTables& db, const TChipSatz& seen,
                                const TCardCorrection& correction);
