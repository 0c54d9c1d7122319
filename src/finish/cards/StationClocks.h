// What the cards tell together: a clock that is plainly wrong, of a station or of the PC that reads
// them, and a competition that has another date than today. Nobody loses a control to either, so
// each is only named, and once.
//
//     for (const QString& text : clocks.Note(storedCard)) …
#pragma once

#include "chips/card/ChipSatz.h"

#include <map>

// By the codes of the controls that were due, and ZielCodeNr: how far the clock is ahead (or
// behind, below zero) of those before and after it. 0 when it fits between them.
using TClockErrors = std::map<int, int>;
TClockErrors ClockErrorsOf(const TQVWKDaten& wk, const TChipSatz& card); // a checked one

struct TStoredCard;

// That cards count for a race of another day all the same; translated.
QString OtherDateText(const TQVWKDaten& wk);
// Then another event may be on, and the competition have the wrong date. A chase goes on the next
// morning: its race isn't over on a day for which a start is planned.
bool IsRaceOver(const TQVWKDaten& wk, const QDateTime& now);

class TStationClocks {
public:
    // The race day is that of the open competition. Translated.
    QStringList Note(const TStoredCard& card);
    bool IsWrong(int codeNr) const; // as most cards say

private:
    struct TStation {
        int Right = 0, Wrong = 0;
        qint64 Sum = 0; // of the errors
        bool IsTold = false;
    };

    std::map<int, TStation> stations_;
    int rehearsed_ = 0; // cards that were read before the day of the race
    bool wasOverAsked_ = false;
};
