/*
 * Runs a serial line by way of Qt's port and lists the ports that Qt finds. OpenSerialLine hands
 * out a line only when its port could be opened; from then on the line passes arriving data and
 * the loss of the device on through Tell. Destroying the line closes it, after a short wait for
 * bytes that are still to go out.
 */
#include "platform/SerialLine.h"

#include <QFileInfo>
#include <QSerialPort>
#include <QSerialPortInfo>

QList<TSerialDevice> SystemDevices() {
    QList<TSerialDevice> devices;
    for (const QSerialPortInfo& port : QSerialPortInfo::availablePorts()) {
        devices.append({port.portName(), port.systemLocation(), port.description(),
                        port.manufacturer(), port.serialNumber(), port.vendorIdentifier(),
                        port.productIdentifier()});
    }
    return devices;
}

// Devices are entries in /dev, so one that comes or goes changes the time of that folder.
QDateTime SystemDevicesChanged() {
    return QFileInfo("/dev").lastModified();
}

namespace {

class TQtLine final : public TSerialLine {
public:
    TQtLine(const QString& location, int baudRate) : port_(location) {
        port_.setBaudRate(baudRate);
        // The port stays closed and nothing is connected; OpenSerialLine finds out through IsOpen.
        if (!port_.open(QIODevice::ReadWrite)) return;
        port_.clear(QSerialPort::Input);
        connect(&port_, &QSerialPort::readyRead, this, [this] { Tell(&TSerialLine::OnData); });
        connect(&port_, &QSerialPort::errorOccurred, this,
                [this](QSerialPort::SerialPortError error) {
                    // Other errors, such as a timeout, don't mean that the device is gone, so the
                    // line stays in use.
                    if (error == QSerialPort::ResourceError || error == QSerialPort::ReadError ||
                        error == QSerialPort::WriteError) {
                        Tell(&TSerialLine::OnLost);
                    }
                });
    }
    ~TQtLine() override {
        // Comes before the wait, during which the port may still send signals to an object that is
        // already being destroyed.
        port_.disconnect(this);
        if (port_.bytesToWrite() > 0) port_.waitForBytesWritten(LastWriteTime);
    }

    bool IsOpen() const { return port_.isOpen(); }
    void SetBaudRate(int rate) override { port_.setBaudRate(rate); }
    void Write(const QByteArray& bytes) override {
        port_.write(bytes);
        port_.flush();
    }
    QByteArray Read() override { return port_.readAll(); }

private:
    QSerialPort port_;
};

} // namespace

std::unique_ptr<TSerialLine> OpenSerialLine(const QString& location, int baudRate) {
    auto line = std::make_unique<TQtLine>(location, baudRate);
    return line->IsOpen() ? std::move(line) : nullptr;
}
