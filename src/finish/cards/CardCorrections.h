// What people do about cards that are stored: give them to their runners, and correct them.
//
// Runners are named by their IdNr. Each is one transaction: when it raises, nothing has changed.
// A card that isn't as the user saw it any more, because of another PC, raises an EError. The radio
// punches of a card go with it.
#pragma once

#include "data/rules/Strecken.h"
#include "finish/cards/CardIntake.h"

#include <functional>

// A card as a list showed it.
struct TListedCard {
    int IdNr;   // of its runner
    int ChipNr; // 0: he had none
    // Who he is: on a leg with extra runners he may be in another record by now.
    std::optional<TPersonKey> Laeufer = {};
};

// Runs a command that gives these cards to others, together with what the cards have left
// elsewhere. The program puts here what knows the radio punches.
using TMoveRadioPunches = void(const std::vector<TListedCard>& cards,
                               const std::function<void()>& command);
extern std::function<TMoveRadioPunches> MoveRadioPunches;

// Goes to the runner, and IdNr is where he is now. False when he isn't found any more.
bool LocateCardRunner(TCardTables& db, TListedCard& seen);

// The card from the reserve class becomes the runner's, as if he had read it. One that he has goes
// to a reserve team in exchange. What people have decided for him stays, and whoever gets a card
// that is rented has rented it.
TStoredCard AssignCard(TCardTables& db, const TListedCard& reserve, const TListedCard& runner);
// See MergeSecondCard.
TStoredCard MergeCards(TCardTables& db, const TListedCard& reserve, const TListedCard& runner);
// The card isn't his: it goes to a reserve team, and what it gave him is taken back, also its
// number: else a second reading would bring it back. What was typed for him stays.
TStoredCard UnassignCard(TCardTables& db, const TListedCard& runner);

// Both have read their cards, and each gets that of the other. Returned in the order of their legs.
std::array<TStoredCard, 2> SwapCards(TCardTables& db, const TListedCard& one,
                                     const TListedCard& other);

// What isn't given stays.
struct TCardCorrection {
    std::optional<TTeilnStempelList> Stempel = {};
    std::optional<int> Ziel = {}; // also of the card, where finish punches count
    std::optional<int> NCKen = {};
};

// The card, as LoadCard gave it, is changed, marked so and checked again. Unless a result code is
// given it follows the check, if it followed from the card before. Returns the runner: on a leg
// with extra runners he may be in another record by then.
int CorrectCard(TCardTables& db, const TChipSatz& seen, const TCardCorrection& correction);
