#include "entries/import/clubs/QVImportClubs.h"

#include "data/schema/FieldNames.h"

TQVImportClubsForm::TQVImportClubsForm(QWidget* owner, const QString& iniDateiName)
    : TQVImportClubsForm(owner, "QVImportClubsForm", iniDateiName) {}

TQVImportClubsForm::TQVImportClubsForm(QWidget* owner, const char* name,
                                       const QString& iniDateiName)
    : TOLImportBaseForm(owner, name, iniDateiName) {
    setWindowTitle("Vereine importieren");
    auto* columns = new QHBoxLayout;
    OptionItems->addLayout(columns);
    action_.AddTo(columns, "gb_Club", "Vereine",
                  {{"rb_ClubAddUpdate", "Hinzufuegen und aendern", iaAddUpdate},
                   TImportChoice::DeletingButton("rb_ClubNeu", iaNeu),
                   {"rb_ClubUpdate", "Nur vorhandene aendern", iaUpdate}});
    ident_.AddTo(columns, "gb_ClubIdent", "Vereine identifizieren mit",
                 {{"rb_IdentClubNr", "Club-Nr.", Club::ClubNr},
                  {"rb_IdentOrtAbk", "Ort+Abk", Club::ByOrtAbk}});
    ident_.Group->Items->addStretch();
}

void TQVImportClubsForm::ReadImportOptions() {
    CSVId = "0004";
    action_.SelectOrDefault(ImportHandler.ImportAction);
    ident_.SelectOrDefault(ImportHandler.ImportIdentField);
}

void TQVImportClubsForm::WriteImportOptions() {
    ImportHandler.ImportAction = action_.Value().toInt();
    ImportHandler.ImportIdentField = ident_.Value().toString();
    ImportHandler.ImportOptions = {ChosenFormatText(), action_.OptionText(), ident_.OptionText()};
}
