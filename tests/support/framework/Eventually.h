#pragma once

#include "support/framework/Windows.h"

#include <QDeadlineTimer>
#include <QThread>

// Processes events until the condition is true. Returns false after two minutes.
inline bool Eventually(const std::function<bool()>& condition) {
    const QDeadlineTimer end(120000);
    for (Settle(); !condition(); Settle()) {
        if (end.hasExpired()) return false;
        QThread::msleep(2);
    }
    return true;
}
