// Cards that were read before the race's day, at a rehearsal, and still count for entered runners.
// Nothing is deleted: people may have raced on two days. They are only told.
#pragma once

class TQVWKDaten;
class QString;

int CountFormerCards(const TQVWKDaten& wk); // none until the race's day has come
// With the way out; translated, and empty when there are none.
QString FormerCardsText(const TQVWKDaten& wk);
