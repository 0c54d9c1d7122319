// The program's error types. Their what() is UTF-8 and meant for people.
// The silent abort is none of them: see Abort.h.
#pragma once

#include <stdexcept>
#include <string>

// Something failed, and the text says what.
class EError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// A text is not a value of the kind asked for.
class EConvertError : public EError {
public:
    using EError::EError;
};

// A dataset, its components or the table engine refuse or fail.
class EDatabaseError : public EError {
public:
    using EError::EError;
};
