#include "data/rules/times/RaceDay.h"

#include "data/competition/QVWKDaten.h"

static constexpr int HalfDay = 12 * 3600;       // seconds
static constexpr int ClockTolerance = 3 * 3600; // seconds, for races soon after midnight
static constexpr int DaysOfWeek = 7;
static constexpr int Evening = 17 * Zeit::Stunde; // races that begin later are night races

TRaceDay::TRaceDay(const TQVWKDaten& wk)
    : TRaceDay(wk.NzDatum.date(), wk.NullZeit, wk.ChipOptions.WKDauerSI == WKDauerUeber24h) {}

TRaceDay::TRaceDay(QDate day, int nullzeit, bool isLong)
    : day_(day), nullzeit_(nullzeit >= 0 && nullzeit < Zeit::Tag ? nullzeit : 0), isLong_(isLong) {
    if (!day.isValid()) return;
    null_ = QDateTime(day, QTime::fromMSecsSinceStartOfDay(nullzeit_ * 10));
    dayBegin_ = std::min(day.startOfDay(), null_.addSecs(-ClockTolerance));
    // The race period begins at most half a day before the zero time. This helps if a night race
    // has the wrong date. Example: the race begins on Friday at 22:00, but its date is Saturday. A
    // card read on Saturday at 2:00 is then outside the race period, where punches from the last 12
    // hours count. So the card's punches from Friday count too.
    raceBegin_ = std::max(dayBegin_, null_.addSecs(-HalfDay));
    end_ = null_.addDays(isLong ? DaysOfWeek : 1);
    hasClockChange_ =
        !isLong && nullzeit_ >= Evening && null_.offsetFromUtc() != end_.offsetFromUtc();
}

int TRaceDay::ClockChangeSeconds(const QDateTime& moment) const {
    if (!hasClockChange_ || !IsInRacePeriod(moment)) return 0;
    return null_.offsetFromUtc() - moment.offsetFromUtc();
}

int TRaceDay::SignedZeitOfStation(const QDateTime& moment) const {
    return TWKZeit().Init(moment, SSMMSSHH, day_, nullzeit_).Wert;
}

int TRaceDay::SignedZeitAt(const QDateTime& moment) const {
    return AddWKZeit(SignedZeitOfStation(moment), ClockChangeSeconds(moment) * Zeit::Sekunde);
}

int TRaceDay::ZeitAt(const QDateTime& moment) const {
    if (!IsInRacePeriod(moment)) return TWKZeit().Init(moment.time(), SSMMSSHH, nullzeit_).Wert;
    const int zeit = SignedZeitAt(moment);
    return zeit < 0 && !isLong_ ? zeit + Zeit::Tag : zeit;
}

bool TRaceDay::IsBeforeNullzeit(int zeit, const QDateTime& read) const {
    constexpr int halfDay = Zeit::Tag / 2;
    return zeit >= halfDay && zeit < Zeit::Keine && IsInRacePeriod(read) &&
           zeit - SignedZeitAt(read) > halfDay;
}

bool TRaceDay::IsInFuture(int zeit, const QDateTime& now) const {
    constexpr int tolerance = 2 * Zeit::Minute;
    return zeit < Zeit::Keine && IsInRacePeriod(now) && now >= null_ &&
           zeit - SignedZeitAt(now) > tolerance;
}

QDateTime TRaceDay::MomentAt(int zeit) const {
    const qint64 since = qint64(zeit) * 10;
    if (hasClockChange_) return null_.addMSecs(since);
    const QDateTime shown = QDateTime(null_.date(), null_.time(), Qt::UTC).addMSecs(since);
    return {shown.date(), shown.time()};
}

int TRaceDay::WithDeducedDay(int zeit, int start, const QDateTime& now) const {
    if (!isLong_ || zeit >= Zeit::Keine) return zeit;
    const auto behind = [](int first, int time) {
        return first + ((time - first) % Zeit::Tag + Zeit::Tag) % Zeit::Tag;
    };
    if (start < Zeit::Keine) return behind(start + 1, zeit);
    return IsInRacePeriod(now) ? behind(ZeitAt(now) + Zeit::Stunde - Zeit::Tag, zeit) : zeit;
}

int TRaceDay::WithDayNear(int zeit, int former) const {
    if (std::max(zeit, former) >= Zeit::Keine || (!isLong_ && former < Zeit::Tag)) return zeit;
    // Times further apart than this have midnight between them.
    constexpr int AroundMidnight = 18 * Zeit::Stunde;
    const auto day = [this](int time) { return (nullzeit_ + time) / Zeit::Tag; };
    int sameDay = zeit + (day(former) - day(zeit)) * Zeit::Tag;
    if (sameDay - former > AroundMidnight) sameDay -= Zeit::Tag;
    if (former - sameDay > AroundMidnight) sameDay += Zeit::Tag;
    return sameDay < 0 ? sameDay + Zeit::Tag : sameDay;
}

bool TRaceDay::IsInRacePeriod(const QDateTime& read) const {
    return day_.isValid() && read >= raceBegin_ && read < end_;
}

bool TRaceDay::IsOver(const QDateTime& now) const {
    if (!day_.isValid() || now < null_) return false;
    return !IsInRacePeriod(now) || (!isLong_ && now.date() > day_ && now >= null_.addSecs(HalfDay));
}

// Outside the race period, returns the last midnight or half a day before `read`, whichever is
// earlier: a rehearsal may begin before midnight.
QDateTime TRaceDay::EarliestRaceMoment(const QDateTime& read) const {
    if (IsInRacePeriod(read)) return dayBegin_;
    return std::min(read.date().startOfDay(), read.addSecs(-HalfDay));
}

// Returns the latest moment that a time without am or pm can mean. This is an hour after `read`,
// since clocks may be fast. In a race of up to 24 hours, it is also at most 11 hours after the zero
// time. So if the zero time is 10:00, a punch with the time 9:55 was made five minutes earlier, not
// at 21:55.
QDateTime TRaceDay::LimitOfTwelveHourTimes(const QDateTime& read) const {
    constexpr int Hour = 3600;
    const QDateTime latest = read.addSecs(Hour);
    return day_.isValid() && !isLong_ ? std::min(latest, null_.addSecs(HalfDay - Hour)) : latest;
}

bool TRaceDay::IsOfRace(const QDateTime& taken, const QDateTime& read) const {
    if (!taken.isValid() || !read.isValid() || taken >= EarliestRaceMoment(read)) return true;
    return day_.isValid() && taken >= dayBegin_ && taken < end_;
}

bool TRaceDay::IsOfRace(int weekday, int timeOfDay, const QDateTime& read) const {
    if (IsOfRace(LastMomentAllowingFastClock(weekday, timeOfDay, read), read)) return true;
    // The punch has no date, only a weekday. So the check above assumes that it is at most a week
    // old. If it was read after the race, it may be older. So also checks the last such weekday
    // before the end of the race.
    return day_.isValid() && read >= end_ &&
           IsOfRace(LastMomentAllowingFastClock(weekday, timeOfDay, end_), read);
}

QDateTime LastMomentAllowingFastClock(int weekday, int timeOfDay, const QDateTime& read) {
    if (weekday < 0 || timeOfDay < 0 || timeOfDay >= Zeit::Tag || !read.isValid()) return {};
    const QDateTime latest = read.addSecs(HalfDay);
    const int daysAgo =
        (latest.date().dayOfWeek() - weekday % DaysOfWeek + DaysOfWeek) % DaysOfWeek;
    const QDateTime moment(latest.date().addDays(-daysAgo),
                           QTime::fromMSecsSinceStartOfDay(timeOfDay * 10));
    return moment > latest ? moment.addDays(-DaysOfWeek) : moment;
}
