/*
 * Reads the memory of a SportIdent station as cards or as punches, and checks its clock, sets it,
 * erases the memory or switches the station off. These commands go through RunWithStation, which
 * opens the port, marks the dialog as busy and restores it afterwards. The memory is first read
 * block by block, then the port is closed, and only then is anything stored. Driver errors arrive
 * as messages, so they are noticed when ProcessMessages runs. One of the SetParameters functions
 * must be called first: a set ChipLogDB means cards, otherwise punches are read.
 */
#include "finish/stations/OLChipSIStationenAuslesenDlg.h"

#include "base/Abort.h"
#include "chips/driver/StationMessages.h"
#include "chips/sportident/SICards.h"
#include "data/competition/QVWKDaten.h"
#include "data/rules/times/RaceDay.h"
#include "finish/stations/StationPunches.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"

static constexpr int DeviceWidth = 170, ButtonWidth = 117;
// Compared with the version as a whole number: 5.54 is 554 and is refused, 555 is accepted.
static constexpr int LastUnreadableFirmware = 554; // of control stations with the extended protocol
static constexpr int ClockTries = 3;

TOLChipSIStationenAuslesenForm::TOLChipSIStationenAuslesenForm(QWidget* owner)
    : TBaseDlgForm(owner, "OLChipSIStationenAuslesenForm") {
    setWindowTitle("SI-Station auslesen");
    TurnCancelIntoClose(*this);
    BuildDeviceRow();
    gb_Station = AddControl<TStationGroup>(Items, "gb_Station");
    gb_Wartung = AddControl<TClockGroup>(Items, "gb_Wartung");
    gb_Wartung->btn_CheckTime->OnClick = [this] { CheckOrSetClock(false); };
    gb_Wartung->btn_SetTime->OnClick = [this] { CheckOrSetClock(true); };

    auto* const statusLine = new QHBoxLayout;
    Items->addLayout(statusLine);
    pb_Status = AddControl<TZNProgressbar>(statusLine, "pb_Status");
    CSLed = AddControl<TZNCSLed>(statusLine, "CSLed");
    statusLine->setStretch(0, 1);

    btn_OK->setText("Lesen_CS");
    btn_Erase = AddPushButton(BottomPanel, "btn_Erase", "Loeschen", "Backup-Speicher loeschen",
                              [this] { btn_EraseClick(); });
    btn_TurnOff = AddPushButton(BottomPanel, "btn_TurnOff", "Ausschalten", {},
                                [this] { btn_TurnOffClick(); });
    // The click only sets a flag. ReadMemoryAndClosePort tests it after each block, so a block is
    // never cut off in the middle.
    btn_Stop =
        AddPushButton(BottomPanel, "btn_Stop", "Anhalten", {}, [this] { isStopped_ = true; });
    QBoxLayout& buttons = *BottomPanel->Items;
    for (TZNButton* button : {btn_Erase, btn_TurnOff, btn_Stop}) {
        button->setMinimumSize(ButtonWidth, btn_OK->minimumHeight());
        buttons.removeWidget(button);
        // Stop goes directly before OK, whose place it takes during a reading. The others go to
        // the front one after the other, so btn_TurnOff ends up before btn_Erase.
        buttons.insertWidget(button == btn_Stop ? buttons.indexOf(btn_OK) : 0, button);
    }
    btn_Stop->hide();
}

void TOLChipSIStationenAuslesenForm::BuildDeviceRow() {
    auto* const row = new QHBoxLayout;
    Items->addLayout(row);
    hd_CSDevice = AddPushButton(row, "hd_CSDevice", "SI-Station", {},
                                [this] { ChipTreiber->ShowDeviceInfo(); });
    hd_CSDevice->setFocusPolicy(Qt::NoFocus);
    fld_CSDevice = AddControl<TZNCombobox>(row, "fld_CSDevice");
    fld_CSDevice->setMinimumWidth(DeviceWidth);
    fld_CSDevice->OnCloseUp = [this] { ChipTreiber->UpdateaktDevice(*fld_CSDevice); };
    row->setStretchFactor(fld_CSDevice, 1);
    fld_MSMode = AddControl<TZNCombobox>(row, "fld_MSMode");
    fld_MSMode->setMinimumWidth(ButtonWidth);
    Connect(fld_MSMode, &QComboBox::currentIndexChanged, this, [this] {
        // InitData fills the combo before it creates the driver. The test keeps that first change
        // of index from overwriting ProgMSMode.
        if (ChipTreiber) RememberAndShowMSMode(GetSIMSModeChar(*fld_MSMode));
    });
}

void TOLChipSIStationenAuslesenForm::InitForm() {
    HelpContext = 5100;
}

void TOLChipSIStationenAuslesenForm::InitData() {
    FillSIMSModeCombo(*fld_MSMode);
    ChipTreiber = std::make_unique<TSITreiber>(TChipTreiberOptions{this, GetFormIniName(), CSLed});
    ChipTreiber->KeepQuiet = true;
    ChipTreiber->OnDeviceArrival = [this](const QString&) { FillDeviceList(); };
    ChipTreiber->OnDeviceRemoved = [this](const QString&) { FillDeviceList(); };
    CSLed->setToolTip({}); // it offers a restart by click, which this dialog lacks
}

void TOLChipSIStationenAuslesenForm::SetParametersChips(const TKarteiTable& chipLogDB) {
    ChipLogDB = &chipLogDB;
    // CheckStation refuses a station whose mode isn't in this list.
    ErlaubteModes = {SIMode::Readout, SIMode::Drucker};
    RememberAndShowMSMode(SIAccess::Direct);
    AppendToCaption(*this, FormCaption, "Chips");
}

void TOLChipSIStationenAuslesenForm::SetParametersStempel(const TKarteiTable& siPunchDB,
                                                          const TKarteiTable& siStationDB) {
    using namespace SIMode;
    // ChipLogDB stays null here, which is how btn_OKClick and CheckStation recognise that punches
    // are wanted.
    SIPunchDB = &siPunchDB;
    SIStationDB = &siStationDB;
    ErlaubteModes = {Maintenance, AirMaintenance, Posten,       Start,       Ziel,      ClearOld,
                     Clear,       Check,          BeaconPosten, BeaconStart, BeaconZiel};
    RememberAndShowMSMode(SIAccess::Master);
    AppendToCaption(*this, FormCaption, "Stempels");
}

void TOLChipSIStationenAuslesenForm::RememberAndShowMSMode(char mode) {
    ProgMSMode = mode;
    SetSIMasterDirectCombo(*fld_MSMode, mode);
}

void TOLChipSIStationenAuslesenForm::AfterShow() {
    TBaseDlgForm::AfterShow();
    FillDeviceList();
    EnableControls();
    btn_OK->setFocus();
}

void TOLChipSIStationenAuslesenForm::FillDeviceList() {
    // A device may arrive or vanish during a command. The list is left alone then, and
    // RunWithStation fills it again at the end.
    if (IsBusy()) return;
    ChipTreiber->UpdateDeviceList(*fld_CSDevice, true);
    ChipTreiber->ShowLED(fld_CSDevice->count() > 0 ? ChipLSReady : ChipLSClosed);
}

void TOLChipSIStationenAuslesenForm::FormCloseQuery(bool& canClose) {
    TBaseDlgForm::FormCloseQuery(canClose);
    // A running command still uses the members of this dialog and its driver.
    if (IsBusy()) canClose = false;
}

void TOLChipSIStationenAuslesenForm::FreeObjects() {
    if (ChipTreiber) ChipTreiber->WriteToIni();
}

void TOLChipSIStationenAuslesenForm::EnableControls() {
    // Stop replaces OK for the whole reading, but is enabled only while canStop_ is true. During
    // storing it is visible and disabled.
    btn_OK->setVisible(!IsReading);
    btn_Stop->setVisible(IsReading);
    btn_Stop->setEnabled(canStop_);
    for (QWidget* control : std::initializer_list<QWidget*>{
             btn_OK, btn_Cancel, btn_TurnOff, btn_Erase, hd_CSDevice, fld_CSDevice, fld_MSMode,
             gb_Wartung->btn_CheckTime, gb_Wartung->btn_SetTime}) {
        control->setEnabled(!IsBusy());
    }
    if (canStop_) btn_Stop->setFocus();
}

void TOLChipSIStationenAuslesenForm::ShowTextAndProcessMessages(const QString& status) {
    pb_Status->SetStatusText(status);
    ProcessMessages();
}

// --- The station ---

bool TOLChipSIStationenAuslesenForm::RunWithStation(bool& isWorking,
                                                    const std::function<void()>& work) {
    // Needed because ProcessMessages also delivers user input and device events while a command is
    // running.
    if (IsBusy()) return false;
    // Comes before isWorking is set, so that this abort doesn't leave the dialog busy.
    if (fld_CSDevice->currentIndex() < 0) ShowFehlerAbort(this, "Kein Chip-Geraet angeschlossen");
    const TWaitCursor wait;
    // These pointers become null if the widgets are destroyed while messages are processed during
    // the work.
    const QPointer<QWidget> self = this, focus = focusWidget();
    isWorking = true;
    // For a reading, isWorking refers to IsReading itself, so this line must follow the assignment
    // above. It gives true for a reading and false for the other commands, which pass IsComputing.
    canStop_ = IsReading;
    isStopped_ = hasFailed_ = false;
    EnableControls();
    pb_Status->setValue(0);
    const bool isDone = Guarded([&] {
        ChipTreiber->InitComPort(fld_CSDevice->currentText());
        ChipTreiber->StartLeseStation();
        ChipTreiber->ShowLED(ChipLSBusy);
        // The access mode is sent before the work starts, so that its commands reach the intended
        // station, directly or through the master.
        ChipTreiber->WriteMSMode(ProgMSMode);
        work();
    });
    // If the dialog is gone, no member may be touched any more, not even isWorking, which refers
    // to one.
    if (!self) Abort();

    ChipTreiber->ClosePort();
    pb_Status->StopAnimation();
    canStop_ = false;
    ProcessMessages(); // handles errors that the driver has posted
    // Stays true until the posted errors are handled, and must be false before the next two calls:
    // FillDeviceList returns at once while the dialog is busy, and EnableControls would keep the
    // controls disabled.
    isWorking = false;
    FillDeviceList(); // a device may have been unplugged meanwhile
    EnableControls();
    (focus ? focus.data() : btn_OK)->setFocus();
    return isDone;
}

// Fills IstPostenDaten, from which the later steps take the mode, firmware, memory pointer and
// type of station. It must therefore come first in a command that uses them. The clock display is
// cleared, as its times belong to an earlier check.
void TOLChipSIStationenAuslesenForm::ReadStationSettings() {
    pb_Status->SetStatusText(MLText("Lese Geraet-Einstellungen"));
    ChipTreiber->ReadPostenDaten(IstPostenDaten);
    gb_Station->Show(IstPostenDaten, ProgMSMode);
    gb_Wartung->Clear();
}

void TOLChipSIStationenAuslesenForm::HandleMessage(TZNMessage& message) {
    if (message.As<TChipErrorMsg>()) return ClosePortAndReportError();
    if (!message.As<TChipProgressMsg>()) return TBaseDlgForm::HandleMessage(message);
    pb_Status->SetStatusText(CountText("Verarbeite_CS", ++ChipAnzComputed));
}

// If the station is unplugged, both port and next command report an error. Only the first is shown.
void TOLChipSIStationenAuslesenForm::ClosePortAndReportError() {
    // The flag is reset only by the next RunWithStation, so one command reports one error at most.
    if (std::exchange(hasFailed_, true)) return;
    // Fetched before the port is closed, because closing may report an error of its own.
    const ChipFehler code = ChipTreiber->LastErrorCode;
    ChipTreiber->ClosePort();
    pb_Status->StopAnimation();
    pb_Status->setValue(0);
    // NoError means that the reading was ended by the user or by a check. The owner is told in
    // both cases, but a message box appears only for a real error.
    const bool isError = code != ChipFehler::NoError;
    pb_Status->SetStatusText(isError ? ChipTreiber->GetChipFehlerText(code)
                                     : MLText("Abgebrochen"));
    SendMsg(Owner(), TChipErrorMsg());
    if (isError) ShowFehler(this, pb_Status->StatusText());
}

// --- Reading the memory ---

void TOLChipSIStationenAuslesenForm::btn_OKClick() {
    RunWithStation(IsReading, [this] {
        ReadStationSettings();
        SendMsg(Owner(), TStationReadBeginsMsg());
        CheckStation();
        pb_Status->SetStatusText({});
        // A negative pointer gives no range to read, so the command ends here without storing
        // anything.
        if (IstPostenDaten.BackupPointer < 0) return;
        ChipLogDB ? ReadAndStoreCards() : ReadAndStorePunches();
    });
}

void TOLChipSIStationenAuslesenForm::CheckStation() {
    // Applies to cards and punches alike, whereas the firmware check below concerns only punches
    // from stations with the extended protocol.
    if (!ErlaubteModes.contains(IstPostenDaten.wPeriod.ModeId)) {
        AbortReading("Diese Station kann hier nicht ausgelesen werden.");
    }
    if (ChipLogDB || !IstPostenDaten.wPeriod.CPCExtendedProtocol) return;
    bool isNumber = false;
    const int firmware = IstPostenDaten.SoftVersion.toInt(&isNumber);
    // toInt returns 0 for text that isn't a number. Without this line, the user would be told that
    // the firmware is too old.
    if (!isNumber) AbortReading({});
    if (firmware <= LastUnreadableFirmware) {
        AbortReading(
            "SI-Firmware 5.54 und aelter wird hier nicht unterstuetzt.\\\\nAktualisieren Sie "
            "bitte die Station auf die aktuelle Firmware!");
    }
}

// Ends the reading although the device has reported no error. Shows `text` unless it is empty.
void TOLChipSIStationenAuslesenForm::AbortReading(const QString& text) {
    // Makes ClosePortAndReportError show "Abgebrochen" instead of an error left from before. That
    // call also sets hasFailed_, so errors that the driver reports afterwards stay silent. Abort
    // then leaves the work, and RunWithStation returns false.
    ChipTreiber->LastErrorCode = ChipFehler::NoError;
    ClosePortAndReportError();
    if (!text.isEmpty()) ShowFehler(this, text);
    Abort();
}

void TOLChipSIStationenAuslesenForm::ReadMemoryAndClosePort(
    const std::function<bool(int& address, int end)>& readBlockAndTestIsLast) {
    const int pointer = IstPostenDaten.BackupPointer;
    // Without overflow, the data lies between SIBackupStart and the pointer. After an overflow,
    // the reading starts at the pointer and covers SIBackupEnd further addresses. They run past
    // SIBackupEnd, and this function doesn't wrap them but passes them on as they are.
    const int begin = IstPostenDaten.IsBackupOverflow ? pointer : SIBackupStart;
    const int end = IstPostenDaten.IsBackupOverflow ? pointer + SIBackupEnd : pointer;
    // With 1000 addresses to read, the range is 2000, so the bar stands at half when the last
    // block has been read.
    pb_Status->setRange(0, std::max(1, 2 * (end - begin))); // the other half is for storing
    bool isLast = false;
    // The callback must advance the address or return true, otherwise the loop doesn't end.
    for (int address = begin; !isLast && address < end;) {
        isLast = readBlockAndTestIsLast(address, end);
        pb_Status->setValue(address - begin);
        // Delivers driver errors and clicks on Stop, which set the two flags tested next.
        ProcessMessages();
        // This error has already been reported, so a plain Abort is enough. A stop hasn't been, so
        // it goes through AbortReading.
        if (hasFailed_) Abort();
        if (isStopped_) AbortReading({});
    }
    ChipTreiber->ClosePort(); // the station isn't needed any more
    // From here on the reading can't be stopped, so storing isn't interrupted halfway.
    canStop_ = false;
    EnableControls();
}

void TOLChipSIStationenAuslesenForm::ReadAndStoreCards() {
    TSIBlockList blocks;
    // Only collects raw blocks. They are turned into cards after the port has been closed, so the
    // station is needed no longer than necessary.
    ReadMemoryAndClosePort([&](int& address, int) {
        const bool isLast = ChipTreiber->ReadBDataSICardExt(address, blocks);
        pb_Status->SetStatusText(CountText("Lese_CS", static_cast<int>(blocks.size())));
        return isLast;
    });
    // HandleMessage counts the cards from 0 as the driver reports its progress.
    ChipAnzComputed = 0;
    ChipTreiber->ShowProgress = true;
    ChipTreiber->ControlcardListe.clear(); // a card may have been put in meanwhile
    ChipTreiber->ComputeBackupSICards(blocks);
    std::vector cards = std::exchange(ChipTreiber->ControlcardListe, {});
    // An SI-Card 5 records times on a 12-hour clock without a date. The limit tells
    // SetSICard5Dates how late a punch can be at most.
    const QDateTime latest =
        TRaceDay(*AktWK()).LimitOfTwelveHourTimes(QDateTime::currentDateTime());
    for (TBaseControlCard& card : cards) SetSICard5Dates(card, latest);
    StoreBackupCards(*this, *pb_Status, *ChipLogDB, cards, 0);
}

void TOLChipSIStationenAuslesenForm::ReadAndStorePunches() {
    std::vector<TBaseOnlineStempel> punches;
    ReadMemoryAndClosePort([&](int& address, int end) {
        TSIOnlineStempelList block;
        const bool isLast = ChipTreiber->ReadBDataPunchesExt(
            address, end, IstPostenDaten.wPeriod.CPCExtendedProtocol, block);
        // Copies the punch, because the block's list ends with this call.
        for (const auto& item : block.Items()) punches.push_back(*item->As<TBaseOnlineStempel>());
        pb_Status->SetStatusText(CountText("Lese_CS", static_cast<int>(punches.size())));
        return isLast;
    });

    const int count = static_cast<int>(punches.size());
    // With 120 punches the range is 240. Storing starts at 120, and after 40 stored punches the
    // bar stands at 160. The maximum with 1 keeps the range from being empty when there are no
    // punches.
    pb_Status->setRange(0, std::max(1, 2 * count));
    const auto showDone = [&](int done) {
        pb_Status->setValue(count + done);
        ShowTextAndProcessMessages(CountText("Schreibe_CS", done));
    };
    try {
        const TStoredPunches stored =
            StoreStationAndPunches(*SIPunchDB, *SIStationDB, IstPostenDaten, punches, showDone);
        pb_Status->SetStatusText(MLText("Anzahl Stempel") + ' ' +
                                 CountText("Eingefuegt", stored.Inserted) + " / " +
                                 CountText("Korrigiert", stored.Updated));
    } catch (const EDatabaseError& error) {
        pb_Status->setValue(0);
        pb_Status->SetStatusText(MLText("Fehler"));
        ShowDatabaseError(this, error, {});
    }
    SendMsg(Owner(), TStationResultMsg(0, 0));
}

// --- Maintenance ---

void TOLChipSIStationenAuslesenForm::CheckOrSetClock(bool doSet) {
    // Setting the clock is followed by the same check as a plain test, so the result tells whether
    // the station really shows the right time. Up to three comparisons are made, ending with the
    // first that is right, and the times of the last one are shown.
    bool isRight = false;
    const bool isDone = RunWithStation(IsComputing, [&] {
        ReadStationSettings();
        pb_Status->SetStatusText(MLText(doSet ? "Zeit wird gestellt" : "Zeit wird geprueft"));
        pb_Status->StartAnimation();
        if (doSet) ChipTreiber->SetTime({}, ProgMSMode, IstPostenDaten.IsBS7Posten);
        QDateTime stationZeit, pcZeit;
        for (int i = 0; i < ClockTries && !isRight; ++i) {
            ChipTreiber->Checktime(stationZeit, pcZeit, ProgMSMode, IstPostenDaten.IsBS7Posten);
            isRight = IsClockRight(stationZeit, pcZeit);
        }
        gb_Wartung->Show(stationZeit, pcZeit);
    });
    // After an abort the status line already shows the reason, which "Fehler" would overwrite.
    if (!isDone) return;
    pb_Status->SetStatusText(MLText(isRight ? "OK" : "Fehler"));
    const int resultCode = doSet ? TStationResultMsg::ClockSet : TStationResultMsg::ClockChecked;
    SendMsg(Owner(), TStationResultMsg(resultCode, isRight));
}

void TOLChipSIStationenAuslesenForm::btn_EraseClick() {
    if (!FrageNein(this, "Backup-Speicher loeschen",
                   "Wollen Sie wirklich den Backup-Speicher loeschen?")) {
        return;
    }
    const bool isDone = RunWithStation(IsComputing, [this] {
        // Erasing needs IsBS7Posten from these settings, so they are read anew for the station
        // that is connected now.
        ReadStationSettings();
        pb_Status->SetStatusText(MLText("Loesche Backup-Speicher"));
        pb_Status->StartAnimation();
        ChipTreiber->PostenEraseBackup(IstPostenDaten.IsBS7Posten);
    });
    if (!isDone) return;
    pb_Status->SetStatusText({});
    // Sent only if the work wasn't aborted, because the owner may treat its chip log as the only
    // copy of the cards from then on.
    SendMsg(Owner(), TStationResultMsg(TStationResultMsg::Erased, 0));
}

void TOLChipSIStationenAuslesenForm::btn_TurnOffClick() {
    RunWithStation(IsComputing, [this] {
        pb_Status->SetStatusText({});
        ChipTreiber->PostenTurnOff();
    });
    // RunWithStation has given the focus back to the control that had it before, so this must come
    // afterwards.
    btn_OK->setFocus();
}
