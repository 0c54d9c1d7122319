// While a request runs the server can report to the client, or ask it: a reply with the result
// KARTEI_REMOTECALLBACK, whose first item is the type. The reply to the request comes afterwards.
// Both ends of each type stand here.
#pragma once

#include "engine/cursor/CursorTypes.h"
#include "engine/remote/protocol/ErrorBlock.h"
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

struct TKarteiFilterQuestion {
    TKarteiBytes Record = {};
    int RecordNumber = 0;
    int CursorID = 0; // old servers ask only for the cursor of the request

    static auto Items(auto& self) {
        return ItemsOf(self.Record, self.RecordNumber, Since(Version(4, 40), self.CursorID));
    }
};
using TKarteiFilterAnswerer = std::function<bool(const TKarteiFilterQuestion& question)>;

// A change of a stream that couldn't be applied, as in TKarteiCacheErrorEvent. The record follows
// the answer, where the client sends it back.
struct TKarteiCacheConflict {
    TKarteiBytes Record = {};
    TKarteiBytes OldRecord = {};
    int RecordNumber = 0;
    TKarteiCacheOperation Operation = coInsert;
    bool Retrying = false;
    TKarteiErrorBlock Error = {};
    std::uint16_t ErrorCode = KARTEI_REMOTEUNKNOWN; // follows the items, where the server sends it

    static auto Items(auto& self) {
        return ItemsOf(self.Record, self.OldRecord, self.RecordNumber, self.Operation,
                       Since(Version(4, 19), self.Retrying), self.Error);
    }
};

struct TKarteiCallbacks {
    std::function<bool()> OnPassword = {};
    TKarteiProgressEvent OnProgress = {};
    std::function<void(int percentDone, bool& abort)> OnAbortProgress = {};
    TKarteiSteppedProgressEvent OnSteppedProgress = {};
    TKarteiLogEvent OnLog = {};
    TKarteiDataLostEvent OnDataLost = {};
    std::function<void(const std::string& status, int percentDone, bool& abort)>
        OnProcedureProgress = {};
    TKarteiFilterAnswerer OnFilter = {};
    std::function<TKarteiCacheResponse(TKarteiCacheConflict& conflict)> OnCacheError = {};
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
