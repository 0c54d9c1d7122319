// The wait box, which shows the progress of a long operation.
//
//     const TFormPtr box(CreateForm<TWartebox>(this, FormCaption, "Importiere neue Daten ..."));
//     box->InitBar(1, count);
//     box->Show();
//     for (…) {
//         …
//         box->StepStatus(true);
//     }
//
// While the box is shown, the program still receives times, and the user can work in other windows.
// Only the owner gets no input and can't be closed.
#pragma once

#include "framework/controls/ZNPanels.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/forms/Forms.h"

class TWartebox : public TZNForm {
public:
    TWartebox(QWidget* owner, const QString& title, const QString& label); // untranslated texts

    void Show();

    int Step = 1;
    void InitBar(int step, int max); // also moves the bar back to its beginning
    void StepStatus(bool showNumber);
    void ResetStatus();

    void WriteStatus(const QString& status); // on the bar; translates
    void WriteLabel(const QString& label);   // translates

    TFormPtr<QWidget> Layer; // darkens the caller's window while the box is open; optional

    TZNTextPanel* CaptionText;
    TZNLabel* fld_Label;
    TZNProgressbar* pb_Status;

protected:
    QVBoxLayout* Items; // label and bar; derived boxes add their lines

    void AfterConstruction() override;
    void BeforeDestruction() override;
    void FormClose(TCloseAction& action) override;
    void PaintEvent(QPaintEvent* e) override;

private:
    std::unique_ptr<QObject> ownerLock_;
    QElapsedTimer shown_; // time since the bar was last redrawn
};
