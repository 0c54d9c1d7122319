/*
 * Common base of the chip drivers: picks the serial device, opens and closes its port, and passes
 * received bytes to the derived class. Bytes are read only while the driver is idle, meaning ready
 * for live data, or while a command waits in WaitFor; at other times they stay in the port.
 * Results go into lists, and a posted message tells the owner to fetch them. Errors become a
 * message box or, with KeepQuiet, a message to the owner. A device that has worked is remembered
 * in the ini file.
 */
#include "chips/driver/ChipTreiber.h"

#include "base/Abort.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/ZNButtons.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"

namespace {

// The wait sleeps until an event arrives, so this tick makes sure that the deadline is checked.
constexpr int WaitTick = 10; // ms
constexpr int Arrivals = 5;  // times that the arrival of a device is reported

QStringList ItemsOf(const QComboBox& combo) {
    QStringList items;
    for (int i = 0; i < combo.count(); ++i) items += combo.itemText(i);
    return items;
}

std::optional<TSerialDevice> FindSerialDevice(const QString& name) {
    const QList<TSerialDevice> devices = SerialDevices();
    const auto found = std::ranges::find(devices, name, &TSerialDevice::Name);
    return found == devices.end() ? std::nullopt : std::optional(*found);
}

} // namespace

TBaseChipTreiber::TBaseChipTreiber(const TChipTreiberOptions& options)
    : IsZeitnahme(options.IsZeitnahme),
      owner_(options.Owner),
      iniDateiName_(options.IniDateiName),
      watcher_([this](const QString& name, bool arrived) {
          Guarded([&] { HandleDeviceChange(name, arrived); });
      }) {
    ComPort.OnData = [this] { Guarded([this] { ProcessReceivedData(); }); };
    ComPort.OnLost = [this] { Guarded([this] { HandlePortLost(); }); };
    ReadIni();
    SetStatusbarLED(options.Led);
    // Lets the other drivers find this one when they look for the window that occupies a port. The
    // destructor has to remove the pointer again.
    all_.push_back(this);
}

TBaseChipTreiber::~TBaseChipTreiber() {
    std::erase(all_, this);
}

// --- Settings ---

QString TBaseChipTreiber::IniSection() const {
    // A window can have one driver for times and one for chips; separate sections keep their
    // devices apart.
    return (owner_ ? owner_->objectName() : "") + (IsZeitnahme ? "_Zeitnahme" : "_ChipSystem");
}

void TBaseChipTreiber::ReadIni() {
    if (iniDateiName_.isEmpty()) return;
    try {
        const IniFile ini(iniDateiName_);
        aktDeviceName = ini.ReadString(IniSection(), "Port");
        // Missing in settings that never marked a proven port, which makes UpdateDeviceList doubt
        // the stored name.
        isProven_ = ini.ReadBool(IniSection(), "PortProven", false);
        aktDeviceBR = ini.ReadInteger(IniSection(), "Baudrate", -1);
    } catch (const EFileError&) {
        // Ignores unreadable settings, since the user can still choose the device.
    }
}

void TBaseChipTreiber::SaveProvenDevice() {
    // Runs for each delivered card and punch, but writes the file only if the device differs from
    // the last one proven.
    if (std::exchange(provenDeviceName_, aktDeviceName) == aktDeviceName) return;
    // Ignores errors, since the settings are written again when the window closes.
    (void)RunUnattended({}, [this] { WriteToIni(); });
}

// Stores only a device that was proven to work. "PortProven" marks such a device, since former
// versions stored any device.
void TBaseChipTreiber::WriteToIni() {
    if (iniDateiName_.isEmpty()) return;
    IniFile ini(iniDateiName_);
    // If nothing was proven in this session, the stored port stays as it is, and just the baud
    // rate is updated.
    if (!provenDeviceName_.isEmpty()) {
        ini.WriteString(IniSection(), "Port", provenDeviceName_);
        ini.WriteBool(IniSection(), "PortProven", true);
    }
    ini.WriteInteger(IniSection(), "Baudrate", aktDeviceBR);
    ini.Save();
}

// --- Choosing the device ---

int TBaseChipTreiber::UpdateDeviceList(QStringList& items, bool onlySIUsb) {
    items.clear();
    const QList<TSerialDevice> devices = SerialDevices();
    const bool isListed = std::ranges::count(devices, aktDeviceName, &TSerialDevice::Name) > 0;
    // Reports a pulled plug earlier than the port itself would.
    if (IsPortOpen() && !isListed) HandlePortLost();
    QStringList stations;
    for (const TSerialDevice& device : devices) {
        const bool isStation = HasStationUsbId(device);
        if (isStation) stations += device.Name;
        if (!onlySIUsb || isStation || device.IsVirtual) items += device.Name;
    }
    // An unproven port is given up only if a station is plugged in and the port isn't one: a
    // stored "COM1" yields to a station at "COM5". The exchange makes this happen once at most, so
    // a later choice by the user isn't overruled.
    const bool isDoubtful =
        !std::exchange(isProven_, true) && !stations.isEmpty() && !stations.contains(aktDeviceName);
    const bool isWanted = items.contains(aktDeviceName) && !isDoubtful;
    // Without a wanted device or a station, the name is empty, indexOf gives -1, and max turns
    // that into the first item. An empty list gives -1.
    const QString name = isWanted ? aktDeviceName : stations.value(0);
    const int index = items.isEmpty() ? -1 : std::max(0, int(items.indexOf(name)));
    // If the list is empty, this sets an empty name and closes the port.
    UpdateaktDevice(items, index);
    return index;
}

int TBaseChipTreiber::UpdateDeviceList(QComboBox& combo, bool onlySIUsb) {
    QStringList items;
    const int index = UpdateDeviceList(items, onlySIUsb);
    combo.clear();
    combo.addItems(items);
    combo.setCurrentIndex(index);
    return index;
}

void TBaseChipTreiber::UpdateaktDevice(const QStringList& items, int index) {
    const QString name = items.value(index);
    // Keeps the port open if the device stays the same, for example when the list is merely
    // refreshed.
    if (name == aktDeviceName) return;
    ClosePort();
    aktDeviceName = name;
}

void TBaseChipTreiber::UpdateaktDevice(const QComboBox& combo) {
    UpdateaktDevice(ItemsOf(combo), combo.currentIndex());
    // A choice by the user counts as proven and is stored at once, before any card has been read.
    SaveProvenDevice();
}

// Tries likely ports first, since opening a port can take seconds.
int TBaseChipTreiber::FindFreeDevice(const QStringList& items, int index) {
    // The current choice comes first, then the stations, then the rest. Duplicates are removed
    // below, so no port is tried twice.
    QStringList order{items.value(index)};
    for (const TSerialDevice& device : SerialDevices()) {
        if (HasStationUsbId(device) && items.contains(device.Name)) order += device.Name;
    }
    order += items;
    order.removeDuplicates();
    const auto found = std::ranges::find_if(order, [this](const QString& name) {
        // The driver's own open port counts as free, since a second attempt to open it could fail.
        // The others are tested with a temporary port object.
        return (IsPortOpen() && name == aktDeviceName) || TComPort().Open(name);
    });
    if (found == order.end()) return -1;
    index = static_cast<int>(items.indexOf(*found));
    UpdateaktDevice(items, index);
    return index;
}

int TBaseChipTreiber::FindFreeDevice(QComboBox& combo) {
    const int index = FindFreeDevice(ItemsOf(combo), combo.currentIndex());
    if (index >= 0) combo.setCurrentIndex(index);
    return index;
}

void TBaseChipTreiber::ShowDeviceInfo() {
    const std::optional<TSerialDevice> device = FindSerialDevice(aktDeviceName);
    if (!device) return ShowMeldung(owner_, "Geraet", "Kein Geraet gefunden");
    QStringList lines{device->Name + "  (" + device->Location + ')', device->Description,
                      device->Manufacturer, device->SerialNumber};
    if (device->VendorId != 0) {
        lines += QString::asprintf("USB %04X:%04X", device->VendorId, device->ProductId);
    }
    if (IsPortOpen()) lines += MLText("Baudrate") + ": " + QString::number(ComPort.BaudRate());
    // Drops the details that the system doesn't supply.
    lines.removeAll(QString());
    ShowMeldung(owner_, "Geraet", lines.join('\n'));
}

// --- The port ---

void TBaseChipTreiber::InitComPort(const QString& deviceName) {
    // Closes before the name changes, so remaining data is still processed under the old device.
    // The port stays closed until it is opened explicitly.
    ClosePort();
    aktDeviceName = deviceName;
    // A stored rate that isn't in the list gives way to the default of the derived driver.
    const bool isChosen = std::ranges::count(BaudRates, aktDeviceBR) > 0;
    ComPort.SetBaudRate(isChosen ? aktDeviceBR : DefaultBaudRate());
}

void TBaseChipTreiber::PresetComPort() {
    ComPort.SetBaudRate(DefaultBaudRate());
}

bool TBaseChipTreiber::TryOpenPort() {
    // Reset so that StartLeseStation can tell whether PrepareDevice has set a more precise error.
    LastErrorCode = ChipFehler::NoError;
    return IsPortOpen() || ComPort.Open(aktDeviceName);
}

QString TBaseChipTreiber::BlockingWindowTitle() const {
    // Finds only ports held by other drivers of this program. If another program holds the port,
    // the title stays empty and the message remains general.
    const auto hasIt = [this](const TBaseChipTreiber* other) {
        return other != this && other->IsPortOpen() && other->aktDeviceName == aktDeviceName &&
               other->owner_;
    };
    const auto found = std::ranges::find_if(all_, hasIt);
    return found == all_.end() ? QString() : (*found)->owner_->window()->windowTitle();
}

// With KeepQuiet, shows no message box for a pulled plug, since it would block the window.
void TBaseChipTreiber::OpenPort() {
    if (TryOpenPort()) return ShowLED(ChipLSReady);
    LastErrorCode = ChipFehler::NichtBereit;
    ShowLED(ChipLSClosed);
    if (KeepQuiet && !FindSerialDevice(aktDeviceName)) Abort();
    const QString other = BlockingWindowTitle();
    ShowFehlerAbort(owner_,
                    other.isEmpty()
                        ? MLText("Geraet nicht bereit oder anderweitig belegt, Port:") + ' ' +
                              aktDeviceName
                        : aktDeviceName + ": " + MLText("offen im Fenster \"%1\"").arg(other));
}

// Opens the port, lets the derived class check the unit and starts live reading. Returns only on
// success; otherwise the port is closed again and ReportAndAbort throws.
void TBaseChipTreiber::StartLeseStation() {
    ShowLED(ChipLSBusy);
    if (!TryOpenPort() || !PrepareDevice()) {
        ClosePort();
        // Has the arrival reported again later, which gives the owner another chance to start a
        // device that wasn't ready yet.
        RepeatDeviceArrivalLater();
        ReportAndAbort(LastErrorCode != ChipFehler::NoError ? LastErrorCode
                                                            : ChipFehler::NichtBereit);
    }
    arrivalsLeft_ = 0;
    ShowLED(ChipLSReady);
    // Comes last, because it immediately processes data that arrived during the preparation.
    SetIsIdle(true);
}

void TBaseChipTreiber::ClosePort() {
    // Has to run before idle_ is cleared, or the data would no longer be read.
    ProcessReceivedData(); // a punch may have just been received
    idle_ = false;
    // Tells a WaitFor further up the call stack that its connection is gone, even if the port has
    // been opened again by the time it checks.
    ++closeCount_;
    ComPort.Close();
    HandlePortClosed();
    ShowLED(ChipLSClosed);
}

void TBaseChipTreiber::HandlePortLost() {
    HandlePlugPulled();
    ClosePort();
    ReportError(ChipFehler::NichtBereit);
    // Refilled, so a plug that is put back gets the full number of attempts.
    arrivalsLeft_ = Arrivals;
    RepeatDeviceArrivalLater();
}

void TBaseChipTreiber::HandleDeviceChange(const QString& name, bool arrived) {
    // Tells an arrival requested by RepeatDeviceArrivalLater from a real one. Only a real one
    // refills the counter: five failed starts in a row use it up, and the sixth requests no
    // further report. Otherwise a dead device would be tried forever.
    const bool isToldAgain = std::exchange(repeatedArrival_, {}) == name;
    if (!arrived) return OnDeviceRemoved(name);
    if (!isToldAgain) arrivalsLeft_ = Arrivals;
    OnDeviceArrival(name);
}

void TBaseChipTreiber::RepeatDeviceArrivalLater() {
    if (arrivalsLeft_ <= 0) return;
    --arrivalsLeft_;
    repeatedArrival_ = aktDeviceName;
    watcher_.ReportAgainAtNextCheck(aktDeviceName);
}

void TBaseChipTreiber::SetIsIdle(bool idle) {
    idle_ = idle;
    ProcessReceivedData();
}

bool TBaseChipTreiber::ProcessReceivedData() {
    // Leaves the bytes in the port, so that nothing is lost between two commands; SetIsIdle or the
    // next wait fetches them.
    if (!idle_ && !IsWaiting()) return false;
    const QByteArray bytes = ComPort.Read();
    if (!bytes.isEmpty()) Receive(bytes);
    return !bytes.isEmpty();
}

// After the timeout, processes events and data once more: the answer may have arrived in time while
// an event handler ran for long.
bool TBaseChipTreiber::WaitFor(const std::function<bool()>& done, int milliseconds) {
    // Event handlers run during the wait and may destroy the driver or close its port, so both are
    // checked after each round, and members are touched only while `self` is set.
    const QPointer<TBaseChipTreiber> self = this;
    const int closings = closeCount_;
    // A counter and not a flag, since an event handler may start another wait inside this one.
    ++waitDepth_;
    const auto leave = qScopeGuard([&] { self && --self->waitDepth_; });
    const QDeadlineTimer deadline(milliseconds, Qt::PreciseTimer);
    QTimer tick;
    tick.start(WaitTick);
    // Data is processed before each test of done(). When the deadline has expired, isOver is set
    // but one more round of events and data follows, and only then does the wait fail.
    for (bool isOver = false; ProcessReceivedData(), !done();) {
        if (isOver) return false;
        isOver = deadline.hasExpired();
        const TAttendedScope attended; // other windows may show message boxes
        // Keeps clicks and keys from starting another command in the middle of this one.
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents |
                                        QEventLoop::WaitForMoreEvents);
        if (!self || closeCount_ != closings) Abort();
    }
    return true;
}

// --- Messages to the owner ---

void TBaseChipTreiber::SetStatusbarLED(TZNCSLed* led) {
    led_ = led;
    if (led) led->setToolTip(MLText("Hier klicken zum Neustart des Geraets!"));
    // Brings a newly assigned LED up to the current status.
    ShowLED(ledStatus_);
}

void TBaseChipTreiber::ShowLED(TChipLEDSTatus status) {
    ledStatus_ = status;
    if (auto* led = dynamic_cast<TZNCSLed*>(led_.data())) led->SetLedStatus(status);
}

void TBaseChipTreiber::DeliverCard(TBaseControlCard card) {
    SaveProvenDevice();
    // Stored before the message is posted, so the card is in the list when the owner handles it.
    ControlcardListe.push_back(std::move(card));
    PostMsg<TChipReadMsg>(owner_, IsZeitnahme);
}

void TBaseChipTreiber::DeliverPunch(TBaseOnlineStempelList::TItem punch) {
    SaveProvenDevice();
    PunchListe.Append(std::move(punch));
    PostMsg<TChipReadMsg>(owner_, IsZeitnahme);
}

void TBaseChipTreiber::StepProgress() {
    if (!ShowProgress) return;
    const QPointer<QObject> self = this;
    SendMsg(owner_, TChipProgressMsg());
    // The owner's handler may have destroyed the driver; aborting keeps the caller from going on
    // with it.
    if (!self) Abort();
}

QString TBaseChipTreiber::GetChipFehlerText(ChipFehler code, const QString& command) const {
    // Names the device that failed, since another may have been chosen by the time the text is
    // shown.
    const QString device = (errorDevice_.isEmpty() ? aktDeviceName : errorDevice_) + ": ";
    switch (code) {
    case ChipFehler::ReadError:
        return device + MLText("Lesefehler");
    case ChipFehler::CommunicationError:
        return device + MLText("Kommunikationsfehler");
    case ChipFehler::UnknownCommand:
        return device + MLText("Befehl unbekannt:") + ' ' + command;
    case ChipFehler::NoError: // the device doesn't answer
    case ChipFehler::NichtBereit:
        break;
    }
    const QString other = BlockingWindowTitle();
    return device + MLText("nicht bereit") +
           (other.isEmpty() ? QString() : ", " + MLText("offen im Fenster \"%1\"").arg(other));
}

// Posts the message box, so that cards are read while it is open. Shows only one box at a time.
void TBaseChipTreiber::ReportError(ChipFehler code, int chipNr) {
    // Stored even if no box appears, because a quiet owner gets a message without details and
    // looks them up here.
    LastErrorCode = code;
    LastErrorChipNr = chipNr;
    errorDevice_ = aktDeviceName;
    if (KeepQuiet) return PostMsg<TChipErrorMsg>(owner_);
    // While a box is pending or open, later errors update the fields above but aren't shown.
    if (std::exchange(showsError_, true)) return;
    // The text is built now, before another error or a change of device can alter what it depends
    // on.
    PostCall(this, [this, text = GetChipFehlerText(code)] {
        const QPointer<QObject> self = this;
        ShowFehler(owner_, text);
        if (self) showsError_ = false;
    });
}

// Doesn't return. With KeepQuiet the message is posted, so the owner handles it after the
// exception has unwound the failed command.
void TBaseChipTreiber::ReportAndAbort(ChipFehler code) {
    LastErrorCode = code;
    errorDevice_ = aktDeviceName;
    if (!KeepQuiet) ShowFehlerAbort(owner_, GetChipFehlerText(code));
    PostMsg<TChipErrorMsg>(owner_);
    Abort();
}
