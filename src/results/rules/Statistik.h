// Counts teams by how far they are: started, on the course, finished, with a result code.
#pragma once

#include "results/rules/Ergebnisse.h"

struct TErgStatistik {
    int Entered = 0;
    int Started = 0;       // the sum of the next three
    int AtFinish = 0;      // with a total time, also out of competition
    int NotClassified = 0; // with a result code
    int OnCourse = 0;
    int Classified = 0; // with a place; part of AtFinish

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
