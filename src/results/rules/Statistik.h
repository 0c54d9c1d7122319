// How far a race is: the teams, counted by what has become of them.
#pragma once

#include "results/rules/Ergebnisse.h"

struct TErgStatistik {
    int Entered = 0;
    int Started = 0;       // the sum of the next three
    int AtFinish = 0;      // with a total time, also out of competition
    int NotClassified = 0; // with a result code
    int OnCourse = 0;
    int Classified = 0; // of those in the finish: with a place

    void Add(const TErgStaffel& staffel, bool isBeforeStart) {
        const TErgWert& gesamt = staffel.Gesamt();
        ++Entered;
        if (gesamt.NCKen == Wertung::NichtAngetreten) return;
        if (isBeforeStart && !gesamt.HasZeit() && !gesamt.HasNCKen()) return;
        ++Started;
        ++(gesamt.HasZeit() ? AtFinish : gesamt.HasNCKen() ? NotClassified : OnCourse);
        if (gesamt.Pl > 0) ++Classified;
    }
};
