// Lists the punches of control stations, except those whose card belongs to no runner.
#pragma once

#include "reports/window/ListForm.h"

// The selection list also holds punches of unknown cards; they are dropped when the lines are
// written.
class TQVRptZielSIStationenStempelForm : public TListForm {
public:
    explicit TQVRptZielSIStationenStempelForm(QWidget* owner);

protected:
    void FillMemAuswahl() override;
    void RestoreSelections() override;
    void ApplyZeitFormat() override;
    // `idNr` is the key of the punch in SIPunchDB, while the runner's id comes from `row`.
    void WriteRecord(int idNr, TGridRecord row) override;
    void AfterWrite() override;

private:
    // Needs SIPunchDB, TeilnStDB and TeilnDB on the right records.
    void WriteStempelZeile();

    TKarteiTable& SIPunchDB = AddTable(SIPunch::Table);
    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table);
    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& ClubDB = AddTable(Club::Table);
    TKarteiTable& BahnenDB = AddTable(Bahnen::Table);
    TKarteiTable& BahnTeilDB = AddTable(BahnTeil::Table);
};
