// Dialog of the import of runners' names (QVRptMldImportStrecken.h).
#pragma once

#include "imports/OLImportBaseDlg.h"

class TQVMldImportStreckenForm : public TOLImportBaseForm {
public:
    TQVMldImportStreckenForm(QWidget* owner, const QString& iniDateiName);

protected:
    void InitForm() override { HelpContext = 2150; }
    void ReadImportOptions() override;
    void ReadSettings() override;
    void WriteImportOptions() override;

private:
    TImportChoice action_;
    TImportChoice ident_;
};
