// E-mails through one server, over one connection; a message that is refused costs a new one. With
// TLS nothing but the greeting is sent before the connection is secure, and a server that can't
// make it so is refused.
//
// The calls block, as those of TTransfer do.
#pragma once

#include "platform/network/MailMessage.h"
#include "platform/network/Transfer.h"

struct TSmtpAccount {
    static constexpr int TLSPort = 465; // has TLS from the first byte; others are upgraded

    QString Server;
    int Port = 25;
    QString Username, Password;
    bool UseTLS = false;
    bool TLSAtOnce = Port == TLSPort;
};

enum TSmtpResult { smtpOK, smtpRefused, smtpUnreachable, smtpNoTLS, smtpUntrusted };

class TSmtpClient {
public:
    TSmtpClient(TSmtpAccount account, const QString& certificateFile);

    TTransfer Transfer; // for cancelling and closing

    TSmtpResult Connect();                  // and log in
    bool Send(const TMailMessage& message); // true when the server has taken it
    QString Reason() const; // of the last failure: what the server has said, if anything

private:
    static size_t TakeReply(char* text, size_t size, size_t count, void* self) noexcept;
    void Begin();

    const TSmtpAccount account_;
    QByteArray replies_; // during the last request
};
