#include "finish/timing/window/GeraetGroup.h"

#include "finish/timing/window/ZeitnahmeColors.h"

static constexpr int SlowRate = 4800; // of older stations
static constexpr int FastRate = 38400;
static constexpr int OthersFirst = 2000; // ms, in which other windows can take a new device

TGeraetGroup::TGeraetGroup(const QString& kind, const QString& caption) : TZNGroupbox(caption) {
    const auto name = [&](const char* pattern) { return QString(pattern).arg(kind).toLatin1(); };
    setObjectName(name("gb_%1Device"));
    fld_Device = AddControl<TZNCombobox>(this, name("fld_%1Device"));
    fld_Device->OnChange = [this] { HandleDeviceChosen(); };
    fld_UseBaudManuell = AddCheckbox(
        this, name("fld_%1UseBaudManuell"), "Baudrate manuell",
        "Stellen Sie hier die Baudrate manuell ein, falls sie nicht automatisch ermittelt werden "
        "kann.");
    fld_UseBaudManuell->setChecked(true);
    fld_UseBaudManuell->OnClick = [this] {
        Stop();
        fld_Baud->setEnabled(fld_UseBaudManuell->isChecked());
    };
    fld_Baud = AddControl<TZNCombobox>(this, name("fld_%1Baud"));
    fld_Baud->setToolTip("Baudrate des Geraets");
    for (const int rate : BaudRates) fld_Baud->addItem(QString::number(rate), rate);
    ShowBaud(SlowRate, SlowRate);
    fld_Baud->OnChange = [this] {
        if (shownRate_ != Baud()) Stop();
        shownRate_ = Baud();
    };
    lbl_Stopped = AddControl<TZNLabel>(this, name("lbl_%1Stopped"));
    lbl_Stopped->setText("Das Geraet steht! Nichts wird gelesen, bis Sie es starten.");
    lbl_Stopped->setWordWrap(true);
    lbl_Stopped->setAutoFillBackground(true);
    QPalette colors = lbl_Stopped->palette();
    colors.setColor(QPalette::Window, ZeitnahmeColor::Warning);
    lbl_Stopped->setPalette(colors);
    lbl_Stopped->hide();
    btn_Restart = AddPushButton(this, name("btn_%1Restart"), "Starten", "Geraet starten",
                                [this] { OnRestart(); });
    arrivalDelay_.setSingleShot(true);
    arrivalDelay_.setInterval(OthersFirst);
    Connect(&arrivalDelay_, &QTimer::timeout, this, [this] { ReplaceMissingDevice(); });
}

void TGeraetGroup::SetTreiber(TBaseChipTreiber* treiber) {
    treiber_ = treiber;
    if (!treiber) return;
    treiber->OnDeviceArrival = [this](const QString& name) { HandleDeviceChange(name, true); };
    treiber->OnDeviceRemoved = [this](const QString& name) { HandleDeviceChange(name, false); };
}

void TGeraetGroup::Stop() {
    if (treiber_) treiber_->ClosePort();
    lbl_Stopped->show();
    OnStop();
}

// --- The baud rate ---

void TGeraetGroup::ShowBaud(int rate, int fallback) {
    const int index = fld_Baud->findData(rate);
    fld_Baud->setCurrentIndex(index >= 0 ? index : fld_Baud->findData(fallback));
    shownRate_ = Baud();
}

int TGeraetGroup::Baud() const {
    return fld_Baud->currentData().toInt();
}

void TGeraetGroup::ShowDriverBaud() {
    if (!treiber_) return;
    const bool isManual = treiber_->aktDeviceBR >= 0;
    fld_UseBaudManuell->setChecked(isManual);
    fld_Baud->setEnabled(isManual);
    ShowBaud(treiber_->aktDeviceBR, isManual ? SlowRate : FastRate);
}

void TGeraetGroup::ApplyChosenBaud() {
    if (treiber_) treiber_->aktDeviceBR = fld_UseBaudManuell->isChecked() ? Baud() : -1;
}

// --- The device ---

void TGeraetGroup::HandleDeviceChosen() {
    if (!treiber_) return;
    missing_.clear();
    if (fld_Device->currentText() != treiber_->aktDeviceName) Stop();
    treiber_->UpdateaktDevice(*fld_Device);
}

void TGeraetGroup::FillDeviceList() {
    if (!treiber_) return fld_Device->clear();
    treiber_->UpdateDeviceList(*fld_Device, false);
}

void TGeraetGroup::SelectRememberedOrFree() {
    const QString deviceName = treiber_->aktDeviceName;
    FillDeviceList();
    treiber_->FindFreeDevice(*fld_Device); // another window may have the first one
    if (fld_Device->findText(deviceName) < 0) missing_ = deviceName;
}

void TGeraetGroup::PreparePort() {
    lbl_Stopped->hide();
    ApplyChosenBaud();
    treiber_->InitComPort(fld_Device->currentText());
    ShowBaud(treiber_->ComPort.BaudRate(), FastRate);
}

// If this window's device is missing, a new device is probably the same one in another socket. So
// the window uses it, unless another window does.
void TGeraetGroup::HandleDeviceChange(const QString& name, bool hasArrived) {
    if (!IsComPortName(name)) return;
    const QString deviceName = treiber_->aktDeviceName;
    const bool wasMissing = isMissing_;
    WaitFor(deviceName);
    // A device that was missing must be started again, even if its port is open.
    if (hasArrived && name == deviceName && (wasMissing || !treiber_->IsPortOpen()))
        return OnConnectNeeded();
    if (treiber_->IsPortOpen()) return;
    if (!HasDevice() || (hasArrived && deviceName.isEmpty())) return OnConnectNeeded();
    if (!hasArrived || !isMissing_) return;
    arrived_.prepend(name); // an earlier one may be a phone, which would be kept without an answer
    arrivalDelay_.start();
}

void TGeraetGroup::ReplaceMissingDevice() {
    for (const QString& name : std::exchange(arrived_, {})) {
        if (!treiber_ || treiber_->IsPortOpen()) return;
        if (fld_Device->findText(treiber_->aktDeviceName) >= 0) return;
        if (fld_Device->findText(name) >= 0) UseDeviceIfFree(name);
    }
}

void TGeraetGroup::UseDeviceIfFree(const QString& name) {
    if (!TComPort().Open(name)) return; // another window has it
    const QString formerName = std::exchange(treiber_->aktDeviceName, name);
    FillDeviceList();
    if (fld_Device->findText(formerName) < 0) missing_ = formerName;
    OnConnectNeeded();
}

void TGeraetGroup::SaveProvenDevice() {
    missing_.clear();
    treiber_->SaveProvenDevice();
}

bool TGeraetGroup::ReleaseIfReplacement() {
    if (missing_.isEmpty()) return false;
    treiber_->ClosePort();
    const QString name = std::exchange(missing_, {});
    treiber_->aktDeviceName = name;
    WaitFor(name);
    return true;
}

// Makes `name` the driver's device even if it is missing, since it may be plugged in again.
void TGeraetGroup::WaitFor(const QString& name) {
    FillDeviceList();
    isMissing_ = !name.isEmpty() && fld_Device->findText(name) < 0;
    if (isMissing_) treiber_->aktDeviceName = name;
}

void TGeraetGroup::MouseDoubleClickEvent(QMouseEvent*) {
    if (treiber_) treiber_->ShowDeviceInfo();
}
