// Dialog of the import of classes into the archive (OLRptArchivImportKategorien.h).
#pragma once

#include "archive/import/ArchivImport.h"
#include "imports/QVImportKategorien.h"

class TOLArchivImportKategorienForm : public TArchivImportDialog<TQVImportKategorienForm> {
public:
    TOLArchivImportKategorienForm(QWidget* owner, const QString& iniDateiName)
        : TArchivImportDialog(owner, "OLArchivImportKategorienForm", iniDateiName) {
        setWindowTitle("Kategorien in das Archiv importieren");
    }

protected:
    void InitForm() override { HelpContext = 8110; }
    void ReadImportOptions() override {
        TQVImportKategorienForm::ReadImportOptions();
        CSVId = "0011_V12";
    }
};
