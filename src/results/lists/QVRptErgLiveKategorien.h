// Results by class on a screen for spectators. The list refreshes and scrolls automatically as soon
// as the window opens.
//
// Several of these windows can be open. Each takes the lowest free number, and stores its position,
// selection and settings under this number.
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
    int nummer_ = 1; // 0 when the window is closing
};
