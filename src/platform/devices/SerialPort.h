// Serial ports, always with eight data bits, no parity, one stop bit and no flow control.
//
// Where the environment variable QV_SERIAL_PORTS names a folder, its entries are the ports instead
// of the system's: links to pseudo terminals, behind which simulated devices stand.
//
// Handlers are called by Qt and must not raise.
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
    QString Name;     // "COM3", "ttyUSB0": what people choose and settings files hold
    QString Location; // where the system has it
    QString Description, Manufacturer, SerialNumber;
    int VendorId = 0, ProductId = 0; // 0 unless it is on USB
    bool IsVirtual = false;          // from QV_SERIAL_PORTS: it may stand for any device
};

QList<TSerialDevice> SerialDevices(); // by name, "COM2" before "COM10"
bool IsComPortName(const QString& name);

class TComPort : public QObject {
public:
    TComPort();
    ~TComPort() override;

    // False when there is no such device or somebody else has it. What came before is dropped.
    bool Open(const QString& name);
    void Close(); // what was written goes out first
    bool IsOpen() const { return line_ != nullptr; }

    int BaudRate() const { return baudRate_; }
    void SetBaudRate(int rate); // also while it is open

    void Write(const QByteArray& bytes); // nothing while it is closed
    QByteArray Read();                   // what has come; doesn't wait

    std::function<void()> OnData;
    std::function<void()> OnLost; // the device is gone, and the port closed

private:
    std::unique_ptr<TSerialLine> line_;
    int baudRate_ = 38400;
};

// Tells of devices that are plugged in or pulled out, within a second.
class TSerialWatcher : public QObject {
public:
    using THandler = std::function<void(const QString& name, bool arrived)>;
    explicit TSerialWatcher(THandler handler);

    // If it is there at the next look, that tells of it as if it had just been plugged in.
    void TellAgain(const QString& name);

private:
    bool MayHaveChanged();
    void Look();

    THandler handler_;
    QStringList known_, tellAgain_;
    QDateTime devicesChanged_;
    int looksLeft_ = 0;
};
