#include "finish/recovery/QVZielBackupCS.h"

#include "chips/driver/StationMessages.h"
#include "data/schema/OLTables.h"
#include "finish/stations/OLChipDazeStationenAuslesenDlg.h"
#include "finish/stations/OLChipSIStationenAuslesenDlg.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/formats/RptFontStyle.h"
#include "framework/tabledb/DBTables.h"

TQVZielBackupCSForm::TQVZielBackupCSForm(QWidget* owner)
    : TChipLogForm(owner, "QVZielBackupCSForm",
                   {.Title = "Lesegeraet-Backup einlesen",
                    .ReportId = 5150001,
                    .Help = 5150,
                    .Size = {1300, 700}},
                   {.Instruction =
                        "Lesen Sie zuerst die Chips aus dem Lesegeraet.\\\\nPruefen Sie "
                        "links die Einstellungen.\\\\nWaehlen Sie die gewuenschten Chips "
                        "aus der Liste.\\\\nKlicken Sie dann auf Eintragen!",
                    .NoneSelected = "Keine Chips ausgewaehlt"}) {
    IsReaderMemory = true;
    gb_Settings->SetCaption("Eintragen_Backup");
    AddInsertSettings();
    spAuswahl->SetCaption("Gelesene Chips");
    fld_LogDateiName->hide();
    FilePanel->Items->addStretch(1);
    btn_ClearLogDatei->setToolTip("Liste der gelesenen Chips loeschen");
    btn_Start->setText("Eintragen_Backup");
    btn_Start->setToolTip("Ausgewaehlte Chips in den Wettkampf eintragen");
    btn_ReadBackup =
        AddPushButton(BottomPanel, "btn_ReadBackup", "Einlesen_Backup",
                      "Chips aus dem Lesegeraet-Backup lesen", [this] { btn_ReadBackupClick(); });
    btn_ReadBackup->setMinimumWidth(btn_Start->minimumWidth());
    BottomPanel->Items->removeWidget(btn_ReadBackup);
    BottomPanel->Items->insertWidget(BottomPanel->Items->indexOf(btn_Start), btn_ReadBackup);
}

void TQVZielBackupCSForm::LinkInitialLog(TKarteiTable& table) {
    LinkTableToFolder(table, AktWK()->GetAktLogVerz());
    table.SetTableName(GetDateTimeStamp() + "_ChipLog");
    CreateChipLogDB(table.DatabaseName(), table.TableName());
}

void TQVZielBackupCSForm::FreeObjects() {
    LogDB.Close();
    if (!LogDB.TableName().isEmpty() && LogDB.Exists()) LogDB.DeleteTable();
}

void TQVZielBackupCSForm::FillAuswahl() {
    TChipLogForm::FillAuswahl();
    if (tvReportAuswahl->RecordCount() == 0) {
        hasNewCards_ = isOnlyCopy_ = false;
        insertedCards_.clear();
    }
    for (TZNButton* button : {btn_Start, btn_ClearLogDatei}) {
        button->setEnabled(tvReportAuswahl->RecordCount() > 0);
    }
}

// Disables the reading dialog while the selected cards are stored, since reading would fill the
// list anew.
void TQVZielBackupCSForm::EnableControls(bool enable) {
    if (LeseForm) LeseForm->Form().setEnabled(enable);
    TChipLogForm::EnableControls(enable);
}

void TQVZielBackupCSForm::CloseQuery(bool& canClose) {
    if ((LeseForm && LeseForm->IsBusy()) || !ConfirmDiscardCards()) canClose = false;
}

bool TQVZielBackupCSForm::ConfirmClear() {
    return ConfirmDiscardCards();
}

bool TQVZielBackupCSForm::ConfirmDiscardCards() {
    return !isOnlyCopy_ ||
           FrageNein(this, windowTitle(),
                     "Nicht alle gelesenen Chips sind eingetragen, und der Backup-Speicher ist "
                     "geloescht.\\\\nWollen Sie die uebrigen Chips wirklich verwerfen?");
}

// --- The reader ---

IStationDialog* TQVZielBackupCSForm::CreateLeseForm() {
    if (AktWK()->ChipSystem == TChipSystem::SportIdent) {
        auto* const form = CreateForm<TOLChipSIStationenAuslesenForm>(this);
        form->SetParametersChips(LogDB);
        return form;
    }
    if (dazeLeseGeraet_ == DazeTyp::Dazetag) {
        auto* const form = CreateForm<TOLChipDazetagStationenAuslesenForm>(this);
        form->SetParametersChips(LogDB);
        return form;
    }
    auto* const form = CreateForm<TOLChipDazeStationenAuslesenForm>(this);
    form->SetParameters(LogDB);
    return form;
}

void TQVZielBackupCSForm::btn_ReadBackupClick() {
    if (LeseForm && !LeseForm->IsBusy() && dazeLeseGeraet_ != AppCfg().dazeLeseGeraet) {
        FreeForm(&std::exchange(LeseForm, nullptr)->Form());
    }
    if (!LeseForm) {
        dazeLeseGeraet_ = AppCfg().dazeLeseGeraet;
        LeseForm = CreateLeseForm();
    }
    LeseForm->ShowBesideOwner();
    ReportWriter.BeginUpdate(); // shows the protocol instead of the instructions
}

void TQVZielBackupCSForm::HandleMessage(TZNMessage& message) {
    TChipLogForm::HandleMessage(message);
    if (message.As<TStationReadBeginsMsg>()) {
        ReportWriter.WriteLeer();
        WriteMessage(RptMark::Bold + MLText("Backup-Speicher auslesen Beginn") + ": " +
                     GetTimeText());
        WriteMessage(" ");
    } else if (const auto* const cards = message.As<TStationCardsMsg>()) {
        AnzChipsGelesen = cards->Cards;
        AnzChipsGelesenInv = cards->Unusable;
    } else if (const auto* const result = message.As<TStationResultMsg>()) {
        result->CodeOrRejectedCount >= 0
            ? WriteReadSummaryAndReload(result->Value, result->CodeOrRejectedCount)
            : HandleStationCommandResult(*result);
    } else if (message.As<TChipErrorMsg>()) {
        WriteActionAborted();
    }
}

void TQVZielBackupCSForm::WriteReadSummaryAndReload(int stored, int rejected) {
    if (stored > 0) hasNewCards_ = true;
    QStringList lines = LeseForm->DeviceLines();
    WriteMessage(RptMark::Bold + lines.takeFirst());
    for (const QString& line : lines) WriteMessage("    " + line);
    ReportWriter.WriteLeer();
    WriteMessage(CountText("Anzahl gelesene Chips", AnzChipsGelesen) + "   " +
                 CountText("Ungueltige Chips", AnzChipsGelesenInv));
    WriteMessage(CountText("Anzahl verarbeitete Chips", stored) + "   " +
                 CountText("Ungueltige Chips", rejected));
    ReportWriter.WriteLeer();
    WriteMessage(RptMark::Bold + MLText("Backup-Speicher auslesen Ende") + ": " + GetTimeText());
    WriteMessage(" ");
    ReloadLog();
}

void TQVZielBackupCSForm::HandleStationCommandResult(const TStationResultMsg& result) {
    const QString verdict = MLText(result.Value > 0 ? "OK" : "Fehler");
    QString text;
    switch (result.CodeOrRejectedCount) {
    case TStationResultMsg::Erased:
        isOnlyCopy_ = hasNewCards_;
        text = MLText("Backup-Speicher geloescht");
        break;
    case TStationResultMsg::ClockChecked:
        text = MLText("Zeit geprueft") + ": " + verdict;
        break;
    case TStationResultMsg::ClockSet:
        text = MLText("Zeit gesetzt") + ": " + verdict;
        break;
    case TStationResultMsg::CodeNrSet:
        text = CountText("Codenummer geaendert", result.Value) + ' ' + verdict;
        break;
    default:
        return;
    }
    WriteMessage(GetTimeText() + ' ' + ErrorMark + text + Indent + LeseForm->DeviceText());
}

void TQVZielBackupCSForm::WriteActionAborted() {
    const TBaseChipTreiber& treiber = LeseForm->Treiber();
    if (treiber.LastErrorCode != ChipFehler::NoError) {
        WriteMessage(treiber.GetChipFehlerText(treiber.LastErrorCode) + "  " + GetTimeText());
    }
    WriteMessage(RptMark::Bold + ("  " + MLText("+++ Aktion abgebrochen")));
}

// --- A run ---

void TQVZielBackupCSForm::WriteImportBegin() {
    ShowStatusHint("Chips werden eingetragen...");
    WriteMessage(RptMark::Bold + MLText("Chips eintragen Beginn") + ": " + GetDateTimeText());
    WriteMessage(" ");
}

void TQVZielBackupCSForm::HandleImportEnd(bool isComplete) {
    if (!isComplete) return;
    for (const int recordIdNr : SelectedIdNrs()) insertedCards_.insert(recordIdNr);
    hasNewCards_ = std::ssize(insertedCards_) < tvReportAuswahl->RecordCount();
    isOnlyCopy_ &= hasNewCards_;
    WriteMessage(MLText("Chips eintragen Ende") + ": " + GetDateTimeText());
    WriteMessage(" ");
}
