#include "platform/network/FtpClient.h"

#include "platform/files/Files.h"
#include "platform/network/TransferOptions.h"

#include <QUrl>

namespace {

constexpr std::chrono::milliseconds ReadTimeout{6000};
constexpr int FirstRefusal = 400; // of the server's replies

// Without a slash at its end; empty for what is no server's name.
QByteArray ServerUrl(const QString& server) {
    const QString name = server.trimmed();
    const QUrl given(name.contains("://") ? name : "ftp://" + name);
    if (!given.isValid() || given.host().isEmpty() || given.path().size() > 1) return {};
    QUrl url;
    url.setScheme("ftp");
    url.setHost(given.host());
    url.setPort(given.port());
    return url.toEncoded();
}

// With a slash at its end. The one behind the server's name doesn't count as the root.
QByteArray FolderPath(const QString& folder) {
    QByteArray path = QUrl::toPercentEncoding(WithSlash(folder.trimmed()), "/");
    if (path.startsWith('/')) path.replace(0, 1, "%2F");
    return path;
}

// They would end a command and begin another.
bool HasControls(const QString& name) {
    return std::ranges::any_of(name, [](QChar c) { return c < ' ' || c == QChar(0x7F); });
}

// Commands as the library takes them: it goes on after the failure of one with "*" in front.
class TFtpCommands {
public:
    explicit TFtpCommands(const QStringList& commands) {
        for (const QString& command : commands)
            list_ = curl_slist_append(list_, command.toUtf8().constData());
    }
    ~TFtpCommands() { curl_slist_free_all(list_); }
    TFtpCommands(const TFtpCommands&) = delete;

    curl_slist* List() const { return list_; }

private:
    curl_slist* list_ = nullptr;
};

} // namespace

TFtpClient::TFtpClient(TFtpAccount account, const QString& certificateFile)
    : Transfer({.ReadTimeout = ReadTimeout, .CertificateFile = certificateFile}),
      account_(std::move(account)) {}

void TFtpClient::Begin(const QString& name) {
    const QByteArray server = ServerUrl(account_.Server);
    const QByteArray path = '/' + FolderPath(account_.Folder) + QUrl::toPercentEncoding(name);
    Transfer.Begin(server.isEmpty() ? server : server + path, "ftp");
    Transfer.Set(CURLOPT_PROXY, ""); // those of the system speak HTTP
    Transfer.Set(CURLOPT_FTP_FILEMETHOD, static_cast<long>(CURLFTPMETHOD_SINGLECWD));
    if (!account_.Username.isEmpty()) Transfer.SetLogin(account_.Username, account_.Password);
    if (!account_.UseTLS) return;
    Transfer.Set(CURLOPT_USE_SSL, static_cast<long>(CURLUSESSL_ALL));
    Transfer.Set(CURLOPT_FTPSSLAUTH, static_cast<long>(CURLFTPAUTH_TLS));
    // With 1.3 the library leaves the session tickets of an upload's connection unread. Closing it
    // then cuts the end off longer files, and servers that insist on a resumed session refuse every
    // second file.
    if (needsNewestTLS_) return;
    Transfer.Set(CURLOPT_SSLVERSION, long{CURL_SSLVERSION_TLSv1_2} | CURL_SSLVERSION_MAX_TLSv1_2);
}

TFtpResult TFtpClient::EnterFolder(bool create) {
    Begin({});
    Transfer.Set(CURLOPT_NOBODY, 1L);
    if (create) {
        Transfer.Set(CURLOPT_FTP_CREATE_MISSING_DIRS, static_cast<long>(CURLFTP_CREATE_DIR));
        // One by one: servers make no folder in one that is missing too.
        Transfer.Set(CURLOPT_FTP_FILEMETHOD, static_cast<long>(CURLFTPMETHOD_MULTICWD));
    }
    const int result = Transfer.Perform();
    if (result == CURLE_OK) return ftpOK;
    if (result == CURLE_SSL_CONNECT_ERROR && !std::exchange(needsNewestTLS_, true)) {
        return EnterFolder(create);
    }
    if (result == CURLE_REMOTE_ACCESS_DENIED) return create ? ftpNotCreated : ftpNoFolder;
    if (TTransfer::IsCertificateError(result)) return ftpUntrusted;
    if (result == CURLE_USE_SSL_FAILED || result == CURLE_SSL_CONNECT_ERROR) return ftpNoTLS;
    const bool refused = result == CURLE_LOGIN_DENIED || Transfer.ResponseCode() >= FirstRefusal;
    return refused ? ftpRefused : ftpUnreachable;
}

TFtpResult TFtpClient::Connect() {
    return EnterFolder(false);
}

TFtpResult TFtpClient::CreateFolder() {
    return EnterFolder(true);
}

// The commands follow a successful upload.
int TFtpClient::Upload(const QString& name, const QByteArray& content,
                       const QStringList& commands) {
    Begin(name);
    Transfer.SetUpload(content);
    const TFtpCommands after(commands);
    Transfer.Set(CURLOPT_POSTQUOTE, after.List());
    return Transfer.Perform();
}

bool TFtpClient::Put(const QString& name, const QByteArray& content) {
    if (HasControls(name)) return false;
    const QString whileSent = name + ".tmp";
    if (canRename_) {
        const int result = Upload(whileSent, content, {"RNFR " + whileSent, "RNTO " + name});
        const bool isRefused = result == CURLE_UPLOAD_FAILED || result == CURLE_QUOTE_ERROR ||
                               result == CURLE_REMOTE_ACCESS_DENIED;
        if (!isRefused) return result == CURLE_OK;
        canRename_ = false;
    }
    return Upload(name, content, {"*DELE " + whileSent}) == CURLE_OK;
}

std::optional<QByteArray> TFtpClient::Get(const QString& name) {
    Begin(name);
    if (Transfer.Perform() != CURLE_OK) return std::nullopt;
    return Transfer.Received;
}
