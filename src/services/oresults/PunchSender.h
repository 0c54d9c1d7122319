// Passes radio punches on to the linked event of OResults, each in a request of its own. Requests
// start in the order of arrival, a few side by side; nobody waits for them, and none is repeated.
#pragma once

#include "chips/punches/OnlineStempelRec.h"
#include "framework/controls/forms/Event.h"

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
    static constexpr int MostAtOnce = 8;

    TPunchSender();
    ~TPunchSender();

    // Once for each punch. The error is translated, and empty when the service has taken it.
    TEvent<const TOnlineStempelRec&, const QString& /*error*/> OnDone;

    void Send(const TOnlineStempelRec& punch, TWKZeitFormat format);
    int Pending() const; // punches without an outcome
    void Clear();        // gives them up

private:
    struct TWaiting {
        TOnlineStempelRec Punch;
        QString Json;
    };
    void StartRequests();
    std::shared_ptr<THttpClient> TakeClient(const THttpCall& call);

    std::deque<TWaiting> waiting_;
    std::list<std::unique_ptr<TBackgroundRequest>> running_;
    // Still connected: a new secure connection costs much more than the punch.
    std::vector<std::shared_ptr<THttpClient>> idle_;
};
