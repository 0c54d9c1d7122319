// A relay's teams, runners, classes and courses as IOF XML 3.0. What isn't there gives an empty
// text.
#pragma once

#include "data/export/QVExportXML.h"
#include "data/rules/times/Ranking.h"

// As exact as the list, but at least to the second: a finish has to fit the time that was run.
TWKZeitFormat XMLZeitFormat(TWKZeitFormat format);

// What a list of results has found out about a runner.
struct TXMLRunnerResult {
    int Platz = 0;                  // on his leg; 0 is none
    std::optional<TErgWert> Gesamt; // the team after his leg
    QString SplitTimes;             // lines of TChipSatz::LoadExportXMLV3
};
using TXMLRunnerResults = QHash<int, TXMLRunnerResult>; // by the runner's IdNr

QString LoadExportXMLV3Teiln(TXMLListe liste, const TQVWKDaten& wk, int idNr, TWKZeitFormat format,
                             const TQVExportDBs& dbs, const TXMLRunnerResults& laeufe = {});
// The result of one runner, as a team that has only him.
QString LoadExportXMLV3TeilnSt(const TQVWKDaten& wk, int idNr, TWKZeitFormat format,
                               const TQVExportDBs& dbs, const TXMLRunnerResult& lauf);

// A class with its legs and fees. A leg may name the radio controls that its split times are of.
using TXMLFunkposten = std::map<int, QList<int>>; // codes by leg
QString LoadExportXMLV3KatExt(const TQVWKDaten& wk, const QVariant& katNr, TDataSet& katDB,
                              const TXMLFunkposten& funkposten = {});
// A course in the place of a class, for lists by course.
QString LoadExportXMLV3BahnAsKat(int bahnNr, TDataSet& bahnenDB);
