// What the cards tell together: that the clock of the PC that reads them is plainly wrong, or that
// the competition has another date than today. Nobody loses a control to either, so each is only
// named, and once.
//
//     for (const QString& text : clocks.WarningsFor(storedCard)) …
#pragma once

#include "chips/card/ChipSatz.h"

// Whether its clock fits the last control of the course. None when nobody can tell. The card is
// checked.
std::optional<bool> IsPCClockRight(const TQVWKDaten& wk, const TChipSatz& card);

struct TStoredCard;

// That cards count for a race of another day all the same; translated.
QString WrongDateWarning(const TQVWKDaten& wk);
// Then another event may be on, and the competition have the wrong date. A chase goes on the next
// morning: its race isn't over on a day for which a start is planned.
bool IsRaceOver(const TQVWKDaten& wk, const QDateTime& now);

class TClockCheck {
public:
    // The race day is that of the open competition. Translated.
    QStringList WarningsFor(const TStoredCard& card);

private:
    int rightCount_ = 0, wrongCount_ = 0; // cards
    bool isClockReported_ = false;
    int rehearsalCount_ = 0; // cards that were read before the day of the race
    bool isRaceOverChecked_ = false;
};
