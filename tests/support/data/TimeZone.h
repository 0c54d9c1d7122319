// The time zone of this process, as long as the object lives.
#pragma once

#include <QDateTime>

#include <ctime>

class TTimeZone {
public:
    explicit TTimeZone(const QByteArray& zone) { Set(zone); }
    ~TTimeZone() { Set(former_); }
    TTimeZone(const TTimeZone&) = delete;

    // In which it is between two and three in the afternoon now, and still the same day as in
    // Greenwich.
    static QByteArray OfAfternoon() {
        constexpr int Afternoon = 14;
        const int behindUtc = QDateTime::currentDateTimeUtc().time().hour() - Afternoon;
        return "QVT" + QByteArray::number(behindUtc);
    }

private:
    static void Set(const QByteArray& zone) {
        zone.isEmpty() ? qunsetenv("TZ") : qputenv("TZ", zone);
        tzset();
    }

    const QByteArray former_ = qgetenv("TZ");
};
