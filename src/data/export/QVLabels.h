// A relay's teams, runners and courses on labels.
#pragma once

#include "data/export/QVExport.h"

void DefineTeilnLabelFields(ILabelFieldDefs& labelLayout);
void DefineTeilnStLabelFields(ILabelFieldDefs& labelLayout);
void DefineBahnLabelFields(ILabelFieldDefs& labelLayout);

// Each is false when there is no such record; the fields stay as they are then.

bool LoadLabelTeiln(ILabelFields& label, int idNr, const TWKZeit& anzeige, const TQVExportDBs& dbs);
// serienNr numbers the runners on a label with a whole team; below 0 it has only one. See
// FillTeilnStExport for idNr. showXtraName marks extra runners: "+ Meier".
bool LoadLabelTeilnSt(ILabelFields& label, int idNr, int serienNr, int nameLayout,
                      bool showXtraName, const TQVExportDBs& dbs);
bool LoadLabelBahn(ILabelFields& label, int bahnNr, TDataSet& bahnenDB, int index);
