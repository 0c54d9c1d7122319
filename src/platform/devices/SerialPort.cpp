#include "platform/devices/SerialPort.h"

#include "platform/devices/SerialLine.h"

#include <QCollator>
#include <QDir>
#include <QPointer>
#include <QRegularExpression>
#include <QTimer>

// --- Devices ---

static QString VirtualPortFolder() {
    return qEnvironmentVariable("QV_SERIAL_PORTS");
}

static QList<TSerialDevice> VirtualDevices() {
    QList<TSerialDevice> devices;
    for (const QFileInfo& link :
         QDir(VirtualPortFolder()).entryInfoList(QDir::Files | QDir::System)) {
        if (!link.exists()) continue;
        devices.append(
            {.Name = link.fileName(), .Location = link.canonicalFilePath(), .IsVirtual = true});
    }
    return devices;
}

QList<TSerialDevice> SerialDevices() {
    QList<TSerialDevice> devices =
        VirtualPortFolder().isEmpty() ? SystemDevices() : VirtualDevices();
    QCollator order(QLocale::English);
    order.setNumericMode(true);
    std::ranges::sort(devices, order, &TSerialDevice::Name);
    return devices;
}

bool IsComPortName(const QString& name) {
    static const QRegularExpression port(R"(^(COM\d+|tty\w+|rfcomm\d+)$)",
                                         QRegularExpression::CaseInsensitiveOption);
    return port.match(name).hasMatch() || (!name.isEmpty() && !VirtualPortFolder().isEmpty());
}

// --- A port ---

TComPort::TComPort() = default;
TComPort::~TComPort() = default;

// Opens only listed devices, since a name from a settings file could be that of any file.
bool TComPort::Open(const QString& name) {
    Close();
    const QList<TSerialDevice> devices = SerialDevices();
    const auto device = std::ranges::find(devices, name, &TSerialDevice::Name);
    if (device == devices.end()) return false;
    line_ = OpenSerialLine(device->Location, baudRate_);
    if (!line_) return false;
    line_->OnData = [this] {
        if (const auto handler = OnData) handler();
    };
    line_->OnLost = [this] {
        Close();
        if (const auto handler = OnLost) handler();
    };
    return true;
}

void TComPort::Close() {
    line_.reset();
}

void TComPort::SetBaudRate(int rate) {
    baudRate_ = rate;
    if (line_) line_->SetBaudRate(rate);
}

void TComPort::Write(const QByteArray& bytes) {
    if (line_) line_->Write(bytes);
}

QByteArray TComPort::Read() {
    return line_ ? line_->Read() : QByteArray();
}

void TSerialLine::CallHandlerLater(const std::function<void()> TSerialLine::*handler) {
    const auto call = [this, handler] {
        // Calls a copy, since the handler may close the line and so delete the original.
        if (const auto copy = this->*handler) copy();
    };
    QMetaObject::invokeMethod(this, call, Qt::QueuedConnection);
}

// --- Plugging ---

static constexpr int LookInterval = 700; // ms

static QStringList DeviceNames() {
    QStringList names;
    for (const TSerialDevice& device : SerialDevices()) names += device.Name;
    return names;
}

TSerialWatcher::TSerialWatcher(THandler handler)
    : handler_(std::move(handler)), known_(DeviceNames()) {
    auto* timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &TSerialWatcher::ReportDeviceChanges,
            Qt::QueuedConnection);
    timer->start(LookInterval);
}

// Returns whether the list of ports must be read again. Reading the list is slow, and opens the
// built-in ports on Linux. After a change of the devices, the next few calls return true, since a
// new port may be listed late.
bool TSerialWatcher::MayHaveChanged() {
    constexpr int LooksAfterChange = 4;
    const QDateTime changed = SystemDevicesChangeTime();
    if (!changed.isValid() || !VirtualPortFolder().isEmpty()) return true;
    if (std::exchange(devicesChanged_, changed) != changed) looksLeft_ = LooksAfterChange;
    return looksLeft_ > 0 && looksLeft_--;
}

void TSerialWatcher::ReportAgainAtNextCheck(const QString& name) {
    reportAgain_ += name;
}

void TSerialWatcher::ReportDeviceChanges() {
    if (!MayHaveChanged() && reportAgain_.isEmpty()) return;
    const QStringList currentNames = DeviceNames();
    const QStringList formerNames = std::exchange(known_, currentNames);
    const QStringList namesToRepeat = std::exchange(reportAgain_, {});
    const QPointer<QObject> self = this; // a handler may delete this object
    const THandler handler = handler_;
    for (const QString& name : formerNames) {
        if (self && !currentNames.contains(name)) handler(name, false);
    }
    for (const QString& name : currentNames) {
        if (self && (!formerNames.contains(name) || namesToRepeat.contains(name)))
            handler(name, true);
    }
}
