// The device's end of a simulated serial cable, on a pseudo terminal.
//
// The program finds the port by its name in the folder QV_SERIAL_PORTS. If that isn't set, the
// first port creates a temporary folder.
#pragma once

#include <QSocketNotifier>
#include <QTimer>

#include <functional>
#include <memory>

class TSimPort : public QObject {
public:
    explicit TSimPort(QString name); // is plugged in at once
    ~TSimPort() override;

    const QString& Name() const { return name_; }
    void Plug();
    void Unplug();

    int BaudRate() const; // as set by the program
    void Write(const QByteArray& bytes);
    std::function<void(const QByteArray& bytes)> OnData;

private:
    QString Link() const;
    void Read();

    QString name_;
    int device_ = -1;
    int terminal_ = -1; // kept open, else the line hangs up when the program closes it
    std::unique_ptr<QSocketNotifier> readable_, writable_;
    QByteArray output_;
    QTimer release_;
};
