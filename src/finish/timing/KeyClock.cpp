#include "finish/timing/KeyClock.h"

#include <algorithm>

static constexpr double MostDrift = 1e-4;        // between the two clocks
static constexpr double LongestWait = 120'000.0; // more: the other clock has begun anew

qint64 TKeyClock::Age(quint64 timestamp, qint64 now) {
    if (timestamp == 0) return 0; // not from a keyboard
    const double seen = double(now) - double(timestamp);
    const double former = offset_.value_or(seen) + double(now - last_) * MostDrift;
    offset_ = seen - former > LongestWait ? seen : std::min(seen, former);
    last_ = now;
    return qRound64(seen - *offset_);
}
