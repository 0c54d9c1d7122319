// Forwards radio punches to the linked event of OResults, each in its own request. Requests start
// in the order of arrival, and several can run at the same time.
//
// If the service is unavailable, retries only the first punch, at an interval. Sends the other
// punches when the service answers again. Doesn't repeat refused punches.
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

// Returns the body of a request. `format` is the precision of finish times; other times are in
// seconds.
QString PunchJson(const QString& apiKey, const TOnlineStempelRec& punch, TWKZeitFormat format,
                  const QDateTime& arrival);

class TPunchSender {
public:
    static constexpr int MaxAtOnce = 8;

    TPunchSender();
    ~TPunchSender();

    std::chrono::milliseconds RetryInterval = std::chrono::seconds(30);

    // Called once for each punch. The error is translated, and empty after a success.
    TEvent<const TOnlineStempelRec&, const QString& /*error*/> OnDone;
    TEvent<const QString& /*error*/> OnHeldUp; // once for each outage of the service

    void Send(const TOnlineStempelRec& punch, TWKZeitFormat format);
    int PendingCount() const; // punches that wait or are being sent
    void Clear();             // discards these punches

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
    bool isHeldUp_ = false; // the service was unavailable at the last request
    QTimer retryTimer_;
    std::list<std::unique_ptr<TBackgroundRequest>> running_;
    // Clients whose connections are reused, since opening a secure connection is slow.
    std::vector<std::shared_ptr<THttpClient>> idle_;
};
