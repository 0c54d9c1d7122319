// The box that tells which file an output is writing, and how far it is.
//
//     const TFormPtr box(CreateForm<TZNFilePrintBox>(report.ReportForm, fileName, title));
//     box->InitBar(1, lineCount);
//     box->Show();
//     … box->StepStatus(false); … box->ShowDatei(nextFileName); …
//
// As every wait box it lets events through, and a log window may get new lines by them: outputs
// work on a copy of the lines.
#pragma once

#include "framework/dialogs/ZNWarteDlg.h"

class TZNFilePrintBox : public TWartebox {
public:
    // The title is shown as it is.
    TZNFilePrintBox(QWidget* owner, const QString& listdateiname, const QString& titel);

    void ShowDatei(const QString& listdateiname);

    TZNLabel* fld_Titel;
    TZNLabel* fld_DruckerName; // "in Datei"
    TZNLabel* fld_ListDatei;
};
