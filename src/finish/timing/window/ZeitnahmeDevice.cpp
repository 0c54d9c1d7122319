// The device that sends the punches: a SportIdent station or a Daze unit.
#include "base/Abort.h"
#include "chips/daze/DazeTreiber.h"
#include "chips/sportident/SITreiber.h"
#include "data/rules/times/RaceDay.h"
#include "finish/cards/ManualDecision.h"
#include "finish/timing/window/QVZielZeitnahmeBase.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

#include <ranges>

static const QString ManualOnly = "Nur manuelle Eingabe moeglich";
static const QString FollowedStations = "FollowedStations";

void TQVZielZeitnahmeBaseForm::InitChipTreiber() {
    ChipTreiber = CreateChipTreiber(AktWK()->ChipSystem, {.Owner = this,
                                                          .IniDateiName = FormIniDateiName,
                                                          .Led = CSLed,
                                                          .dazeTyp = gb_Daze->ChosenTyp()});
    ChipTreiber->KeepQuiet = true;
    ChipTreiber->ReceivingPunches = true;
    gb_CSDevice->SetTreiber(ChipTreiber.get());
    if (!IsDaze) return;
    DazeChipTreiber()->dazeTyp = gb_Daze->ChosenTyp();
    DazeChipTreiber()->IsRadioControl = true;
}

TDazeTreiber* TQVZielZeitnahmeBaseForm::DazeChipTreiber() const {
    return dynamic_cast<TDazeTreiber*>(ChipTreiber.get());
}

// --- Connecting ---

void TQVZielZeitnahmeBaseForm::ConnectUnattended(const std::function<void()>& connect) {
    const QScopedValueRollback byItself(isConnectingUnattended_, true);
    connect();
}

void TQVZielZeitnahmeBaseForm::HandleDeviceFehler(const QString& text) {
    if (!isConnectingUnattended_) return ShowFehler(this, text);
    SystemBeep(Beep::Error);
    ShowStatus(text);
}

void TQVZielZeitnahmeBaseForm::ConnectCSDevice() {
    if (isConnecting_) return; // events are processed while a device is asked
    ShowStatus({});
    SetFormCaption();
    if (!gb_CSDevice->HasDevice()) {
        ChipTreiber->ClosePort();
        SIPanel->Clear();
        return HandleDeviceFehler("Kein Geraet angeschlossen");
    }
    // isConnecting_ stays false during the message box above, so that a device plugged in meanwhile
    // gets connected.
    const QScopedValueRollback connecting(isConnecting_, true);
    gb_CSDevice->PreparePort();
    CheckStation();
}

void TQVZielZeitnahmeBaseForm::CheckStation() {
    QString fehler;
    try {
        const TWaitCursor wait;
        LetzteECardNr = -1;
        stationMode_ = 0;
        ChipTreiber->StartLeseStation();
        if (!IsDaze) {
            fehler = CheckSIStationAndReadMissed();
        } else if (!DazeChipTreiber()->DazetagCheckDeviceTyp()) {
            fehler = "Hier koennen nur ETS oder ECB verwendet werden!";
        }
        if (fehler.isEmpty()) {
            if (!IsDaze) gb_CSDevice->SaveProvenDevice();
            return ShowStatus("Online");
        }
    } catch (const EAbort&) {
        if (!ChipTreiber) throw; // the window has closed meanwhile
    }
    StartReceiveOnly(); // before the box, so that no punch is lost while it is open
    if (fehler.isEmpty()) return;
    if (UsesStationDespiteFehler()) {
        gb_CSDevice->SaveProvenDevice();
    } else if (gb_CSDevice->ReleaseIfReplacement()) {
        fehler = ChipTreiber->GetChipFehlerText(ChipFehler::NichtBereit);
        SetFormCaption();
        // The right device may have come back while its replacement was checked.
        if (!gb_CSDevice->IsMissing())
            return PostCall(this, [this] { gb_CSDevice->OnConnectNeeded(); });
    }
    isConnecting_ = false; // a device plugged in during the message box gets connected
    HandleDeviceFehler(fehler);
}

// Returns why the station can't be used. If it can, reads missed punches and returns an empty text.
QString TQVZielZeitnahmeBaseForm::CheckSIStationAndReadMissed() {
    auto& treiber = static_cast<TSITreiber&>(*ChipTreiber);
    TPostenDaten daten;
    treiber.WriteMSMode(SIAccess::Direct);
    treiber.ReadPostenDaten(daten);
    const TPostenPeriod& station = daten.wPeriod;
    SIPanel->Show(station);
    stationMode_ = station.ModeId;
    if (station.ModeId == SIMode::Readout) return "Lesestationen sind hier nicht erlaubt.";
    if (!station.CPCAutoSend) return "Diese Station ist nicht im Autosend-Modus.";
    const QString fehler = GetStationModeFehler(station.ModeId);
    if (!fehler.isEmpty()) return fehler;
    FollowStationAndReadMissed(daten.Boardnumber);
    QDateTime stationZeit, pcZeit;
    treiber.Checktime(stationZeit, pcZeit, SIAccess::Direct, daten.IsBS7Posten);
    const int correctOffset = TRaceDay(*AktWK()).ClockChangeSeconds(pcZeit) * Zeit::Sekunde;
    deviceClockAhead_ =
        TimeOfDayDifference(correctOffset, static_cast<int>(pcZeit.msecsTo(stationZeit) / 10));
    timesAhead_ = -log_.PCClockAhead(); // by earlier times; the clock may have been set since
    return {};
}

void TQVZielZeitnahmeBaseForm::CheckClock() {
    constexpr int exact = 10 * Zeit::Sekunde; // smaller differences are usual
    const int ahead = -log_.PCClockAhead();
    if (std::abs(ahead - timesAhead_) > exact) deviceClockAhead_ = timesAhead_ = ahead;
    const bool isAhead = deviceClockAhead_ > 0;
    UpdateClockWarning(isAhead ? "Uhr der Zielstation geht vor:" : "Uhr der Zielstation geht nach:",
                       std::abs(deviceClockAhead_) > exact ? 10LL * deviceClockAhead_ : 0);
}

void TQVZielZeitnahmeBaseForm::UpdateClockWarning(const QString& text, qint64 clockErrorMs) {
    const qint64 seconds = qRound64(double(std::abs(clockErrorMs)) / 1000);
    const qint64 zeit = std::min<qint64>(seconds * Zeit::Sekunde, Zeit::Keine - 1);
    const QString warning =
        seconds > 0 ? MLText(text) + ' ' + TWKZeit().Init(static_cast<int>(zeit)).RptText()
                    : QString();
    if (warning == lbl_ClockWarning->text()) return;
    lbl_ClockWarning->setText(warning);
    lbl_ClockWarning->setVisible(seconds > 0);
    if (seconds > 0) SystemBeep(Beep::Error);
}

// Notes that this race uses the station. If the race has used it before, reads the punches that
// this window has missed, except trial punches before the first start.
void TQVZielZeitnahmeBaseForm::FollowStationAndReadMissed(int boardnumber) {
    if (log_.IsNotfallModus()) return;
    const TRaceDay race(*AktWK());
    const QDateTime now = QDateTime::currentDateTime();
    const QString kennung = AktWK()->WKIdentity();
    followedStation_ = QString::number(boardnumber);
    bool wasFollowed = false; // this race has used the station today, and no other race since
    int firstStart = Zeit::Keine;
    (void)RunUnattended({}, [&] {
        IniFile ini(FormIniDateiName);
        const QString last = ini.ReadString(FollowedStations, followedStation_);
        wasFollowed = last.section(' ', 1) == kennung &&
                      QDateTime::fromString(last.section(' ', 0, 0), Qt::ISODate) >=
                          race.EarliestRaceMoment(now);
        ini.WriteString(FollowedStations, followedStation_,
                        now.toString(Qt::ISODate) + ' ' + kennung);
        ini.Save();
        if (wasFollowed) firstStart = FirstStart(*AktWK());
    });
    if (!wasFollowed) return;
    const auto isWanted = [&](const TStempelRec& punch) {
        const int zeit = ChipTeilnRpt->GetWKZeitsc6(punch.CodeTag, punch.CodeZeit);
        // A punch doesn't count as known if its runner was only guessed.
        const auto isKnown = [&](const TLogRow& row) {
            return (row.ChipCnt & LogFlag::Device && row.Zeit == zeit) ||
                   (row.AssignedBy() > TAssignedBy::Guess && row.CodeNr == punch.CodeNr &&
                    row.ChipStempel == punch.CodeZeit);
        };
        return race.IsOfRace(punch.CodeTag, punch.CodeZeit, now) &&
               (firstStart >= Zeit::Keine || zeit >= firstStart) &&
               std::ranges::none_of(log_.Rows() | std::views::values, isKnown);
    };
    static_cast<TSITreiber&>(*ChipTreiber).ReadNewestPunches(isWanted);
    for (const TBaseOnlineStempelList::TItem& item : ChipTreiber->PunchListe.Items()) {
        if (const auto* punch = item->As<TBaseOnlineStempel>()) {
            item->Lesezeit = QDateTime::currentDateTime().addMSecs(
                -log_.MsSincePunch(punch->CodeNr, punch->CodeZeit));
        }
    }
}

void TQVZielZeitnahmeBaseForm::ForgetFollowedStation() {
    if (followedStation_.isEmpty()) return;
    (void)RunUnattended({}, [&] {
        IniFile ini(FormIniDateiName);
        ini.DeleteKey(FollowedStations, std::exchange(followedStation_, {}));
        ini.Save();
    });
}

QString TQVZielZeitnahmeBaseForm::GetStationModeFehler(int mode) const {
    if (mode == SIMode::TimedStart || mode == SIMode::TimedFinish) return {};
    return "Hier sind nur SI-Stationen Start/Ziel mit Zeitgeber erlaubt!";
}

void TQVZielZeitnahmeBaseForm::StartReceiveOnly() {
    SIPanel->Clear();
    ChipTreiber->ClosePort();
    bool isOpen = false;
    const auto open = [&] {
        ChipTreiber->OpenPort();
        isOpen = true;
    };
    isConnectingUnattended_ ? void(RunUnattended(LockWait, open)) : void(Guarded(open));
    if (!ChipTreiber) return;
    ChipTreiber->LastErrorCode = ChipFehler::NoError;
    if (!isOpen) return ShowStatus("Offline");
    ChipTreiber->ShowLED(IsDaze ? ChipLSReady : ChipLSReceive);
    ChipTreiber->SetIsIdle(true);
    ShowStatus(IsDaze ? "Online" : ManualOnly);
    SIPanel->ShowWarning(ManualOnly);
}

void TQVZielZeitnahmeBaseForm::StopDevices() {
    for (TBaseChipTreiber* treiber : {ChipTreiber.get(), ZeitnahmeTreiber.get()}) {
        if (treiber) treiber->ClosePort();
    }
    SIPanel->Clear();
    ShowStatus("Offline");
}

// Offers this closing window's device to timing windows that wait for one. So if a light beam
// fails, the window for the PC's clock can take over the station.
void TQVZielZeitnahmeBaseForm::OfferDeviceToOtherWindows() {
    for (QWidget* const window : QApplication::topLevelWidgets()) {
        auto* const other = dynamic_cast<TQVZielZeitnahmeBaseForm*>(window);
        if (!other || other == this) continue;
        PostCall(other, [other, device = ChipTreiber->aktDeviceName] {
            const bool waits = other->ChipTreiber && !other->ChipTreiber->IsPortOpen() &&
                               other->gb_CSDevice->lbl_Stopped->isHidden();
            // Selects this window's device in the other timing window, if the device is free. The
            // device selected there until now may be the wrong one, such as the card reader.
            if (waits) other->gb_CSDevice->UseDeviceIfFree(device);
        });
    }
}

// Checks both drivers, because TChipErrorMsg doesn't say which one sent it.
void TQVZielZeitnahmeBaseForm::HandleChipTreiberError() {
    const auto showError = [this](TBaseChipTreiber& treiber) {
        const ChipFehler code = std::exchange(treiber.LastErrorCode, ChipFehler::NoError);
        if (code != ChipFehler::NoError) {
            ShowStatus(treiber.GetChipFehlerText(code) + "  " + GetTimeText());
        }
        return code;
    };
    if (ZeitnahmeTreiber && showError(*ZeitnahmeTreiber) != ChipFehler::NoError)
        SystemBeep(Beep::Error);
    if (isConnecting_) return;
    const ChipFehler code = showError(*ChipTreiber);
    if (code == ChipFehler::NoError) return;
    ConnectUnattended([&] {
        if (code != ChipFehler::ReadError) return StartReceiveOnly();
        IsDaze ? DazeChipTreiber()->DoIdle() : ConnectCSDevice();
    });
}

// --- Daze ---

void TQVZielZeitnahmeBaseForm::StopAndSwitchDazeTyp() {
    if (DazeChipTreiber()->dazeTyp == gb_Daze->ChosenTyp()) return;
    gb_CSDevice->Stop();
    DazeChipTreiber()->dazeTyp = gb_Daze->ChosenTyp();
    gb_CSDevice->FillDeviceList();
}
