/*
 * Lists the serial devices, runs one open port and watches for devices that come and go. The
 * devices are the system's or, with QV_SERIAL_PORTS set, the links in the folder it names;
 * listing, opening and watching all get them from SerialDevices. TComPort reports data and loss
 * through OnData and OnLost, by way of the event loop. TSerialWatcher compares the names at
 * intervals and tells its handler each name with whether the device is there.
 */
#include "platform/SerialPort.h"

#include <QCollator>
#include <QDir>
#include <QPointer>
#include <QRegularExpression>
#include <QSerialPort>
#include <QSerialPortInfo>
#include <QTimer>

// --- Devices ---

static QString VirtualFolder() {
    return qEnvironmentVariable("QV_SERIAL_PORTS");
}

static QList<TSerialDevice> VirtualDevices() {
    QList<TSerialDevice> devices;
    for (const QFileInfo& link : QDir(VirtualFolder()).entryInfoList(QDir::Files | QDir::System)) {
        // QDir::System also lists links whose target is gone; exists follows the link and leaves
        // these out.
        if (!link.exists()) continue;
        devices.append(
            {.Name = link.fileName(), .Location = link.canonicalFilePath(), .IsVirtual = true});
    }
    return devices;
}

static QList<TSerialDevice> SystemDevices() {
    QList<TSerialDevice> devices;
    for (const QSerialPortInfo& port : QSerialPortInfo::availablePorts()) {
        devices.append({port.portName(), port.systemLocation(), port.description(),
                        port.manufacturer(), port.serialNumber(), port.vendorIdentifier(),
                        port.productIdentifier()});
    }
    return devices;
}

QList<TSerialDevice> SerialDevices() {
    QList<TSerialDevice> devices = VirtualFolder().isEmpty() ? SystemDevices() : VirtualDevices();
    QCollator order(QLocale::English);
    // Digits are compared as numbers, so COM2 comes before COM10.
    order.setNumericMode(true);
    std::ranges::sort(devices, order, &TSerialDevice::Name);
    return devices;
}

// Accepts names such as COM3, ttyUSB0 or rfcomm0 in either case. With a virtual folder any name
// but an empty one will do, as its links can be called anything.
bool IsComPortName(const QString& name) {
    static const QRegularExpression port(R"(^(COM\d+|tty\w+|rfcomm\d+)$)",
                                         QRegularExpression::CaseInsensitiveOption);
    return port.match(name).hasMatch() || (!name.isEmpty() && !VirtualFolder().isEmpty());
}

// --- A port ---

static constexpr int LastWriteTime = 200; // ms

TComPort::~TComPort() {
    Close();
}

// Only what the system lists is opened: the name may come from a settings file.
bool TComPort::Open(const QString& name) {
    // Comes before the search, so after a failure no port is open, not even the earlier one.
    Close();
    const QList<TSerialDevice> devices = SerialDevices();
    const auto device = std::ranges::find(devices, name, &TSerialDevice::Name);
    if (device == devices.end()) return false;
    auto port = std::make_unique<QSerialPort>(device->Location);
    port->setBaudRate(baudRate_);
    if (!port->open(QIODevice::ReadWrite)) return false;
    port->clear(QSerialPort::Input);
    // From here on Close is what deletes the port.
    port_ = port.release();

    // Both come by way of the event loop: Qt's port tells nothing while one of its handlers runs,
    // and ours may open a box or wait for an answer.
    const QPointer<QSerialPort> opened = port_;
    // A queued call can arrive when its port is closed or another one is open. The QPointer turns
    // null with its port, and the comparison keeps out calls meant for an earlier one.
    const auto tellData = [this, opened] {
        // Calls a copy, since the handler may set OnData anew while it runs.
        if (const auto handler = OnData; handler && opened && opened == port_) handler();
    };
    const auto tellLoss = [this, opened](QSerialPort::SerialPortError error) {
        const bool isLoss = error == QSerialPort::ResourceError ||
                            error == QSerialPort::ReadError || error == QSerialPort::WriteError;
        if (!isLoss || !opened || opened != port_) return;
        // Closed before the handler hears of it, so that the handler can open a port again at
        // once.
        Close();
        if (const auto handler = OnLost) handler();
    };
    connect(port_, &QSerialPort::readyRead, this, tellData, Qt::QueuedConnection);
    connect(port_, &QSerialPort::errorOccurred, this, tellLoss, Qt::QueuedConnection);
    return true;
}

void TComPort::Close() {
    // port_ is emptied first, so whatever asks during the last writing finds no open port. A
    // second call does nothing.
    const std::unique_ptr<QSerialPort> port(std::exchange(port_, nullptr));
    if (!port) return;
    port->disconnect(this);
    if (port->bytesToWrite() > 0) port->waitForBytesWritten(LastWriteTime);
}

// Also remembered for the next Open, so the rate can be set before there is a port.
void TComPort::SetBaudRate(int rate) {
    baudRate_ = rate;
    if (port_) port_->setBaudRate(rate);
}

void TComPort::Write(const QByteArray& bytes) {
    if (!port_) return;
    port_->write(bytes);
    port_->flush();
}

QByteArray TComPort::Read() {
    return port_ ? port_->readAll() : QByteArray();
}

// --- Plugging ---

static constexpr int LookInterval = 700; // ms

static QStringList DeviceNames() {
    QStringList names;
    for (const TSerialDevice& device : SerialDevices()) names += device.Name;
    return names;
}

// Devices present now count as known, so the handler hears only of later changes.
TSerialWatcher::TSerialWatcher(THandler handler)
    : handler_(std::move(handler)), known_(DeviceNames()) {
    auto* timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &TSerialWatcher::Look, Qt::QueuedConnection);
    timer->start(LookInterval);
}

// Listing the ports takes time and opens the built-in ones. Where devices are files, it is done
// only after their folder has changed: some times, as the system may list a new one a little later.
bool TSerialWatcher::MayHaveChanged() {
    constexpr int LooksAfterChange = 4;
    const QDateTime changed = QFileInfo("/dev").lastModified();
    // Without /dev, as on Windows, or with virtual ports the folder's time says nothing, so each
    // look lists the devices.
    if (!changed.isValid() || !VirtualFolder().isEmpty()) return true;
    // A change allows four looks, this one and three more, which spans about 2.1 s at 700 ms each.
    // A further change starts the count again.
    if (std::exchange(devicesChanged_, changed) != changed) looksLeft_ = LooksAfterChange;
    // Gives the value before it is lowered, which is at least 1 here and so true; at 0 it isn't
    // lowered.
    return looksLeft_ > 0 && looksLeft_--;
}

// Makes the next look list the devices even without a change, and report this name as there
// although it is known, provided it is still listed.
void TSerialWatcher::TellAgain(const QString& name) {
    tellAgain_ += name;
}

void TSerialWatcher::Look() {
    if (!MayHaveChanged() && tellAgain_.isEmpty()) return;
    const QStringList now = DeviceNames();
    const QStringList before = std::exchange(known_, now);
    // Emptied before any handler runs, so names that a handler passes to TellAgain are kept for
    // the next look.
    const QStringList again = std::exchange(tellAgain_, {});
    const QPointer<QObject> self = this; // a handler may delete it
    // A copy, because handler_ goes with the watcher if the call deletes it.
    const THandler handler = handler_;
    // Lost devices are told before new ones, so a port can be given up before another is taken.
    for (const QString& name : before) {
        if (self && !now.contains(name)) handler(name, false);
    }
    for (const QString& name : now) {
        if (self && (!before.contains(name) || again.contains(name))) handler(name, true);
    }
}
