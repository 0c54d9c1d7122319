// Assigns stored cards to runners and corrects them, as the user asks.
//
// Each function is one transaction: if it throws, nothing has changed. It throws an EError if
// another PC has changed the card since the user saw it. Runners are identified by their IdNr. If a
// card moves to another runner, its punches at radio controls move too.
#pragma once

#include "data/rules/Strecken.h"
#include "finish/cards/CardIntake.h"

#include <functional>

// A card as a list showed it to the user.
struct TListedCard {
    int IdNr;   // of the card's runner
    int ChipNr; // 0 if the runner had no card
    // Identifies the person, since an extra runner may have moved to another record.
    std::optional<TPersonKey> Laeufer = {};
};

// Runs a command that moves these cards to other runners, and moves their punches at radio controls
// too. The program sets this function; the default only runs the command.
using TMoveRadioPunches = void(const std::vector<TListedCard>& cards,
                               const std::function<void()>& command);
extern std::function<TMoveRadioPunches> MoveRadioPunches;

// Makes the runner of this card the current one, and updates seen.IdNr if he has moved to another
// record. Returns false if he isn't found.
bool LocateCardRunner(TCardTables& db, TListedCard& seen);

// Assigns a card of the reserve class to the runner, as if he had read it. If he has a card
// already, that one moves to a reserve team. Typed finishes and result codes of the runner stay. If
// the card is rented, the runner has rented it.
TStoredCard AssignCard(TCardTables& db, const TListedCard& reserve, const TListedCard& runner);
// Merges a card of the reserve class into the runner's card. See MergeSecondCard.
TStoredCard MergeCards(TCardTables& db, const TListedCard& reserve, const TListedCard& runner);
// Takes the card away from a runner who didn't run with it, and moves it to a reserve team. Removes
// the results that it gave him, and its number, so that a second reading doesn't assign it to him
// again. Typed values stay.
TStoredCard UnassignCard(TCardTables& db, const TListedCard& runner);

// Exchanges the read cards of two runners. Returns them in the order of the runners' legs.
std::array<TStoredCard, 2> SwapCards(TCardTables& db, const TListedCard& first,
                                     const TListedCard& second);

// The new values of a card. std::nullopt leaves a value as it is.
struct TCardCorrection {
    std::optional<TTeilnStempelList> Stempel = {};
    std::optional<int> Ziel = {}; // also the card's finish punch, if finish punches count
    std::optional<int> NCKen = {};
};

// Corrects a card and checks it again. `seen` must be the card as LoadCard() returned it. If no
// result code is given and people haven't set one before, the new check decides it. Returns the
// runner's IdNr, which may have changed on a leg with extra runners.
int CorrectCard(TCardTables& db, const TChipSatz& seen, const TCardCorrection& correction);
