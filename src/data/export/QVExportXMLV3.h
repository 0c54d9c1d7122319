// Writes a relay's teams, runners, classes and courses in IOF XML 3.0. The functions return an
// empty text if the record doesn't exist.
#pragma once

#include "data/export/QVExportXML.h"
#include "data/rules/times/Ranking.h"

// Returns `format` with seconds. Without seconds, start plus running time often wouldn't give the
// finish.
TWKZeitFormat XMLZeitFormat(TWKZeitFormat format);

// A runner's result, as a list has computed it.
struct TXMLRunnerResult {
    int Platz = 0;                  // place on the leg; 0 if there is none
    std::optional<TErgWert> Gesamt; // the team's total after the leg
    QString SplitTimes;             // lines of TChipSatz::LoadExportXMLV3
};
using TXMLRunnerResults = QHash<int, TXMLRunnerResult>; // by the runner's IdNr

QString LoadExportXMLV3Teiln(TXMLListe liste, const TQVWKDaten& wk, int idNr, TWKZeitFormat format,
                             const TQVExportDBs& dbs, const TXMLRunnerResults& laeufe = {});
// Exports the result of one runner, as a team with only this runner.
QString LoadExportXMLV3TeilnSt(const TQVWKDaten& wk, int idNr, TWKZeitFormat format,
                               const TQVExportDBs& dbs, const TXMLRunnerResult& lauf);

// Exports a class with its legs and fees. `funkposten` has the radio controls with split times.
using TXMLFunkposten = std::map<int, QList<int>>; // codes by leg
QString LoadExportXMLV3KatExt(const TQVWKDaten& wk, const QVariant& katNr, TDataSet& katDB,
                              const TXMLFunkposten& funkposten = {});
// Exports a course as if it were a class, for lists by course.
QString LoadExportXMLV3BahnAsKat(int bahnNr, TDataSet& bahnenDB);
