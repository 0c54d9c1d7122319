// Events during work on whole tables. TSelf is the sender's class.
#pragma once

#include "tables/dataset/AnsiText.h"
#include "tables/engine/KarteiDataSet.h"

using TDataLossCause = kartei::TDataLossCause;
using enum kartei::TDataLossCause; // dlUnknown, dlKeyViolation, dlValidityCheckFail, …

template <class TSelf>
class TKarteiMaintenanceEvents : public TKarteiDataSet {
public:
    using TProgressEvent = std::function<void(TSelf& sender, int percentDone)>;
    using TSteppedProgressEvent =
        std::function<void(TSelf& sender, const QString& step, int percentDone)>;
    using TLogEvent = std::function<void(TSelf& sender, const QString& logMessage)>;

    TProgressEvent OnIndexProgress, OnCopyProgress, OnOptimizeProgress, OnAlterProgress;
    TProgressEvent OnImportProgress, OnExportProgress;
    TProgressEvent OnLoadFromStreamProgress, OnSaveToStreamProgress;
    TSteppedProgressEvent OnVerifyProgress, OnRepairProgress, OnUpgradeProgress;
    TLogEvent OnVerifyLog, OnRepairLog, OnUpgradeLog;
    // Called before data is lost. Set `proceed` to false to stop. Set stopAsking to answer all
    // further losses alike.
    std::function<void(TSelf& sender, TDataLossCause cause, const QString& context, bool& proceed,
                       bool& stopAsking)>
        OnDataLost;

protected:
    // The engine's type for a handler with these parameters, but std::string instead of QString.
    template <class... TValues>
    using TForwarded =
        std::function<void(std::conditional_t<std::is_same_v<TValues, const QString&>,
                                              const std::string&, TValues>...)>;
    // Returns a handler for the engine that calls `event`, or nullptr if `event` isn't set: without
    // a handler, the engine treats data losses differently.
    template <class... TValues>
    TForwarded<TValues...> Forward(const std::function<void(TSelf&, TValues...)>& event) {
        if (!event) return nullptr;
        return [this, event](auto&&... values) {
            event(static_cast<TSelf&>(*this), FromAnsiIfText(values)...);
        };
    }

private:
    kartei::TKarteiProgressEvent TransferProgress(TTransfer transfer) override {
        const TProgressEvent* const events[] = {&OnImportProgress, &OnExportProgress,
                                                &OnLoadFromStreamProgress, &OnSaveToStreamProgress};
        return Forward(*events[transfer]);
    }
};
