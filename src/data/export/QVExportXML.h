// A relay's teams as IOF XML 2.0.3.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "data/export/QVExport.h"

#include <optional>

// The kind of list that is being written: "EntryList", "StartList" or "ResultList" in the program's
// setting XMLListenTyp. The exports write nothing for any other.
enum TXMLListe : quint8 { xlEntry, xlStart, xlResult };
std::optional<TXMLListe> GetXMLListe();

// Stands where a report window has to put a place or a result, which only it knows.
constexpr const char XMLPlatzhalter[] = "$$$$$";

// A team that isn't there gives an empty text.
//
// In a list of results the team's end tag is missing: the report window replaces the placeholder by
// the team's place and ends the team.
QString LoadExportXMLTeiln(const TQVWKDaten& wk, int idNr, TWKZeitFormat format,
                           const TQVExportDBs& dbs);
