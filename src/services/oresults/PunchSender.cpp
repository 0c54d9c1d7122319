#include "services/oresults/PunchSender.h"

#include "chips/punches/OnlineStempel.h"
#include "framework/basics/XMLAllg.h"
#include "framework/controls/forms/Guard.h"
#include "services/oresults/OResultsWKDaten.h"
#include "services/upload/BackgroundPost.h"

#include <QJsonArray>
#include <QJsonDocument>

namespace {

// Long enough for a slow service, but short enough that a dead connection delays few punches.
constexpr std::chrono::seconds Timeout{10};
constexpr int MostAhead = 12 * 3600; // seconds; a time further ahead is from yesterday

// Doesn't use QDateTime, which shifts times that the change to summer time skips.
QString PunchDateTimeText(const TOnlineStempelRec& punch, TWKZeitFormat format,
                          const QDateTime& arrival) {
    TWKZeit zeit;
    zeit.Init(punch.CodeZeit > Zeit::Max ? 0 : punch.CodeZeit % Zeit::Tag,
              punch.opTyp == OpTyp::Control ? SSMMSS : format);
    zeit.RoundTime();
    const QTime time = QTime::fromMSecsSinceStartOfDay(zeit.Wert * 10);
    const bool isYesterday = arrival.time().secsTo(time) > MostAhead;
    return DateToXMLStr(arrival.date().addDays(isYesterday ? -1 : 0)) + 'T' + TimeToXMLStr(time);
}

// Returns whether the same punch may succeed later: no answer, or a failure of the service itself.
bool IsTemporaryFailure(int resultCode) {
    constexpr int RequestTimeout = -408, TooManyRequests = -429, FirstServerError = -500;
    return resultCode > hrOK || resultCode <= FirstServerError || resultCode == RequestTimeout ||
           resultCode == TooManyRequests;
}

QString QuoteJson(const QString& text) {
    const QByteArray list = QJsonDocument(QJsonArray{text}).toJson(QJsonDocument::Compact);
    return QString::fromUtf8(list.mid(1).chopped(1));
}

} // namespace

// Builds the text by hand, because QJsonObject sorts its keys.
QString PunchJson(const QString& apiKey, const TOnlineStempelRec& punch, TWKZeitFormat format,
                  const QDateTime& arrival) {
    return QString(
               R"({"api_key":%1,"records":[{"code":%2,"card":%3,"time":"%4","punch_type":%5}]})")
        .arg(QuoteJson(apiKey), QString::number(punch.CodeNr), QString::number(punch.ChipNr),
             PunchDateTimeText(punch, format, arrival),
             QString::number(punch.opTyp == OpTyp::Impuls ? OpTyp::Finish : punch.opTyp));
}

TPunchSender::TPunchSender() {
    retryTimer_.setSingleShot(true);
    Connect(&retryTimer_, &QTimer::timeout, &retryTimer_, [this] { StartRequests(); });
}

TPunchSender::~TPunchSender() {
    Clear();
}

void TPunchSender::Send(const TOnlineStempelRec& punch, TWKZeitFormat format) {
    waiting_.push_back({++lastNr_, punch,
                        PunchJson(OResWKDatenOrAbort().OResWKApiKey, punch, format,
                                  QDateTime::currentDateTime())});
    StartRequests();
}

void TPunchSender::StartRequests() {
    const int maxRequests = isHeldUp_ ? 1 : MaxAtOnce;
    while (!waiting_.empty() && std::ssize(running_) < maxRequests && !retryTimer_.isActive()) {
        TWaiting next = std::move(waiting_.front());
        waiting_.pop_front();
        StartRequest(std::move(next));
    }
}

void TPunchSender::StartRequest(TWaiting next) {
    const TOResWKDaten& link = OResWKDatenOrAbort();
    std::optional<THttpCall> call = CreatePostCall(link, "/punches/external");
    if (!call) return OnDone(next.Punch, FailureLine(link, {.Code = hrFailed}));
    call->rqKind = rqOResultsJson;
    call->Json = next.Json;
    call->Timeout = call->ConnectTimeout = Timeout;
    call->Client = ReuseOrCreateClient(*call);
    const auto place = running_.emplace(running_.end());
    *place = std::make_unique<TBackgroundRequest>(
        *call, link.Service.Name, nullptr,
        [this, place, next, client = call->Client](int code, const QString& text) {
            running_.erase(place);
            if (code == hrOK) {
                idle_.push_back(client);
            } else {
                idle_.clear(); // their connections may be dead too
            }
            HandleReply(next, code, text);
        });
}

void TPunchSender::HandleReply(const TWaiting& sent, int code, const QString& text) {
    const QString error = FailureLine(OResWKDatenOrAbort(), {code, text, {}, true});
    if (!IsTemporaryFailure(code)) {
        isHeldUp_ = false;
        StartRequests();
        return OnDone(sent.Punch, error);
    }
    waiting_.insert(std::ranges::upper_bound(waiting_, sent.Nr, {}, &TWaiting::Nr), sent);
    retryTimer_.start(RetryInterval);
    if (!std::exchange(isHeldUp_, true)) OnHeldUp(error);
}

std::shared_ptr<THttpClient> TPunchSender::ReuseOrCreateClient(const THttpCall& call) {
    // Discards cancelled clients, which can't be used again.
    std::erase_if(idle_, [](const auto& client) { return client->Transfer.IsCancelled(); });
    if (idle_.empty()) return CreateHttpClient(call);
    const std::shared_ptr<THttpClient> client = idle_.back();
    idle_.pop_back();
    return client;
}

int TPunchSender::PendingCount() const {
    return static_cast<int>(waiting_.size() + running_.size());
}

void TPunchSender::Clear() {
    waiting_.clear();
    retryTimer_.stop();
    // Cancels all requests first, so that they end in parallel.
    for (const auto& request : running_) request->Cancel();
    running_.clear();
}
