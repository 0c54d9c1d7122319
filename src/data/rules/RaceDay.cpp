#include "data/rules/RaceDay.h"

#include "data/competition/QVWKDaten.h"

static constexpr int HalfDay = 12 * 3600;       // seconds
static constexpr int ClockTolerance = 3 * 3600; // when a race begins soon after midnight
static constexpr int DaysOfWeek = 7;

TRaceDay::TRaceDay(const TQVWKDaten& wk)
    : TRaceDay(wk.NzDatum.date(), wk.NullZeit, wk.ChipOptions.WKDauerSI == WKDauerUeber24h) {}

TRaceDay::TRaceDay(QDate day, int nullzeit, bool isLong)
    : day_(day), nullzeit_(nullzeit), isLong_(isLong) {}

QDateTime TRaceDay::Nullzeit() const {
    if (!day_.isValid() || nullzeit_ < 0 || nullzeit_ >= Zeit::Tag) return day_.startOfDay();
    return QDateTime(day_, QTime::fromMSecsSinceStartOfDay(nullzeit_ * 10));
}

int TRaceDay::ZeitAt(const QDateTime& moment) const {
    if (!IsRaceTime(moment)) return TWKZeit().Init(moment.time(), SSMMSSHH, nullzeit_).Wert;
    const auto zeit = static_cast<int>(Nullzeit().msecsTo(moment) / 10);
    return zeit < 0 && !isLong_ ? zeit + Zeit::Tag : zeit;
}

int TRaceDay::WithDay(int zeit, int start, const QDateTime& now) const {
    if (!isLong_ || zeit >= Zeit::Keine) return zeit;
    const auto behind = [](int first, int time) {
        return first + ((time - first) % Zeit::Tag + Zeit::Tag) % Zeit::Tag;
    };
    if (start < Zeit::Keine) return behind(start + 1, zeit);
    return IsRaceTime(now) ? behind(ZeitAt(now) + Zeit::Stunde - Zeit::Tag, zeit) : zeit;
}

QDateTime TRaceDay::DayBegin() const {
    return std::min(day_.startOfDay(), Nullzeit().addSecs(-ClockTolerance));
}

QDateTime TRaceDay::End() const {
    return Nullzeit().addDays(isLong_ ? DaysOfWeek : 1);
}

// A night race may have the date of its morning by mistake: at midnight it is under way, and its
// zero time still far ahead.
bool TRaceDay::IsRaceTime(const QDateTime& read) const {
    return day_.isValid() && read >= std::max(DayBegin(), Nullzeit().addSecs(-HalfDay)) &&
           read < End();
}

// On another day nobody knows when the race began, and it may have run over midnight.
QDateTime TRaceDay::Begin(const QDateTime& read) const {
    if (IsRaceTime(read)) return DayBegin();
    return std::min(read.date().startOfDay(), read.addSecs(-HalfDay));
}

// Clocks are up to an hour ahead. What was punched in the hour before the zero time was early, and
// not half a day late. A long race has both half days.
QDateTime TRaceDay::EndOfHalfDay(const QDateTime& read) const {
    constexpr int Hour = 3600;
    const QDateTime latest = read.addSecs(Hour);
    return day_.isValid() && !isLong_ ? std::min(latest, Nullzeit().addSecs(HalfDay - Hour))
                                      : latest;
}

bool TRaceDay::IsOfRace(const QDateTime& taken, const QDateTime& read) const {
    if (!taken.isValid() || !read.isValid() || taken >= Begin(read)) return true;
    return day_.isValid() && taken >= DayBegin() && taken < End();
}

bool TRaceDay::IsOfRace(int weekday, int timeOfDay, const QDateTime& read) const {
    if (IsOfRace(MomentOf(weekday, timeOfDay, read), read)) return true;
    // Weeks later a weekday may be that of the race itself.
    return day_.isValid() && read >= End() && IsOfRace(MomentOf(weekday, timeOfDay, End()), read);
}

QDateTime MomentOf(int weekday, int timeOfDay, const QDateTime& read) {
    if (weekday < 0 || timeOfDay < 0 || timeOfDay >= Zeit::Tag || !read.isValid()) return {};
    const QDateTime latest = read.addSecs(HalfDay);
    const int daysAgo =
        (latest.date().dayOfWeek() - weekday % DaysOfWeek + DaysOfWeek) % DaysOfWeek;
    const QDateTime moment(latest.date().addDays(-daysAgo),
                           QTime::fromMSecsSinceStartOfDay(timeOfDay * 10));
    return moment > latest ? moment.addDays(-DaysOfWeek) : moment;
}
