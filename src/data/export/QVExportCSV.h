// CSV columns of a relay's teams, runners, classes and courses. A whole file begins with
// InitCSVLabel, its other lines with InitCSVLine: see WKDatenAllg.h.
#pragma once

#include "data/export/QVExport.h"

constexpr int CSVRunnersPerTeam = 20;
constexpr int CSVColumnsPerRunner = 15;

// A team with its class and club, then fifteen columns for each runner. The heads always name
// twenty runners. A team that isn't there gives "???".
QString LoadExportCSVLabelTeiln();
QString LoadExportCSVTeiln(int idNr, TWKZeitFormat format, const TQVExportDBs& dbs,
                           int platz = 0, // 0 is none
                           const TRaceLegs* reckoned = nullptr);

// The runner's fifteen columns; tl is what their heads end with. See FillTeilnStExport for idNr.
// A runner who isn't there gives an empty text.
QString LoadExportCSVLabelTeilnSt(const QString& tl, bool mitAdresse);
QString LoadExportCSVTeilnSt(int idNr, TWKZeitFormat format, const TQVExportDBs& dbs,
                             bool mitStartNr); // start number and entry number in front

// What tells a runner's team, behind his other columns: lists of runners go to the clubs and come
// back when numbers have been drawn.
QString LoadExportCSVLabelTeam();
QString LoadExportCSVTeam(const TQVExportDBs& dbs); // that TeilnDB stands on

// Heads alone: the windows of classes and courses write the lines.
QString LoadExportCSVLabelKat();
QString LoadExportCSVLabelBahn(); // three lines
