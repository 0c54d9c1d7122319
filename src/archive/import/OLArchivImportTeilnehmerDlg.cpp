#include "archive/import/OLArchivImportTeilnehmerDlg.h"

#include "data/schema/FieldNames.h"
#include "entries/import/QVMldImport.h"
#include "entries/import/TeamChoices.h"
#include "platform/files/IniFile.h"

using namespace MldImportKey;

TOLArchivImportTeilnehmerForm::TOLArchivImportTeilnehmerForm(QWidget* owner,
                                                             const QString& iniDateiName)
    : TArchivImportDialog(owner, "OLArchivImportTeilnehmerForm", iniDateiName) {
    setWindowTitle("Teilnehmer in das Archiv importieren");
    auto* const columns = new QHBoxLayout;
    auto* const right = new QVBoxLayout;
    OptionItems->addLayout(columns);
    AddTeamActionChoice(action_, columns, "Teilnehmers");
    ident_.AddTo(columns, "gb_TeilnIdent", "Teilnehmer identifizieren mit",
                 {{"rb_IdentDBIdNr", "Datenbank Id", ArTeiln::DBIdNr},
                  {"rb_IdentName", "Name", ArTeiln::Name},
                  {"rb_IdentChipNrDaze", "Chipnr Daze", ArTeiln::ChipNrDaze},
                  {"rb_IdentChipNr", "Chipnr SPORTIdent", ArTeiln::ChipNr}});
    columns->addLayout(right);
    AddClubActionChoice(clubs_, right);
    AddKatActionChoice(kategorien_, right);
    action_.RestrictDeletionIn(clubs_);
    action_.RestrictDeletionIn(kategorien_);
    for (TZNGroupbox* group : {action_.Group, ident_.Group}) group->Items->addStretch();
}

void TOLArchivImportTeilnehmerForm::ReadImportOptions() {
    CSVId = "0009a";
    action_.SelectOrDefault(ImportHandler.ImportAction);
    ident_.SelectOrDefault(ImportHandler.ImportIdentField);
}

void TOLArchivImportTeilnehmerForm::WriteImportOptions() {
    ImportHandler.ImportAction = action_.Value().toInt();
    ImportHandler.ImportIdentField = ident_.Value().toString();
    ImportHandler.ImportOptions = {ChosenFormatText(), action_.OptionText(), ident_.OptionText(),
                                   clubs_.OptionText(), kategorien_.OptionText()};
    IniFile ini(ImportHandler.IniFilename);
    ini.WriteBool(Section, ClubNew, clubs_.Value().toInt() == ccNeu);
    ini.WriteBool(Section, ClassNew, kategorien_.Value().toInt() == ccNeu);
    ini.Save();
}
