// Dialog of the import of classes into the competition.
#pragma once

#include "imports/OLImportBaseDlg.h"

class TQVImportKategorienForm : public TOLImportBaseForm {
public:
    TQVImportKategorienForm(QWidget* owner, const QString& iniDateiName);

protected:
    TQVImportKategorienForm(QWidget* owner, const char* name, const QString& iniDateiName);

    void InitForm() override { HelpContext = 7020; }
    void ReadImportOptions() override;
    void WriteImportOptions() override;

private:
    TImportChoice action_;
    TImportChoice ident_;
};

// The import of classes, opened from the menu of the entries.
class TQVMldImportKategorienForm : public TQVImportKategorienForm {
public:
    using TQVImportKategorienForm::TQVImportKategorienForm;

protected:
    void InitForm() override { HelpContext = 2190; }
};
