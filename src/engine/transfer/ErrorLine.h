// Adds line numbers to errors that a record causes in the table, such as a duplicate key.
#pragma once

#include "engine/support/errors/EngineError.h"

namespace kartei {

// `line` is the line of a text, or the number of a record in a stream.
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
