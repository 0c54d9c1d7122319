// A small FTP server with its files in memory. Supports only passive transfers.
#pragma once

#include "support/platform/TestServer.h"

#include <QMap>

class TFtpServer : public TTestServer {
public:
    TFtpServer();

    QString Username = "club", Password = "secret";
    QStringList Folders{"/", "/www"};
    QMap<QString, QByteArray> Files; // by full path: "/www/Liste.html"
    QStringList Commands;            // in order; "TLS " precedes encrypted ones

    // Gets each command first ("STOR Liste.html") and may return a reply ("550 No"). If the result
    // is empty, the server replies; if it is NoAnswer, nobody does.
    std::function<QByteArray(const QString& command)> OnCommand;
    static constexpr char NoAnswer[] = "-";
    // Called when an upload begins to arrive. If set, the server stops reading.
    std::function<void()> OnStall;
    std::chrono::milliseconds ConfirmsAfter{0}; // as if the end of a file arrived late
    // Breaks both connections after this many bytes of an upload; -1 never does.
    int BreaksAfter = -1;

private:
    class TSession;
};
