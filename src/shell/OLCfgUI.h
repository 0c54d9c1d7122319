// The dialog for the font of the user interface, which changes at the next program start.
#pragma once

#include "framework/controls/ZNCheckControls.h"
#include "framework/dialogs/BaseDlg.h"

class TOLCfgUIForm : public TBaseDlgForm {
public:
    explicit TOLCfgUIForm(QWidget* owner);

    TZNRadioButton* fld_UseStdFont;
    TZNRadioButton* fld_UseWindowsFont;

protected:
    void InitForm() override;
    void InitData() override;
    void ValidateData() override {}
    void SaveData() override;
};
