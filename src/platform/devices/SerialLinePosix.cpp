#include "platform/devices/SerialLine.h"

#include <QFileInfo>
#include <QSerialPort>
#include <QSerialPortInfo>
#include <QTimer>

#include <poll.h>

QList<TSerialDevice> SystemDevices() {
    QList<TSerialDevice> devices;
    for (const QSerialPortInfo& port : QSerialPortInfo::availablePorts()) {
        devices.append({port.portName(), port.systemLocation(), port.description(),
                        port.manufacturer(), port.serialNumber(), port.vendorIdentifier(),
                        port.productIdentifier()});
    }
    return devices;
}

QDateTime SystemDevicesChangeTime() {
    return QFileInfo("/dev").lastModified();
}

namespace {

class TQtLine final : public TSerialLine {
public:
    TQtLine(const QString& location, int baudRate) : port_(location) {
        port_.setBaudRate(baudRate);
        if (!port_.open(QIODevice::ReadWrite)) return;
        port_.clear(QSerialPort::Input);
        connect(&port_, &QSerialPort::readyRead, this,
                [this] { CallHandlerLater(&TSerialLine::OnData); });
        connect(&port_, &QSerialPort::errorOccurred, this,
                [this](QSerialPort::SerialPortError error) {
                    if (error == QSerialPort::ResourceError || error == QSerialPort::ReadError ||
                        error == QSerialPort::WriteError) {
                        CallHandlerLater(&TSerialLine::OnLost);
                    }
                });
        connect(&look_, &QTimer::timeout, this, [this] {
            if (IsHungUp()) CallHandlerLater(&TSerialLine::OnLost);
        });
        look_.start(LookInterval);
    }
    ~TQtLine() override {
        port_.disconnect(this);
        if (port_.bytesToWrite() > 0) port_.waitForBytesWritten(LastWriteTimeout);
    }

    bool IsOpen() const { return port_.isOpen(); }
    void SetBaudRate(int rate) override { port_.setBaudRate(rate); }
    void Write(const QByteArray& bytes) override {
        port_.write(bytes);
        port_.flush();
    }
    QByteArray Read() override { return port_.readAll(); }

private:
    // Returns whether the device was pulled out, which Qt 6.8 doesn't report.
    bool IsHungUp() const {
        pollfd port = {.fd = port_.handle(), .events = 0, .revents = 0};
        return poll(&port, 1, 0) > 0;
    }

    static constexpr int LookInterval = 300; // ms
    QSerialPort port_;
    QTimer look_;
};

} // namespace

std::unique_ptr<TSerialLine> OpenSerialLine(const QString& location, int baudRate) {
    auto line = std::make_unique<TQtLine>(location, baudRate);
    return line->IsOpen() ? std::move(line) : nullptr;
}
