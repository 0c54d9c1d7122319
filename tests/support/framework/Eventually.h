#pragma once

#include "support/framework/Windows.h"

#include <QDeadlineTimer>
#include <QThread>

// Lets events through until it is so; false when that takes longer than any machine needs.
inline bool Eventually(const std::function<bool()>& isSo) {
    for (const QDeadlineTimer end(60000); !isSo(); QThread::msleep(2)) {
        if (end.hasExpired()) return false;
        Settle();
    }
    return true;
}
