// Writes a relay's teams, runners and courses on labels.
#pragma once

#include "data/export/QVExport.h"

void DefineTeilnLabelFields(ILabelFieldDefs& labelLayout);
void DefineTeilnStLabelFields(ILabelFieldDefs& labelLayout);
void DefineBahnLabelFields(ILabelFieldDefs& labelLayout);

// The functions below return false if there is no such record, and leave the fields unchanged.

bool LoadLabelTeiln(ILabelFields& label, int idNr, const TWKZeit& anzeige, const TQVExportDBs& dbs);
// If the label is for a whole team, serienNr is the runner's number on the label. If it is for one
// runner, serienNr is negative. showXtraName marks extra runners: "+ Meier". FillTeilnStExport
// explains idNr.
bool LoadLabelTeilnSt(ILabelFields& label, int idNr, int serienNr, int nameLayout,
                      bool showXtraName, const TQVExportDBs& dbs);
bool LoadLabelBahn(ILabelFields& label, int bahnNr, TDataSet& bahnenDB, int index);
