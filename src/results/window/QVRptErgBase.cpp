#include "results/window/QVRptErgBase.h"

#include "data/competition/QVWKDaten.h"
#include "framework/controls/AddControls.h"
#include "platform/IniFile.h"

static constexpr auto Section = TBoundSettings::UsualSection;
static constexpr auto ShowLegs = "ShowLegs";
static constexpr auto LateStartLast = "LateStartLast";

TQVRptErgBaseForm::TQVRptErgBaseForm(QWidget* owner, const char* name, int reportCode)
    : TListForm(owner, name, {.ReportId = reportCode, .Help = 5500, .Size = {1120, 720}}),
      ReportCode(reportCode),
      ChipTeilnRpt(*AktWK()) {
    KeepsState = true;
    gb_ZeitFormat->show();
    fld_NotstartAmEnde =
        AddCheckbox(pnSettingsTop, "fld_NotstartAmEnde", "Notstart hinten klassieren");
    gb_Staffeln = AddGroup(gb_Settings, "gb_Staffeln", "Staffeln");
    fld_MitNamen = AddCheckbox(gb_Staffeln, "fld_MitNamen", "Laeufer mit ausgeben");
    fld_MitNamen->setChecked(true);
    BuildAutomatik();
}

TQVExportDBs TQVRptErgBaseForm::ExportDBs() {
    return {TeilnDB, TeilnStDB, ClubDB, KatDB, &BahnTeilDB};
}

// --- Settings ---

void TQVRptErgBaseForm::ReadSettings() {
    TListForm::ReadSettings();
    const IniFile ini(ReportIniDateiName);
    if (!gb_Staffeln->isHidden()) fld_MitNamen->setChecked(ini.ReadBool(Section, ShowLegs, true));
    ReadAutoSettings(ini);
}

void TQVRptErgBaseForm::AfterReadConfig() {
    fld_NotstartAmEnde->setChecked(
        IniFile(ReportIniDateiName).ReadBool(Section, LateStartLast, AktWK()->NotstartAmEnde));
    notstartOfWK_ = AktWK()->NotstartAmEnde;
}

void TQVRptErgBaseForm::WriteSettings() {
    TListForm::WriteSettings();
    IniFile ini(ReportIniDateiName);
    if (!gb_Staffeln->isHidden()) ini.WriteBool(Section, ShowLegs, fld_MitNamen->isChecked());
    // Else one competition's rule would rank the teams of the next.
    if (fld_NotstartAmEnde->isChecked() == notstartOfWK_) {
        ini.DeleteKey(Section, LateStartLast);
    } else {
        ini.WriteBool(Section, LateStartLast, fld_NotstartAmEnde->isChecked());
    }
    WriteAutoSettings(ini);
    ini.Save();
}

// --- Building ---

void TQVRptErgBaseForm::SetListTitel() {
    SetErgListTitel();
}

void TQVRptErgBaseForm::SetErgListTitel() {
    TListForm::SetListTitel();
}

void TQVRptErgBaseForm::BeforeWrite() {
    ZeitStr = TWKZeit().Init(QTime::currentTime(), SSMMSS, 0).RptText();
    AnzRptKat = 0;
}
