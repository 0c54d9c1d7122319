// Tells the application what an alteration of a table would lose, and whether it agrees. Without a
// handler all losses are accepted.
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

    // False when the work has to stop.
    bool Accepts(TDataLossCause cause, const std::string& context) {
        if (FOnDataLost && !FStopAsking) FOnDataLost(cause, context, FProceed, FStopAsking);
        return FProceed;
    }
    bool AcceptsError(const EKarteiEngineError& error); // of a record that couldn't be stored

private:
    const TKarteiDataLostEvent FOnDataLost;
    bool FProceed = true;
    bool FStopAsking = false;
};

} // namespace kartei
