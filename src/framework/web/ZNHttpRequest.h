// One request to a web service, without any window or waiting. DoRequest (ZNHttpNeu.h) is the usual
// way; whoever mustn't wait runs it on a worker of his own:
//
//     TZNHttpRequest request(call);                                       // on the main thread
//     TWorker worker([&] { request.Execute(); }, [&] { request.Cancel(); });
#pragma once

#include "platform/network/HttpClient.h"

#include <memory>

// Which headers and which body a service wants. Any other number is like the first.
enum TRequestKind {
    rqLogin = 0,    // "Username" and "Password"
    rqSICenter = 1, // the password is a key, and so with all below that have no "Username"
    rqOlEvents = 3,
    rqEventor = 4,
    rqOris = 5,
    rqOResults = 6,
    rqOResultsJson = 8,
};

// Besides these a result is minus the status of a reply that is no success: -404.
enum THttpResultCode {
    hrNotSent = -1, // a file or folder is missing; without a text somebody has cancelled it
    hrOK = 0,
    hrFailed = 1,
    hrNotSaved = 2,
    hrEmpty = 3, // a GET has brought no bytes
};

struct THttpCall {
    static constexpr std::chrono::milliseconds DefaultTimeout{180000}, QuietTimeout{1000};

    QString UserAgent;
    bool DoGet = true;
    bool Secure = true;
    int rqKind = rqLogin;
    QString Host;
    QString Path; // with its query; begins with "/"
    QString Username, Password;
    QString Json;
    QString UpFilename;
    // Replaced by a whole reply only. The page of a GET that was refused goes beside it, as
    // "<name>.Error.html". Empty: the reply isn't kept.
    QString DownFilename;
    std::chrono::milliseconds Timeout = DefaultTimeout; // so long the server may be silent
    std::chrono::milliseconds ConnectTimeout = std::chrono::seconds(60);
    // For requests that follow one another: it keeps its connection, and has its own timeouts.
    std::shared_ptr<THttpClient> Client = {};
};

std::shared_ptr<THttpClient> CreateHttpClient(const THttpCall& call); // with its timeouts

bool IsHttpOK(int status);

class TZNHttpRequest {
public:
    // Looks for the files: with hrNotSent as its result there is nothing to execute.
    explicit TZNHttpRequest(THttpCall call);

    // On the worker. The total is 0 when it is unknown.
    std::function<void(bool sending, qint64 done, qint64 total)> OnProgress;

    void Execute();                               // blocks; a failure is a result
    void Cancel() { client_->Transfer.Cancel(); } // from any thread

    int ResultCode = hrOK;
    QString ErrorText() const; // translated, unless the server has sent it; on the main thread

private:
    THttpMessage BuildMessage() const;
    void SendAndReceive();
    int Status() const;

    const THttpCall call_;
    QByteArray upload_;
    const std::shared_ptr<THttpClient> client_;
    bool hasBody_ = false; // some of the reply's has come
    QString errorText_;
};
