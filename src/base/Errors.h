// The program's error types, whose what() is a UTF-8 text for users. For EAbort, see Abort.h.
#pragma once

#include <stdexcept>
#include <string>

class EError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

class EConvertError : public EError {
public:
    using EError::EError;
};

// Thrown if a dataset, a component or the table engine fails or rejects a call.
class EDatabaseError : public EError {
public:
    using EError::EError;
};
