// Asks how many teams of a class serve as templates for the others.
#pragma once

#include "framework/controls/edits/ZNEditControls.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/dialogs/BaseDlg.h"

class TQVKombiAutoForm : public TBaseDlgForm {
public:
    explicit TQVKombiAutoForm(QWidget* owner);

    TZNTextEdit* fld_Kat;
    TZNIntegerEdit* fld_Anz;

protected:
    void AfterShow() override;
    void ValidateData() override { CheckEingabe(fld_Anz); }
    void SaveData() override {}
};
