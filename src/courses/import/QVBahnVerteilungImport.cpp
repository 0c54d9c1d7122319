#include "courses/import/QVBahnVerteilungImport.h"

#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "platform/files/IniFile.h"
#include "reports/output/FormatOptions.h"

static constexpr auto Section = "CSV";

// --- The options ---

void TVerteilungImportOptions::Read(const QString& iniFilename) {
    const IniFile ini(iniFilename);
    IsKurzFormat = ini.ReadBool(Section, "ShortFormat", false);
    UseImportiert = ini.ReadBool(Section, "UseImported", false);
}

void TVerteilungImportOptions::Write(const QString& iniFilename) const {
    IniFile ini(iniFilename);
    ini.WriteBool(Section, "ShortFormat", IsKurzFormat);
    ini.WriteBool(Section, "UseImported", UseImportiert);
    ini.Save();
}

// --- The dialog ---

TQVBahnVerteilungImportForm::TQVBahnVerteilungImportForm(QWidget* owner,
                                                         const QString& iniDateiName)
    : TOLImportBaseForm(owner, "QVBahnVerteilungImportForm", iniDateiName) {
    setWindowTitle("Bahnverteilung importieren");
    auto* columns = new QHBoxLayout;
    OptionItems->addLayout(columns);
    action_.AddTo(columns, "gb_Staffeln", "Staffeln - Bahnverteilung",
                  {{"rb_TeilnUpdate", "Nur vorhandene aendern", iaUpdate}});
    ident_.AddTo(columns, "gb_StaffelnIdent", "Staffeln identifizieren mit",
                 {{"rb_IdentStartNr", "Startnummer", Teiln::StartNr}});
    auto* layout = AddFormatOptions(gb_Dateiformat->Items);
    fld_KurzFormat = AddCheckbox(layout, "fld_KurzFormat", "Komprimiertes Format");
    fld_UseImportiert =
        AddCheckbox(layout, "fld_UseImportiert", "Einfacher Modus: Feld Importiert verwenden");
    fld_KurzFormat->OnClick = [this] { EnableFormatFields(); };
}

void TQVBahnVerteilungImportForm::ReadImportOptions() {
    TVerteilungImportOptions options;
    options.Read(ImportHandler.IniFilename);
    fld_KurzFormat->setChecked(options.IsKurzFormat);
    fld_UseImportiert->setChecked(options.UseImportiert);
    action_.SelectOrDefault(int{iaUpdate});
    ident_.SelectOrDefault(Teiln::StartNr);
}

void TQVBahnVerteilungImportForm::ReadSettings() {
    TOLImportBaseForm::ReadSettings();
    EnableFormatFields();
}

void TQVBahnVerteilungImportForm::EnableFormatFields() {
    fld_KurzFormat->setEnabled(rb_CSV->isChecked());
    fld_UseImportiert->setEnabled(rb_CSV->isChecked() && fld_KurzFormat->isChecked());
}

void TQVBahnVerteilungImportForm::ValidateData() {
    CSVId = fld_KurzFormat->isChecked() ? "0022" : "0020";
    TOLImportBaseForm::ValidateData();
}

QString TQVBahnVerteilungImportForm::ChosenCSVLayoutText() const {
    if (!fld_KurzFormat->isChecked()) return MLText("Standard-Format");
    if (!fld_UseImportiert->isChecked()) return fld_KurzFormat->text();
    return fld_KurzFormat->text() + " / " + fld_UseImportiert->text();
}

void TQVBahnVerteilungImportForm::WriteImportOptions() {
    ImportHandler.ImportAction = iaUpdate;
    ImportHandler.ImportIdentField = Teiln::StartNr;
    ImportHandler.ImportOptions = {ChosenFormatText()};
    if (rb_CSV->isChecked()) ImportHandler.ImportOptions += "    " + ChosenCSVLayoutText();
    ImportHandler.ImportOptions << action_.OptionText() << ident_.OptionText();
    TVerteilungImportOptions{fld_KurzFormat->isChecked(), fld_UseImportiert->isChecked()}.Write(
        ImportHandler.IniFilename);
}
