// Results by class on a screen for spectators. The list refreshes and scrolls by itself.
//
// Several of these windows can be open. Each stores its position, selection and settings under its
// number, the lowest free one.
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
