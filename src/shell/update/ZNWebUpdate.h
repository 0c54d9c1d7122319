// Access to the maker's update server, and the state of the last request.
#pragma once

#include <QString>

class QWidget;

struct TWebUpdate {
    // Read from the section "Update" of "defaults.ini". Each value may be empty.
    QString Server;
    QString DomainSuffix; // the part of an address after this text is the path
    QString PublicKey;    // see IsSignedBy

    int HelpIndex = -1; // language for which CheckHelpUpdate has found a newer help file
};
TWebUpdate& WebUpdate();

// The file exists from StartWebUpdate until the update window has read it.
QString GetUpdateInfoFileName();

// Downloads the update information. Shows an error if that fails, unless `quiet` is set.
bool StartWebUpdate(QWidget* owner, bool quiet);
// Call it after StartWebUpdate. Tells the user if there is a newer help file for this language.
bool CheckHelpUpdate(QWidget* owner, int language);

// Returns the path of the file. If the download fails, shows the error and aborts.
QString DownloadWebFile(QWidget* owner, const QString& title, const QString& address,
                        const QString& folder);
