// Sends GET and POST requests without cookies. A request with TLS is never redirected to a server
// without it.
//
// Send() blocks, like the calls of TTransfer.
#pragma once

#include "platform/network/Transfer.h"

#include <vector>

struct THttpFormPart {
    QByteArray Name;
    QByteArray Content;
    QString FileName = {}; // if set, the part is sent as a file
};

struct THttpMessage {
    QString Url;
    bool IsPost = false;
    std::vector<std::pair<QByteArray, QString>> Headers; // line breaks in values become blanks
    QByteArray Body;                 // has no content type unless a header names one
    std::vector<THttpFormPart> Form; // replaces the body
    bool FollowsRedirects = false;   // the headers are sent to the new server, too
};

enum THttpFailure {
    hfOther, // see ErrorText()
    hfSilent,
    hfNotFound,
    hfRefused,
    hfUntrusted, // the server's certificate isn't trusted
    hfNoTLS,
    hfBroken, // the connection broke during the request
};

class THttpClient {
public:
    explicit THttpClient(TTransferOptions options) : Transfer(std::move(options)) {}

    TTransfer Transfer; // also has the reply's status and body

    // Returns false if there is no complete reply. Failure() and ErrorText(), in English, have the
    // reason.
    bool Send(const THttpMessage& message);
    THttpFailure Failure() const;
    QString ErrorText() const;
    QString ReplyHeader(const QByteArray& name) const; // empty if there is none

private:
    static size_t ReceiveHeader(char* buffer, size_t size, size_t count, void* self) noexcept;

    QByteArrayList replyHeaders_;
    int result_ = 0;
};
