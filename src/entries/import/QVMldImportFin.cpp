#include "entries/import/QVMldImportFin.h"

#include "data/schema/FieldNames.h"
#include "entries/import/FinEntries.h"
#include "entries/import/QVMldImport.h"
#include "entries/import/TeamChoices.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "imports/ImportFile.h"
#include "platform/files/IniFile.h"

using namespace MldImportKey;

TQVMldImportFinForm::TQVMldImportFinForm(QWidget* owner, const QString& iniDateiName)
    : TOLImportBaseForm(owner, "QVMldImportFinForm", iniDateiName) {
    setWindowTitle("Meldungen importieren - Finnland (Pirilae)");
    ImportHandler.HasCSVHeader = false;
    rb_XML->setEnabled(false);
    rb_CSV->setText("Spezial-Format fuer Finnland (Pirilae-Format)");
    auto* columns = new QHBoxLayout;
    auto* middle = new QVBoxLayout;
    OptionItems->addLayout(columns);
    AddTeamActionChoice(action_, columns);
    columns->addLayout(middle);
    ident_.AddTo(middle, "gb_TeilnIdent", "Staffeln identifizieren mit",
                 {{"rb_IdentStartNr", "Startnummer", Teiln::StartNr}});
    AddKatActionChoiceDisabled(kategorien_, middle);
    middle->addStretch();
    AddClubActionChoice(clubs_, columns);
    fld_MldMitArchiv = AddCheckbox(clubs_.Group, "fld_MldMitArchiv", "Aus dem Archiv einfuegen");
    fld_UseArchivClubNr = AddCheckbox(clubs_.Group, "fld_UseArchivClubNr", "Club-Nr. uebernehmen");
    for (TZNCheckbox* box : {fld_MldMitArchiv, fld_UseArchivClubNr}) {
        box->setChecked(true);
        box->setEnabled(false);
    }
    clubs_.Group->Items->addStretch();
    action_.RestrictDeletionIn(clubs_);
}

void TQVMldImportFinForm::ReadImportOptions() {
    PreselectTeamAction(action_, ImportHandler);
}

// The format has fixed delimiters.
void TQVMldImportFinForm::ReadSettings() {
    TOLImportBaseForm::ReadSettings();
    Delimiters.SetEnabled(false);
}

void TQVMldImportFinForm::ValidateData() {
    TOLImportBaseForm::ValidateData();
    if (!IsFinFile(ReadImportFile(fld_Dateiname->Dateiname(), {}, {}))) {
        ShowFehlerAbort(this, "Falsches Format der Import-Datei");
    }
    AbortIfArchivUnusable(this);
}

void TQVMldImportFinForm::WriteImportOptions() {
    AppCfg().MldCalcStart = false;
    AppCfg().MldCalcStartVorn = true;
    ImportHandler.ImportAction = action_.Value().toInt();
    ImportHandler.ImportIdentField = Teiln::StartNr;
    const QString clubs = clubs_.Group->Caption() + " - ";
    ImportHandler.ImportOptions = {action_.OptionText(),
                                   ident_.OptionText(),
                                   clubs + CaptionWithYesOrNo(*fld_MldMitArchiv),
                                   clubs + CaptionWithYesOrNo(*fld_UseArchivClubNr),
                                   clubs_.OptionText(),
                                   kategorien_.OptionText()};
    IniFile ini(ImportHandler.IniFilename);
    ini.WriteBool(Section, ClubNew, clubs_.Deletes());
    ini.WriteBool(Section, UseArchive, true);
    ini.WriteBool(Section, UseArchiveClubNo, true);
    ini.Save();
}
