#include "finish/timing/window/QVZielZeitnahmeDaze.h"

#include "chips/daze/DazeTreiber.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/IniFile.h"

static constexpr int ETRInterval = 1000; // ms between two requests for the device's times

TQVZielZeitnahmeDazeForm::TQVZielZeitnahmeDazeForm(QWidget* owner)
    : TQVZielZeitnahmeBaseForm(owner, "QVZielZeitnahmeDazeForm") {
    setWindowTitle("Zeitnahme (Daze)");
    gb_Daze->SetCaption("Daze - Stempel");
    gb_CSDevice->SetCaption("Stempel-Geraet");

    gb_DazeTiming = Named("gb_DazeTiming", new TZNGroupbox("Daze - Zeitnahme"));
    rb_TimingDazetag = AddRadioButton(gb_DazeTiming, "rb_TimingDazetag", "ETS/ECB");
    rb_dazeTypETR = AddRadioButton(gb_DazeTiming, "rb_dazeTypETR", "ETR/RTR");
    rb_TimingDazetag->setChecked(true);
    for (TZNRadioButton* button : {rb_TimingDazetag, rb_dazeTypETR}) {
        button->OnClick = [this] { ApplyTimingTypChoice(); };
    }
    fld_UseETSTime1 = AddCheckbox(gb_DazeTiming, "fld_UseETSTime1", "Zeit = Kontakt geschlossen");
    FormSettings.Bind(fld_UseETSTime1, "UseETSTime1", true, objectName());
    fld_UseETSTime1->OnClick = [this] { ApplyETSTimeChoice(); };

    gb_ZnDevice = new TGeraetGroup("Zn", "Zeitnahme-Geraet");
    gb_ZnDevice->OnStop = [this] { ShowStatus("Offline"); };
    gb_ZnDevice->OnRestart = [this] {
        // The driver is missing if the user had chosen device types that can't be combined.
        if (!ZeitnahmeTreiber) ApplyTimingTypChoice();
        ConnectZnDevice();
    };
    gb_ZnDevice->OnConnectNeeded = [this] { ConnectUnattended([this] { ConnectZnDevice(); }); };
    const int place = tbWorkLeft->Items->indexOf(gb_Daze);
    tbWorkLeft->Items->insertWidget(place, gb_DazeTiming);
    tbWorkLeft->Items->insertWidget(place + 1, gb_ZnDevice);
}

// --- Opening, settings and closing ---

void TQVZielZeitnahmeDazeForm::InitForm() {
    TQVZielZeitnahmeBaseForm::InitForm();
    HelpContext = 5240;
}

int TQVZielZeitnahmeDazeForm::ChosenTimingDazeTyp() const {
    return rb_dazeTypETR->isChecked() ? DazeTyp::ETR : DazeTyp::Dazetag;
}

void TQVZielZeitnahmeDazeForm::ReadSettings() {
    TQVZielZeitnahmeBaseForm::ReadSettings();
    const int typ = IniFile(FormIniDateiName).ReadInteger(objectName(), "DazeTimeTaking", 0);
    (typ == DazeTyp::ETR ? rb_dazeTypETR : rb_TimingDazetag)->setChecked(true);
}

void TQVZielZeitnahmeDazeForm::WriteSettings() {
    TQVZielZeitnahmeBaseForm::WriteSettings();
    IniFile ini(FormIniDateiName);
    ini.WriteInteger(objectName(), "DazeTimeTaking", ChosenTimingDazeTyp());
    ini.Save();
}

void TQVZielZeitnahmeDazeForm::AfterShow() {
    TQVZielZeitnahmeBaseForm::AfterShow();
    gb_ZnDevice->ShowDriverBaud();
    gb_ZnDevice->FillDeviceList();
}

void TQVZielZeitnahmeDazeForm::BeforeClose() {
    TQVZielZeitnahmeBaseForm::BeforeClose();
    gb_ZnDevice->ApplyChosenBaud();
    if (ZeitnahmeTreiber) ZeitnahmeTreiber->WriteToIni();
}

void TQVZielZeitnahmeDazeForm::FreeObjects() {
    gb_ZnDevice->SetTreiber(nullptr);
    TQVZielZeitnahmeBaseForm::FreeObjects();
}

// --- The timing driver ---

void TQVZielZeitnahmeDazeForm::InitZnTreiber() {
    QString device;
    if (ZeitnahmeTreiber) {
        ZeitnahmeTreiber->ClosePort();
        device = ZeitnahmeTreiber->aktDeviceName;
        ProcessDeviceItems(); // saves its times before it is deleted
        gb_ZnDevice->SetTreiber(nullptr);
        ZeitnahmeTreiber.reset();
    }
    ApplyETSTimeChoice();
    if (gb_Daze->ChosenTyp() == DazeTyp::Dazetag && rb_TimingDazetag->isChecked()) {
        return ShowFehler(
            this, "DazeTag fuer Stempel und Zeitnahme muss als Funkposten definiert werden.");
    }
    auto treiber = std::make_unique<TDazeTreiber>(TChipTreiberOptions{
        this, FormIniDateiName, ZnLED, /*IsZeitnahme*/ true, ChosenTimingDazeTyp()});
    treiber->IsRadioControl = true;
    treiber->KeepQuiet = true;
    if (ChosenTimingDazeTyp() == DazeTyp::ETR) treiber->ETRTimerInterval = ETRInterval;
    if (!device.isEmpty()) treiber->aktDeviceName = device;
    ZnLED->setToolTip(MLText("Zeitnahme") + '\n' + ZnLED->toolTip());
    ZeitnahmeTreiber = std::move(treiber);
    gb_ZnDevice->SetTreiber(ZeitnahmeTreiber.get());
    ApplyETSTimeChoice();
}

void TQVZielZeitnahmeDazeForm::ApplyETSTimeChoice() {
    fld_UseETSTime1->setEnabled(rb_TimingDazetag->isChecked());
    for (TBaseChipTreiber* treiber : {ChipTreiber.get(), ZeitnahmeTreiber.get()}) {
        if (auto* daze = dynamic_cast<TDazeTreiber*>(treiber)) {
            daze->UseETSTime1 = fld_UseETSTime1->isChecked();
        }
    }
}

void TQVZielZeitnahmeDazeForm::ApplyTimingTypChoice() {
    const auto* const daze = dynamic_cast<TDazeTreiber*>(ZeitnahmeTreiber.get());
    if (daze && daze->dazeTyp == ChosenTimingDazeTyp()) return;
    const bool isFirst = !daze;
    gb_ZnDevice->Stop();
    InitZnTreiber();
    if (isFirst) gb_ZnDevice->ShowDriverBaud();
    gb_ZnDevice->FillDeviceList();
    EnableControls();
    PostMsg<TChipReadMsg>(this);
}

// --- Connecting ---

bool TQVZielZeitnahmeDazeForm::StopAndReportIfSameDevice() {
    if (!ZeitnahmeTreiber || ZeitnahmeTreiber->aktDeviceName.isEmpty() ||
        ZeitnahmeTreiber->aktDeviceName.compare(ChipTreiber->aktDeviceName, Qt::CaseInsensitive)) {
        return false;
    }
    // Both drivers have selected the same device. If the user chose it, stops both drivers. If a
    // driver chose it automatically because its own device was unplugged, stops nothing: the other
    // driver must keep running.
    if (!IsConnectingUnattended()) StopDevices();
    SetFormCaption();
    HandleDeviceFehler(
        "Fuer Stempel und Zeitnahme muessen unterschiedliche Geraete verwendet werden!");
    return true;
}

void TQVZielZeitnahmeDazeForm::ConnectDevices() {
    if (StopAndReportIfSameDevice()) return; // otherwise both devices would report the same error
    ConnectCSDevice();
    ConnectZnDevice();
}

void TQVZielZeitnahmeDazeForm::ConnectCSDevice() {
    if (!StopAndReportIfSameDevice()) TQVZielZeitnahmeBaseForm::ConnectCSDevice();
}

void TQVZielZeitnahmeDazeForm::ConnectZnDevice() {
    if (!ZeitnahmeTreiber || isConnectingZn_) return;
    const QScopedValueRollback connecting(isConnectingZn_, true);
    ShowStatus({});
    if (!gb_ZnDevice->HasDevice()) {
        ZeitnahmeTreiber->ClosePort();
        return HandleDeviceFehler("Kein Zeitnahme-Geraet angeschlossen");
    }
    if (StopAndReportIfSameDevice()) return;
    gb_ZnDevice->PreparePort();
    StartZnLeseStation();
}

// If the user has asked for the connection, a failure is shown in a box.
void TQVZielZeitnahmeDazeForm::StartZnLeseStation() {
    ZeitnahmeTreiber->KeepQuiet = IsConnectingUnattended();
    const bool isStarted = Guarded([this] { ZeitnahmeTreiber->StartLeseStation(); });
    if (!ZeitnahmeTreiber) return; // the window has closed
    if (!std::exchange(ZeitnahmeTreiber->KeepQuiet, true)) {
        ZeitnahmeTreiber->LastErrorCode = ChipFehler::NoError; // the driver has shown it
    }
    if (isStarted) return ShowStatus("Online");
    ZeitnahmeTreiber->ClosePort();
}
