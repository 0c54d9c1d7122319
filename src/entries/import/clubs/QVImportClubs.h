// Dialog of the club import (QVRptImportClubs.h).
#pragma once

#include "imports/OLImportBaseDlg.h"

class TQVImportClubsForm : public TOLImportBaseForm {
public:
    TQVImportClubsForm(QWidget* owner, const QString& iniDateiName);

protected:
    TQVImportClubsForm(QWidget* owner, const char* name, const QString& iniDateiName);

    void InitForm() override { HelpContext = 7030; }
    void ReadImportOptions() override;
    void WriteImportOptions() override;

private:
    TImportChoice action_;
    TImportChoice ident_;
};
