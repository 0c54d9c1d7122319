// One request to a web service, without a window and without processing events. Most code calls
// DoRequest (ZNHttpNeu.h). Code that can't wait runs the request on its own worker thread:
//
//     TZNHttpRequest request(call);                                       // on the main thread
//     TWorker worker([&] { request.Execute(); }, [&] { request.Cancel(); });
#pragma once

#include "platform/network/HttpClient.h"

#include <memory>

// Selects the headers and the body that a service expects. Unknown numbers are treated as rqLogin.
enum TRequestKind {
    rqLogin = 0,    // sends the headers "Username" and "Password"
    rqSICenter = 1, // sends the password as a key, without a user name
    rqOlEvents = 3,
    rqEventor = 4,
    rqOris = 5,
    rqOResults = 6,
    rqOResultsJson = 8,
};

// For a reply that isn't successful, the result is minus its HTTP status, such as -404.
enum THttpResultCode {
    hrNotSent = -1, // a file or folder is missing, or the user has cancelled
    hrOK = 0,
    hrFailed = 1,
    hrNotSaved = 2,
    hrEmpty = 3, // the reply to a GET has no body
};

struct THttpCall {
    static constexpr std::chrono::milliseconds DefaultTimeout{180000}, QuietTimeout{1000};

    QString UserAgent;
    bool DoGet = true;
    bool Secure = true;
    int rqKind = rqLogin;
    QString Host;
    QString Path; // with the query; begins with "/"
    QString Username, Password;
    QString Json;
    QString UpFilename;
    // The file for the reply, or empty. Only a complete reply replaces it. If a GET is refused, the
    // server's error page is stored as "<name>.Error.html".
    QString DownFilename;
    std::chrono::milliseconds Timeout = DefaultTimeout; // how long the server may send nothing
    std::chrono::milliseconds ConnectTimeout = std::chrono::seconds(60);
    // A client that keeps its connection open for several requests. Its own timeouts replace
    // Timeout and ConnectTimeout.
    std::shared_ptr<THttpClient> Client = {};
};

std::shared_ptr<THttpClient> CreateHttpClient(const THttpCall& call); // with the timeouts of `call`

bool IsHttpOK(int status);

class TZNHttpRequest {
public:
    // If a file of the call is missing, ResultCode is hrNotSent, and Execute() does nothing.
    explicit TZNHttpRequest(THttpCall call);

    // Called on the worker thread. `total` is 0 if it is unknown.
    std::function<void(bool sending, qint64 done, qint64 total)> OnProgress;

    void Execute();                               // blocks; sets ResultCode also if it fails
    void Cancel() { client_->Transfer.Cancel(); } // may be called from any thread

    int ResultCode = hrOK;
    // Returns the error text for the user, or an empty text. Call it on the main thread.
    QString ErrorText() const;

private:
    THttpMessage BuildMessage() const;
    void SendAndReceive();
    int Status() const;

    const THttpCall call_;
    QByteArray upload_;
    const std::shared_ptr<THttpClient> client_;
    bool hasBody_ = false; // part of the reply's body has arrived
    QString errorText_;
};
