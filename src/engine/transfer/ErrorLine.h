// If a record can't be imported, adds its line number to the error.
#pragma once

#include "engine/support/errors/EngineError.h"

namespace kartei {

// Calls `work`. If `work` throws an engine error, adds the line number to the error. `line` is the
// line of an imported text, or the number of a record in a stream.
template <class TWork>
void WithErrorLine(int line, TWork work) {
    try {
        work();
    } catch (const EKarteiEngineError& e) {
        TKarteiErrorNames names = e.Names;
        names.Line = line;
        throw EKarteiEngineError(e.ErrorCode, std::move(names), e.OSErrorCode, e.SocketErrorCode);
    }
}

} // namespace kartei
