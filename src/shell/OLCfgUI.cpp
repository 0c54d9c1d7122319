#include "shell/OLCfgUI.h"

#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"

TOLCfgUIForm::TOLCfgUIForm(QWidget* owner) : TBaseDlgForm(owner, "OLCfgUIForm") {
    setWindowTitle("Benutzeroberflaeche");
    auto* group = new TZNGroupbox("Schriftart");
    group->SetUserCanFold(false);
    fld_UseStdFont = AddRadioButton(group, "fld_UseStdFont", "Tessarivandel Standard (Tahoma)");
    fld_UseWindowsFont =
        AddRadioButton(group, "fld_UseWindowsFont", "Windows Standard (meist Segoe UI)");
    Items->addWidget(group);
}

void TOLCfgUIForm::InitForm() {
    HelpContext = 9020;
}

void TOLCfgUIForm::InitData() {
    AppCfg().LastCfgChangeOK = false;
    (AppCfg().UseWindowsFont ? fld_UseWindowsFont : fld_UseStdFont)->setChecked(true);
}

void TOLCfgUIForm::SaveData() {
    TAppCfg& cfg = AppCfg();
    cfg.LastCfgChangeOK = fld_UseWindowsFont->isChecked() != cfg.UseWindowsFont;
    if (!cfg.LastCfgChangeOK) return;
    cfg.UseWindowsFont = fld_UseWindowsFont->isChecked();
    cfg.WriteAppCfg();
}
