// Which of a runner's card numbers are his own. A card that he is given on the day writes its
// number over his, or beside it. What he was entered with is kept in the free texts of his record,
// so that the next event has it again, and doesn't give him the run of whoever has the lent card by
// then.
//
// A number that people type afterwards counts as entered. "Gemietet" is said of the second of two
// entered numbers, unless he was given another card. Whoever is typed over him has none of his
// numbers but those that still stand there as entered.
#pragma once

#include <QHash>
#include <QSet>

#include <array>

class TDataSet;

// The numbers of the cards that he has now, in the record that is being edited; 0 is none. Where
// "Gemietet" goes with a card, that changes afterwards.
void SetGivenCards(TDataSet& teilnStDB, int chipNr, int chipNrBck);

struct TGivenCards {
    QSet<int> Numbers; // of all cards that runners were given
    // What those were entered with, by team and sign: a mate may have their place by now.
    QHash<std::pair<int, QString>, std::array<int, 2>> Entered;
};
TGivenCards GivenCards(TDataSet& teilnStDB);
// He has his own numbers again, in the record that is being edited. One with which somebody else
// has run is nobody's then. Rented cards stay when keepsRented says so.
void TakeBackGivenCards(TDataSet& teilnStDB, const TGivenCards& given, bool keepsRented);
