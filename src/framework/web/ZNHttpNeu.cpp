/*
 * Runs web requests on a worker thread while the main thread goes on processing events and shows
 * their progress. DoRequest() waits for the end, whereas TBackgroundRequest returns at once and
 * reports through a callback. Both hand a TZNHttpRequest to a TWorker and let a TRequestDisplay
 * turn progress and result into texts and bar positions. The comparisons rely on the order of the
 * codes: those above hrOK are failures without an HTTP status, those below hrNotSent are negated
 * HTTP statuses.
 */
#include "framework/web/ZNHttpNeu.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "platform/files/Files.h"
#include "platform/network/Worker.h"

namespace {

constexpr QColor RunningColor(0x33, 0xE0, 0x33);
constexpr QColor DoneColor(0xDD, 0xFF, 0xDD);
constexpr QColor FailedColor(255, 77, 77);
constexpr int BarSteps = 1000;
constexpr int Waiting = -1; // stands for an animated bar without progress

QString StatusText(int code) {
    return QString::number(std::abs(code)) + ": " + GetHttpFehlerText(code);
}

void UpdateBar(TZNProgressbar& bar, const QString& text, int value) {
    if (value == Waiting) {
        bar.StartAnimation();
    } else {
        bar.StopAnimation();
    }
    bar.setRange(0, BarSteps);
    // Waiting is -1 and lies outside the range, so it is shown as position 0.
    bar.setValue(std::max(value, 0));
    bar.SetStatusText(text);
}

// Shows a request's progress in a wait box and on a progress bar. Both are optional, and may be
// deleted at any time.
class TRequestDisplay : public QObject {
public:
    TRequestDisplay(const QString& servername, TWartebox* box, TZNProgressbar* bar)
        : servername_(servername), box_(box), bar_(bar) {
        if (bar_) bar_->ProgressColor = RunningColor;
        ShowWaiting();
    }

    // The request calls OnProgress on the worker thread, but widgets may only be used on the main
    // thread. So the numbers are copied into a call posted to this object.
    void ShowProgressOf(TZNHttpRequest& request) {
        request.OnProgress = [this](bool sending, qint64 done, qint64 total) {
            PostCall(this, [=, this] { ShowProgress(sending, done, total); });
        };
    }

    void ShowProgress(bool sending, qint64 done, qint64 total) {
        // Once everything is sent, there is nothing to count until the reply arrives, so the
        // waiting animation returns.
        if (sending && done == total) return ShowWaiting();
        QString count = QString::number(done);
        if (total > 0) count += '/' + QString::number(total);
        // Without a known total, the bar stays at 0 and only the count grows. Otherwise 300 of
        // 1200 bytes give 300 * 1000 / 1200 = 250 steps. The product is computed in 64 bits, and
        // only the quotient is narrowed.
        Show(sending ? "HTTP Sende Daten an" : "HTTP Empfange Daten von", count,
             total > 0 ? static_cast<int>(done * BarSteps / total) : 0);
    }

    // Only the bar keeps the result, since DoRequest() deletes the wait box when it returns. A
    // code such as -404 is shown as "404: " with its text.
    void ShowResult(int code) {
        if (!bar_) return;
        const QString outcome = code == hrOK  ? ' ' + MLText("OK")
                                : code > hrOK ? ": " + MLText("HTTP Keine Verbindung")
                                              : ": " + StatusText(code);
        bar_->ProgressColor = code == hrOK ? DoneColor : FailedColor;
        UpdateBar(*bar_, GetTimeText() + ' ' + servername_ + outcome, BarSteps);
    }

private:
    void ShowWaiting() { Show("HTTP Warte auf", {}, Waiting); }

    void Show(const char* step, const QString& count, int value) {
        const QString label = MLText(step) + ' ' + servername_;
        if (bar_) UpdateBar(*bar_, (label + ' ' + count).trimmed(), value);
        if (!box_) return;
        box_->fld_Label->setText(label);
        UpdateBar(*box_->pb_Status, count, value);
    }

    const QString servername_;
    const QPointer<TWartebox> box_;
    const QPointer<TZNProgressbar> bar_;
};

// A wait box with a button that cancels the request.
class TRequestBox : public TWartebox {
public:
    TRequestBox(QWidget* owner, const QString& title) : TWartebox(owner, title, {}) {
        auto* const line = new QHBoxLayout;
        Items->addLayout(line);
        line->addStretch(1);
        btn_Cancel = AddPushButton(line, "btn_Cancel", MLText("Abbrechen"), {}, [this] {
            // A disabled button ignores further clicks, including click() from the Escape key, so
            // the request is cancelled only once.
            btn_Cancel->setEnabled(false);
            IsCancelled = true;
            if (OnCancel) OnCancel();
        });
    }

    TZNButton* btn_Cancel;
    std::function<void()> OnCancel;
    // Lets DoRequest() tell a cancelled request from a broken connection, as both can end with
    // hrFailed.
    bool IsCancelled = false;

protected:
    void AfterConstruction() override {
        TWartebox::AfterConstruction();
        qApp->installEventFilter(this); // after the filter that locks the owner, so it runs first
    }

    // Cancels the request on Escape. The owner's window gets the key, because it keeps the keyboard
    // focus while it is locked.
    bool EventFilter(QObject* watched, QEvent* e) override {
        // Qt delivers a key to the native window before its widgets, so comparing with
        // windowHandle() catches it before any control reacts.
        if (e->type() != QEvent::KeyPress || !Owner() || watched != Owner()->windowHandle() ||
            static_cast<QKeyEvent*>(e)->key() != Qt::Key_Escape) {
            return false;
        }
        btn_Cancel->click();
        return true;
    }
};

} // namespace

int DoRequest(QWidget* owner, const QString& userAgent, const QString& servername,
              const QString& title, bool doGet, bool secure, int rqKind, const QString& host,
              const QString& path, const QString& username, const QString& password,
              bool useWarteBox, TZNProgressbar* progressbar, QString& text,
              const QString& upFilename, const QString& downFilename) {
    const bool isQuietPost = !doGet && !useWarteBox && !progressbar;
    // Copies the arguments, because their owner may be deleted during the request.
    const THttpCall call{.UserAgent = userAgent,
                         .DoGet = doGet,
                         .Secure = secure,
                         .rqKind = rqKind,
                         .Host = host,
                         .Path = path,
                         .Username = username,
                         .Password = password,
                         .Json = std::exchange(text, {}),
                         .UpFilename = upFilename,
                         .DownFilename = downFilename,
                         .Timeout =
                             isQuietPost ? THttpCall::QuietTimeout : THttpCall::DefaultTimeout};
    // The constructor already checks the files. If it sets hrNotSent, no box appears, nothing is
    // sent or deleted, and only the error is returned.
    TZNHttpRequest request(call);
    if (request.ResultCode != hrNotSent) {
        const TFormPtr box(useWarteBox ? CreateForm<TRequestBox>(owner, title) : nullptr);
        TRequestDisplay display(servername, box.get(), progressbar);
        display.ShowProgressOf(request);
        if (box) {
            box->OnCancel = [&] { request.Cancel(); };
            box->Show();
        }
        const TAttendedScope otherWindows;
        TWorker([&] { request.Execute(); }, [&] { request.Cancel(); }).ProcessEventsUntilDone();
        display.ShowResult(request.ResultCode);
        // A reply that was complete before the click keeps its result. Otherwise `text` stays as
        // empty as the call above left it, so ShowHttpResult() shows no message after a
        // cancellation.
        if (box && box->IsCancelled && request.ResultCode == hrFailed) return hrNotSent;
        for (const QString& file : {call.UpFilename, call.DownFilename}) {
            if (isQuietPost && !file.isEmpty()) QFile::remove(PathAsOnDisk(file));
        }
    }
    text = request.ErrorText();
    return request.ResultCode;
}

// The lambdas of the worker and the progress handler keep plain pointers into this object, so it
// lives on the heap and never moves.
struct TBackgroundRequest::TState {
    TZNHttpRequest Request;
    TRequestDisplay Display;
    std::optional<TWorker> Worker = {}; // the last member, so it is destroyed first
};

TBackgroundRequest::TBackgroundRequest(const THttpCall& call, const QString& servername,
                                       TZNProgressbar* progressbar, TDone done)
    : state_(new TState{TZNHttpRequest(call), TRequestDisplay(servername, nullptr, progressbar)}) {
    TState* const state = state_.get();
    state->Display.ShowProgressOf(state->Request);
    const auto end = [state, done = std::move(done)] {
        state->Display.ShowResult(state->Request.ResultCode);
        // Must stay the last statement, because `done` may delete the request and `state` with it.
        // Both arguments are evaluated before the call and don't refer to `state`.
        done(state->Request.ResultCode, state->Request.ErrorText());
    };
    // Comes last, because the worker starts here and the progress handler must be in place by
    // then.
    state->Worker.emplace(
        [state, end] {
            state->Request.Execute();
            // Posted, so that `end` runs in the event loop and not on the worker thread.
            PostCall(&state->Display, end);
        },
        [state] { state->Request.Cancel(); });
}

TBackgroundRequest::~TBackgroundRequest() = default;

void TBackgroundRequest::Cancel() {
    state_->Request.Cancel();
}

void ShowRequestFailure(TZNProgressbar& bar, const QString& text) {
    bar.ProgressColor = FailedColor;
    UpdateBar(bar, text, BarSteps);
}

// An empty query becomes "?a=1", and then "?a=1&b=2". The parameter is appended as it is, so the
// caller must encode special characters.
QString AddUrlParam(const QString& query, const QString& parameter) {
    return query + (query.isEmpty() ? '?' : '&') + parameter;
}

QString GetUrlFileName(const QString& address) {
    return address.section('/', -1);
}

QString GetHttpFehlerText(int code) {
    switch (std::abs(code)) {
    case 300:
    case 301:
    case 302:
        return MLText("HTTP Gesuchte Information/Datei nicht gefunden");
    case 400:
        return MLText("HTTP Syntaxfehler in der Abfrage");
    case 403:
        return MLText("HTTP Unzureichende Benutzerrechte fuer die Abfrage");
    case 404:
        return MLText("HTTP Abfrage unbekannt");
    case 422:
        return MLText("HTTP Nicht verarbeitbare Entitaet");
    case 500:
        return MLText("HTTP Interner Server-Fehler");
    default:
        return MLText("HTTP Kein Fehlertext vorhanden");
    }
}

void ShowHttpFehler(QWidget* owner, int code) {
    ShowFehlerAbort(owner, MLText("HTTP Abfrage konnte nicht ausgefuehrt werden") + '\n' +
                               StatusText(code));
}

// The first two calls throw, so at most one message appears. With hrNotSent, a text means that a
// file or folder was missing; a cancelled request has none.
void ShowHttpResult(QWidget* owner, int code, const QString& text, const QString& message) {
    if (code > hrOK) ShowFehlerAbort(owner, (MLText(message) + '\n' + text).trimmed());
    if (code < hrNotSent) ShowHttpFehler(owner, code);
    if (code == hrNotSent && !text.isEmpty()) ShowFehler(owner, text);
}
