#include "finish/timing/WaitingTimes.h"

int TWaitingTimes::TimeCount() const {
    return static_cast<int>(std::count_if(items_.begin(), items_.end(), [](const auto& item) {
        return std::holds_alternative<TTakenTime>(item);
    }));
}

void TWaitingTimes::Store(TFinishLog& log, std::vector<TFinishLog::TStored>& stored) {
    std::exception_ptr punchFailure;
    for (auto item = items_.begin(); item != items_.end();) {
        const TTakenTime* const time = std::get_if<TTakenTime>(&*item);
        if (!time && punchFailure) {
            ++item;
            continue;
        }
        try {
            stored.push_back(time ? log.AppendFinishLog(*time)
                                  : log.MergeChipPunch(std::get<TFinishPunch>(*item)));
            item = items_.erase(item);
        } catch (...) {
            if (time) throw;
            punchFailure = std::current_exception();
        }
    }
    if (punchFailure) std::rethrow_exception(punchFailure);
}
