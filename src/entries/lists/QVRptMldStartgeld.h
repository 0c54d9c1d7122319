// The list "Startgelder - Uebersicht": a line for each club with everything that it owes, then the
// totals.
//
// Line layout 2 is copied from layout 1 at each refresh, and only used for a second header row with
// the unit prices.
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

    TRechnung gesamt_; // of all listed clubs
};
