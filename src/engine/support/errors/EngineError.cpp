#include "engine/support/errors/EngineError.h"

#include "base/Text.h"

#include <cstring>

namespace kartei {

namespace {

const std::size_t MaxMessageLength = 254;

thread_local int pendingOSError = 0;
thread_local int pendingSocketError = 0;

const TKarteiErrorText* FindText(std::uint16_t errorCode) {
    for (const TKarteiErrorText* text = ErrorTexts; text->Text; ++text) {
        if (text->Code == errorCode) return text;
    }
    return nullptr;
}

std::string PlaceholderValue(std::string_view name, const TKarteiErrorNames& names, int osError) {
    if (name == "table") return names.TableName;
    if (name == "database") return names.DatabaseName;
    if (name == "field") return names.FieldName;
    if (name == "index") return names.IndexName;
    if (name == "message") return names.Message;
    if (name == " - message") return names.Message.empty() ? "" : " - " + names.Message;
    if (name == "server") return names.RemoteName;
    if (name == "user") return names.UserName;
    if (name == "procedure") return names.ProcedureName;
    if (name == "event") return names.EventName;
    if (name == "line") return std::to_string(names.Line);
    if (name == "column") return std::to_string(names.Column);
    if (name == "session") return std::to_string(names.SessionID);
    return std::to_string(osError);
}

} // namespace

std::string GetErrorString(std::uint16_t errorCode, const TKarteiErrorNames& names, int osError) {
    const TKarteiErrorText* entry = FindText(errorCode);
    if (!entry || !*entry->Text) return "An unknown error occurred";

    std::string message;
    for (const char* p = entry->Text; *p; ++p) {
        const char* end = *p == '{' ? std::strchr(p, '}') : nullptr;
        if (end) {
            message += PlaceholderValue({p + 1, end}, names, osError);
            p = end;
        } else {
            message += *p;
        }
    }
    message.resize(std::min(message.size(), MaxMessageLength));
    return message;
}

std::string TranslateErrorConstant(std::uint16_t errorCode) {
    const TKarteiErrorText* entry = FindText(errorCode);
    return entry ? entry->Name : "";
}

EKarteiEngineError::EKarteiEngineError(std::uint16_t errorCode, TKarteiErrorNames names,
                                       int osError, int socketError)
    : EDatabaseError(AnsiToUtf8("Kartei Engine Error # " + std::to_string(errorCode) + " " +
                                GetErrorString(errorCode, names, osError))),
      ErrorCode(errorCode),
      Names(std::move(names)),
      OSErrorCode(osError),
      SocketErrorCode(socketError) {}

void RaiseError(std::uint16_t errorCode, TKarteiErrorNames names) {
    const int osError = std::exchange(pendingOSError, 0);
    const int socketError = std::exchange(pendingSocketError, 0);
    throw EKarteiEngineError(errorCode, std::move(names), osError, socketError);
}

void SetPendingOSErrorNumber(int number) {
    pendingOSError = number;
}

void SetSocketErrorNumber(int number) {
    pendingSocketError = number;
}

std::uint16_t ConvertExceptionToCode(const std::exception& e) {
    const auto* error = dynamic_cast<const EKarteiEngineError*>(&e);
    return error ? error->ErrorCode : static_cast<std::uint16_t>(KARTEI_OSUNKNOWN);
}

} // namespace kartei
