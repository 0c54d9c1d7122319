// A relay's teams as IOF XML 2.0.3.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "data/export/QVExport.h"

// The kind of list that teams are written for.
enum TXMLListe : quint8 { xlEntry, xlStart, xlResult };

// A team that isn't there gives an empty text. In results a team may have a place; 0 is none.
QString LoadExportXMLTeiln(TXMLListe liste, const TQVWKDaten& wk, int idNr, TWKZeitFormat format,
                           const TQVExportDBs& dbs, int platz = 0,
                           const TRaceLegs* reckoned = nullptr);
