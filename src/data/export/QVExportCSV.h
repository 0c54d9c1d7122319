// CSV columns for a relay's teams, runners, classes and courses. A file's first line begins with
// InitCSVLabel(), all others with InitCSVLine() (WKDatenAllg.h).
#pragma once

#include "data/export/QVExport.h"

constexpr int CSVRunnersPerTeam = 20;
constexpr int CSVColumnsPerRunner = 15;

// A team's line has the columns of the team, its class and its club, and fifteen columns for each
// runner. The header line has captions for twenty runners. If no team has this idNr, the line is
// "???".
QString LoadExportCSVLabelTeiln();
QString LoadExportCSVTeiln(int idNr, TWKZeitFormat format, const TQVExportDBs& dbs,
                           int platz = 0, // 0 if there is no place
                           const TRaceLegs* reckoned = nullptr);

// Return the heads and the values of a runner's fifteen columns. `tl` is appended to each head. For
// `idNr` see FillTeilnStExport().
QString LoadExportCSVLabelTeilnSt(const QString& tl, bool mitAdresse);
QString LoadExportCSVTeilnSt(int idNr, TWKZeitFormat format, const TQVExportDBs& dbs,
                             bool mitStartNr); // bib number and entry number in front

// Columns with club, class and designation of a team. Imports find the team by these, even if its
// bib number has changed.
QString TeamColumnHeadsCSV();
QString TeamColumnValuesCSV(const TQVExportDBs& dbs); // of TeilnDB's current team

// The heads of CSV columns. The windows of classes and courses write the other lines.
QString LoadExportCSVLabelKat();
QString LoadExportCSVLabelBahn(); // three lines
