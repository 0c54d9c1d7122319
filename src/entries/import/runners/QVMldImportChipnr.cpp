#include "entries/import/runners/QVMldImportChipnr.h"

#include "data/schema/FieldNames.h"
#include "entries/import/QVMldImport.h"
#include "entries/import/TeamChoices.h"
#include "platform/files/IniFile.h"

using namespace MldImportKey;

TQVMldImportChipnrForm::TQVMldImportChipnrForm(QWidget* owner, const QString& iniDateiName)
    : TOLImportBaseForm(owner, "QVMldImportChipnrForm", iniDateiName) {
    setWindowTitle("Chipnummern importieren");
    rb_XML->setEnabled(false);
    CSVApp = "KJ";
    ident_.AddTo(OptionItems, "gb_TeilnIdent", "Teilnehmer identifizieren mit",
                 {{"rb_IdentDBIdNr", "Datenbank Id", TeilnSt::DBIdNr},
                  {"rb_IdentIOFIdNr", "IOF Id", TeilnSt::IOFIdNr}});
    fld_OverwriteChipnr =
        AddCheckbox(ident_.Group, "fld_OverwriteChipnr", "Existierende Chipnummern ueberschreiben");
}

void TQVMldImportChipnrForm::ReadImportOptions() {
    CSVId = "0031_V12";
    if (!ident_.SelectOrDefault(ImportHandler.ImportIdentField))
        ident_.SelectOrDefault(TeilnSt::IOFIdNr);
    fld_OverwriteChipnr->setChecked(
        IniFile(ImportHandler.IniFilename).ReadBool(Section, OverwriteChipnr, true));
}

void TQVMldImportChipnrForm::WriteImportOptions() {
    ImportHandler.ImportAction = iaUpdate;
    ImportHandler.ImportIdentField = ident_.Value().toString();
    ImportHandler.ImportOptions = {CaptionWithYesOrNo(*fld_OverwriteChipnr), ChosenFormatText(),
                                   ident_.OptionText()};
    IniFile ini(ImportHandler.IniFilename);
    ini.WriteBool(Section, OverwriteChipnr, fld_OverwriteChipnr->isChecked());
    ini.Save();
}
