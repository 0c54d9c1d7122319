// The exception that the table engine throws for every failure.
#pragma once

#include "base/Errors.h"
#include "engine/support/errors/ErrorCodes.h"

#include <cstdint>
#include <string>

namespace kartei {

// The context of an error. Names are 8-bit text, empty if unknown.
struct TKarteiErrorNames {
    std::string TableName = {};
    std::string DatabaseName = {};
    std::string FieldName = {};
    std::string IndexName = {};
    std::string Message = {};
    int Line = 0;
    int Column = 0;
    int SessionID = 0;
    std::string RemoteName = {};
    std::string UserName = {};
    std::string ProcedureName = {};
    std::string EventName = {};
};

class EKarteiEngineError : public EDatabaseError {
public:
    EKarteiEngineError(std::uint16_t errorCode, TKarteiErrorNames names, int osError = 0,
                       int socketError = 0);

    const std::uint16_t ErrorCode;
    const TKarteiErrorNames Names;
    const int OSErrorCode; // the operating system's error number, or 0
    const int SocketErrorCode;
};

// Example: RaiseError(KARTEI_READERR, {.TableName = name}).
[[noreturn]] void RaiseError(std::uint16_t errorCode, TKarteiErrorNames names = {});

// Set the system's error number for the next RaiseError() of the calling thread.
void SetPendingOSErrorNumber(int number);
void SetSocketErrorNumber(int number);

// Returns the message with the names filled in: 8-bit text of at most 254 characters.
std::string GetErrorString(std::uint16_t errorCode, const TKarteiErrorNames& names,
                           int osError = 0);

// Returns the symbolic name ("KARTEI_READERR"), or an empty text if there is none.
std::string TranslateErrorConstant(std::uint16_t errorCode);

// Returns KARTEI_OSUNKNOWN if the exception isn't from the engine.
std::uint16_t ConvertExceptionToCode(const std::exception& e);

struct TKarteiErrorText {
    std::uint16_t Code;
    const char* Name;
    const char* Text;
};
extern const TKarteiErrorText ErrorTexts[]; // ends with a null text

} // namespace kartei
