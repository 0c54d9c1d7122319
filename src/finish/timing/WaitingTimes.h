// Times and punches on their way into the finish log. Nothing leaves the list before it is stored.
#pragma once

#include "finish/timing/log/FinishLog.h"

#include <deque>
#include <variant>

class TWaitingTimes {
public:
    void Add(const TTakenTime& time) { items_.emplace_back(time); }
    void Add(const TFinishPunch& punch) { items_.emplace_back(punch); }

    bool IsEmpty() const { return items_.empty(); }
    int TimeCount() const;
    int PunchCount() const { return static_cast<int>(items_.size()) - TimeCount(); }

    // One pass, oldest first, for punches pair with the times by their order. What comes behind a
    // failure waits too; only times go past a punch, since they can be stored without it.
    // The failure is raised at the end.
    void Store(TFinishLog& log, std::vector<TFinishLog::TStored>& stored);

private:
    std::deque<std::variant<TTakenTime, TFinishPunch>> items_;
};
