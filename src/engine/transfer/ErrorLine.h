// The table's own errors, such as a duplicate key, don't know where the record came from.
#pragma once

#include "engine/support/errors/EngineError.h"

namespace kartei {

// An engine error of the work gets the line of a text, or the number of a stream's record.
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
