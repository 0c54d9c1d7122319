/*
 * Adapts the serial punch window to Daze units: it supplies the driver, swaps the visible settings
 * and completes each punch in its own way. The type chosen in gb_Daze goes to the driver through
 * ApplyDazeTyp, and the driver's dazeTyp then decides whether repeated punches are dropped and
 * whether the memory button is enabled. AcceptAndCompletePunch counts punches in AnzVonMem, which
 * btn_ETSMemoryClick resets and reports.
 */
#include "online/station/QVSpMonOnlineClientDaze.h"

#include "chips/daze/DazeTreiber.h"
#include "platform/files/IniFile.h"

static constexpr int CodeDigits = 5;

TQVSpMonOnlineClientDazeForm::TQVSpMonOnlineClientDazeForm(QWidget* owner)
    : TQVSpMonOnlineClientForm(owner, "QVSpMonOnlineClientDazeForm") {
    gb_Settings->hide();
    SIPanel->hide();
    fld_FixReceiveMode->setChecked(true);

    gb_Daze = new TDazeGroup(CodeDigits);
    tbReportLeft->Items->insertWidget(0, gb_Daze);
    gb_Daze->OnCodeModeChange = [this] { gb_CSDevice->Stop(); };
    gb_Daze->OnTypChange = [this] {
        if (Treiber().dazeTyp == gb_Daze->ChosenTyp()) return;
        gb_CSDevice->Stop();
        ApplyDazeTyp();
    };
    btn_ETSMemory =
        AddPushButton(gb_CSDevice, "btn_ETSMemory", "ETS/ECB Speicher",
                      "Stempel von ETS/ECB nochmal einlesen", [this] { btn_ETSMemoryClick(); });
}

// --- Settings ---

void TQVSpMonOnlineClientDazeForm::ReadSettings() {
    TQVSpMonOnlineClientForm::ReadSettings();
    gb_Daze->ReadSettings(IniFile(GetReportIniDateiName()), objectName());
}

void TQVSpMonOnlineClientDazeForm::WriteSettings() {
    TQVSpMonOnlineClientForm::WriteSettings();
    IniFile ini(GetReportIniDateiName());
    gb_Daze->WriteSettings(ini, objectName());
    ini.Save();
}

void TQVSpMonOnlineClientDazeForm::AfterShow() {
    TQVSpMonOnlineClientForm::AfterShow();
    // ReadSettings fills gb_Daze but doesn't tell the driver, so the stored type is passed on
    // here.
    ApplyDazeTyp();
}

// --- The unit ---

std::unique_ptr<TBaseChipTreiber>
TQVSpMonOnlineClientDazeForm::CreateTreiber(const TChipTreiberOptions& options) {
    auto treiber = std::make_unique<TDazeTreiber>(options);
    treiber->IsRadioControl = true;
    return treiber;
}

TDazeTreiber& TQVSpMonOnlineClientDazeForm::Treiber() const {
    // The unchecked cast relies on CreateTreiber, which makes a TDazeTreiber. ChipTreiber must not
    // be null.
    return static_cast<TDazeTreiber&>(*ChipTreiber);
}

void TQVSpMonOnlineClientDazeForm::ApplyDazeTyp() {
    Treiber().SetLeseGeraet(gb_Daze->ChosenTyp());
    btn_ETSMemory->setEnabled(Treiber().dazeTyp == DazeTyp::Dazetag);
    gb_CSDevice->FillDeviceList();
}

void TQVSpMonOnlineClientDazeForm::StartReceiveOnly() {
    // Otherwise, the first punch after a restart could be dropped because its card was also the
    // last one before.
    LetzteECardNr = -1;
    TQVSpMonOnlineClientForm::StartReceiveOnly();
}

void TQVSpMonOnlineClientDazeForm::ShowReceiveOnlyStatus() {
    ShowStatusMsg("Online");
}

void TQVSpMonOnlineClientDazeForm::HandleReadError(const QString& text) {
    ReportDeviceError(MLText("cs_Daze") + ' ' + MLText("Posten") + ' ' + text);
    Treiber().DoIdle();
}

// --- Punches ---

bool TQVSpMonOnlineClientDazeForm::AcceptAndCompletePunch(TOnlineStempelRec& punch) {
    // Ignores repeated reports of a card that stays on the control.
    const bool hasContacts = Treiber().dazeTyp != DazeTyp::Dazetag;
    // Of the cards 7, 7, 8, 7, the second is dropped, but the last is accepted, since 8 has
    // replaced the remembered number.
    if (hasContacts && std::exchange(LetzteECardNr, punch.ChipNr) == punch.ChipNr) return false;

    const TQVWKDaten& wk = *AktWK();
    // CodeZeit arrives in hundredths of a second since midnight: 3600000 becomes 36000000 ms,
    // which is 10:00.
    const QTime uhrzeit = QTime::fromMSecsSinceStartOfDay(punch.CodeZeit * 10);
    punch.CodeZeit = AddWKZeit(
        wk.NullZeit, TWKZeit().Init(uhrzeit, wk.ChipOptions.WKCalcZeitFormat, wk.NullZeit).Wert);
    punch.CodeNr = gb_Daze->EffectiveCodeNr(punch.CodeNr);
    punch.opTyp = DefinedOrDazeOpTyp(punch.CodeNr);
    ++AnzVonMem;
    return true;
}

void TQVSpMonOnlineClientDazeForm::btn_ETSMemoryClick() {
    if (Treiber().IsReadingDazetagBackup) return;
    if (!Treiber().IsPortOpen()) gb_CSDevice->OnRestart();
    if (!Treiber().IsPortOpen()) return;
    // Handles the punches that are already waiting, so that they don't count as read from the
    // memory.
    ProcessPunches();
    AnzVonMem = 0;
    WriteMsgLogLine("Beginn Stempel einlesen von ETS/ECB");
    // If the window is closed meanwhile, EAbort skips the rest. Otherwise, the punches must be
    // processed before their number is logged.
    RunDeviceWorkOrAbortIfClosed([this] { Treiber().ReadDazetagBackup(); });
    ProcessPunches();
    WriteMsgLogLine(MLText("Anzahl Stempel") + ": " + QString::number(AnzVonMem));
    WriteMsgLogLine("Ende Stempel einlesen von ETS/ECB");
}
