// One GET or POST. Cookies aren't kept, and what begins with TLS never goes on without it.
//
// Send blocks, as the calls of TTransfer do.
#pragma once

#include "platform/network/Transfer.h"

#include <vector>

struct THttpFormPart {
    QByteArray Name;
    QByteArray Content;
    QString FileName = {}; // makes it a file
};

struct THttpMessage {
    QString Url;
    bool IsPost = false;
    std::vector<std::pair<QByteArray, QString>> Headers; // line breaks in values become blanks
    QByteArray Body;                                     // has no type unless a header names one
    std::vector<THttpFormPart> Form;                     // in place of the body
    bool FollowsRedirects = false;                       // the headers go along, to whatever server
};

enum THttpFailure {
    hfOther, // ErrorText says more
    hfSilent,
    hfNotFound,
    hfRefused,
    hfUntrusted, // the server's certificate
    hfNoTLS,
    hfBroken, // in the middle of it
};

class THttpClient {
public:
    explicit THttpClient(TTransferOptions options) : Transfer(std::move(options)) {}

    TTransfer Transfer; // for progress and cancelling; it has the reply's status and body

    // False when no whole reply has come. Then these say why, the text in English.
    bool Send(const THttpMessage& message);
    THttpFailure Failure() const;
    QString ErrorText() const;
    QString ReplyHeader(const QByteArray& name) const; // empty when there is none

private:
    static size_t TakeHeader(char* buffer, size_t size, size_t count, void* self) noexcept;

    QByteArrayList replyHeaders_;
    int result_ = 0;
};
