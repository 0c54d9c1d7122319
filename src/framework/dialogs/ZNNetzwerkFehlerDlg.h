// The message that the competition's folder can't be reached.
#pragma once

#include "framework/controls/forms/ZNMessageDlg.h"

// Call this before opening a window. If the competition's folder is gone, calls
// ShowNetzwerkFehlerDlg(). Returns true if it is gone or no competition is open.
bool CheckWKVerzLost();

// Lets the user end the program at once or continue.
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
