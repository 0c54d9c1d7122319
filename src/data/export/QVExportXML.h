// Writes a relay's teams in IOF XML 2.0.3.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "data/export/QVExport.h"

enum TXMLListe : quint8 { xlEntry, xlStart, xlResult };

// Returns a team, or an empty text if there is none. `platz` is the place in a list of results, or
// 0.
QString LoadExportXMLTeiln(TXMLListe liste, const TQVWKDaten& wk, int idNr, TWKZeitFormat format,
                           const TQVExportDBs& dbs, int platz = 0,
                           const TRaceLegs* reckoned = nullptr);
