// Determines when a key was pressed, even if a busy window handles it late.
//
// Timestamps of key events count milliseconds from an unknown moment. This moment is computed from
// the event with the smallest delay, so call UpdateAndGetKeyAge() for every key event.
#pragma once

#include <QtGlobal>

#include <optional>

class TKeyClock {
public:
    // Returns how many milliseconds ago the key was pressed. `timestamp` is that of the key event,
    // `now` the time of a steady clock.
    qint64 UpdateAndGetKeyAge(quint64 timestamp, qint64 now);

private:
    std::optional<double> offset_; // now - timestamp, of the event that waited least
    qint64 last_ = 0;
};

// Sums up by how much people or the system have set this PC's clock since the first call. Gradual
// corrections don't count.
class TClockSteps {
public:
    qint64 UpdateTotalChange(qint64 now, qint64 uptime); // both in ms; uptime is SystemUptime()

private:
    std::optional<qint64> start_; // when the system started, by its clock
    qint64 sum_ = 0;
};
