// While a request runs the server can report to the client, or ask it: a reply with the result
// KARTEI_REMOTECALLBACK, whose first item is the type. The reply to the request comes afterwards.
// Both ends of each type stand here.
#pragma once

#include "engine/cursor/CursorTypes.h"
#include "engine/remote/protocol/Items.h"
#include "engine/storage/TableContext.h"

#include <functional>
#include <optional>

namespace kartei {

enum TKarteiCallbackType : std::uint16_t {
    cbPassword = 0,
    cbFilter = 1,
    cbProgress = 2,
    cbAbortProgress = 3,
    cbSteppedProgress = 4,
    cbLog = 5,
    cbDataLost = 6,
    cbProcedureProgress = 7,
    cbCacheError = 8
};

// The server waits for REQUEST_CALLBACKRESPONSE.
constexpr bool NeedsAnswer(TKarteiCallbackType type) {
    return type != cbProgress && type != cbSteppedProgress && type != cbLog;
}

struct TKarteiCallbacks {
    std::function<bool()> OnPassword = {};
    TKarteiProgressEvent OnProgress = {};
    std::function<void(int percentDone, bool& abort)> OnAbortProgress = {};
    TKarteiSteppedProgressEvent OnSteppedProgress = {};
    TKarteiLogEvent OnLog = {};
    TKarteiDataLostEvent OnDataLost = {};
    std::function<void(const std::string& status, int percentDone, bool& abort)>
        OnProcedureProgress = {};
};

// Sends what the function packs after the type, and gives the answer; nothing where none came.
using TKarteiCallbackSender = std::function<std::optional<TKarteiUnpacker>(
    TKarteiCallbackType type, const std::function<void(TKarteiPacker&)>& pack)>;

// On the server: handlers that pass their event on. Without an answer they stop the work.
TKarteiCallbacks MakeServerCallbacks(const TKarteiCallbackSender& send);

// On the client: calls the handler. Without one the values go back as they came. False for a type
// that is unknown.
bool ServeCallback(const TKarteiCallbacks& callbacks, TKarteiCallbackType type, TKarteiUnpacker& in,
                   TKarteiPacker& answer);

} // namespace kartei
