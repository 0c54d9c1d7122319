// The fields on the ticket of a runner who has finished: name, team, club and the times of his leg.
// Call the functions in a window's DefineLabelFields() and WriteLabelFields().
#pragma once

#include "data/export/QVExport.h"
#include "reports/window/LabelPrint.h"
#include "reports/window/ListFields.h"

constexpr int TicketLabelId = 5500900; // the label layouts that all windows with tickets share

void DefineTicketFields(ILabelFieldDefs& labelLayout);

// Writes the runner's ticket, and makes him the current record. BahnTeilDB must be set. Returns
// false if the runner or his team was deleted.
bool WriteTicketFields(ILabelPrint& label, int idNr, const TQVExportDBs& dbs,
                       const TListFormats& formats);
