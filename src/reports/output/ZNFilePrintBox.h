// The box that shows which file an output is writing, and its progress.
//
//     const TFormPtr box(CreateForm<TZNFilePrintBox>(report.ReportForm, fileName, title));
//     box->InitBar(1, lineCount);
//     box->Show();
//     … box->StepStatus(false); … box->ShowDateiName(nextFileName); …
//
// Outputs must loop over a copy of the report's lines, since a log window may append some while the
// box processes events.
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
