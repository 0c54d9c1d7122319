// A runner's ticket with the split times of his card. It has the fields of TicketFields.h and two
// series: the nth field "Posten" belongs to the nth field "Zwischenzeit".
#pragma once

#include "finish/cards/CardTables.h"
#include "finish/tickets/TicketFields.h"

class TBaseReportForm;
class TZNLabelLayout;

constexpr int SplitTicketLayoutId = 1; // the program's own label layout for split times

struct TSplitCell {
    QString Posten; // "3(45)", the finish, or "*47" for a punch outside the course
    QString Zeit;   // since the start, and since the previous control: "12:40  2:10"
};
// Returns at most maxCells split times of the card, always with the finish. Call card.Check()
// first.
std::vector<TSplitCell> GetSplitCells(TChipSatz card, TWKZeitFormat format, int maxCells);

void DefineSplitTicketFields(ILabelFieldDefs& labelLayout);
// Call it in WriteLabelFields(). Returns false if the runner was deleted.
bool WriteSplitTicket(ILabelPrint& label, const TZNLabelLayout& layout, int idNr, TCardTables& db,
                      const TListFormats& formats);

// These functions remember which ticket layout the window uses. Call LoadSplitTicketLayout() in
// ReadLabelLayout(), with the base class's function as `readAsUsual`. Call
// SaveSplitTicketLayoutId() in SaveLayoutGeneral().
bool LoadSplitTicketLayout(TBaseReportForm& form, const std::function<bool()>& readAsUsual);
void SaveSplitTicketLayoutId(TBaseReportForm& form);
