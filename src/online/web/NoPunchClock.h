// Warns if a source has delivered no punch for a long time.
#pragma once

#include <QDateTime>

class TNoPunchClock {
public:
    // Call it for each answer without punches. Returns true if a warning is due.
    bool RegisterSilence(const QDateTime& now = QDateTime::currentDateTimeUtc()) {
        constexpr int MaxSeconds = 15 * 60;
        const bool isDue = since_.isValid() && since_.secsTo(now) > MaxSeconds;
        if (isDue || !since_.isValid()) since_ = now;
        return isDue;
    }
    void Clear() { since_ = {}; }

private:
    QDateTime since_;
};
