// Whose time a finish punch takes: the oldest free one that was taken about as long before it as
// people need from the line to the station. The last times and punches tell together how long that
// is, whoever has got which, so one mistake doesn't bring the next. While several ways come into
// question the punch waits without a time, which people see.
//
// Where a device and somebody at the space bar both take the times, everybody has two. The device's
// count, and the others stay free, unless it has taken none of several people running.
//
//     const TPunchTimes times(lastRows, nullZeit);
//     if (const std::optional<TLogRow> time = times.TimeOf(punch)) …
#pragma once

#include "finish/timing/log/LogRow.h"

// From one time of day to the other; midnight may lie between.
int Between(int from, int to);

class TPunchTimes {
public:
    // The rows of the race, the newest first. A hundred are enough to tell the way.
    TPunchTimes(std::vector<TLogRow> last, int nullZeit)
        : last_(std::move(last)), nullZeit_(nullZeit) {}

    // Times and punches come from two clocks, which may be minutes or hours apart. By how much that
    // of the punches is ahead, as this one and the last time before it have come to the PC; none
    // without a time. Those with that flag are left out.
    std::optional<int> ClockAhead(const TLogRow& punch, int otherSource = 0) const;

    std::optional<TLogRow> TimeOf(const TLogRow& punch) const;
    std::vector<TLogRow> Waiting() const; // punches without a time, the oldest first
    // A time may come later than its punch: it had to wait for the competition's folder, or its
    // device is only asked now and then.
    std::optional<TLogRow> PunchOf(const TLogRow& time) const;

private:
    struct TUsualWay { // to a station
        int CodeNr;
        int OtherSource; // flag of the times that don't count
        int Difference;  // of the clocks, with the way
        int Slack;
        bool IsClear; // no other one comes into question
    };
    using TRows = std::vector<const TLogRow*>;

    int WayBetween(const TLogRow& time, const TLogRow& punch, int ahead) const;
    std::optional<TUsualWay> WayBeside(int otherSource, const TLogRow& punch,
                                       const TRows& rows) const;
    bool HasFailed(const TUsualWay& device, const TUsualWay& spaceBar, const TLogRow& punch,
                   const TRows& rows) const;
    std::optional<TUsualWay> UsualWay(const TLogRow& punch, const TLogRow& news) const;
    bool Fits(const TLogRow& time, const TLogRow& punch, const TUsualWay& way) const;

    std::vector<TLogRow> last_;
    int nullZeit_;
};
