// Asks the application whether it accepts the data loss of an alteration. Without a handler, all
// losses are accepted.
#pragma once

#include "engine/cursor/CursorTypes.h"
#include "engine/support/errors/EngineError.h"

#include <string>
#include <utility>

namespace kartei {

class TKarteiDataLoss {
public:
    explicit TKarteiDataLoss(TKarteiDataLostEvent onDataLost)
        : FOnDataLost(std::move(onDataLost)) {}

    // Returns false if the alteration must stop.
    bool ConfirmLoss(TDataLossCause cause, const std::string& context) {
        if (FOnDataLost && !FStopAsking) FOnDataLost(cause, context, FProceed, FStopAsking);
        return FProceed;
    }
    bool ConfirmRecordLoss(const EKarteiEngineError& error); // if a record can't be stored

private:
    const TKarteiDataLostEvent FOnDataLost;
    bool FProceed = true;
    bool FStopAsking = false;
};

} // namespace kartei
