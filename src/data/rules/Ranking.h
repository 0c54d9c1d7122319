// The places of teams, from their total times (QVZeiten.h). Nothing here writes a competition
// table.
#pragma once

#include "framework/basics/WKZeit.h"

class TDataSet;

namespace PlatzMem { // the table in memory that takes the places
constexpr auto IdNr = "IdNr";
constexpr auto Pl = "Pl";
} // namespace PlatzMem

// The places of all teams of each class, into platzMemDB (IdNr of the team, Pl or Null). Equal
// totals share a place. katDB ends behind its last class; teilnDB keeps its record.
void RechneErgebnisse(TDataSet& katDB, TDataSet& teilnDB, TDataSet& platzMemDB,
                      bool notstartAmEnde); // teams that used a mass start come after the others

// Its rule, for every other ranking: of a leg, after a leg, at a control, of several classes.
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
