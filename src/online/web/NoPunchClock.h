// Tells when a source has brought no punch for so long that somebody should look at it.
#pragma once

#include <QDateTime>

class TNoPunchClock {
public:
    // Again nothing has come. True when it is time for a warning; the clock begins anew then.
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
