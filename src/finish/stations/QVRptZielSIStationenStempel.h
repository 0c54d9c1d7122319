// The list of the punches of control stations: a line for each whose chip is somebody's.
#pragma once

#include "reports/window/ListForm.h"

class TQVRptZielSIStationenStempelForm : public TListForm {
public:
    explicit TQVRptZielSIStationenStempelForm(QWidget* owner);

protected:
    void AppendAuswahlRows() override;
    void RestoreSelections() override;
    void ApplyZeitFormat() override;
    void WriteRecord(int idNr, TGridRecord row) override;
    void AfterWrite() override;

private:
    void WriteStempelZeile();

    TKarteiTable& SIPunchDB = Table(SIPunch::Table);
    TKarteiTable& TeilnDB = Table(Teiln::Table);
    TKarteiTable& TeilnStDB = Table(TeilnSt::Table);
    TKarteiTable& KatDB = Table(Kat::Table);
    TKarteiTable& ClubDB = Table(Club::Table);
    TKarteiTable& BahnenDB = Table(Bahnen::Table);
    TKarteiTable& BahnTeilDB = Table(BahnTeil::Table);
};
