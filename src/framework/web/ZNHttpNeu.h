// Sends requests to web services, and shows their progress and results.
#pragma once

#include "framework/web/ZNHttpRequest.h"

#include <memory>

class QWidget;
class TZNProgressbar;

// Sends the request and processes events until it has ended. Returns a THttpResultCode, or minus
// the HTTP status of the reply. `text` is the body of a JSON request, and contains the error text
// afterwards.
//
// - With a wait box, the owner accepts no input meanwhile.
// - Without one, the owner may be deleted meanwhile, and the caller must prevent a second request.
//   `text` must not be a member of a window that may be deleted.
// - A POST with neither a wait box nor a progress bar has a short timeout, and deletes upFilename
//   and downFilename at the end.
int DoRequest(QWidget* owner, const QString& userAgent, const QString& servername,
              const QString& title, bool doGet, bool secure, int rqKind, const QString& host,
              const QString& path, const QString& username, const QString& password,
              bool useWarteBox, TZNProgressbar* progressbar, QString& text,
              const QString& upFilename, const QString& downFilename);

// A request in the background. Use it in timers: they may fire during another action, and
// DoRequest() would hold up this action. Deleting the object cancels the request.
class TBackgroundRequest {
public:
    // Called from the event loop with the results that DoRequest would return. May delete the
    // request.
    using TDone = std::function<void(int resultCode, const QString& errorText)>;

    TBackgroundRequest(const THttpCall& call, const QString& servername,
                       TZNProgressbar* progressbar, TDone done);
    ~TBackgroundRequest(); // waits up to a second for the worker thread

    void Cancel(); // returns without waiting

private:
    struct TState;
    std::unique_ptr<TState> state_;
};

void ShowRequestFailure(TZNProgressbar& bar, const QString& text);

QString AddUrlParam(const QString& query, const QString& parameter);
QString GetUrlFileName(const QString& address); // the part behind the last "/"

QString GetHttpFehlerText(int code); // translated; `code` is an HTTP status with either sign
[[noreturn]] void ShowHttpFehler(QWidget* owner, int code);
// Shows an error message if DoRequest() has failed with `code` and `text`. Throws EAbort, unless
// `code` is hrOK or hrNotSent. `message` is an untranslated heading.
void ShowHttpResult(QWidget* owner, int code, const QString& text, const QString& message);
