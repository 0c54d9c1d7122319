// While a request runs, the server can report to the client or ask it something. Such a callback is
// a reply with the result KARTEI_REMOTECALLBACK, whose first item is the type.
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

constexpr bool NeedsAnswer(TKarteiCallbackType type) {
    return type != cbProgress && type != cbSteppedProgress && type != cbLog;
}

struct TKarteiFilterQuestion {
    TKarteiBytes Record = {};
    int RecordNumber = 0;
    int CursorID = 0; // 0 from old servers, which mean the cursor of the request

    static auto Items(auto& self) {
        return ItemsOf(self.Record, self.RecordNumber, Since(Version(4, 40), self.CursorID));
    }
};
using TKarteiFilterAnswerer = std::function<bool(const TKarteiFilterQuestion& question)>;

// A cached change that the server can't apply to the table (TKarteiCacheErrorEvent). The client's
// handler may change Record, which is sent back.
struct TKarteiCacheConflict {
    TKarteiBytes Record = {};
    TKarteiBytes OldRecord = {};
    int RecordNumber = 0;
    TKarteiCacheOperation Operation = coInsert;
    bool Retrying = false;
    TKarteiErrorBlock Error = {};
    std::uint16_t ErrorCode = KARTEI_REMOTEUNKNOWN; // sent after the items, but not by every server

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

// Sends the client a callback of this type, with the values that `pack` writes. Returns the
// client's answer, or std::nullopt if it doesn't answer.
using TKarteiCallbackSender = std::function<std::optional<TKarteiUnpacker>(
    TKarteiCallbackType type, const std::function<void(TKarteiPacker&)>& pack)>;

// Returns the server's handlers, which forward each event to the client. If the client doesn't
// answer, they refuse or abort the operation.
TKarteiCallbacks BuildCallbacksToClient(const TKarteiCallbackSender& send);

// Calls the client's handler and packs its answer. If there is no handler, answers a question with
// no, and sends other values back unchanged. Returns false if the type is unknown.
bool ServeCallback(const TKarteiCallbacks& callbacks, TKarteiCallbackType type, TKarteiUnpacker& in,
                   TKarteiPacker& answer);

} // namespace kartei
