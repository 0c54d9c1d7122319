#include "courses/import/QVBahnImportDlg.h"

#include "data/schema/FieldNames.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"

static constexpr auto Section = "Import";

// --- The options ---

void TBahnImportOptions::Read(const QString& iniFilename) {
    const IniFile ini(iniFilename);
    const int format = ini.ReadInteger(Section, "Format", XML);
    BahnImportFormat = format == XML ? XML : format == OCADTxt ? OCADTxt : CSV;
    OCADTxtFilename = ToForwardSlashes(ini.ReadString(Section, "OCADTxtFile"));
    ImportPostenNeu = ini.ReadBool(Section, "ControlsNew", false);
    DeleteBahnVerteilung = ini.ReadBool(Section, "ClearCourseDist", false);
}

void TBahnImportOptions::Write(const QString& iniFilename) const {
    IniFile ini(iniFilename);
    ini.WriteBool(Section, "ControlsNew", ImportPostenNeu);
    ini.WriteBool(Section, "ClearCourseDist", DeleteBahnVerteilung);
    ini.WriteInteger(Section, "Format", BahnImportFormat);
    ini.WriteString(Section, "OCADTxtFile", ToSystemPath(OCADTxtFilename));
    ini.Save();
}

// --- The dialog ---

TQVBahnImportForm::TQVBahnImportForm(QWidget* owner, const QString& iniDateiName)
    : TOLImportBaseForm(owner, "QVBahnImportForm", iniDateiName) {
    setWindowTitle("Bahnen importieren");
    rb_OCADTxt = AddFormatButton("rb_OCADTxt", "OCAD Export-Datei (Text)");
    auto* boxes = new QGridLayout;
    OptionItems->addLayout(boxes);
    const auto cell = [&](int row, int column) {
        auto* place = new QVBoxLayout;
        boxes->addLayout(place, row, column);
        return place;
    };
    action_.AddTo(cell(0, 0), "gb_Bahnen", "Bahnen",
                  {{"rb_BahnAddUpdate", "Hinzufuegen und aendern", iaAddUpdate},
                   TImportChoice::DeletingButton("rb_BahnNeu", iaNeu),
                   {"rb_BahnUpdate", "Nur vorhandene aendern", iaUpdate},
                   {"rb_BahnAdd", "Alle neu hinzufuegen", iaAdd}});
    ident_.AddTo(cell(0, 1), "gb_BahnIdent", "Bahnen identifizieren mit",
                 {{"rb_IdentBahnNr", "Bahn-Nr.", Bahnen::BahnNr},
                  {"rb_IdentBahnBez", "Bezeichnung", Bahnen::Bez}});
    posten_.AddTo(cell(1, 0), "gb_Posten", "Postens",
                  {{"rb_PostenUse", "Vorhandene benutzen", int{false}},
                   TImportChoice::DeletingButton("rb_PostenNeu", int{true})});
    gb_Staffeln = AddGroup(cell(1, 1), "gb_Staffeln", "Staffeln");
    gb_Staffeln->SetUserCanFold(false);
    fld_DeleteBahnverteilung =
        AddCheckbox(gb_Staffeln, "fld_DeleteBahnverteilung", "Bahnverteilung loeschen");
    for (TZNGroupbox* group : {ident_.Group, gb_Staffeln}) group->Items->addStretch();
    action_.RestrictDeletionIn(posten_);
    action_.RestrictDeletionIn(*fld_DeleteBahnverteilung);
}

void TQVBahnImportForm::ReadImportOptions() {
    CSVId = "0015";
    csvFilename_ = ImportHandler.CSVFilename;
    options_.Read(ImportHandler.IniFilename);
    action_.SelectOrDefault(ImportHandler.ImportAction);
    ident_.SelectOrDefault(ImportHandler.ImportIdentField);
    rb_CSV->setChecked(true);
    if (options_.BahnImportFormat == TBahnImportOptions::XML) rb_XML->setChecked(true);
    if (options_.BahnImportFormat == TBahnImportOptions::OCADTxt) rb_OCADTxt->setChecked(true);
}

void TQVBahnImportForm::ReadSettings() {
    TOLImportBaseForm::ReadSettings();
    // Only for CSV can the user choose how courses are found.
    ident_.Group->setEnabled(rb_CSV->isChecked());
    if (!rb_OCADTxt->isChecked()) return;
    fld_Dateiname->Extensions = {".*"};
    fld_Dateiname->SetDateinameOrDocuments(options_.OCADTxtFilename);
}

void TQVBahnImportForm::WriteImportOptions() {
    ImportHandler.ImportAction = action_.Value().toInt();
    ImportHandler.ImportIdentField = ident_.Value().toString();
    ImportHandler.ImportOptions = {ChosenFormatText(), action_.OptionText(), posten_.OptionText(),
                                   gb_Staffeln->Caption() + ' ' +
                                       CaptionWithYesOrNo(*fld_DeleteBahnverteilung)};
    if (rb_CSV->isChecked()) ImportHandler.ImportOptions.insert(2, ident_.OptionText());
    options_.ImportPostenNeu = posten_.Value().toBool();
    options_.DeleteBahnVerteilung = fld_DeleteBahnverteilung->isChecked();
    options_.BahnImportFormat =
        rb_XML->isChecked() ? TBahnImportOptions::XML : TBahnImportOptions::CSV;
    if (rb_OCADTxt->isChecked()) {
        options_.BahnImportFormat = TBahnImportOptions::OCADTxt;
        options_.OCADTxtFilename = std::exchange(ImportHandler.CSVFilename, csvFilename_);
    }
    options_.Write(ImportHandler.IniFilename);
}
