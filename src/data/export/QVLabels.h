// Writes a relay's teams, runners and courses on labels.
#pragma once

#include "data/export/QVExport.h"

void DefineTeilnLabelFields(ILabelFieldDefs& labelLayout);
void DefineTeilnStLabelFields(ILabelFieldDefs& labelLayout);
void DefineBahnLabelFields(ILabelFieldDefs& labelLayout);

// These functions return false if there is no record with the given number.

bool LoadLabelTeiln(ILabelFields& label, int idNr, const TWKZeit& anzeige, const TQVExportDBs& dbs);
// serienNr is the runner's position on a team's label, from 1, and 0 on a label for one runner.
// showXtraName marks extra runners: "+ Meier". FillTeilnStExport explains idNr.
bool LoadLabelTeilnSt(ILabelFields& label, int idNr, int serienNr, int nameLayout,
                      bool showXtraName, const TQVExportDBs& dbs);
bool LoadLabelBahn(ILabelFields& label, int bahnNr, TDataSet& bahnenDB, int occurrence);
