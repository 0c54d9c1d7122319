// Results by class for a screen that people stand before: it refreshes and scrolls from the start.
//
// Several can be open. Each takes the lowest number that is free, and has by it its own place on
// the screen, selection and settings.
#pragma once

#include "results/lists/QVRptErgKategorien.h"

class TQVRptErgLiveKategorienForm : public TQVRptErgKategorienForm {
public:
    TQVRptErgLiveKategorienForm(QWidget* owner, int reportCode);
    ~TQVRptErgLiveKategorienForm() override;

protected:
    void InitForm() override;
    void AfterVisible() override;
    void BeforeClose() override;
    QString GetSelections() override;

private:
    int nummer_ = 1; // 0 once it is closing
};
