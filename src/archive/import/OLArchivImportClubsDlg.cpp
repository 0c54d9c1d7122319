#include "archive/import/OLArchivImportClubsDlg.h"

#include "entries/import/QVMldImport.h"
#include "platform/files/IniFile.h"

using MldImportKey::Section;

static constexpr int NumberWidth = 90;

TOLArchivImportClubsForm::TOLArchivImportClubsForm(QWidget* owner, const QString& iniDateiName)
    : TArchivImportDialog(owner, "OLArchivImportClubsForm", iniDateiName) {
    setWindowTitle("Vereine in das Archiv importieren");
    TZNGroupbox* const group =
        AddGroup(OptionItems, "gb_maxImportClubNr", "Einschraenkung des Imports");
    group->SetUserCanFold(false);
    auto* const row = new QHBoxLayout;
    group->Items->addLayout(row);
    fld_DoMAxImportClubNr =
        AddCheckbox(row, "fld_DoMAxImportClubNr", "Vereine nicht importieren mit Clubnummer ab");
    fld_DoMAxImportClubNr->OnClick = [this] { fld_DoMAxImportClubNrClick(); };
    fld_maxImportClubNr = AddControl<TZNIntegerEdit>(row, "fld_maxImportClubNr");
    fld_maxImportClubNr->setFixedWidth(NumberWidth);
    row->addStretch();
}

void TOLArchivImportClubsForm::fld_DoMAxImportClubNrClick() {
    fld_maxImportClubNr->setEnabled(fld_DoMAxImportClubNr->isChecked());
}

void TOLArchivImportClubsForm::ReadImportOptions() {
    TQVImportClubsForm::ReadImportOptions();
    CSVId = "0010";
    const IniFile ini(ImportHandler.IniFilename);
    fld_maxImportClubNr->SetValue(
        ini.ReadInteger(Section, ArchivImportKey::MaxClubNr, DefaultMaxImportClubNr));
    fld_DoMAxImportClubNr->setChecked(ini.ReadBool(Section, ArchivImportKey::DoMaxClubNr, false));
    fld_DoMAxImportClubNrClick();
}

void TOLArchivImportClubsForm::ValidateData() {
    TQVImportClubsForm::ValidateData();
    if (fld_DoMAxImportClubNr->isChecked()) CheckEingabe(fld_maxImportClubNr);
}

void TOLArchivImportClubsForm::WriteImportOptions() {
    TQVImportClubsForm::WriteImportOptions();
    const bool isLimited = fld_DoMAxImportClubNr->isChecked();
    const int limit = fld_maxImportClubNr->IsNull() ? DefaultMaxImportClubNr
                                                    : fld_maxImportClubNr->Value().toInt();
    if (isLimited) {
        ImportHandler.ImportOptions += fld_DoMAxImportClubNr->text() + ' ' + QString::number(limit);
    }
    IniFile ini(ImportHandler.IniFilename);
    ini.WriteInteger(Section, ArchivImportKey::MaxClubNr, limit);
    ini.WriteBool(Section, ArchivImportKey::DoMaxClubNr, isLimited);
    ini.Save();
}
