// A small FTP server with its files in memory. It knows only passive transfers.
#pragma once

#include "support/platform/TestServer.h"

#include <QMap>

class TFtpServer : public TTestServer {
public:
    TFtpServer();

    QString Username = "club", Password = "secret";
    QStringList Folders{"/", "/www"};
    QMap<QString, QByteArray> Files; // by their whole paths: "/www/Liste.html"
    QStringList Commands;            // as they came; those under TLS with "TLS " in front

    // Sees each command first, "STOR Liste.html", and may answer it: "550 No". An empty answer
    // leaves it to the server, and NoAnswer is silence.
    std::function<QByteArray(const QString& command)> OnCommand;
    static constexpr char NoAnswer[] = "-";
    // An upload has begun to arrive. With a handler the server reads no further.
    std::function<void()> OnStall;
    // So many bytes of an upload arrive, and then both its connections break. -1: all do.
    int BreaksAfter = -1;

private:
    class TSession;
};
