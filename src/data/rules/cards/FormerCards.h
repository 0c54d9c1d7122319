// Finds cards that were read before the day of the race and still count for entered runners. They
// aren't deleted, since the competition may have two race days.
#pragma once

class TQVWKDaten;
class QString;

int CountCardsFromEarlierDays(const TQVWKDaten& wk); // 0 before the day of the race
// Return translated texts. The first one is empty if no card is from an earlier day.
QString CardsFromEarlierDaysText(const TQVWKDaten& wk);
QString CardsFromEarlierDaysAdvice();
