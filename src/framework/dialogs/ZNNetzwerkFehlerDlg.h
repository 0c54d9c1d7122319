// The event folder is gone, mostly because the network is.
#pragma once

#include "framework/controls/forms/ZNMessageDlg.h"

// Asked before a window is opened, which doesn't happen when it is true: no event is open, or its
// folder is gone and the user has been told so.
bool CheckWKVerzLost();

// Lets the user end the program at once or go on with it.
void ShowNetzwerkFehlerDlg();

class TZNNetzwerkFehlerForm : public TZNMessageDlgForm {
public:
    explicit TZNNetzwerkFehlerForm(QWidget* owner);

    int ShowModal() override;

protected:
    void ApplyMsgDlgTyp() override;
    void AdjustLayout() override;

private:
    void AddLine(const QString& text);
    void AddHeading(const QString& text, const QString& behind = {});
};
