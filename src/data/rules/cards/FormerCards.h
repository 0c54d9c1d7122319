// Warns of results from cards that were read before the day of the race. The cards aren't deleted,
// since the competition may have two race days.
#pragma once

class TQVWKDaten;
class QString;

int CountCardsFromEarlierDays(const TQVWKDaten& wk);    // 0 before the day of the race
QString CardsFromEarlierDaysText(const TQVWKDaten& wk); // empty if there are none
QString CardsFromEarlierDaysAdvice();
