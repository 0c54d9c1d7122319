// Decides whether a time belongs to this race. Cards, station memories, logs and radio controls
// also hold older times.
//
//     const TRaceDay race(*AktWK());
//     if (!race.IsOfRace(punch.CodeTag, punch.CodeZeit, read)) …
//
// Times from before the day of the race don't count. If something is read on another day, times of
// that day count too: it may be a rehearsal, or the competition may have a wrong date. `read` is
// the moment when the time first came to a PC, such as a card's LeseZeit. So cards of a rehearsal
// keep their results when they are checked again later.
//
// If the competition has no date, every time counts.
#pragma once

#include "framework/basics/WKZeit.h"

class TQVWKDaten;

inline constexpr char FutureTimeText[] = "Diese Zeit liegt noch in der Zukunft.";

inline constexpr char WKDauerFehler[] =
    "Zielzeiten nach mehr als 24 Stunden brauchen die Einstellung \"Dauer des Wettkampfs\"";

class TRaceDay {
public:
    explicit TRaceDay(const TQVWKDaten& wk);
    // `day` may be invalid. A long race lasts more than 24 hours and less than a week.
    TRaceDay(QDate day, int nullzeit, bool isLong);

    bool IsOfRace(const QDateTime& taken,
                  const QDateTime& read = QDateTime::currentDateTime()) const;
    // `weekday` is 0 on Sunday, and -1 if it is unknown.
    bool IsOfRace(int weekday, int timeOfDay,
                  const QDateTime& read = QDateTime::currentDateTime()) const;

    const QDateTime& Nullzeit() const { return null_; } // invalid if the competition has no date

    // Returns the time since the zero time for a moment measured by a PC's clock. Whole days count
    // only in a race of more than 24 hours.
    //
    // If summer time begins or ends during a night race, nobody sets the stations' clocks. So the
    // time that has really passed counts.
    int ZeitAt(const QDateTime& moment) const;
    // Returns the time since the zero time, including whole days. Negative before the zero time,
    // and Zeit::Keine if the competition has no date.
    int SignedZeitAt(const QDateTime& moment) const;
    // Invalid if the competition has no date.
    QDateTime MomentAt(int zeit) const;
    // Returns whether `zeit` was taken before the zero time. Such times are stored with 24 hours
    // added, so they are later than `read`, the moment when they were read.
    bool IsBeforeNullzeit(int zeit, const QDateTime& read) const;
    // Returns whether the time is more than 2 minutes in the future: a typing error rather than a
    // difference between clocks.
    bool IsInFuture(int zeit, const QDateTime& now = QDateTime::currentDateTime()) const;
    // Returns by how many seconds station clocks are ahead of a PC's clock: an hour or minus an
    // hour after the clocks have changed in a night race, otherwise 0.
    int ClockChangeSeconds(const QDateTime& moment) const;
    // Like SignedZeitAt(), but `moment` is by a station's clock.
    int SignedZeitOfStation(const QDateTime& moment) const;
    // Adds the day to `zeit`, a time of day from a person or a device. In a race of more than 24
    // hours, returns the first moment after `start` with this time of day. If there is no start,
    // returns the last such moment before `now`. In shorter races, returns `zeit` unchanged.
    int WithDeducedDay(int zeit, int start = Zeit::Keine,
                       const QDateTime& now = QDateTime::currentDateTime()) const;
    // Adds the day to `zeit`, a time of day that a person has typed instead of the time `former`.
    // This is the day of `former`, except around midnight: if 0:05 replaces 23:55, it is on the
    // next day. In a race of up to 24 hours, returns `zeit` unchanged.
    int WithDayNear(int zeit, int former) const;

    // Returns the limit for data that is read at the moment `read`: older punches and times don't
    // belong to the race.
    QDateTime EarliestRaceMoment(const QDateTime& read) const;
    // Returns whether `read` is on the day of the race, or within a day after the zero time (a week
    // in a long race).
    bool IsInRacePeriod(const QDateTime& read) const;
    bool IsOver(const QDateTime& now) const;

    // Returns a limit for stations with a 12-hour clock. Their time 3:00 means the last 3:00 or
    // 15:00 before this limit. `read` is when the station was read.
    QDateTime LimitOfTwelveHourTimes(const QDateTime& read) const;

private:
    QDate day_;
    int nullzeit_;
    bool isLong_;
    bool hasClockChange_ = false; // the clocks change during a night race
    QDateTime null_, dayBegin_, raceBegin_, end_;
};

// Returns the last moment with this weekday and time of day that is at most half a day after
// `read`: clocks may be fast. Invalid if a value is missing.
QDateTime LastMomentAllowingFastClock(int weekday, int timeOfDay, const QDateTime& read);
