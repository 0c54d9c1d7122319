#include "entries/import/QVMldImport.h"

#include "data/competition/QVWKDaten.h"
#include "entries/import/TeamChoices.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

namespace {

constexpr int StgAddLength = 12;
constexpr int EditWidth = 110;
constexpr int UnitWidth = 60;

} // namespace

TQVMldImportForm::TQVMldImportForm(QWidget* owner, const QString& iniDateiName)
    : TOLImportBaseForm(owner, "QVMldImportForm", iniDateiName) {
    setWindowTitle("Meldungen importieren");
    auto* columns = new QHBoxLayout;
    auto* middle = new QVBoxLayout;
    OptionItems->addLayout(columns);
    AddTeamActionChoice(action_, columns);
    columns->addLayout(middle);
    AddTeamIdentChoice(ident_, middle);
    AddKatActionChoiceDisabled(kategorien_, middle);
    AddClubActionChoice(clubs_, columns);
    fld_MldMitArchiv = AddCheckbox(clubs_.Group, "fld_MldMitArchiv", "Aus dem Archiv einfuegen");
    fld_UseArchivClubNr = AddCheckbox(clubs_.Group, "fld_UseArchivClubNr", "Club-Nr. uebernehmen");
    fld_MldMitArchiv->OnClick = [this] {
        fld_UseArchivClubNr->setEnabled(fld_MldMitArchiv->isChecked());
    };
    for (TZNGroupbox* group : {action_.Group, clubs_.Group}) group->Items->addStretch();
    action_.RestrictDeletionIn(clubs_);
    BuildNachmeldungGroup();
}

void TQVMldImportForm::BuildNachmeldungGroup() {
    gb_Nachmeldungen = AddGroup(OptionItems, "gb_Nachmeldungen", "Nachmeldungen");
    gb_Nachmeldungen->SetUserCanFold(false);
    lbl_MldLateDatum = Named("lbl_MldLateDatum", new TZNLabel("Meldungen ab (leer = alle)"));
    fld_MldLateDatum = Named("fld_MldLateDatum", new TZNDateEdit);
    fld_MldLateDatum->setFixedWidth(EditWidth);
    auto* rows = new QGridLayout;
    gb_Nachmeldungen->Items->addLayout(rows);
    rows->addWidget(lbl_MldLateDatum, 0, 0);
    rows->addWidget(fld_MldLateDatum, 0, 1);

    fld_MldUseStgAdd = Named("fld_MldUseStgAdd", new TZNCheckbox);
    fld_MldUseStgAdd->setText("Startgeld-Zuschlag addieren");
    fld_MldUseStgAdd->OnClick = [this] { isZuschlagProposed_ = false; };
    fld_StgAdd = Named("fld_StgAdd", new TZNCurrencyEdit);
    fld_StgAdd->MaxLength = StgAddLength;
    fld_StgAdd->NegativErlaubt = true;
    fld_StgAdd->setFixedWidth(EditWidth);
    fld_StgAddUnit = Named("fld_StgAddUnit", new TZNCombobox);
    fld_StgAddUnit->addItems({"%", GetUserLocale().CurrencyString});
    fld_StgAddUnit->SetDesignWidth(UnitWidth);
    rows->addWidget(fld_MldUseStgAdd, 1, 0);
    rows->addWidget(fld_StgAdd, 1, 1);
    rows->addWidget(fld_StgAddUnit, 1, 2);
    rows->setColumnStretch(3, 1);
}

void TQVMldImportForm::ReadImportOptions() {
    using namespace MldImportKey;
    CSVId = "0001_V12";
    const IniFile ini(ImportHandler.IniFilename);
    PreselectTeamAction(action_, ImportHandler);
    fld_MldMitArchiv->setChecked(ini.ReadBool(Section, UseArchive, false));
    fld_UseArchivClubNr->setChecked(ini.ReadBool(Section, UseArchiveClubNo, true));
    fld_UseArchivClubNr->setEnabled(fld_MldMitArchiv->isChecked());

    TQVWKDaten& wk = *AktWK();
    wk.ReadWKCfg();
    const QDate late = wk.MldLateDatum.date();
    fld_MldLateDatum->SetDate(late);
    isZuschlagProposed_ = late.isValid(); // only an import with a surcharge stores a date
    fld_StgAdd->SetValue(wk.StgAdd);
    fld_StgAddUnit->setCurrentIndex(wk.StgAddUnit == 1 ? 1 : 0);
}

// Preselects the surcharge only for XML: a CSV list has no entry times, so all teams would pay it.
void TQVMldImportForm::ReadSettings() {
    TOLImportBaseForm::ReadSettings();
    PreselectTeamIdent(ident_, ImportHandler, rb_XML->isChecked());
    lbl_MldLateDatum->setEnabled(rb_XML->isChecked());
    fld_MldLateDatum->setEnabled(rb_XML->isChecked());
    if (isZuschlagProposed_) fld_MldUseStgAdd->setChecked(rb_XML->isChecked());
}

void TQVMldImportForm::ValidateData() {
    TOLImportBaseForm::ValidateData();
    if (fld_MldMitArchiv->isChecked()) AbortIfArchivUnusable(this);
}

void TQVMldImportForm::WriteImportOptions() {
    using namespace MldImportKey;
    SaveNachmeldungSettings();
    ImportHandler.ImportAction = action_.Value().toInt();
    ImportHandler.ImportIdentField = ident_.Value().toString();
    ImportHandler.ImportOptions = OptionTexts();
    IniFile ini(ImportHandler.IniFilename);
    ini.WriteBool(Section, ClubNew, clubs_.Deletes());
    ini.WriteBool(Section, UseSurcharge, fld_MldUseStgAdd->isChecked());
    ini.WriteBool(Section, UseArchive, fld_MldMitArchiv->isChecked());
    ini.WriteBool(Section, UseArchiveClubNo, fld_UseArchivClubNr->isChecked());
    ini.Save();
}

void TQVMldImportForm::SaveNachmeldungSettings() {
    TQVWKDaten& wk = *AktWK();
    wk.StgAdd = fld_StgAdd->Value().toDouble();
    wk.StgAddUnit = fld_StgAddUnit->currentIndex();
    if (rb_XML->isChecked()) {
        const QDate late = fld_MldUseStgAdd->isChecked() ? fld_MldLateDatum->Date() : QDate();
        wk.MldLateDatum = late.startOfDay();
    }
    wk.WriteWKCfg(HelpContext);
}

QStringList TQVMldImportForm::OptionTexts() const {
    QStringList texts{ChosenFormatText(), action_.OptionText(), ident_.OptionText()};
    const QString late = gb_Nachmeldungen->Caption() + ", ";
    const bool hasZuschlag = fld_MldUseStgAdd->isChecked();
    if (rb_XML->isChecked() && hasZuschlag) {
        texts += late + lbl_MldLateDatum->text() + ": " +
                 (fld_MldLateDatum->IsValid() ? fld_MldLateDatum->text() : MLText("Alle"));
    }
    texts += late + fld_MldUseStgAdd->text() + ": " +
             (hasZuschlag ? fld_StgAdd->text() + fld_StgAddUnit->currentText() : MLText("Nein"));
    for (const TZNCheckbox* box : {fld_MldMitArchiv, fld_UseArchivClubNr}) {
        texts += clubs_.Group->Caption() + " - " + CaptionWithYesOrNo(*box);
    }
    return texts << clubs_.OptionText() << kategorien_.OptionText();
}
