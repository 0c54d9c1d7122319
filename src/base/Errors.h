// The program's error types. Their what() is a UTF-8 text for users. EAbort isn't one of them: see
// Abort.h.
#pragma once

#include <stdexcept>
#include <string>

// The general error. what() tells what has failed.
class EError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// Thrown if a text can't be converted to the requested type.
class EConvertError : public EError {
public:
    using EError::EError;
};

// Thrown if a dataset, one of its components or the table engine fails or rejects a call.
class EDatabaseError : public EError {
public:
    using EError::EError;
};
