// How the windows that follow the race write times and places.
#pragma once

#include "data/race/Race.h"
#include "data/rules/times/Ranking.h"

struct TRaceTexts {
    TWKZeitFormat Format = SSMMSS;
    bool Absolut = false; // moments are clock times
    int NullZeit = 0;

    QString Time(int wert, int ncKen = 0) const; // or the word of the result code
    QString GapText(int diff) const;
    QString MomentText(int wert) const;
    // The whole time of the first and of who is ranked behind it for his mass start though it is
    // better, the gap of the others, the word for a result code.
    QString TimeOrGap(const TErgWert& zeit) const;
    // "31:05 (2)"; who runs out of competition has a time and no place.
    QString TimeAndPlace(const TErgWert& zeit) const;

    // The three running clocks of a class. Gaps without a leader are empty; what can't be, such as
    // a gap before the leader's time is reached, reads "Fehler".
    struct TClocks {
        QString KatZeit, LegZeit, Diff;
        bool HasDiff = false;
    };
    // The last two are what the class's clock showed when the leg began and when the first came.
    TClocks Clocks(int katZeit, int legBegin, int leader) const;
};

QString PlaceText(int pl, bool imNotstart); // "---" for who has none yet after a mass start
QString ClockText();                        // the time of day now
