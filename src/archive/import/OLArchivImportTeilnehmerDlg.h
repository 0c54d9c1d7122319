#pragma once

#include "archive/import/ArchivImport.h"
#include "imports/OLImportBaseDlg.h"

class TOLArchivImportTeilnehmerForm : public TArchivImportDialog<TOLImportBaseForm> {
public:
    TOLArchivImportTeilnehmerForm(QWidget* owner, const QString& iniDateiName);

protected:
    void InitForm() override { HelpContext = 8100; }
    void ReadImportOptions() override;
    void WriteImportOptions() override;

private:
    TImportChoice action_;
    TImportChoice ident_;
    TImportChoice clubs_;
    TImportChoice kategorien_;
};
