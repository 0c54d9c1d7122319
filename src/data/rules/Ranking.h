// The places of teams, from their total times (QVZeiten.h). Nothing here writes a competition
// table.
#pragma once

class TDataSet;

namespace PlatzMem { // the table in memory that takes the places
constexpr auto IdNr = "IdNr";
constexpr auto Pl = "Pl";
} // namespace PlatzMem

// The places of all teams of each class, into platzMemDB (IdNr of the team, Pl or Null). Equal
// totals share a place. katDB ends behind its last class; teilnDB keeps its record.
void RechneErgebnisse(TDataSet& katDB, TDataSet& teilnDB, TDataSet& platzMemDB,
                      bool notstartAmEnde); // teams that used a mass start come after the others
