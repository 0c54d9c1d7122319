#include "platform/network/SmtpClient.h"

#include "platform/network/TransferOptions.h"

#include <QRegularExpression>
#include <QUrl>

using namespace std::chrono_literals;

TSmtpClient::TSmtpClient(TSmtpAccount account, const QString& certificateFile)
    : Transfer({.ConnectTimeout = 30s, .ReadTimeout = 120s, .CertificateFile = certificateFile}),
      account_(std::move(account)) {}

size_t TSmtpClient::ReceiveReply(char* text, size_t size, size_t count, void* self) noexcept {
    static_cast<TSmtpClient*>(self)->replies_.append(text, static_cast<qsizetype>(size * count));
    return size * count;
}

void TSmtpClient::PrepareRequest() {
    const char* const scheme = account_.UseTLS && account_.TLSAtOnce ? "smtps" : "smtp";
    QUrl url;
    url.setScheme(scheme);
    url.setHost(account_.Server.trimmed());
    url.setPort(account_.Port);
    // libcurl sends the path as the PC's name in its greeting. Some servers refuse names like
    // "PC_BÜRO".
    static const QRegularExpression refused("[^A-Za-z0-9.-]");
    url.setPath('/' + QString(account_.PCName).replace(refused, "x"));
    Transfer.PrepareRequest(url.host().isEmpty() ? QByteArray() : url.toEncoded(), scheme);
    replies_.clear();
    Transfer.Set(CURLOPT_HEADERFUNCTION, ReceiveReply);
    Transfer.Set(CURLOPT_HEADERDATA, this);
    Transfer.Set(CURLOPT_PROXY, ""); // the system's proxies support only HTTP
    Transfer.SetLogin(account_.Username, account_.Password);
    if (account_.UseTLS) Transfer.Set(CURLOPT_USE_SSL, static_cast<long>(CURLUSESSL_ALL));
}

TSmtpResult TSmtpClient::Connect() {
    PrepareRequest();
    Transfer.Set(CURLOPT_CUSTOMREQUEST, "NOOP");
    Transfer.Set(CURLOPT_NOBODY, 1L);
    const int result = Transfer.PerformAndGetCurlCode();
    if (TTransfer::IsCertificateError(result)) return smtpUntrusted;
    switch (result) {
    case CURLE_OK:
        return smtpOK;
    case CURLE_USE_SSL_FAILED:
    case CURLE_SSL_CONNECT_ERROR:
        return smtpNoTLS;
    case CURLE_LOGIN_DENIED:
    case CURLE_REMOTE_ACCESS_DENIED:
    case CURLE_WEIRD_SERVER_REPLY:
        return smtpRefused;
    default:
        return smtpUnreachable;
    }
}

bool TSmtpClient::Send(const TMailMessage& message) {
    if (!message.From.IsValid() || !message.To.IsValid()) return false;
    PrepareRequest();
    QByteArray to = message.To.Address.toUtf8();
    curl_slist recipients{to.data(), nullptr};
    Transfer.Set(CURLOPT_MAIL_FROM, message.From.Address.toUtf8().constData());
    Transfer.Set(CURLOPT_MAIL_RCPT, &recipients);
    Transfer.SetUpload(message.Encoded());
    return Transfer.PerformAndGetCurlCode() == CURLE_OK;
}

// Finds the last refusal, whose code begins with 4 or 5. The server's goodbye may follow it.
QString TSmtpClient::Reason() const {
    static const QRegularExpression refusal("^[45]\\d\\d[ -]");
    const QStringList lines = QString::fromUtf8(replies_).split("\r\n").filter(refusal);
    if (lines.isEmpty()) return Transfer.ErrorText();
    QStringList texts{lines.last()};
    for (qsizetype i = lines.size() - 2; i >= 0 && lines[i][3] == '-'; --i) texts.prepend(lines[i]);
    return texts.join(' ').simplified();
}
