#include "entries/import/runners/QVMldImportStrecken.h"

#include "entries/import/TeamChoices.h"

TQVMldImportStreckenForm::TQVMldImportStreckenForm(QWidget* owner, const QString& iniDateiName)
    : TOLImportBaseForm(owner, "QVMldImportStreckenForm", iniDateiName) {
    setWindowTitle("Laeufernamen importieren");
    OptionItems->addWidget(new TZNLabel(
        "Diese Funktion importiert die gemeldeten Laeufer (Namen) in die vorhandenen Staffeln."));
    auto* columns = new QHBoxLayout;
    OptionItems->addLayout(columns);
    AddTeamActionChoiceDisabled(action_, columns);
    AddTeamIdentChoice(ident_, columns);
}

void TQVMldImportStreckenForm::ReadImportOptions() {
    CSVId = "0018_V12";
}

void TQVMldImportStreckenForm::ReadSettings() {
    TOLImportBaseForm::ReadSettings();
    PreselectTeamIdent(ident_, ImportHandler, rb_XML->isChecked());
}

void TQVMldImportStreckenForm::WriteImportOptions() {
    ImportHandler.ImportAction = iaUpdate;
    ImportHandler.ImportIdentField = ident_.Value().toString();
    ImportHandler.ImportOptions = {ChosenFormatText(), action_.OptionText(), ident_.OptionText()};
}
