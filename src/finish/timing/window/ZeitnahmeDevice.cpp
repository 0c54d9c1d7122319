// The chip device: a SportIdent station, or a Daze unit.
#include "base/Abort.h"
#include "chips/daze/DazeTreiber.h"
#include "chips/sportident/SITreiber.h"
#include "finish/timing/window/QVZielZeitnahmeBase.h"
#include "finish/timing/window/ZeitnahmeColors.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/System.h"

static const QString ManualOnly = "Nur manuelle Eingabe moeglich";

void TQVZielZeitnahmeBaseForm::CreateChipDevice() {
    ChipTreiber = CreateChipTreiber(AktWK()->ChipSystem, {.Owner = this,
                                                          .IniDateiName = FormIniDateiName,
                                                          .Led = CSLed,
                                                          .dazeTyp = ChosenDazeTyp()});
    ChipTreiber->KeepQuiet = true;
    ChipTreiber->ReceivingPunches = true;
    gb_CSDevice->SetTreiber(ChipTreiber.get());
    if (!IsDaze) return;
    DazeChipTreiber()->dazeTyp = ChosenDazeTyp();
    DazeChipTreiber()->IsRadioControl = true;
    UpdateDazeCodeControls();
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
    if (isConnecting_) return; // events go on while a device is asked
    const QScopedValueRollback connecting(isConnecting_, true);
    ShowStatus({});
    SetFormCaption();
    if (!gb_CSDevice->HasDevice()) {
        ChipTreiber->ClosePort();
        ShowStation({}, {}, {});
        return ShowDeviceFehler("Kein Geraet angeschlossen");
    }
    gb_CSDevice->PreparePort();
    CheckStation();
}

void TQVZielZeitnahmeBaseForm::CheckStation() {
    QString fehler;
    try {
        const TWaitCursor wait;
        LetzteECardNr = -1;
        ChipTreiber->StartLeseStation();
        if (!IsDaze) {
            fehler = CheckSIStation();
        } else if (!DazeChipTreiber()->DazetagCheckDeviceTyp()) {
            fehler = "Hier koennen nur ETS oder ECB verwendet werden!";
        }
        if (fehler.isEmpty()) return ShowStatus("Online");
    } catch (const EAbort&) {
        if (!ChipTreiber) throw; // the window has closed meanwhile
    }
    StartReceiveOnly(); // before the box, so that nothing is lost behind it
    if (!fehler.isEmpty()) ShowDeviceFehler(fehler);
}

// Why it is of no use; empty when it is.
QString TQVZielZeitnahmeBaseForm::CheckSIStation() {
    auto& treiber = static_cast<TSITreiber&>(*ChipTreiber);
    TPostenDaten daten;
    treiber.WriteMSMode(SIAccess::Direkt);
    treiber.ReadPostenDaten(daten);
    const TPostenPeriod& station = daten.wPeriod;
    ShowStation(station.CodeNr > 0 ? QString::number(station.CodeNr) : QString(),
                GetSIStationModeName(station.ModeId),
                MLText(station.CPCAutoSend ? "AS_On" : "AS_Off"));
    if (station.ModeId == SIMode::Lesen) return "Lesestationen sind hier nicht erlaubt.";
    if (!station.CPCAutoSend) return "Diese Station ist nicht im Autosend-Modus.";
    return GetStationModeFehler(station.ModeId);
}

QString TQVZielZeitnahmeBaseForm::GetStationModeFehler(int mode) const {
    if (mode == SIMode::StartZeitgeber || mode == SIMode::ZielZeitgeber) return {};
    return "Hier sind nur SI-Stationen Start/Ziel mit Zeitgeber erlaubt!";
}

void TQVZielZeitnahmeBaseForm::ShowStation(const QString& codeNr, const QString& mode,
                                           const QString& autoSend) {
    fld_IstCodeNr->SetCaption(codeNr);
    fld_IstMode->SetCaption(mode);
    fld_IstMode->SetFill(Qt::white);
    fld_IstAuto->SetCaption(autoSend);
}

void TQVZielZeitnahmeBaseForm::StartReceiveOnly() {
    ShowStation({}, {}, {});
    ChipTreiber->ClosePort();
    bool isOpen = false;
    const auto open = [&] {
        ChipTreiber->OpenPort();
        isOpen = true;
    };
    isConnectingByItself_ ? void(RunUnattended(LockWait, open)) : void(Guarded(open));
    if (!ChipTreiber) return;
    ChipTreiber->LastErrorCode = ChipFehler::Keiner; // it is dealt with
    if (!isOpen) return ShowStatus("Offline");
    ChipTreiber->ShowLED(IsDaze ? ChipLSReady : ChipLSReceive);
    ChipTreiber->SetIsIdle(true);
    ShowStatus(IsDaze ? "Online" : ManualOnly);
    fld_IstMode->SetCaption(MLText(ManualOnly));
    fld_IstMode->SetFill(ZeitnahmeColor::Warning);
}

void TQVZielZeitnahmeBaseForm::StopDevices() {
    for (TBaseChipTreiber* treiber : {ChipTreiber.get(), ZeitnahmeTreiber.get()}) {
        if (treiber) treiber->ClosePort();
    }
    ShowStation({}, {}, {});
    ShowStatus("Offline");
}

// The message doesn't say which driver has sent it.
void TQVZielZeitnahmeBaseForm::ChipTreiberError() {
    const auto tell = [this](TBaseChipTreiber& treiber) {
        const int code = std::exchange(treiber.LastErrorCode, ChipFehler::Keiner);
        if (code != ChipFehler::Keiner) {
            ShowStatus(treiber.GetChipFehlerText(code) + "  " + GetTimeText());
        }
        return code;
    };
    if (ZeitnahmeTreiber && tell(*ZeitnahmeTreiber) != ChipFehler::Keiner) SystemBeep(Beep::Error);
    if (isConnecting_) return;
    const int code = tell(*ChipTreiber);
    if (code == ChipFehler::Keiner) return;
    ConnectByItself([&] {
        if (code != ChipFehler::Lesen) return StartReceiveOnly();
        IsDaze ? DazeChipTreiber()->DoIdle() : ConnectCSDevice();
    });
}

// --- Daze ---

void TQVZielZeitnahmeBaseForm::UpdateDazeCodeControls() {
    const bool isFixed = rb_DazeFest->isChecked();
    fld_DazeCodeNr->setEnabled(isFixed);
    const auto mark = [](QWidget* control, bool isChosen) {
        QPalette colors = control->palette();
        colors.setColor(QPalette::WindowText, isChosen ? Qt::darkGreen : Qt::black);
        control->setPalette(colors);
    };
    mark(rb_DazeFest, isFixed);
    mark(rb_DazeSamlingsbox, !isFixed);
    mark(lbl_Dazetag, !isFixed);
}

int TQVZielZeitnahmeBaseForm::ChosenDazeTyp() const {
    return rb_dazeTypOnline->isChecked()    ? DazeTyp::OnlinePosten
           : rb_dazeTypDazetag->isChecked() ? DazeTyp::Dazetag
                                            : DazeTyp::Leser250;
}

void TQVZielZeitnahmeBaseForm::DazeTypChanged() {
    StopDevices();
    DazeChipTreiber()->dazeTyp = ChosenDazeTyp();
    gb_CSDevice->FillDeviceList();
}
