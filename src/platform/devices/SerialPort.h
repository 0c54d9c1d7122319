// Serial ports, always with eight data bits, no parity, one stop bit and no flow control.
//
// If the environment variable QV_SERIAL_PORTS names a folder, its links to pseudo terminals of
// simulated devices replace the system's ports.
//
// Handlers are called by Qt and must not throw.
#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QList>
#include <QObject>
#include <QStringList>

#include <array>
#include <functional>
#include <memory>

class TSerialLine;

constexpr std::array<int, 7> BaudRates{1200, 2400, 4800, 9600, 19200, 38400, 115200};

struct TSerialDevice {
    QString Name;     // "COM3", "ttyUSB0": shown to users and stored in settings
    QString Location; // the system's path of the device
    QString Description, Manufacturer, SerialNumber;
    int VendorId = 0, ProductId = 0; // 0 unless it is a USB device
    bool IsVirtual = false;          // from QV_SERIAL_PORTS; may stand for any device
};

QList<TSerialDevice> SerialDevices(); // sorted by name, "COM2" before "COM10"
bool IsComPortName(const QString& name);

class TComPort : public QObject {
public:
    TComPort();
    ~TComPort() override;

    // Returns false if the device is missing or in use. Discards data that arrived before.
    bool Open(const QString& name);
    void Close(); // first sends what was written
    bool IsOpen() const { return line_ != nullptr; }

    int BaudRate() const { return baudRate_; }
    void SetBaudRate(int rate); // also while the port is open

    void Write(const QByteArray& bytes); // does nothing while the port is closed
    QByteArray Read();                   // returns the data that has arrived, without waiting

    std::function<void()> OnData;
    std::function<void()> OnLost; // called when the device has gone; the port is closed

private:
    std::unique_ptr<TSerialLine> line_;
    int baudRate_ = 38400;
};

// Reports devices that are plugged in or pulled out, within a second.
class TSerialWatcher : public QObject {
public:
    using THandler = std::function<void(const QString& name, bool arrived)>;
    explicit TSerialWatcher(THandler handler);

    // If the device exists at the next check, reports it as newly plugged in.
    void ReportAgainAtNextCheck(const QString& name);

private:
    bool MayHaveChanged();
    void ReportDeviceChanges();

    THandler handler_;
    QStringList known_, reportAgain_;
    QDateTime devicesChanged_;
    int looksLeft_ = 0;
};
