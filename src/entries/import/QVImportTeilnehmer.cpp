#include "entries/import/QVImportTeilnehmer.h"

#include "entries/import/QVMldImport.h"
#include "entries/import/TeamChoices.h"
#include "platform/files/IniFile.h"

using namespace MldImportKey;

TWKZeitFormat ReadImportZeitFormat(const IniFile& ini) {
    const int format = ini.ReadInteger(Section, TimeFormat, SSMMSS);
    return format >= 0 && format <= SSMMSSHH ? static_cast<TWKZeitFormat>(format) : SSMMSS;
}

TQVImportTeilnehmerForm::TQVImportTeilnehmerForm(QWidget* owner, const QString& iniDateiName)
    : TOLImportBaseForm(owner, "QVImportTeilnehmerForm", iniDateiName) {
    setWindowTitle("Staffeln importieren");
    rb_XML->setEnabled(false);
    rb_XML->hide();
    auto* columns = new QHBoxLayout;
    auto* middle = new QVBoxLayout;
    auto* right = new QVBoxLayout;
    OptionItems->addLayout(columns);
    AddTeamActionChoice(action_, columns);
    action_.Group->Items->addStretch();
    columns->addLayout(middle);
    AddTeamIdentChoice(ident_, middle);
    gb_ZeitFormat = AddGroup(middle, "gb_ZeitFormat", "Zeitformat");
    gb_ZeitFormat->SetUserCanFold(false);
    fld_ZeitFormat = AddControl<TZNWKZeitFormatCombo>(gb_ZeitFormat, "fld_ZeitFormat");
    gb_ZeitFormat->Items->addStretch();
    columns->addLayout(right);
    AddClubActionChoice(clubs_, right);
    AddKatActionChoice(kategorien_, right);
    action_.RestrictDeletionIn(clubs_);
    action_.RestrictDeletionIn(kategorien_);
}

void TQVImportTeilnehmerForm::ReadImportOptions() {
    CSVId = "0001_V12";
    const IniFile ini(ImportHandler.IniFilename);
    action_.SelectOrDefault(ImportHandler.ImportAction);
    ident_.SelectOrDefault(ImportHandler.ImportIdentField);
    fld_ZeitFormat->SetWKZeitFormat(ReadImportZeitFormat(ini));
}

void TQVImportTeilnehmerForm::WriteImportOptions() {
    ImportHandler.ImportAction = action_.Value().toInt();
    ImportHandler.ImportIdentField = ident_.Value().toString();
    ImportHandler.ImportOptions = {
        ChosenFormatText(),       action_.OptionText(),
        ident_.OptionText(),      clubs_.OptionText(),
        kategorien_.OptionText(), gb_ZeitFormat->Caption() + ": " + fld_ZeitFormat->currentText()};
    IniFile ini(ImportHandler.IniFilename);
    ini.WriteBool(Section, ClubNew, clubs_.Deletes());
    ini.WriteBool(Section, ClassNew, kategorien_.Deletes());
    ini.WriteInteger(Section, TimeFormat, fld_ZeitFormat->WKZeitFormat());
    ini.Save();
}
