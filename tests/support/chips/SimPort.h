// The device's end of a serial cable, on a pseudo terminal.
//
// The program finds it under its name in the folder QV_SERIAL_PORTS. Where that isn't set, the
// first port makes a folder for this process.
#pragma once

#include <QSocketNotifier>
#include <QTimer>

#include <functional>
#include <memory>

class TSimPort : public QObject {
public:
    explicit TSimPort(QString name); // plugged in
    ~TSimPort() override;

    const QString& Name() const { return name_; }
    void Plug();
    void Unplug();

    int BaudRate() const; // that the program has set
    void Write(const QByteArray& bytes);
    std::function<void(const QByteArray& bytes)> OnData;

private:
    QString Link() const;
    void Read();

    QString name_;
    int device_ = -1;
    int terminal_ = -1; // held open: else the line hangs up whenever the program closes it
    std::unique_ptr<QSocketNotifier> readable_, writable_;
    QByteArray output_;
    QTimer release_;
};
