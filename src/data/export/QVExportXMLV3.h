// Writes a relay's teams, runners, classes and courses in IOF XML 3.0. If there is no such record,
// the text is empty.
#pragma once

#include "data/export/QVExportXML.h"
#include "data/rules/times/Ranking.h"

// Returns a format as exact as that of the list, but at least to the second. Otherwise start,
// finish and running time of a runner wouldn't fit together.
TWKZeitFormat XMLZeitFormat(TWKZeitFormat format);

// What a list of results has computed for a runner.
struct TXMLRunnerResult {
    int Platz = 0;                  // place on the leg; 0 if there is none
    std::optional<TErgWert> Gesamt; // the team's total after the leg
    QString SplitTimes;             // lines of TChipSatz::LoadExportXMLV3
};
using TXMLRunnerResults = QHash<int, TXMLRunnerResult>; // by the runner's IdNr

QString LoadExportXMLV3Teiln(TXMLListe liste, const TQVWKDaten& wk, int idNr, TWKZeitFormat format,
                             const TQVExportDBs& dbs, const TXMLRunnerResults& laeufe = {});
// Exports the result of one runner, as a team with this runner only.
QString LoadExportXMLV3TeilnSt(const TQVWKDaten& wk, int idNr, TWKZeitFormat format,
                               const TQVExportDBs& dbs, const TXMLRunnerResult& lauf);

// Exports a class with its legs and fees. `funkposten` names the radio controls of a leg for which
// there are split times.
using TXMLFunkposten = std::map<int, QList<int>>; // codes by leg
QString LoadExportXMLV3KatExt(const TQVWKDaten& wk, const QVariant& katNr, TDataSet& katDB,
                              const TXMLFunkposten& funkposten = {});
// Exports a course in the place of a class, for lists by course.
QString LoadExportXMLV3BahnAsKat(int bahnNr, TDataSet& bahnenDB);
