// Transfers files to and from one folder of an FTP server, in passive and binary mode. If UseTLS is
// set, encrypts the login and all data (explicit FTPS), and refuses servers without TLS.
//
// The calls block, like those of TTransfer.
#pragma once

#include "platform/network/Transfer.h"

#include <QStringList>

struct TFtpAccount {
    QString Server; // "example.org", "ftp://example.org:2121"
    QString Folder; // relative to the user's own folder, or to the server's root with "/" in front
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

    // Both log in and enter the folder.
    TFtpResult Connect();
    TFtpResult ConnectAndEnsureFolder();

    // Replaces a file in the folder. Uploads it under a temporary name and renames it when
    // complete, so that a broken connection leaves the old file. If the server refuses this,
    // overwrites the old file directly.
    bool UploadFile(const QString& name, const QByteArray& content);
    std::optional<QByteArray> DownloadFile(const QString& name);

private:
    void PrepareRequest(const QString& name);
    // Runs the commands only if the upload succeeds.
    int UploadAndGetCurlCode(const QString& name, const QByteArray& content,
                             const QStringList& commandsAfterwards);
    TFtpResult ConnectAndEnterFolder(bool create);

    const TFtpAccount account_;
    bool needsNewestTLS_ = false; // the server has refused TLS 1.2
    bool canRename_ = true;       // false if the server has refused temporary names
};
