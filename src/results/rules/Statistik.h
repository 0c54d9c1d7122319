// How far a race is: the teams, counted by what has become of them.
#pragma once

#include "results/rules/Ergebnisse.h"

struct TErgStatistik {
    int Gemeldet = 0;
    int Gestartet = 0;   // the sum of the next three
    int ImZiel = 0;      // with a total time, also out of competition
    int OhneWertung = 0; // with a result code
    int Unterwegs = 0;
    int Gewertet = 0; // of those in the finish: with a place

    void Add(const TErgStaffel& staffel, bool isBeforeStart) {
        const TErgWert& gesamt = staffel.Gesamt();
        ++Gemeldet;
        if (gesamt.NCKen == Wertung::NichtAngetreten) return;
        if (isBeforeStart && !gesamt.HasZeit() && !gesamt.HasNCKen()) return;
        ++Gestartet;
        ++(gesamt.HasZeit() ? ImZiel : gesamt.HasNCKen() ? OhneWertung : Unterwegs);
        if (gesamt.Pl > 0) ++Gewertet;
    }
};
