#pragma once

#include "engine/support/errors/EngineError.h"

namespace kartei {

// The code of the engine error that the call ends with, 0 when it ends well.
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
