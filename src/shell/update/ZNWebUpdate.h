// The maker's update server: what it is asked, and what is known of its answer.
#pragma once

#include <QString>

class QWidget;

struct TWebUpdate {
    // From the section "Update" of "defaults.ini"; each may be empty.
    QString Server;
    QString DomainSuffix; // what follows it in an address is the path
    QString PublicKey;    // see IsSignedBy

    int HelpIndex = -1; // the language whose newer help file CheckHelpUpdate has found
};
TWebUpdate& WebUpdate();

// It is there from StartWebUpdate until the update window has read it.
QString GetUpdateInfoFile();

// Fetches the update information. A failure is told unless it is quiet.
bool StartWebUpdate(QWidget* owner, bool quiet);
// After that: is there a newer help file of this language? If so the user is told.
bool CheckHelpUpdate(QWidget* owner, int language);

// Into the folder, under the last part of the address; returns that file. A failure is told and
// aborts.
QString DownloadWebFile(QWidget* owner, const QString& title, const QString& address,
                        const QString& folder);
