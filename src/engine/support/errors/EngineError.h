// How the table engine reports a failure: one exception that carries the error number and all names
// that the place of the failure knew.
#pragma once

#include "base/Errors.h"
#include "engine/support/errors/ErrorCodes.h"

#include <cstdint>
#include <string>

namespace kartei {

// What an error tells beside its number. Names are 8-bit text; unknown ones stay empty.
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
    const int OSErrorCode; // the system's own number, 0 when it had no part
    const int SocketErrorCode;
};

// Raises the error: RaiseError(KARTEI_READERR, {.TableName = name}).
// Takes over the system's error number that this thread noted last.
[[noreturn]] void RaiseError(std::uint16_t errorCode, TKarteiErrorNames names = {});

// For the next RaiseError of the calling thread.
void SetOSErrorNumber(int number);
void SetSocketErrorNumber(int number);

// The message for a number, names filled in, at most 254 characters of 8-bit text.
std::string GetErrorString(std::uint16_t errorCode, const TKarteiErrorNames& names,
                           int osError = 0);

// The symbolic name ("KARTEI_READERR"), empty where a code has none.
std::string TranslateErrorConstant(std::uint16_t errorCode);

// The code of the exception being handled or held; KARTEI_OSUNKNOWN for any other than the
// engine's.
std::uint16_t ConvertExceptionToCode(const std::exception& e);

struct TKarteiErrorText {
    std::uint16_t Code;
    const char* Name;
    const char* Text;
};
extern const TKarteiErrorText ErrorTexts[]; // ends with a null text

} // namespace kartei
