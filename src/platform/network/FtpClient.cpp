#include "platform/network/FtpClient.h"

#include "platform/files/Files.h"
#include "platform/network/TransferOptions.h"

#include <QUrl>

namespace {

constexpr std::chrono::milliseconds ReadTimeout{6000};
// In seconds. On a slow line the end of a file arrives long after the system has taken it.
constexpr long UploadTimeout = 60;
constexpr int FirstRefusal = 400; // replies from this code on are errors

// Returns the URL without a slash at its end. Empty if the server's name is invalid.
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

// Adds a slash at the end. Encodes a slash at the beginning, since a plain one means the login
// folder, not the root.
QByteArray EncodeFolder(const QString& folder) {
    QByteArray path = QUrl::toPercentEncoding(WithSlash(folder.trimmed()), "/");
    if (path.startsWith('/')) path.replace(0, 1, "%2F");
    return path;
}

// A name with control characters could end an FTP command and begin another one.
bool HasControlChars(const QString& name) {
    return std::ranges::any_of(name, [](QChar c) { return c < ' ' || c == QChar(0x7F); });
}

// A list of commands for libcurl. If a command with "*" in front fails, libcurl continues.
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

// libcurl calls this before each upload, after logging in. If the option were set earlier, Close()
// would also wait this long for a silent server, even after Cancel().
int ProlongTimeout(void* transfer, char*, char*, int, int) noexcept {
    static_cast<TTransfer*>(transfer)->Set(CURLOPT_SERVER_RESPONSE_TIMEOUT, UploadTimeout);
    return CURL_PREREQFUNC_OK;
}

} // namespace

TFtpClient::TFtpClient(TFtpAccount account, const QString& certificateFile)
    : Transfer({.ReadTimeout = ReadTimeout, .CertificateFile = certificateFile}),
      account_(std::move(account)) {}

void TFtpClient::PrepareRequest(const QString& name) {
    const QByteArray server = ServerUrl(account_.Server);
    const QByteArray path = '/' + EncodeFolder(account_.Folder) + QUrl::toPercentEncoding(name);
    Transfer.PrepareRequest(server.isEmpty() ? server : server + path, "ftp");
    Transfer.Set(CURLOPT_PROXY, ""); // the system's proxies support only HTTP
    Transfer.Set(CURLOPT_FTP_FILEMETHOD, static_cast<long>(CURLFTPMETHOD_SINGLECWD));
    if (!account_.Username.isEmpty()) Transfer.SetLogin(account_.Username, account_.Password);
    if (!account_.UseTLS) return;
    Transfer.Set(CURLOPT_USE_SSL, static_cast<long>(CURLUSESSL_ALL));
    Transfer.Set(CURLOPT_FTPSSLAUTH, static_cast<long>(CURLFTPAUTH_TLS));
    // Uses TLS 1.2 unless the server refuses it. With TLS 1.3, libcurl doesn't read the session
    // tickets of an upload: longer files lose their end, and servers that insist on a resumed
    // session refuse every second file.
    if (needsNewestTLS_) return;
    Transfer.Set(CURLOPT_SSLVERSION, long{CURL_SSLVERSION_TLSv1_2} | CURL_SSLVERSION_MAX_TLSv1_2);
}

TFtpResult TFtpClient::ConnectAndEnterFolder(bool create) {
    PrepareRequest({});
    Transfer.Set(CURLOPT_NOBODY, 1L);
    if (create) {
        Transfer.Set(CURLOPT_FTP_CREATE_MISSING_DIRS, static_cast<long>(CURLFTP_CREATE_DIR));
        // Creates the folders one by one, since servers don't create a folder in a missing one.
        Transfer.Set(CURLOPT_FTP_FILEMETHOD, static_cast<long>(CURLFTPMETHOD_MULTICWD));
    }
    const int result = Transfer.PerformAndGetCurlCode();
    if (result == CURLE_OK) return ftpOK;
    if (result == CURLE_SSL_CONNECT_ERROR && !std::exchange(needsNewestTLS_, true)) {
        return ConnectAndEnterFolder(create);
    }
    if (result == CURLE_REMOTE_ACCESS_DENIED) return create ? ftpNotCreated : ftpNoFolder;
    if (TTransfer::IsCertificateError(result)) return ftpUntrusted;
    if (result == CURLE_USE_SSL_FAILED || result == CURLE_SSL_CONNECT_ERROR) return ftpNoTLS;
    const bool refused = result == CURLE_LOGIN_DENIED || Transfer.ResponseCode() >= FirstRefusal;
    return refused ? ftpRefused : ftpUnreachable;
}

TFtpResult TFtpClient::Connect() {
    return ConnectAndEnterFolder(false);
}

TFtpResult TFtpClient::ConnectAndEnsureFolder() {
    return ConnectAndEnterFolder(true);
}

int TFtpClient::UploadAndGetCurlCode(const QString& name, const QByteArray& content,
                                     const QStringList& commandsAfterwards) {
    PrepareRequest(name);
    Transfer.SetUpload(content);
    Transfer.Set(CURLOPT_PREREQFUNCTION, ProlongTimeout);
    Transfer.Set(CURLOPT_PREREQDATA, &Transfer);
    Transfer.Set(CURLOPT_LOW_SPEED_TIME, UploadTimeout);
    const TFtpCommands after(commandsAfterwards);
    Transfer.Set(CURLOPT_POSTQUOTE, after.List());
    return Transfer.PerformAndGetCurlCode();
}

bool TFtpClient::UploadFile(const QString& name, const QByteArray& content) {
    if (HasControlChars(name)) return false;
    const QString temporaryName = name + ".tmp";
    if (canRename_) {
        const int result =
            UploadAndGetCurlCode(temporaryName, content, {"RNFR " + temporaryName, "RNTO " + name});
        const bool isRefused = result == CURLE_UPLOAD_FAILED || result == CURLE_QUOTE_ERROR ||
                               result == CURLE_REMOTE_ACCESS_DENIED;
        if (!isRefused) return result == CURLE_OK;
        canRename_ = false;
    }
    return UploadAndGetCurlCode(name, content, {"*DELE " + temporaryName}) == CURLE_OK;
}

std::optional<QByteArray> TFtpClient::DownloadFile(const QString& name) {
    PrepareRequest(name);
    if (Transfer.PerformAndGetCurlCode() != CURLE_OK) return std::nullopt;
    return Transfer.Received;
}
