#pragma once

#include "imports/OLImportBaseDlg.h"

class TQVMldImportChipnrForm : public TOLImportBaseForm {
public:
    TQVMldImportChipnrForm(QWidget* owner, const QString& iniDateiName);

    TZNCheckbox* fld_OverwriteChipnr;

protected:
    void InitForm() override { HelpContext = 2220; }
    void ReadImportOptions() override;
    void WriteImportOptions() override;

private:
    TImportChoice ident_;
};
