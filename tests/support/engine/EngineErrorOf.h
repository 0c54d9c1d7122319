#pragma once

#include "engine/support/errors/EngineError.h"

namespace kartei {

// Returns the code of the engine error that the call throws, or 0.
template <class TCall>
int EngineErrorOf(TCall call) {
    try {
        call();
        return 0;
    } catch (const EKarteiEngineError& e) {
        return e.ErrorCode;
    }
}

} // namespace kartei
