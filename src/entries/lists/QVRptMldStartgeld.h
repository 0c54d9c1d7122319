// The list "Startgelder - Uebersicht": a line for each club with all it owes, then the totals.
//
// Line layout 2 has no lines. It is made from layout 1 for each build, and its captions are the
// second row of heads: the unit prices.
#pragma once

#include "entries/lists/QVRptMldMeldungenClubs.h"
#include "entries/rules/Rechnung.h"

class TQVRptMldStartgeldForm : public TQVRptMldMeldungenClubsForm {
public:
    explicit TQVRptMldStartgeldForm(QWidget* owner);

protected:
    void AdjustColumnHeaders() override;
    void BeforeWrite() override { gesamt_ = {}; }
    void WriteRecord(int clubNr, TGridRecord row) override;
    void AfterWrite() override;

private:
    void HidePricesDuringClick(TZNMenuItem& item);

    TRechnung gesamt_; // of the clubs that are listed
};
