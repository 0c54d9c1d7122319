#include "finish/timing/KeyClock.h"

#include <algorithm>
#include <cstdlib>

static constexpr double MaxDrift = 1e-4;         // between the two clocks
static constexpr double LongestWait = 120'000.0; // ms; beyond it, the other clock has restarted
static constexpr qint64 LeastStep = 500;

qint64 TKeyClock::Age(quint64 timestamp, qint64 now) {
    if (timestamp == 0) return 0; // not from a keyboard
    const double seen = double(now) - double(timestamp);
    const double former = offset_.value_or(seen) + double(now - last_) * MaxDrift;
    offset_ = seen - former > LongestWait ? seen : std::min(seen, former);
    last_ = now;
    return qRound64(seen - *offset_);
}

qint64 TClockSteps::TotalChange(qint64 now, qint64 uptime) {
    const qint64 start = now - uptime, step = start - start_.value_or(start);
    start_ = start;
    if (std::abs(step) >= LeastStep) sum_ += step;
    return sum_;
}
