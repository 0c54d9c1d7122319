#include "imports/QVImportKategorien.h"

#include "data/schema/FieldNames.h"

TQVImportKategorienForm::TQVImportKategorienForm(QWidget* owner, const QString& iniDateiName)
    : TQVImportKategorienForm(owner, "QVImportKategorienForm", iniDateiName) {}

TQVImportKategorienForm::TQVImportKategorienForm(QWidget* owner, const char* name,
                                                 const QString& iniDateiName)
    : TOLImportBaseForm(owner, name, iniDateiName) {
    setWindowTitle("Kategorien importieren");
    auto* columns = new QHBoxLayout;
    OptionItems->addLayout(columns);
    action_.AddTo(columns, "gb_Kat", "Kategorien",
                  {{"rb_KatAddUpdate", "Hinzufuegen und aendern", iaAddUpdate},
                   TImportChoice::DeletingButton("rb_KatNeu", iaNeu),
                   {"rb_KatUpdate", "Nur vorhandene aendern", iaUpdate}});
    ident_.AddTo(columns, "gb_KatIdent", "Kategorien identifizieren mit",
                 {{"rb_IdentKatNr", "Kategorien-Nr.", Kat::KatNr},
                  {"rb_IdentKatKurz", "Kurzbezeichnung", Kat::KatKurz}});
    ident_.Group->Items->addStretch();
}

void TQVImportKategorienForm::ReadImportOptions() {
    CSVId = "0003_V12";
    action_.SelectOrDefault(ImportHandler.ImportAction);
    ident_.SelectOrDefault(ImportHandler.ImportIdentField);
}

void TQVImportKategorienForm::WriteImportOptions() {
    ImportHandler.ImportAction = action_.Value().toInt();
    ImportHandler.ImportIdentField = ident_.Value().toString();
    ImportHandler.ImportOptions = {ChosenFormatText(), action_.OptionText(), ident_.OptionText()};
}
