/*
 * Shows a unit's state and runs short commands on it, each inside RunWithDevice, which opens the
 * port, locks the controls, does the work and closes the port again. The driver is kept quiet, so
 * a failing command ends with an exception, and its error arrives later as a TChipErrorMsg that
 * this dialog turns into text. ShowStatus fills the fields and also judges the clock, a result
 * that btn_SetTimeClick reads afterwards. The derived dialogs fix the device type and, for ECU and
 * MTR5, add the code number.
 */
#include "chips/daze/DazeSetDlg.h"

#include "chips/driver/StationMessages.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/system/System.h"

static constexpr int FieldWidth = 220;
// Largest deviation in either direction at which the unit's clock still counts as right.
static constexpr int ClockTolerance = 1000; // ms

TDazeSetDlgBaseForm::TDazeSetDlgBaseForm(QWidget* owner, const char* name, int dazeTyp)
    : TBaseDlgForm(owner, name), dazeTyp_(dazeTyp) {
    btn_OK->setText("Lesen_CS");
    btn_Cancel->setText("Schliessen");
    StatusRows = AddFormRows();
    fld_CSDevice = AddRow<TZNCombobox>(StatusRows, "fld_CSDevice", "Geraet", FieldWidth);
    // A different choice closes the port; the chosen device is also remembered as the one to use
    // next time.
    fld_CSDevice->OnCloseUp = [this] { ChipTreiber->UpdateaktDevice(*fld_CSDevice); };
    fld_Typ = AddStatusRow("fld_Typ", "Typ");
    fld_GeraetNr = AddStatusRow("fld_GeraetNr", "Ser.-Nr.");
    fld_Batterie = AddStatusRow("fld_Batterie", "Batterie");
    fld_AnzChips = AddStatusRow("fld_AnzChips", "Gespeicherte Chips");
    fld_PCZeit = AddStatusRow("fld_PCZeit", "Uhrzeit des PC");
    fld_GeraetZeit = AddStatusRow("fld_GeraetZeit", "Uhrzeit im Geraet");

    Buttons = new QHBoxLayout;
    Items->addLayout(Buttons);
    btn_Erase = AddPushButton(Buttons, "btn_Erase", "Loeschen", "Backup-Speicher loeschen",
                              [this] { btn_EraseClick(); });
    btn_SetTime =
        AddPushButton(Buttons, "btn_SetTime", "Zeit stellen", {}, [this] { btn_SetTimeClick(); });

    auto* statusLine = new QHBoxLayout;
    Items->addLayout(statusLine);
    pb_Status = AddControl<TZNProgressbar>(statusLine, "pb_Status");
    CSLed = AddControl<TZNCSLed>(statusLine, "CSLed");
    CSLed->OnClick = [this] { ReadAndShowStatus(); };
    statusLine->setStretch(0, 1);
}

TZNTextEdit* TDazeSetDlgBaseForm::AddStatusRow(const char* name, const QString& caption) {
    auto* field = AddRow<TZNTextEdit>(StatusRows, name, caption);
    field->setReadOnly(true);
    return field;
}

void TDazeSetDlgBaseForm::InitData() {
    ChipTreiber = std::make_unique<TDazeTreiber>(
        TChipTreiberOptions{this, GetFormIniName(), CSLed, false, dazeTyp_});
    // Makes the driver post TChipErrorMsg to this dialog instead of opening its own message box;
    // ClosePortAndReportError then shows the text.
    ChipTreiber->KeepQuiet = true;
    ChipTreiber->OnDeviceArrival = [this](const QString&) { FillDeviceList(); };
    ChipTreiber->OnDeviceRemoved = [this](const QString&) { FillDeviceList(); };
}

void TDazeSetDlgBaseForm::AfterShow() {
    TBaseDlgForm::AfterShow();
    FillDeviceList();
    // Posted, so the window has finished showing before the port is opened and waited for. By then
    // it may have been closed again, hence the test for visibility.
    PostCall(this, [this] {
        if (isVisible() && fld_CSDevice->count() > 0) ReadAndShowStatus();
    });
}

void TDazeSetDlgBaseForm::FillDeviceList() {
    // Refreshing the list can close the port, for example if the current device is no longer
    // listed. That would abort the command or backup in progress.
    if (IsReading || IsComputing) return;
    if (ChipTreiber->UpdateDeviceList(*fld_CSDevice, false) < 0)
        WriteStatus("Kein Geraet gefunden");
}

void TDazeSetDlgBaseForm::FormCloseQuery(bool& canClose) {
    TBaseDlgForm::FormCloseQuery(canClose);
    // A running command still has this dialog and its driver on the call stack while it waits and
    // processes events, so closing has to wait until it returns.
    if (IsReading || IsComputing) canClose = false;
}

void TDazeSetDlgBaseForm::DoClose() {
    ChipTreiber->ClosePort();
    ChipTreiber->WriteToIni();
}

void TDazeSetDlgBaseForm::EnableControls() {
    for (QWidget* control : std::initializer_list<QWidget*>{fld_CSDevice, btn_Erase, btn_SetTime,
                                                            btn_OK, btn_Cancel, CSLed}) {
        control->setEnabled(!IsReading && !IsComputing);
    }
}

void TDazeSetDlgBaseForm::WriteStatus(const QString& text) {
    pb_Status->SetStatusText(MLText(text));
}

// --- The device ---

bool TDazeSetDlgBaseForm::IsDeviceChosenOrBeep() {
    // The index is -1 if no device is listed.
    if (fld_CSDevice->currentIndex() < 0) SystemBeep(Beep::Error);
    return fld_CSDevice->currentIndex() >= 0;
}

// Runs `work` synchronously between opening and closing the port, so lambdas may capture the
// caller's locals by reference. If the unit fails, the exception passes through to the caller and
// skips whatever follows the call there.
void TDazeSetDlgBaseForm::RunWithDevice(const QString& status, const std::function<void()>& work) {
    // Cleans up after success and after an exception alike. The focused control is noted now,
    // because disabling it below takes the focus away.
    const auto finish = qScopeGuard(
        [this, self = QPointer<QWidget>(this), focus = QPointer<QWidget>(focusWidget())] {
            // Events are processed during the wait, so the dialog may have been destroyed in the
            // meantime.
            if (!self) return;
            ChipTreiber->ClosePort();
            // The order matters: EnableControls reads IsComputing, and a control can't take the
            // focus until it is enabled again.
            IsComputing = false;
            EnableControls();
            if (focus) focus->setFocus();
        });
    IsComputing = true;
    EnableControls();
    WriteStatus(status);
    ChipTreiber->InitComPort(fld_CSDevice->currentText());
    ChipTreiber->StartLeseStation();
    work();
    // Clears the progress text after success. Callers that want to leave a result on display write
    // it after RunWithDevice has returned.
    WriteStatus({});
}

void TDazeSetDlgBaseForm::ReadAndShowStatus() {
    if (!IsDeviceChosenOrBeep()) return;
    // No request is needed here: StartLeseStation has just asked the unit for its status to see
    // whether it answers, and that answer is in MTR4Status.
    RunWithDevice("Lese Geraet-Einstellungen", [this] { ShowStatus(ChipTreiber->MTR4Status); });
}

// Call this right after reading the status: it compares the unit's time with the PC's clock.
void TDazeSetDlgBaseForm::ShowStatus(const TDazeStatus& status) {
    const QDateTime now = QDateTime::currentDateTime();
    const QString format = GetUserLocale().ShortDateFormat + "  HH:mm:ss";
    fld_Typ->setText(status.Typ);
    fld_GeraetNr->setText(QString::number(status.MTRId));
    fld_Batterie->setText(MLText(status.BatteryStatus == 0 ? "OK" : "Batterie_Schwach"));
    // Both ends count: packages 5 to 12 are 8 chips. The defaults 1 and 0 give 0, an empty memory.
    fld_AnzChips->setText(QString::number(status.RecentPackage - status.OldestPackage + 1));
    // An invalid time counts as wrong. A deviation of exactly 1000 ms, fast or slow, is still
    // accepted.
    isClockRight_ =
        status.CurrentTime.isValid() && std::abs(now.msecsTo(status.CurrentTime)) <= ClockTolerance;
    fld_PCZeit->setText(now.toString(format));
    fld_GeraetZeit->setText(status.CurrentTime.toString(format) + "  " +
                            MLText(isClockRight_ ? "OK" : "Fehler"));
}

void TDazeSetDlgBaseForm::btn_EraseClick() {
    if (!IsDeviceChosenOrBeep()) return;
    if (!FrageIstOK(this, FormCaption, "Der Backup-Speicher des Geraets wird geloescht.")) return;
    RunWithDevice("Backup-Speicher loeschen", [this] {
        ChipTreiber->EraseBackup();
        // EraseBackup aborts unless the unit confirms, so the owner hears only of a completed
        // erasure. It is told before the status is read again, and so learns of it even if that
        // reading fails.
        SendMsg(Owner(), TStationResultMsg(TStationResultMsg::Erased, 0));
        // The status fetched when the port was opened still has the old package numbers.
        ChipTreiber->ReadStatus();
        ShowStatus(ChipTreiber->MTR4Status);
    });
}

void TDazeSetDlgBaseForm::btn_SetTimeClick() {
    if (!IsDeviceChosenOrBeep()) return;
    RunWithDevice("Zeit wird gestellt", [this] {
        ChipTreiber->SetTime();
        // Reads the clock back, so that the result rests on what the unit now reports and not just
        // on its confirmation. ShowStatus stores the verdict in isClockRight_.
        ChipTreiber->ReadStatus();
        ShowStatus(ChipTreiber->MTR4Status);
    });
    // Has to follow RunWithDevice, which clears the status text at its end. If the unit fails, the
    // exception skips both lines and the owner gets no result.
    WriteStatus(isClockRight_ ? "OK" : "Fehler");
    SendMsg(Owner(), TStationResultMsg(TStationResultMsg::ClockSet, isClockRight_));
}

void TDazeSetDlgBaseForm::HandleMessage(TZNMessage& message) {
    if (message.As<TChipErrorMsg>()) return ClosePortAndReportError();
    TBaseDlgForm::HandleMessage(message);
}

void TDazeSetDlgBaseForm::ClosePortAndReportError() {
    // Copied first, because ClosePort still processes data already received, which can report
    // another error and overwrite the code.
    const ChipFehler code = ChipTreiber->LastErrorCode;
    ChipTreiber->ClosePort();
    pb_Status->StopAnimation();
    pb_Status->setValue(0);
    if (code == ChipFehler::NoError) {
        WriteStatus("Abgebrochen");
    } else {
        const QPointer<QWidget> self = this;
        WriteStatus(ChipTreiber->GetChipFehlerText(code));
        ShowFehler(this, pb_Status->StatusText());
        // The message box runs its own event loop, in which the dialog may be destroyed.
        if (!self) return;
    }
    if (IsReading) SendMsg(Owner(), TChipErrorMsg());
}

// --- MTR ---

TDazeSetMTRDlgForm::TDazeSetMTRDlgForm(QWidget* owner, const char* name)
    : TDazeSetDlgBaseForm(owner, name, DazeTyp::MTR) {
    setWindowTitle("Daze MTR einstellen");
}

void TDazeSetMTRDlgForm::InitForm() {
    HelpContext = 5140;
}

// --- ECU and MTR5 ---

TDazeSetEcuDlgForm::TDazeSetEcuDlgForm(QWidget* owner, const char* name)
    : TDazeSetDlgBaseForm(owner, name, DazeTyp::Dazetag) {
    setWindowTitle("Daze ECU/MTR5 einstellen");
    fld_CodeNr = AddRow<TZNIntegerEdit>(StatusRows, "fld_CodeNr", "Code-Nr.");
    btn_SetCodeNr = AddPushButton(Buttons, "btn_SetCodeNr", "Codenummer setzen", {},
                                  [this] { btn_SetCodeNrClick(); });
}

void TDazeSetEcuDlgForm::InitForm() {
    HelpContext = 5145;
}

void TDazeSetEcuDlgForm::EnableControls() {
    TDazeSetDlgBaseForm::EnableControls();
    // Follows a button that the base class has just set, so the rule for locking stays in one
    // place.
    btn_SetCodeNr->setEnabled(btn_SetTime->isEnabled());
}

void TDazeSetEcuDlgForm::ShowStatus(const TDazeStatus& status) {
    TDazeSetDlgBaseForm::ShowStatus(status);
    fld_CodeNr->SetValue(status.CodeNr);
}

void TDazeSetEcuDlgForm::btn_SetCodeNrClick() {
    ResetFehler();
    if (!fld_CodeNr->CheckBereich(1, DazeCode::Max)) {
        SetFehler(fld_CodeNr, GetErlaubteWerteText(1, DazeCode::Max));
    }
    CheckFehler();
    if (!IsDeviceChosenOrBeep()) return;
    const int codeNr = fld_CodeNr->Value().toInt();
    bool isSet = false;
    // Two failures are told apart here: a silent unit aborts with an exception and skips the rest,
    // while a unit that refuses the number leaves isSet false and gets its own message.
    RunWithDevice("Codenummer setzen", [&] { isSet = ChipTreiber->SetCodeNr(codeNr); });
    if (!isSet) return ShowFehler(this, "Das Geraet hat die Codenummer nicht angenommen.");
    WriteStatus("OK");
    SendMsg(Owner(), TStationResultMsg(TStationResultMsg::CodeNrSet, codeNr));
}
