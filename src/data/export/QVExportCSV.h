// CSV columns for a relay's teams, runners, classes and courses. The first line of a file begins
// with InitCSVLabel(), and all other lines with InitCSVLine() (WKDatenAllg.h).
#pragma once

#include "data/export/QVExport.h"

constexpr int CSVRunnersPerTeam = 20;
constexpr int CSVColumnsPerRunner = 15;

// A line for a team has the columns of the team, its class and its club, and then fifteen columns
// for each runner. There are always heads for twenty runners. If there is no such team, the line is
// "???".
QString LoadExportCSVLabelTeiln();
QString LoadExportCSVTeiln(int idNr, TWKZeitFormat format, const TQVExportDBs& dbs,
                           int platz = 0, // 0 if there is no place
                           const TRaceLegs* reckoned = nullptr);

// The fifteen columns of a runner. `tl` is appended to each head. FillTeilnStExport explains idNr.
// If there is no such runner, the text is empty.
QString LoadExportCSVLabelTeilnSt(const QString& tl, bool mitAdresse);
QString LoadExportCSVTeilnSt(int idNr, TWKZeitFormat format, const TQVExportDBs& dbs,
                             bool mitStartNr); // start number and entry number in front

// The columns that identify a runner's team, to be put after the runner's other columns. Lists of
// runners go to the clubs, and are imported again after the start numbers were drawn.
QString LoadExportCSVLabelTeam();
QString LoadExportCSVTeam(const TQVExportDBs& dbs); // of TeilnDB's current team

// The heads of CSV columns for classes and courses. The windows of classes and courses write the
// other lines.
QString LoadExportCSVLabelKat();
QString LoadExportCSVLabelBahn(); // three lines
