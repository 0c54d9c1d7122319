// Formats times and places for the windows that follow the race.
#pragma once

#include "data/race/Race.h"
#include "data/rules/times/Ranking.h"

struct TRaceTexts {
    TWKZeitFormat Format = SSMMSS;
    bool Absolut = false; // shows moments as time of day
    int NullZeit = 0;

    QString Time(int wert, int ncKen = 0) const; // or the text of the result code
    QString GapText(int diff) const;
    QString MomentText(int moment) const;
    // Returns the total time of the leading team, the gap of the others, or the text of a result
    // code. A team that is ranked lower only because of a mass restart has no gap, but a total
    // time.
    QString TimeOrGap(const TErgWert& zeit) const;
    // Returns for example "31:05 (2)". Teams out of competition have no place.
    QString TimeAndPlace(const TErgWert& zeit) const;

    // The texts of the running clocks: time of the class, time of the leg, and gap to the leader
    // (Diff), which is empty without a leader. Impossible times are shown as "Fehler".
    struct TClocks {
        QString KatZeit, LegZeit, Diff;
        bool HasDiff = false;
    };
    // The parameters are times since the class's start: the current time, the start of the leg, and
    // the leading team's time at the finish or radio control that the window shows.
    TClocks Clocks(int katZeit, int legBegin, int leader) const;
};

QString PlaceText(int pl, bool imNotstart); // "---" if there is none yet after a mass restart
QString ClockText();
