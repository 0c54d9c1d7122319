// Is a time from outside of this race? Cards, station memories, logs and radio controls also hold
// the times of earlier events, of a rehearsal and of yesterday's test.
//
//     const TRaceDay race(*AktWK());
//     if (!race.IsOfRace(punch.CodeTag, punch.CodeZeit, read)) …
//
// What was taken before the race's day doesn't count. When something is read on another day, for a
// rehearsal, a demonstration or in a competition whose date is wrong, the day of reading counts
// too. That is the moment at which the time came to a PC first, such as a card's LeseZeit, and not
// that of a later check: so a rehearsal stays as it was, and is old on the race's day.
//
// It needs neither tables nor windows. What can't be told, for want of a date, counts.
#pragma once

#include "framework/basics/WKZeit.h"

class TQVWKDaten;

// Of a time that is ahead.
inline constexpr char FutureTimeText[] = "Diese Zeit liegt noch in der Zukunft.";

// Of a race that isn't long and should be.
inline constexpr char WKDauerFehler[] =
    "Zielzeiten nach mehr als 24 Stunden brauchen die Einstellung \"Dauer des Wettkampfs\"";

class TRaceDay {
public:
    explicit TRaceDay(const TQVWKDaten& wk);
    // The day may be invalid. A long race lasts more than 24 hours and less than a week.
    TRaceDay(QDate day, int nullzeit, bool isLong);

    bool IsOfRace(const QDateTime& taken,
                  const QDateTime& read = QDateTime::currentDateTime()) const;
    // From weekday (Sunday 0, none -1) and time of day.
    bool IsOfRace(int weekday, int timeOfDay,
                  const QDateTime& read = QDateTime::currentDateTime()) const;

    const QDateTime& Nullzeit() const { return null_; } // invalid without a day

    // The competition time of a moment at which a PC has taken something. It goes by the clock, as
    // the starts that people plan do, also those of later days. Only a race of up to 24 hours whose
    // zero time is in the evening runs through the night: when the clocks change in it, nobody sets
    // the stations, and what has gone by counts. A long race has days; else, and on another day
    // than the race's, it is the first such time of day behind the zero time.
    int ZeitAt(const QDateTime& moment) const;
    // The same with the real day: below zero before the zero time. Zeit::Keine without a day.
    int SignedZeitAt(const QDateTime& moment) const;
    // The way back: when it is this competition time. Invalid without a day.
    QDateTime MomentAt(int zeit) const;
    // That ZeitAt or people have put behind midnight, although it came half a day earlier than
    // that: it was before the zero time.
    bool IsBeforeNullzeit(int zeit, const QDateTime& read) const;
    // During the race, by more than clocks differ: whoever has typed it was mistaken.
    bool IsInFuture(int zeit, const QDateTime& now = QDateTime::currentDateTime()) const;
    // By how many seconds the clocks of stations are ahead of a PC's then, or behind it below zero:
    // an hour after such a night's change, else 0.
    int StationClockOffset(const QDateTime& moment) const;
    // As SignedZeitAt, of what a station's clock has shown.
    int SignedZeitOfStation(const QDateTime& moment) const;
    // A time of day by which people or a device have named one: in a long race it is the last such
    // one before now, or the first one behind that start.
    int WithDeducedDay(int zeit, int start = Zeit::Keine,
                       const QDateTime& now = QDateTime::currentDateTime()) const;
    // A time of day that people type in place of another planned time: it is of the same date,
    // unless the two lie close together around midnight. Times of a race of up to 24 hours have no
    // other day.
    int WithDayOf(int zeit, int former) const;

    // The first moment that counts for what is read then.
    QDateTime FirstValidMoment(const QDateTime& read) const;
    // That is on the race's day, or as long afterwards as the race can last.
    bool IsDuringRace(const QDateTime& read) const;
    // Another event may be on by then. A race in the night isn't over at midnight.
    bool IsOver(const QDateTime& now) const;

    // The times of a twelve-hour clock that is read then are the last ones before this moment.
    QDateTime LatestTwelveHourMoment(const QDateTime& read) const;

private:
    QDate day_;
    int nullzeit_;
    bool isLong_;
    bool hasClockChange_ = false;                 // of the clocks
    QDateTime null_, dayBegin_, raceBegin_, end_; // many punches are compared with them
};

// The last moment before the reading with this weekday and time. Clocks may be ahead by up to half
// a day. Invalid without weekday, time or reading.
QDateTime LastMomentWith(int weekday, int timeOfDay, const QDateTime& read);
