// Results by the nation or the region of the teams' clubs, as lists or as texts for the press.
#pragma once

#include "results/window/ErgListForm.h"

class TQVRptErgNationenForm : public TErgListForm {
public:
    TQVRptErgNationenForm(QWidget* owner, int reportCode);

protected:
    void FillMemAuswahl() override;
    void WriteRecord(int idNr, TGridRecord row) override;

private:
    QString NationOrRegionOf(const TErgStaffel& staffel) const;

    const bool isRegionen_;
};
