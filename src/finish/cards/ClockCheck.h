// Detects from the read cards that this PC's clock is wrong, or that the competition has another
// date than today. Reports each only once.
//
//     for (const QString& text : clocks.CheckNextCard(storedCard)) …
#pragma once

#include "chips/card/ChipSatz.h"

// Returns whether this PC's clock fits the card's last control, or std::nullopt if that can't be
// decided. Call Check() for the card first.
std::optional<bool> IsPCClockRight(const TQVWKDaten& wk, const TChipSatz& card);

struct TStoredCard;

// Returns the translated warning that the race is on another day, but cards count all the same.
QString WrongDateText(const TQVWKDaten& wk);
// A race isn't over on a day for which a start is planned, e.g. a chase on the next morning.
bool IsRaceOver(const TQVWKDaten& wk, const QDateTime& now);

class TClockCheck {
public:
    // Returns translated warnings.
    QStringList CheckNextCard(const TStoredCard& card);

private:
    int rightCount_ = 0, wrongCount_ = 0; // cards
    bool isClockReported_ = false;
    int rehearsalCount_ = 0; // cards that were read before the day of the race
    bool isRaceOverChecked_ = false;
};
