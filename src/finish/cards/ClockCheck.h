// Detects from the read cards that the clock of this PC is plainly wrong, or that the competition
// has another date than today. Neither costs a runner a control, so each is reported only once.
//
//     for (const QString& text : clocks.WarningsFor(storedCard)) …
#pragma once

#include "chips/card/ChipSatz.h"

// Returns whether this PC's clock fits the last control on the card. Returns std::nullopt if that
// can't be decided. The card must be checked.
std::optional<bool> IsPCClockRight(const TQVWKDaten& wk, const TChipSatz& card);

struct TStoredCard;

// Returns the warning that cards count although the race is on another day; translated.
QString WrongDateWarning(const TQVWKDaten& wk);
// Returns whether the race is over. If cards are still read, another event may be on, and the
// competition may have the wrong date. A race isn't over on a day for which a start is planned,
// e.g. a chase on the next morning.
bool IsRaceOver(const TQVWKDaten& wk, const QDateTime& now);

class TClockCheck {
public:
    // Returns translated warnings. The race day is that of the open competition.
    QStringList WarningsFor(const TStoredCard& card);

private:
    int rightCount_ = 0, wrongCount_ = 0; // cards
    bool isClockReported_ = false;
    int rehearsalCount_ = 0; // cards that were read before the day of the race
    bool isRaceOverChecked_ = false;
};
