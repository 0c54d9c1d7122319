#include "reports/upload/FtpUpload.h"

#include "framework/basics/ZNML.h"
#include "framework/config/CertificateFile.h"
#include "platform/files/Files.h"
#include "reports/model/WebServer.h"

#include <QFileInfo>

TFtpClient CreateFtpClient(const TWebServer& server) {
    return {
        {server.Servername, server.HostDirname, server.Username, server.Password, server.UseSSL},
        GetCertificateFile()};
}

QString ConnectFailureText(TFtpResult result) {
    switch (result) {
    case ftpRefused:
        return MLText("Zugang zum Web-Server verweigert");
    case ftpNoFolder:
        return MLText("Ziel-Verzeichnis nicht gefunden");
    case ftpNotCreated:
        return MLText("Ziel-Verzeichnis konnte nicht angelegt werden");
    case ftpNoTLS:
        return MLText("Der Server bietet nicht, was 'Sichere Verbindung (SSL/TLS)' verlangt.");
    case ftpUntrusted:
        return UntrustedServerText();
    default:
        return MLText("Web-Server nicht gefunden");
    }
}

bool UploadFile(TFtpClient& ftp, const QString& fileName) {
    try {
        return ftp.UploadFile(QFileInfo(fileName).fileName(), ReadWholeFile(fileName));
    } catch (const EFileError& error) {
        qWarning() << error.what();
        return false;
    }
}
