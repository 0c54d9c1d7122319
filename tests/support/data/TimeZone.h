// Sets the time zone of this process while the object lives.
#pragma once

#include <QDateTime>

#include <ctime>

class TTimeZone {
public:
    explicit TTimeZone(const QByteArray& zone) { Set(zone); }
    ~TTimeZone() { Set(former_); }
    TTimeZone(const TTimeZone&) = delete;

    // Returns a time zone in which it is between 14:00 and 15:00 now, on the same day as in UTC.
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
