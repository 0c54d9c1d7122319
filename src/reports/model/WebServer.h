// Where the files of an output are uploaded to.
#pragma once

#include <QString>

struct TWebServer {
    QString Servername;
    QString HostDirname; // folder on the server
    QString Username;
    QString Password;
    bool UseSSL = false;

    // One value of a layout file, with the password under the user's key.
    QString WritetoIniString() const;
    // An empty text leaves everything as it is. A password that this user can't decipher is empty.
    bool ReadFromIniString(const QString& text);

    bool operator==(const TWebServer&) const = default;
};
