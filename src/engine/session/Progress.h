// Reports the progress of a long operation in percent. The session's Progress defines how often.
#pragma once

#include "engine/session/SessionManager.h"

#include <cstdint>
#include <functional>

namespace kartei {

class TKarteiProgress {
public:
    // Copies onReport, since cursors delete their handlers when they close.
    TKarteiProgress(const TKarteiSessionManager& session, std::function<void(int percent)> onReport)
        : FStep(session.ProgressPercent()), FOnReport(std::move(onReport)) {}

    void Reached(std::int64_t done, std::int64_t total) {
        // This comparison avoids a division for each record.
        if (total > 0 && done * 100 < (FLast + FStep) * total) return;
        const int percent = total > 0 ? static_cast<int>(done * 100 / total) : 100;
        if (percent >= FLast + FStep) Report(percent);
    }
    void Finish() { // the end is always reported, and only once
        if (FLast != 100) Report(100);
    }

private:
    void Report(int percent) {
        FLast = percent;
        if (FOnReport) FOnReport(percent);
    }

    const int FStep;
    const std::function<void(int percent)> FOnReport;
    int FLast = 0;
};

} // namespace kartei
