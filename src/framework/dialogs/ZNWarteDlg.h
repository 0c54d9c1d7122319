// The wait box: shows how far a long operation is.
//
//     const TFormPtr box(CreateForm<TWartebox>(this, FormCaption, "Importiere neue Daten ..."));
//     box->InitBar(1, count);
//     box->Show();
//     for (…) {
//         …
//         box->StepStatus(true);
//     }
//
// The program goes on working meanwhile: times come in, and people use its other windows. Only the
// owner takes no input and can't be closed as long as the box exists, for the operation needs it.
#pragma once

#include "framework/controls/ZNPanels.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/forms/Forms.h"

class TWartebox : public TZNForm {
public:
    TWartebox(QWidget* owner, const QString& title, const QString& label); // native texts

    void Show();

    int Step = 1;
    void InitBar(int step, int max); // back at the beginning
    void StepStatus(bool showNumber);
    void ResetStatus();

    void WriteStatus(const QString& status); // on the bar; translates
    void WriteLabel(const QString& label);   // translates

    TFormPtr<QWidget> Layer; // a caller may darken its window while the box is open

    TZNTextPanel* CaptionText;
    TZNLabel* fld_Label;
    TZNProgressbar* pb_Status;

protected:
    QVBoxLayout* Items; // label and bar; boxes that tell more add their lines

    void Construct() override;
    void Destruct() override;
    void FormClose(TCloseAction& action) override;
    void PaintEvent(QPaintEvent* e) override;

private:
    std::unique_ptr<QObject> ownerLock_;
    QElapsedTimer shown_; // since the steps were last seen
};
