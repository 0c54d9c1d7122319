// Ends the user's current action without a message: the code that throws it has already shown what
// is wrong. It has no base class, so that handlers for errors don't catch it.
#pragma once

struct EAbort {};

[[noreturn]] inline void Abort() {
    throw EAbort();
}
