// The results, or split times, of chosen teams.
#pragma once

#include "results/window/ErgListForm.h"

class TQVRptErgTeilnehmerForm : public TErgListForm {
public:
    TQVRptErgTeilnehmerForm(QWidget* owner, int reportCode);

protected:
    void FillMemAuswahl() override;
    void WriteRecord(int idNr, TGridRecord row) override;
};
