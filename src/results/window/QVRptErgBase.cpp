#include "results/window/QVRptErgBase.h"

#include "data/competition/QVWKDaten.h"
#include "framework/controls/AddControls.h"
#include "platform/files/IniFile.h"
#include "results/window/NotstartChoice.h"

static constexpr auto Section = TBoundSettings::DefaultSection;
static constexpr auto ShowLegs = "ShowLegs";

TQVRptErgBaseForm::TQVRptErgBaseForm(QWidget* owner, const char* name, int reportCode)
    : TListForm(owner, name, {.ReportId = reportCode, .Help = 5500, .Size = {1120, 720}}),
      ReportCode(reportCode),
      ChipTeilnRpt(*AktWK()) {
    CopiesTables = true;
    gb_ZeitFormat->show();
    fld_NotstartAmEnde = AddNotstartAmEndeChoiceSavedInWK(pnSettingsTop);
    gb_Staffeln = AddGroup(gb_Settings, "gb_Staffeln", "Staffeln");
    fld_MitNamen = AddCheckbox(gb_Staffeln, "fld_MitNamen", "Laeufer mit ausgeben");
    fld_MitNamen->setChecked(true);
    AddAutoControls();
}

TQVExportDBs TQVRptErgBaseForm::ExportDBs() {
    return {.TeilnDB = TeilnDB,
            .TeilnStDB = TeilnStDB,
            .ClubDB = ClubDB,
            .KatDB = KatDB,
            .BahnTeilDB = &BahnTeilDB,
            .IsProvisional = IsProvisional};
}

// --- Settings ---

void TQVRptErgBaseForm::ReadSettings() {
    TListForm::ReadSettings();
    const IniFile ini(ReportIniDateiName);
    if (!gb_Staffeln->isHidden()) fld_MitNamen->setChecked(ini.ReadBool(Section, ShowLegs, true));
    ReadAutoSettings(ini);
}

void TQVRptErgBaseForm::AfterReadConfig() {
    SetNotstartAmEndeChoiceFromWK(*fld_NotstartAmEnde);
}

void TQVRptErgBaseForm::WriteSettings() {
    TListForm::WriteSettings();
    IniFile ini(ReportIniDateiName);
    if (!gb_Staffeln->isHidden()) ini.WriteBool(Section, ShowLegs, fld_MitNamen->isChecked());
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
    AfterReadConfig(); // another window or PC may have changed the setting
    ZeitStr = TWKZeit().Init(QTime::currentTime(), SSMMSS, 0).RptText();
    AnzRptKat = 0;
}
