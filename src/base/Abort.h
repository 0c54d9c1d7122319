// Ends the user's current action without a word: whoever raises it has already said what is wrong.
// It derives from no error type, so a handler for errors never catches it by accident.
#pragma once

struct EAbort {};

[[noreturn]] inline void Abort() {
    throw EAbort();
}
