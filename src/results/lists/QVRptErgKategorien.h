// Results by class: teams, their split times, or each leg as a ranking of its own.
#pragma once

#include "results/window/ErgListForm.h"

class TQVRptErgKategorienForm : public TErgListForm {
public:
    TQVRptErgKategorienForm(QWidget* owner, int reportCode)
        : TQVRptErgKategorienForm(owner, "QVRptErgKategorienForm", reportCode) {}

protected:
    TQVRptErgKategorienForm(QWidget* owner, const char* name, int reportCode);

    void WriteRecord(int katNr, TGridRecord row) override;
};

// Lists only the first places of each class.
class TQVRptErgKatSiegerForm : public TQVRptErgKategorienForm {
public:
    TQVRptErgKatSiegerForm(QWidget* owner, int reportCode);
};
