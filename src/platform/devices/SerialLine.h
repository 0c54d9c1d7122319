// An open serial device: what TComPort takes from the file of the one system.
#pragma once

#include "platform/devices/SerialPort.h"

QList<TSerialDevice> SystemDevices();
QDateTime SystemDevicesChanged(); // last; invalid when it can't be known

// What was written goes out before it is closed, as far as the device takes it soon.
class TSerialLine : public QObject {
public:
    virtual void SetBaudRate(int rate) = 0;
    virtual void Write(const QByteArray& bytes) = 0;
    virtual QByteArray Read() = 0;

    std::function<void()> OnData, OnLost;

protected:
    // By way of the event loop: a handler may open a box, wait for an answer or close the line.
    void Tell(const std::function<void()> TSerialLine::*handler);

    static constexpr int LastWriteTime = 200; // ms
};

// Null when the device is missing or in use.
std::unique_ptr<TSerialLine> OpenSerialLine(const QString& location, int baudRate);
