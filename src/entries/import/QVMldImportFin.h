// Dialog of the import of entries in the Finnish format (QVRptMldImportFin.h). The format has no
// club numbers, so clubs are always looked up in the archive.
#pragma once

#include "imports/OLImportBaseDlg.h"

class TQVMldImportFinForm : public TOLImportBaseForm {
public:
    TQVMldImportFinForm(QWidget* owner, const QString& iniDateiName);

    TZNCheckbox* fld_MldMitArchiv;
    TZNCheckbox* fld_UseArchivClubNr;

protected:
    void InitForm() override { HelpContext = 2180; }
    void ReadImportOptions() override;
    void ReadSettings() override;
    void ValidateData() override;
    void WriteImportOptions() override;

private:
    TImportChoice action_;
    TImportChoice ident_;
    TImportChoice clubs_;
    TImportChoice kategorien_;
};
