#pragma once

#include "support/framework/Windows.h"

#include <QDeadlineTimer>
#include <QThread>

// Lets events through until it is so; false when that takes longer than any machine needs.
inline bool Eventually(const std::function<bool()>& isSo) {
    const QDeadlineTimer end(120000);
    for (Settle(); !isSo(); Settle()) {
        if (end.hasExpired()) return false;
        QThread::msleep(2);
    }
    return true;
}
