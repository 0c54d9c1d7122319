// Finish times from the timer impulses of a SportIdent start or finish station.
#pragma once

#include "finish/timing/window/QVZielZeitnahmeBase.h"

class TQVZielZeitnahmeSIForm : public TQVZielZeitnahmeBaseForm {
public:
    explicit TQVZielZeitnahmeSIForm(QWidget* owner)
        : TQVZielZeitnahmeBaseForm(owner, "QVZielZeitnahmeSIForm") {
        setWindowTitle("Zeitnahme (SportIdent)");
    }

protected:
    void InitForm() override {
        TQVZielZeitnahmeBaseForm::InitForm();
        HelpContext = 5230;
    }
};
