// What stands on the ticket of a runner who has come in: he, his team and club, and the times of
// his leg. For a window's DefineLabelFields and WriteLabelFields.
#pragma once

#include "data/export/QVExport.h"
#include "reports/window/LabelPrint.h"
#include "reports/window/ListFields.h"

constexpr int TicketLabelId = 5500900; // the label layouts that all windows with tickets share

void DefineTicketFields(ILabelFieldDefs& labelLayout);

// Of the runner with that IdNr; the tables, with that of the course parts, stand on him afterwards.
// False when he or his team is gone.
bool WriteTicketFields(ILabelPrint& label, int idNr, const TQVExportDBs& dbs,
                       const TListStyle& style);
