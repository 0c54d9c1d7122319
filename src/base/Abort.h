// An exception that ends the user's current action without a message: the code that throws it has
// already shown what is wrong. EAbort derives from no error type, so that handlers for errors don't
// catch it by accident.
#pragma once

struct EAbort {};

[[noreturn]] inline void Abort() {
    throw EAbort();
}
