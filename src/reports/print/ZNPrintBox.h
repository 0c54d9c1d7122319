// The box that tells what is being printed and where, with a button that cancels it.
#pragma once

#include "framework/dialogs/ZNWarteDlg.h"

class TReportLayouts;
class TZNButton;

class TZNPrintBox : public TWartebox {
public:
    // For the printer in use. The title is shown as it is.
    TZNPrintBox(QWidget* owner, const QString& titel);

    bool IsAborted = false;

    void ShowCopyNumber(int kopie, int kopien);
    void AbortIfCancelled(); // lets events through, and aborts when the user has cancelled

    bool FormKeyDown(QKeyEvent* e) override;

    TZNLabel* fld_Titel;
    TZNLabel* fld_DruckerName;
    TZNButton* btn_Cancel;

private:
    void btn_CancelClick();

    const QString titel_;
};

// Over the layout's window, for its printer.
TFormPtr<TZNPrintBox> ShowPrintBox(const TReportLayouts& layout, const QString& titel);
