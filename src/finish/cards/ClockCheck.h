// Detects from the read cards that this PC's clock is wrong, or that the competition has another
// date than today. Reports each only once.
//
//     for (const QString& text : clocks.CheckNextCard(storedCard)) …
#pragma once

#include "chips/card/ChipSatz.h"

// Returns whether this PC's clock agrees with the card's last control punch, or std::nullopt if
// that can't be decided. Call card.Check() first.
std::optional<bool> IsPCClockRight(const TQVWKDaten& wk, const TChipSatz& card);

struct TStoredCard;

// Returns a translated warning that the race isn't dated today, but the cards still count.
QString RaceNotTodayText(const TQVWKDaten& wk);
// Returns false on every day with a planned start, e.g. a chasing start on the second morning.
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
