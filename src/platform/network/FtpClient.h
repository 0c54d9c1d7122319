// Files to and from one folder of an FTP server: passive and binary. With TLS the connection is
// upgraded before the login and the data are protected too; a server that can't do so is refused.
//
// The calls block, as those of TTransfer do.
#pragma once

#include "platform/network/Transfer.h"

#include <QStringList>

struct TFtpAccount {
    QString Server; // "example.org", "example.org:2121"; "ftp://" may stand in front
    QString Folder; // from the server's root with "/" in front, else from the user's own
    QString Username, Password;
    bool UseTLS = false;
};

enum TFtpResult {
    ftpOK = 0,
    ftpRefused = 2,
    ftpNoFolder = 3,
    ftpUnreachable = 4,
    ftpNotCreated = 5, // the folder
    ftpUntrusted = 6,  // the server's certificate
    ftpNoTLS = 7,
};

class TFtpClient {
public:
    TFtpClient(TFtpAccount account, const QString& certificateFile);

    TTransfer Transfer; // for progress, cancelling and closing

    // Log in and enter the folder.
    TFtpResult Connect();
    TFtpResult CreateFolder();

    // The name is that of a file in the folder, which is replaced. It goes up under another one and
    // gets its own when it is whole, so that a connection that breaks leaves the old file. Where
    // the server refuses that, the file itself is overwritten.
    bool Put(const QString& name, const QByteArray& content);
    std::optional<QByteArray> Get(const QString& name);

private:
    void Begin(const QString& name);
    int Upload(const QString& name, const QByteArray& content, const QStringList& commands);
    TFtpResult EnterFolder(bool create);

    const TFtpAccount account_;
    bool needsNewestTLS_ = false; // the server has turned 1.2 down
    bool canRename_ = true;       // as far as is known
};
