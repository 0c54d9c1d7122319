#include "finish/timing/KeyClock.h"

#include <algorithm>
#include <cstdlib>

static constexpr double MaxDrift = 1e-4;         // of the key events' clock
static constexpr double LongestWait = 120'000.0; // ms; more means that the events' clock restarted
static constexpr qint64 LeastStep = 500;         // ms; smaller steps are gradual corrections

qint64 TKeyClock::UpdateAndGetKeyAge(quint64 timestamp, qint64 now) {
    if (timestamp == 0) return 0; // not from a keyboard
    const double difference = double(now) - double(timestamp);
    const double expected = offset_.value_or(difference) + double(now - last_) * MaxDrift;
    offset_ = difference - expected > LongestWait ? difference : std::min(difference, expected);
    last_ = now;
    return qRound64(difference - *offset_);
}

qint64 TClockSteps::UpdateTotalChange(qint64 now, qint64 uptime) {
    const qint64 start = now - uptime, step = start - start_.value_or(start);
    start_ = start;
    if (std::abs(step) >= LeastStep) sum_ += step;
    return sum_;
}
