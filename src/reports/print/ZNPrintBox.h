// The box that shows the printing, with a button to cancel it.
#pragma once

#include "framework/dialogs/ZNWarteDlg.h"

class TReportLayouts;
class TZNButton;

class TZNPrintBox : public TWartebox {
public:
    // Shows the current printer. Pass a translated title.
    TZNPrintBox(QWidget* owner, const QString& titel);

    bool IsAborted = false;

    void ShowCopyNumber(int kopie, int kopien);
    void ProcessEventsOrAbort(); // processes events, and aborts if the user has cancelled

    bool FormKeyDown(QKeyEvent* e) override;

    TZNLabel* fld_Titel;
    TZNLabel* fld_DruckerName;
    TZNButton* btn_Cancel;

private:
    void btn_CancelClick();

    const QString titel_;
};

TFormPtr<TZNPrintBox> ActivatePrinterAndShowBox(const TReportLayouts& layout, const QString& titel);
