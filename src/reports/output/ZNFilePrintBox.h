// The box that shows which file an output is writing, and its progress.
//
//     const TFormPtr box(CreateForm<TZNFilePrintBox>(report.ReportForm, fileName, title));
//     box->InitBar(1, lineCount);
//     box->Show();
//     … box->StepStatus(false); … box->ShowDateiName(nextFileName); …
//
// The box processes events, and a log window may append lines meanwhile. So outputs must copy the
// lines first.
#pragma once

#include "framework/dialogs/ZNWarteDlg.h"

class TZNFilePrintBox : public TWartebox {
public:
    // Pass a translated title.
    TZNFilePrintBox(QWidget* owner, const QString& listdateiname, const QString& titel);

    void ShowDateiName(const QString& listdateiname);

    TZNLabel* fld_Titel;
    TZNLabel* fld_DruckerName; // "in Datei"
    TZNLabel* fld_ListDatei;
};
