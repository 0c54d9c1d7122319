// Cards that were read before the race's day, at a rehearsal, and still count for entered runners.
// Nothing is deleted: people may have raced on two days. They are only told.
#pragma once

class TQVWKDaten;
class QString;

int CountCardsFromEarlierDays(const TQVWKDaten& wk); // none until the race's day has come
// Both are translated; the first is empty when there are none.
QString CardsFromEarlierDaysText(const TQVWKDaten& wk);
QString CardsFromEarlierDaysAdvice();
