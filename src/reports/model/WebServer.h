// The web server and folder to which an output's files are uploaded.
#pragma once

#include <QString>

struct TWebServer {
    QString Servername;
    QString HostDirname; // folder on the server
    QString Username;
    QString Password;
    bool UseSSL = false;

    // Returns the value for a layout file. The password is encrypted for the current user.
    QString WritetoIniString() const;
    // An empty text changes nothing. If the current user can't decrypt the password, it becomes
    // empty.
    bool ReadFromIniString(const QString& text);

    bool operator==(const TWebServer&) const = default;
};
