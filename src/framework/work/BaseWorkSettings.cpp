// What a work window remembers beside its grid, and what follows from a change of it.
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/work/BaseWork.h"
#include "platform/IniFile.h"

static const QString SettingsSection = "Settings";

void TBaseWorkForm::ReadSettings() {
    if (miFormate->isHidden()) return;
    const TQVAppCfg& cfg = AppCfg();
    const IniFile ini(FormIniDateiName);
    if (!gb_Zeitformat->isHidden()) {
        const int format = ini.ReadInteger(SettingsSection, "TimeFormat", SSMMSS);
        const bool absolut = ini.ReadBool(SettingsSection, "TimeAbs", true);
        fld_ZeitFormat->SetWKZeitFormat(cfg.UseWorkStdFormat
                                            ? cfg.WorkStdZeitFormat
                                            : TWKZeitFormat(std::clamp(format, 0, int(SSMMSSHH))));
        fld_ZeitAbs->SetWKZeitAbs(cfg.UseWorkStdFormat ? cfg.WorkStdZeitAbs : absolut);
    }
    if (!gb_Namen->isHidden()) {
        fld_NameLayout->SetNameLayout(cfg.UseWorkStdFormat
                                          ? cfg.WorkStdNameLayout
                                          : ini.ReadInteger(SettingsSection, "NameLayout", 0));
    }
}

void TBaseWorkForm::WriteSettings() {
    if (miFormate->isHidden()) return;
    IniFile ini(FormIniDateiName);
    if (!gb_Zeitformat->isHidden()) {
        ini.WriteBool(SettingsSection, "TimeAbs", fld_ZeitAbs->WKZeitAbs());
        ini.WriteInteger(SettingsSection, "TimeFormat", fld_ZeitFormat->WKZeitFormat());
    }
    if (!gb_Namen->isHidden()) {
        ini.WriteInteger(SettingsSection, "NameLayout", fld_NameLayout->NameLayout());
    }
    ini.Save();
}

void TBaseWorkForm::fld_EtappeChange() {
    if (Creating) return;
    const TWaitCursor wait;
    FormEtappe = fld_Etappe->IntValue();
    strEt = QString::number(FormEtappe);
    EtappeChanged();
    UpdateZeitColumn();
}
