/*
 * Takes cards from a chip log into the competition. The constructor gives the shared base form its
 * texts and settings, and the overrides supply what differs here: the log that is linked first,
 * the upgrade of its table, the options for the import and their lines in the report. The user can
 * switch to the emergency log with a button.
 */
#include "finish/recovery/QVZielLogDateien.h"

#include "data/competition/ForeignLogs.h"
#include "framework/controls/AddControls.h"
#include "framework/formats/RptFontStyle.h"

TQVZielLogDateienForm::TQVZielLogDateienForm(QWidget* owner)
    : TChipLogForm(
          owner, "QVZielLogDateienForm",
          {.Title = "Log-Dateien einlesen", .ReportId = 5130001, .Help = 5130, .Size = {1300, 700}},
          {.Instruction = "Pruefen Sie links die Einstellungen.\\\\nWaehlen Sie die gewuenschten "
                          "Chips aus der Log-Datei.\\\\nKlicken Sie dann auf Start!",
           .NoneSelected = "Keine Chips aus der Log-Datei ausgewaehlt"}) {
    gb_Settings->SetCaption("Log-Datei");
    TZNGroupbox* const group = AddGroup(gb_Settings, "gb_Zuordnung", "Zuordnung Chip - Teilnehmer");
    fld_KeepAssign = AddCheckbox(group, "fld_KeepAssign", "Zuordnung behalten");
    fld_KeepAssign->setChecked(true);
    AddInsertSettings();
    miOpenNotfallDatei =
        AddPushButton(FilePanel, "miOpenNotfallDatei", "Notfall", "Notfall-Logdatei oeffnen",
                      [this] { miOpenNotfallDateiClick(); });
}

void TQVZielLogDateienForm::LinkInitialLog(TKarteiTable& table) {
    AktWK()->CheckChipLogDB(-1, table);
}

void TQVZielLogDateienForm::UpgradeLog(TKarteiTable& table) {
    UpdateChipLogDB(table);
}

void TQVZielLogDateienForm::miOpenNotfallDateiClick() {
    TKarteiTable log;
    AktWK()->CheckNotfallChipLogDB(-1, log);
    SwitchLog(log);
}

// Starts from the base form's options and overrides two of them. GuessesRunner is true here
// whatever the base form has chosen.
TInsertOptions TQVZielLogDateienForm::ChosenInsertOptions() const {
    TInsertOptions options = TChipLogForm::ChosenInsertOptions();
    options.KeepsAssignment = fld_KeepAssign->isChecked();
    options.GuessesRunner = true;
    return options;
}

void TQVZielLogDateienForm::WriteSettingLines() {
    WriteMessage(MLText("Zuordnung Chip - Teilnehmer"));
    WriteMessage("    " + MLText("Zuordnung behalten") + ": " +
                 MLText(fld_KeepAssign->isChecked() ? "Ja" : "Nein"));
    TChipLogForm::WriteSettingLines();
    // Must follow the base call, because the note says that the settings above it don't apply to
    // cards from emergency mode.
    if (!IsNotfallLog) return;
    for (const char* text :
         {"Beachten Sie:", "Diese Logdatei enthaelt Chips, die im Notfall-Modus eingelesen wurden.",
          "Fuer diese Chips gelten die obigen Einstellungen nicht."}) {
        WriteMessage(QString(RptMark::Bold) + RptMark::Italic + MLText(text));
    }
}
