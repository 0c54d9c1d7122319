// The device that sends the punches: a SportIdent station or a Daze unit.
#include "base/Abort.h"
#include "chips/daze/DazeTreiber.h"
#include "chips/sportident/SITreiber.h"
#include "data/rules/times/RaceDay.h"
#include "finish/cards/Decision.h"
#include "finish/timing/window/QVZielZeitnahmeBase.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

#include <ranges>

static const QString ManualOnly = "Nur manuelle Eingabe moeglich";
static const QString FollowedStations = "FollowedStations";

void TQVZielZeitnahmeBaseForm::CreateChipDevice() {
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

void TQVZielZeitnahmeBaseForm::ConnectByItself(const std::function<void()>& connect) {
    const QScopedValueRollback byItself(isConnectingByItself_, true);
    connect();
}

void TQVZielZeitnahmeBaseForm::ShowDeviceFehler(const QString& text) {
    if (!isConnectingByItself_) return ShowFehler(this, text);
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
        return ShowDeviceFehler("Kein Geraet angeschlossen");
    }
    // Not set before that box: if the user plugs in the device meanwhile, it has to connect.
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
            fehler = CheckSIStation();
        } else if (!DazeChipTreiber()->DazetagCheckDeviceTyp()) {
            fehler = "Hier koennen nur ETS oder ECB verwendet werden!";
        }
        if (fehler.isEmpty()) {
            if (!IsDaze) gb_CSDevice->Accept();
            return ShowStatus("Online");
        }
    } catch (const EAbort&) {
        if (!ChipTreiber) throw; // the window has closed meanwhile
    }
    StartReceiveOnly(); // before the box, so that no punch is lost while it is open
    if (fehler.isEmpty()) return;
    if (IsOwnStation()) {
        gb_CSDevice->Accept();
    } else if (gb_CSDevice->Refuse()) {
        fehler = ChipTreiber->GetChipFehlerText(ChipFehler::NichtBereit);
        SetFormCaption();
    }
    ShowDeviceFehler(fehler);
}

// Returns why the station can't be used, else an empty text.
QString TQVZielZeitnahmeBaseForm::CheckSIStation() {
    auto& treiber = static_cast<TSITreiber&>(*ChipTreiber);
    TPostenDaten daten;
    treiber.WriteMSMode(SIAccess::Direkt);
    treiber.ReadPostenDaten(daten);
    const TPostenPeriod& station = daten.wPeriod;
    SIPanel->Show(station);
    stationMode_ = station.ModeId;
    if (station.ModeId == SIMode::Lesen) return "Lesestationen sind hier nicht erlaubt.";
    if (!station.CPCAutoSend) return "Diese Station ist nicht im Autosend-Modus.";
    const QString fehler = GetStationModeFehler(station.ModeId);
    if (!fehler.isEmpty()) return fehler;
    FetchMissed(daten.Boardnumber);
    QDateTime stationZeit, pcZeit;
    treiber.Checktime(stationZeit, pcZeit, SIAccess::Direkt, daten.IsBS7Posten);
    const int rightly = TRaceDay(*AktWK()).StationsAhead(pcZeit) * Zeit::Sekunde;
    deviceAhead_ = Between(rightly, static_cast<int>(pcZeit.msecsTo(stationZeit) / 10));
    timesAhead_ = -log_.PCAhead(); // the clock may have been set since
    return {};
}

void TQVZielZeitnahmeBaseForm::WatchClock() {
    constexpr int exact = 10 * Zeit::Sekunde; // smaller differences are usual
    const int ahead = -log_.PCAhead();
    if (std::abs(ahead - timesAhead_) > exact) deviceAhead_ = timesAhead_ = ahead;
    const bool isAhead = deviceAhead_ > 0;
    WarnOfClock(isAhead ? "Uhr der Zielstation geht vor:" : "Uhr der Zielstation geht nach:",
                std::abs(deviceAhead_) > exact ? 10LL * deviceAhead_ : 0);
}

void TQVZielZeitnahmeBaseForm::WarnOfClock(const QString& text, qint64 ms) {
    const qint64 seconds = qRound64(double(std::abs(ms)) / 1000);
    const qint64 zeit = std::min<qint64>(seconds * Zeit::Sekunde, Zeit::Keine - 1);
    const QString warning =
        seconds > 0 ? MLText(text) + ' ' + TWKZeit().Init(static_cast<int>(zeit)).RptText()
                    : QString();
    if (warning == lbl_ClockWarning->text()) return;
    lbl_ClockWarning->setText(warning);
    lbl_ClockWarning->setVisible(seconds > 0);
    if (seconds > 0) SystemBeep(Beep::Error);
}

// Fetches what the station has taken while it was unplugged, or the program or this window was
// closed: all after the last time that the log has. Times before the first start were trials.
void TQVZielZeitnahmeBaseForm::FetchMissed(int boardnumber) {
    if (log_.IsNotfallModus()) return;
    const TRaceDay race(*AktWK());
    const QDateTime now = QDateTime::currentDateTime();
    const QString kennung = AktWK()->Kennung();
    followed_ = QString::number(boardnumber);
    bool wasFollowed = false; // today, and for no other race since
    int firstStart = Zeit::Keine;
    (void)RunUnattended({}, [&] {
        IniFile ini(FormIniDateiName);
        const QString last = ini.ReadString(FollowedStations, followed_);
        wasFollowed =
            last.section(' ', 1) == kennung &&
            QDateTime::fromString(last.section(' ', 0, 0), Qt::ISODate) >= race.Begin(now);
        ini.WriteString(FollowedStations, followed_, now.toString(Qt::ISODate) + ' ' + kennung);
        ini.Save();
        if (wasFollowed) firstStart = FirstStart(*AktWK());
    });
    if (!wasFollowed) return;
    const auto isWanted = [&](const TStempelRec& punch) {
        const int zeit = ChipTeilnRpt->GetWKZeitsc6(punch.CodeTag, punch.CodeZeit);
        // A guess from a card that was read meanwhile doesn't replace the punch of the station.
        const auto isIt = [&](const TLogRow& row) {
            return (row.ChipCnt & LogFlag::Device && row.Zeit == zeit) ||
                   (row.SaidBy() > TSaidBy::Guess && row.CodeNr == punch.CodeNr &&
                    row.ChipStempel == punch.CodeZeit);
        };
        return race.IsOfRace(punch.CodeTag, punch.CodeZeit, now) &&
               (firstStart >= Zeit::Keine || zeit >= firstStart) &&
               std::ranges::none_of(log_.Rows() | std::views::values, isIt);
    };
    static_cast<TSITreiber&>(*ChipTreiber).FetchPunches(isWanted);
    for (const TBaseOnlineStempelList::TItem& item : ChipTreiber->PunchListe.Items()) {
        if (const auto* punch = item->As<TBaseOnlineStempel>()) {
            item->Lesezeit = QDateTime::currentDateTime().addMSecs(
                -log_.SincePunched(punch->CodeNr, punch->CodeZeit));
        }
    }
}

void TQVZielZeitnahmeBaseForm::LeaveStation() {
    if (followed_.isEmpty()) return;
    (void)RunUnattended({}, [&] {
        IniFile ini(FormIniDateiName);
        ini.DeleteKey(FollowedStations, std::exchange(followed_, {}));
        ini.Save();
    });
}

QString TQVZielZeitnahmeBaseForm::GetStationModeFehler(int mode) const {
    if (mode == SIMode::StartZeitgeber || mode == SIMode::ZielZeitgeber) return {};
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
    isConnectingByItself_ ? void(RunUnattended(LockWait, open)) : void(Guarded(open));
    if (!ChipTreiber) return;
    ChipTreiber->LastErrorCode = ChipFehler::Keiner; // it has been handled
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

// The window of the PC clock, opened when the light beam failed, may still wait for this station,
// and gets it as if it were plugged in now.
void TQVZielZeitnahmeBaseForm::LeaveDeviceToOthers() {
    for (QWidget* const window : QApplication::topLevelWidgets()) {
        auto* const other = dynamic_cast<TQVZielZeitnahmeBaseForm*>(window);
        if (!other || other == this) continue;
        PostCall(other, [other, device = ChipTreiber->aktDeviceName] {
            const bool waits = other->ChipTreiber && !other->ChipTreiber->IsPortOpen() &&
                               other->gb_CSDevice->lbl_Stopped->isHidden();
            // The other window has chosen another device, mostly the card reader.
            if (waits) other->gb_CSDevice->Take(device);
        });
    }
}

// The message doesn't say which driver has sent it.
void TQVZielZeitnahmeBaseForm::ChipTreiberError() {
    const auto tell = [this](TBaseChipTreiber& treiber) {
        const ChipFehler code = std::exchange(treiber.LastErrorCode, ChipFehler::Keiner);
        if (code != ChipFehler::Keiner) {
            ShowStatus(treiber.GetChipFehlerText(code) + "  " + GetTimeText());
        }
        return code;
    };
    if (ZeitnahmeTreiber && tell(*ZeitnahmeTreiber) != ChipFehler::Keiner) SystemBeep(Beep::Error);
    if (isConnecting_) return;
    const ChipFehler code = tell(*ChipTreiber);
    if (code == ChipFehler::Keiner) return;
    ConnectByItself([&] {
        if (code != ChipFehler::Lesen) return StartReceiveOnly();
        IsDaze ? DazeChipTreiber()->DoIdle() : ConnectCSDevice();
    });
}

// --- Daze ---

void TQVZielZeitnahmeBaseForm::DazeTypChanged() {
    if (DazeChipTreiber()->dazeTyp == gb_Daze->ChosenTyp()) return; // as before
    gb_CSDevice->Stop();
    DazeChipTreiber()->dazeTyp = gb_Daze->ChosenTyp();
    gb_CSDevice->FillDeviceList();
}
