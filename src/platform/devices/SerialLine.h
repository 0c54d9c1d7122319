// An open serial device, implemented for each system. TComPort uses it.
#pragma once

#include "platform/devices/SerialPort.h"

QList<TSerialDevice> SystemDevices();
QDateTime SystemDevicesChangeTime(); // time of the last change; invalid if unknown

// The destructor sends what was written, if the device accepts it soon.
class TSerialLine : public QObject {
public:
    virtual void SetBaudRate(int rate) = 0;
    virtual void Write(const QByteArray& bytes) = 0;
    virtual QByteArray Read() = 0;

    std::function<void()> OnData, OnLost;

protected:
    // Calls the handler through the event loop, since it may show a dialog, wait or close the line.
    void CallHandlerLater(const std::function<void()> TSerialLine::*handler);

    static constexpr int LastWriteTimeout = 200; // ms, for sending the remaining data
};

// Returns nullptr if the device is missing or in use.
std::unique_ptr<TSerialLine> OpenSerialLine(const QString& location, int baudRate);
