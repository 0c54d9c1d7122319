// The check "Startlisten-Organisation pruefen": the classes that have no start time.
#pragma once

#include "startlists/checks/StartCheckList.h"

class TQVRptStlOrganisationKatPruefenForm : public TStartCheckForm {
public:
    explicit TQVRptStlOrganisationKatPruefenForm(QWidget* owner);

protected:
    void WriteAll() override;
};
