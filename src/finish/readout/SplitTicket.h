// The ticket of a runner with the split times of his card. Beside what TicketFields.h has, it
// offers two series: the nth field "Posten" and the nth field "Zwischenzeit" belong together.
#pragma once

#include "finish/cards/CardTables.h"
#include "finish/tickets/TicketFields.h"

class TBaseReportForm;
class TZNLabelLayout;

constexpr int SplitTicketLayout = 1; // among those of TicketLabelId that ship

struct TSplitCell {
    QString Posten; // "3(45)", the finish, "*47" for a punch that isn't due
    QString Zeit;   // from the start, and from the control before: "12:40  2:10"
};
// Of a checked card. Where there are more than fit, the finish still has its place.
std::vector<TSplitCell> GetSplitCells(TChipSatz card, TWKZeitFormat format, int places);

void DefineSplitTicketFields(ILabelFieldDefs& labelLayout);
// For WriteLabelFields; false when the runner is gone.
bool WriteSplitTicket(ILabelPrint& label, const TZNLabelLayout& layout, int idNr, TCardTables& db,
                      const TListStyle& style);

// The file of the layouts is shared with the tickets of typed results, which have no split times.
// So each window remembers by itself which layout it uses. For ReadLabelLayout, with that of the
// window's base, and for SaveLayoutGeneral.
bool ReadSplitTicketLayout(TBaseReportForm& form, const std::function<bool()>& readAsUsual);
void SaveSplitTicketLayout(TBaseReportForm& form);
