// Places, the same way everywhere: of teams by their total times (QVZeiten.h), of a leg, after a
// leg, at a control, of several classes.
#pragma once

#include "framework/basics/WKZeit.h"

// Equal times share a place, and the next one leaves a gap: 1, 1, 3.
class TRangliste {
public:
    // There is no place without a time, with a result code or out of competition.
    void Add(int idNr, const TWKZeit& zeit, bool isAK = false, bool afterTheOthers = false);

    struct TPlatz {
        int IdNr;
        int Pl;   // 0: none
        int Diff; // behind the first; Zeit::Keine without a place, or when it would be below 0
    };
    std::vector<TPlatz> Plaetze(); // of all that were added, the first one first

private:
    TWKZeitListe zeiten_;
};
