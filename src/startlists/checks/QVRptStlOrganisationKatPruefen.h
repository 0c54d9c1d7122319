// The check "Startlisten-Organisation pruefen" lists classes without a start time.
#pragma once

#include "startlists/checks/StartCheckList.h"

class TQVRptStlOrganisationKatPruefenForm : public TStartCheckForm {
public:
    explicit TQVRptStlOrganisationKatPruefenForm(QWidget* owner);

protected:
    void WriteAll() override;
};
