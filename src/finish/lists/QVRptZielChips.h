// "Chips": each read card as it is stored.
#pragma once

#include "finish/lists/QVRptZielChipsBase.h"

class TQVRptZielChipsForm : public TQVRptZielChipsBaseForm {
public:
    explicit TQVRptZielChipsForm(QWidget* owner);

    TZNCheckbox* fld_NurManuell;

protected:
    void BeforeWrite() override;
    bool AcceptChip() override;
    void AfterWrite() override { WriteHintIfNoChipsFound(); }
};
