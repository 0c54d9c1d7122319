#include "online/station/QVSpMonOnlineClient.h"

#include "base/Abort.h"
#include "chips/sportident/SITreiber.h"
#include "data/rules/times/RaceDay.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/system/System.h"

namespace {

// A device may be listed before it can be opened, so this window retries.
constexpr int TryInterval = 1000; // ms
constexpr int Tries = 5;
// Milliseconds to wait before this window opens a device other than its last one. So another window
// that last used the device can open it first.
constexpr int OthersFirst = 2000;

const QString ReceiveOnly = "Nur Empfang moeglich";

} // namespace

TQVSpMonOnlineClientForm::TQVSpMonOnlineClientForm(QWidget* owner, const char* name)
    : TOLSpMonOnlineClientBaseForm(
          owner, name, {.Title = "Online-Monitor Client", .ReportId = 6040001, .Help = 6040}) {
    gb_Settings->SetCaption("Aufzeichnung");
    TZNGroupbox* const mode = AddGroup(gb_Settings, "gb_ReceiveMode", "Empfangsmodus");
    fld_FixReceiveMode = AddCheckbox(mode, "fld_FixReceiveMode", "Empfangsmodus fixieren");
    fld_FixReceiveMode->OnClick = [this] { StartDevice(ByUser); };
    gb_RecMode = new TRecModeGroup(FormSettings);
    mode->Items->addWidget(gb_RecMode);
    for (TZNGroupbox* group : std::initializer_list<TZNGroupbox*>{mode, gb_RecMode}) {
        group->SetUserCanFold(false);
        group->SetHasWhiteGround(true);
    }

    gb_CSDevice = new TGeraetGroup("CS", "Geraet");
    tbReportLeft->Items->insertWidget(0, gb_CSDevice);
    gb_CSDevice->OnStop = [this] { SetOffline(); };
    gb_CSDevice->OnRestart = [this] { StartDevice(ByUser); };

    SIPanel = new TStationPanel;
    SIPanel->Items->addStretch(1);
    gb_Status->Items->addWidget(SIPanel);
    CSLed = Named("CSLed", new TZNCSLed(ReportStatusLine));
    CSLed->OnClick = [this] { StartDevice(ByUser); };

    tryTimer_.setSingleShot(true);
    Connect(&tryTimer_, &QTimer::timeout, this, [this] { TryStartDevice(); });
}

// --- Life cycle ---

void TQVSpMonOnlineClientForm::InitStatusLine() {
    ReportStatusLine->InitLayout(
        {stf_Geaendert, sep_Geaendert, stf_Hint, new TZNMenuSeparator, CSLed});
}

std::unique_ptr<TBaseChipTreiber>
TQVSpMonOnlineClientForm::CreateTreiber(const TChipTreiberOptions& options) {
    return std::make_unique<TSITreiber>(options);
}

void TQVSpMonOnlineClientForm::CreateObjects() {
    TOLSpMonOnlineClientBaseForm::CreateObjects();
    ChipTreiber =
        CreateTreiber({.Owner = this, .IniDateiName = GetReportIniDateiName(), .Led = CSLed});
    ChipTreiber->KeepQuiet = ChipTreiber->ReceivingPunches = true;
    gb_CSDevice->SetTreiber(ChipTreiber.get());
    ChipTreiber->OnDeviceArrival = [this](const QString& name) { ComPortDeviceArrival(name); };
    ChipTreiber->OnDeviceRemoved = [this](const QString& name) { ComPortDeviceRemoved(name); };
    gb_CSDevice->ShowDriverBaud();
    gb_CSDevice->FillDeviceList();
}

// Searches for a free device, since another window may use the stored one.
void TQVSpMonOnlineClientForm::InitClient() {
    Guarded([this] { AktWK()->CheckChipOptions(FormIcon, true); });
    ChipTreiber->FindFreeDevice(*gb_CSDevice->fld_Device);
    StartDevice(ByUser);
}

void TQVSpMonOnlineClientForm::ApplyZeitFormat() {
    TOLSpMonOnlineClientBaseForm::ApplyZeitFormat();
    if (auto* const treiber = dynamic_cast<TSITreiber*>(ChipTreiber.get())) {
        treiber->ReadSIACMsPunches = HasWKZeitFraction(AktWK()->ChipOptions.WKCalcZeitFormat);
    }
}

void TQVSpMonOnlineClientForm::HandleMessage(TZNMessage& message) {
    TOLSpMonOnlineClientBaseForm::HandleMessage(message);
    if (!ChipTreiber) return;
    if (message.As<TChipReadMsg>()) ProcessPunches();
    if (message.As<TChipErrorMsg>()) HandleChipTreiberError();
}

void TQVSpMonOnlineClientForm::CloseQuery(bool& canClose) {
    canClose = !isDeviceWorking_;
    if (canClose) TOLSpMonOnlineClientBaseForm::CloseQuery(canClose);
}

// Closes the port first, so that the base class can store the last punches.
void TQVSpMonOnlineClientForm::BeforeClose() {
    SetOffline();
    TOLSpMonOnlineClientBaseForm::BeforeClose();
    gb_CSDevice->ApplyChosenBaud();
    ChipTreiber->WriteToIni();
}

void TQVSpMonOnlineClientForm::FreeObjects() {
    tryTimer_.stop();
    gb_CSDevice->SetTreiber(nullptr);
    ChipTreiber.reset();
}

// --- Punches. The SportIdent driver delivers each punch only once ---

int TQVSpMonOnlineClientForm::GetPunchOpTyp(int codeNr) {
    if (aktModeId >= 0) return GetSIModeOpTyp(aktModeId);
    const std::optional<int> fixed = gb_RecMode->OpTypFixedByUser(codeNr);
    return fixed ? *fixed : DefinedOpTypOrControl(codeNr);
}

bool TQVSpMonOnlineClientForm::AcceptAndCompletePunch(TOnlineStempelRec& punch) {
    punch.opTyp = GetPunchOpTyp(punch.CodeNr);
    return true;
}

// Call this before clearing the station's mode, which determines the type of the punches.
void TQVSpMonOnlineClientForm::CollectPunchesFromDriver() {
    if (!ChipTreiber || isAskingStation_) return;
    const std::vector<TBaseOnlineStempelList::TItem> items = ChipTreiber->PunchListe.Items();
    ChipTreiber->PunchListe.Clear();
    for (const TBaseOnlineStempelList::TItem& item : items) {
        const auto* const received = item->As<TBaseOnlineStempel>();
        if (!received) continue;
        hasReceived_ = true;
        TOnlineStempelRec punch;
        received->CopyToRec(punch);
        if (punch.opTyp == OpTyp::Impuls) {
            punch.ChipNr = 0;
            WritePunchLogLine(punch, "Zeiten vom Zeitgeber werden hier nicht verarbeitet!");
        } else if (AcceptAndCompletePunch(punch)) {
            CorrectPunchDay(punch);
            waiting_.push_back(punch);
        }
    }
}

void TQVSpMonOnlineClientForm::ProcessPunches() {
    CollectPunchesFromDriver();
    if (!DoNotReceive && StorePunchesForSending(waiting_)) waiting_.clear();
}

// --- Starting and stopping ---

void TQVSpMonOnlineClientForm::RunDeviceWorkOrAbortIfClosed(const std::function<void()>& work) {
    const QPointer<QWidget> self = this;
    isDeviceWorking_ = true;
    {
        const TWaitCursor wait;
        if (self && ChipTreiber) Guarded(work);
    }
    if (!self || !ChipTreiber) Abort(); // the window was closed meanwhile
    isDeviceWorking_ = false;
}

void TQVSpMonOnlineClientForm::SetOffline() {
    tryTimer_.stop();
    arrivedDevices_.clear();
    ChipTreiber->ClosePort();
    CollectPunchesFromDriver();
    aktModeId = -1;
    SIPanel->Clear();
    ShowStatusMsg("Offline");
}

void TQVSpMonOnlineClientForm::StartDevice(TStarter starter) {
    if (isDeviceWorking_) return;
    SetOffline();
    ShowSourceInTitle(gb_CSDevice->fld_Device->currentText());
    hasReceived_ = false;
    if (starter == ByUser) hasAnswered_ = false;
    QString fehler;
    if (!gb_CSDevice->HasDevice()) {
        fehler = "Kein Geraet angeschlossen";
    } else if (!OpenPort(starter)) {
        return;
    } else if (fld_FixReceiveMode->isChecked()) {
        StartReceiveOnly();
    } else {
        fehler = ReadStationMode();
    }
    if (fehler.isEmpty()) return;
    starter == ByUser ? ShowFehler(this, fehler) : WriteMsgLogLine(fehler);
}

bool TQVSpMonOnlineClientForm::OpenPort(TStarter starter) {
    gb_CSDevice->PreparePort();
    const auto open = [this] { ChipTreiber->OpenPort(); };
    if (starter == ByUser ? !Guarded(open) : !RunUnattended({}, open)) return false;
    lastDevice_ = ChipTreiber->aktDeviceName;
    return true;
}

// Returns an error text if the station is unsuitable. A station that doesn't answer counts as a
// radio receiver.
QString TQVSpMonOnlineClientForm::ReadStationMode() {
    auto& treiber = static_cast<TSITreiber&>(*ChipTreiber);
    std::optional<TPostenPeriod> station;
    ShowStatusMsg({});
    isAskingStation_ = true;
    RunDeviceWorkOrAbortIfClosed([&] {
        TPostenDaten daten;
        treiber.StartLeseStation(); // also sets direct access to the connected station
        treiber.ReadPostenDaten(daten);
        station = daten.wPeriod;
        if (station->CPCAutoSend && station->ModeId != SIMode::Dongle) ReadMissedPunches(*station);
    });
    isAskingStation_ = false;
    treiber.LastErrorCode = ChipFehler::NoError; // the error is handled here

    QString fehler;
    const int mode = station ? station->ModeId : -1;
    if (mode == SIMode::Readout || mode == SIMode::Maintenance || mode == SIMode::AirMaintenance) {
        fehler = mode == SIMode::Readout ? "Lesestationen sind hier nicht erlaubt."
                                         : "SIAC-Wartungs-Stationen sind hier nicht erlaubt.";
        SetOffline();
        lastDevice_.clear();
        SIPanel->Show(*station);
    } else if (station && station->CPCAutoSend && mode != SIMode::Dongle && treiber.IsPortOpen()) {
        aktModeId = mode;
        treiber.SaveProvenDevice();
        SIPanel->Show(*station);
        ShowStatusMsg("Online");
    } else {
        if (station && !station->CPCAutoSend) fehler = "Diese Station ist nicht im Autosend-Modus.";
        StartReceiveOnly();
        if (mode == SIMode::Dongle) SIPanel->Show(*station);
        const bool isWaking = !station && hasAnswered_ && ChipTreiber->IsPortOpen();
        if (isWaking && --triesLeft_ > 0) tryTimer_.start(TryInterval);
    }
    if (station) hasAnswered_ = true;
    ProcessPunches();
    return fehler;
}

// Reads the punches that the station has recorded since its last punch in the log. If the log has
// none of this station, reads nothing, since the station's memory may contain test punches.
void TQVSpMonOnlineClientForm::ReadMissedPunches(const TPostenPeriod& station) {
    const QSet<int> known = StoredTimes(station.CodeNr);
    if (known.isEmpty()) return;
    const TRaceDay race(*AktWK());
    const QDateTime now = QDateTime::currentDateTime();
    static_cast<TSITreiber&>(*ChipTreiber).ReadNewestPunches([&](const TStempelRec& punch) {
        return race.IsOfRace(punch.CodeTag, punch.CodeZeit, now) && !known.contains(punch.CodeZeit);
    });
}

// Doesn't close an open port, since that would discard data being received.
void TQVSpMonOnlineClientForm::StartReceiveOnly() {
    if (!RunUnattended({}, [this] { ChipTreiber->OpenPort(); })) return HandleDeviceLoss();
    ShowReceiveOnlyStatus();
    ChipTreiber->SetIsIdle(true);
}

void TQVSpMonOnlineClientForm::ShowReceiveOnlyStatus() {
    SIPanel->ShowWarning(ReceiveOnly);
    ChipTreiber->ShowLED(ChipLSReceive);
    ShowStatusMsg(ReceiveOnly);
}

// --- Faults, and the plug ---

void TQVSpMonOnlineClientForm::ReportDeviceError(const QString& text) {
    ShowStatusMsg(text);
    WriteMsgLogLine(text);
}

void TQVSpMonOnlineClientForm::HandleChipTreiberError() {
    if (isAskingStation_) return;
    const ChipFehler code = std::exchange(ChipTreiber->LastErrorCode, ChipFehler::NoError);
    if (code == ChipFehler::ReadError) {
        HandleReadError(ChipTreiber->GetChipFehlerText(code) + "  " + GetTimeText());
    } else if (code != ChipFehler::NoError) {
        HandleDeviceLoss();
    }
}

// Restarts a station, which then sends the lost punches again. Doesn't restart a receiver, since it
// would lose further punches.
void TQVSpMonOnlineClientForm::HandleReadError(const QString& text) {
    ReportDeviceError(text);
    const bool isReceiver = fld_FixReceiveMode->isChecked() || (aktModeId < 0 && hasReceived_);
    if (!isReceiver && ChipTreiber->IsPortOpen()) StartDevice(Automatically);
}

void TQVSpMonOnlineClientForm::HandleDeviceLoss() {
    ChipTreiber->LastErrorCode = ChipFehler::NoError;
    SetOffline();
    WriteMsgLogLine(lastDevice_ + ": " + MLText("nicht bereit") + "  " + GetTimeText());
    ScheduleDeviceSearch(TryInterval);
}

void TQVSpMonOnlineClientForm::ComPortDeviceRemoved(const QString& name) {
    if (!IsComPortName(name)) return;
    const bool wasOpen = ChipTreiber->IsPortOpen();
    gb_CSDevice->FillDeviceList();
    if (wasOpen && !ChipTreiber->IsPortOpen() && !isAskingStation_) HandleDeviceLoss();
}

// Considers all new devices, since the window's own device may return under another name.
void TQVSpMonOnlineClientForm::ComPortDeviceArrival(const QString& name) {
    if (!IsComPortName(name)) return;
    gb_CSDevice->FillDeviceList();
    if (ChipTreiber->IsPortOpen()) return;
    arrivedDevices_ += name;
    ScheduleDeviceSearch(arrivedDevices_.contains(lastDevice_) ? 0 : OthersFirst);
}

void TQVSpMonOnlineClientForm::ScheduleDeviceSearch(int delay) {
    triesLeft_ = Tries;
    tryTimer_.start(delay);
}

void TQVSpMonOnlineClientForm::TryStartDevice() {
    if (ChipTreiber->IsPortOpen()) {
        // Asks the station for its mode again, since it may only have been waking up.
        if (aktModeId < 0 && !hasReceived_) StartDevice(Automatically);
        return;
    }
    const QStringList names =
        arrivedDevices_.isEmpty() ? QStringList{lastDevice_} : arrivedDevices_;
    const int own = static_cast<int>(names.indexOf(lastDevice_));
    if (!isDeviceWorking_ && ChipTreiber->FindFreeDevice(names, own) >= 0) {
        gb_CSDevice->FillDeviceList();
        StartDevice(Automatically);
    } else if (--triesLeft_ > 0) {
        tryTimer_.start(TryInterval);
    } else {
        arrivedDevices_.clear();
    }
}
