// Sends e-mails through one server over one connection. If a message is refused, the next one needs
// a new connection. With TLS, only the greeting is sent unencrypted, and a server that doesn't
// support TLS is refused.
//
// The calls block, like those of TTransfer.
#pragma once

#include "platform/network/MailMessage.h"
#include "platform/network/Transfer.h"

#include <QSysInfo>

struct TSmtpAccount {
    static constexpr int TLSPort = 465; // encrypted from the first byte; other ports are upgraded

    QString Server;
    int Port = 25;
    QString Username, Password;
    bool UseTLS = false;
    bool TLSAtOnce = Port == TLSPort;
    QString PCName = QSysInfo::machineHostName();
};

enum TSmtpResult { smtpOK, smtpRefused, smtpUnreachable, smtpNoTLS, smtpUntrusted };

class TSmtpClient {
public:
    TSmtpClient(TSmtpAccount account, const QString& certificateFile);

    TTransfer Transfer; // for cancelling and closing

    TSmtpResult Connect();                  // and logs in
    bool Send(const TMailMessage& message); // true if the server has accepted it
    QString Reason() const;                 // the server's message for the last error, if any

private:
    static size_t ReceiveReply(char* text, size_t size, size_t count, void* self) noexcept;
    void PrepareRequest();

    const TSmtpAccount account_;
    QByteArray replies_; // received during the last request
};
