/*
 * Sends mail and tries out an account through libcurl. Connect and Send both start with Begin,
 * which puts server, login and encryption into the shared Transfer, and then add what is their own
 * before they perform it. Connect sorts the outcome into kinds, while Send tells only whether it
 * worked.
 */
#include "platform/SmtpClient.h"

#include "platform/TransferOptions.h"

#include <QUrl>

using namespace std::chrono_literals;

TSmtpClient::TSmtpClient(TSmtpAccount account, const QString& certificateFile)
    : Transfer({.ConnectTimeout = 30s, .ReadTimeout = 120s, .CertificateFile = certificateFile}),
      account_(std::move(account)) {}

void TSmtpClient::Begin() {
    // smtps encrypts from the first byte. With smtp the connection starts plain, and
    // CURLUSESSL_ALL below demands the change to TLS, or the transfer fails.
    const char* const scheme = account_.UseTLS && account_.TLSAtOnce ? "smtps" : "smtp";
    QUrl url;
    url.setScheme(scheme);
    url.setHost(account_.Server.trimmed());
    url.setPort(account_.Port);
    Transfer.Begin(url.host().isEmpty() ? QByteArray() : url.toEncoded(), scheme);
    Transfer.Set(CURLOPT_PROXY, ""); // those of the system speak HTTP
    Transfer.SetLogin(account_.Username, account_.Password);
    if (account_.UseTLS) Transfer.Set(CURLOPT_USE_SSL, static_cast<long>(CURLUSESSL_ALL));
}

TSmtpResult TSmtpClient::Connect() {
    Begin();
    // NOOP changes nothing on the server, so connection, encryption and login are tried without a
    // mail.
    Transfer.Set(CURLOPT_CUSTOMREQUEST, "NOOP");
    Transfer.Set(CURLOPT_NOBODY, 1L);
    const int result = Transfer.Perform();
    // Asked before the switch, which has no case for certificates.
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
    Begin();
    QByteArray to = message.To.Address.toUtf8();
    // A list of one, made on the stack. libcurl doesn't copy lists, so this and the address in it
    // must last until Perform returns.
    curl_slist recipients{to.data(), nullptr};
    Transfer.Set(CURLOPT_MAIL_FROM, message.From.Address.toUtf8().constData());
    Transfer.Set(CURLOPT_MAIL_RCPT, &recipients);
    Transfer.SetUpload(message.Encoded());
    return Transfer.Perform() == CURLE_OK;
}
