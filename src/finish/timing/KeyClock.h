// When a key went down. The window may have been busy since, with a slow disk or a list, and the
// time of a runner must not depend on that.
//
// Key events carry milliseconds from a beginning that nobody knows. The event that came through
// most quickly tells how that clock stands to ours, so it wants to see all keys.
#pragma once

#include <QtGlobal>

#include <optional>

class TKeyClock {
public:
    // How many milliseconds ago the event was; now is read from a steady clock.
    qint64 Age(quint64 timestamp, qint64 now);

private:
    std::optional<double> offset_; // now - timestamp of an event that didn't wait at all
    qint64 last_ = 0;
};

// By how much the clock of this PC has been set since the first call: by somebody, or by itself
// once it reached the net. What the system corrects little by little is none of that.
class TClockSteps {
public:
    qint64 Sum(qint64 now, qint64 uptime); // milliseconds, as SystemUptime

private:
    std::optional<qint64> start_; // of the system, as its clock says
    qint64 sum_ = 0;
};
