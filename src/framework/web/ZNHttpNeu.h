// The way of every request to a web service, and what tells people its result.
#pragma once

#include "framework/web/ZNHttpRequest.h"

#include <memory>

class QWidget;
class TZNProgressbar;

// Sends the request and lets events through until it has ended. Returns a THttpResultCode or minus
// the reply's status. `text` brings the body of a JSON request and takes back the failure's text.
//
// With a wait box the owner takes no input meanwhile. Without one it may be gone afterwards, and it
// must itself keep a second request from starting. A POST with neither box nor bar is a quiet one:
// it gives up soon, and deletes both its files. `text` is no member of a window that may go.
int DoRequest(QWidget* owner, const QString& userAgent, const QString& servername,
              const QString& title, bool doGet, bool secure, int rqKind, const QString& host,
              const QString& path, const QString& username, const QString& password,
              bool useWarteBox, TZNProgressbar* progressbar, QString& text,
              const QString& upFilename, const QString& downFilename);

// A request that nobody waits for, as timers need it: a wait would hold up whatever the program was
// in the middle of when the timer fired, and be held up by the next dialog. Deleting it cancels it.
class TBackgroundRequest {
public:
    // Gets what DoRequest returns, from the event loop, and may delete the request.
    using TDone = std::function<void(int resultCode, const QString& errorText)>;

    TBackgroundRequest(const THttpCall& call, const QString& servername,
                       TZNProgressbar* progressbar, TDone done);
    ~TBackgroundRequest(); // waits up to a second for the worker

    void Cancel(); // without waiting

private:
    struct TState;
    std::unique_ptr<TState> state_;
};

// On a bar, as a request that has failed leaves it.
void ShowRequestFailure(TZNProgressbar& bar, const QString& text);

QString AddUrlParam(const QString& query, const QString& parameter);
QString GetUrlFileName(const QString& address); // what follows the last "/"

QString GetHttpFehlerText(int code); // of a status with either sign; translated
[[noreturn]] void ShowHttpFehler(QWidget* owner, int code);
// Tells a failure and aborts, but for hrNotSent, which is only told. The message is native and says
// that the connection has failed.
void ShowHttpResult(QWidget* owner, int code, const QString& text, const QString& message);
