// Passes radio punches on to the linked event of OResults, each in a request of its own. Requests
// start in the order of arrival, a few side by side; nobody waits for them.
//
// While the service is away, or fails by itself, punches wait in their order. From time to time the
// first one is tried, and the others follow once it gets through. Only what the service refuses isn't
// repeated.
#pragma once

#include "chips/punches/OnlineStempelRec.h"
#include "framework/controls/forms/Event.h"

#include <QTimer>

#include <deque>
#include <list>
#include <memory>
#include <vector>

class TBackgroundRequest;
class THttpClient;
struct THttpCall;

// The body of a request. The time is cut to the format; that of a control to seconds.
QString PunchJson(const QString& apiKey, const TOnlineStempelRec& punch, TWKZeitFormat format,
                  const QDateTime& arrival);

class TPunchSender {
public:
    static constexpr int MaxAtOnce = 8;

    TPunchSender();
    ~TPunchSender();

    std::chrono::milliseconds RetryInterval = std::chrono::seconds(30);

    // Once for each punch. The error is translated, and empty when the service has taken it.
    TEvent<const TOnlineStempelRec&, const QString& /*error*/> OnDone;
    TEvent<const QString& /*error*/> OnHeldUp; // once for each time that the service is away

    void Send(const TOnlineStempelRec& punch, TWKZeitFormat format);
    int PendingCount() const; // punches without an outcome
    void Clear();        // gives them up

private:
    struct TWaiting {
        int Nr; // in the order of arrival
        TOnlineStempelRec Punch;
        QString Json;
    };
    void StartRequests();
    void StartRequest(TWaiting next);
    void HandleReply(const TWaiting& sent, int code, const QString& text);
    std::shared_ptr<THttpClient> ReuseOrCreateClient(const THttpCall& call);

    std::deque<TWaiting> waiting_;
    int lastNr_ = 0;
    bool isHeldUp_ = false; // the service was away at the last request
    QTimer retryTimer_;
    std::list<std::unique_ptr<TBackgroundRequest>> running_;
    // Still connected: a new secure connection costs much more than the punch.
    std::vector<std::shared_ptr<THttpClient>> idle_;
};
