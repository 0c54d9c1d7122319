// "Fehlstempel": lists the cards that lack a control, with all controls of their courses.
#pragma once

#include "finish/lists/QVRptZielChipsBase.h"

class TQVRptZielChipsFehlstempelForm : public TQVRptZielChipsBaseForm {
public:
    explicit TQVRptZielChipsFehlstempelForm(QWidget* owner);

protected:
    bool AcceptChip() override { return ChipTeilnRpt->IsFehlstempel; }
    void AfterWrite() override;
};
