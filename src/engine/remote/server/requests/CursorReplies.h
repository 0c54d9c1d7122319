// What the handlers of requests about cursors have in common.
#pragma once

#include "base/Abort.h"
#include "engine/cursor/Cursor.h"
#include "engine/remote/protocol/CursorItems.h"
#include "engine/remote/server/requests/Request.h"

namespace kartei {

// The most memory that a number in a request gets, without the bytes coming with it.
inline constexpr std::int64_t MaxUnsentBytes = 64 << 20;

void CheckRequest(bool isValid); // KARTEI_REMOTEINVREQUEST

// For the table of rules: the handler gets only a cursor that is open.
template <void (*Handler)(TKarteiRequest&, TKarteiCursor&)>
void WhenOpen(TKarteiRequest& request, TKarteiCursor& cursor) {
    CheckRequest(cursor.IsOpen());
    Handler(request, cursor);
}

// From the request

// Puts the cursor where the client's stands. False when that record is gone.
bool TakePosition(TKarteiRequest& request, TKarteiCursor& cursor);
TKarteiBytes GetBytes(TKarteiRequest& request, std::size_t size); // an item of just that size
TKarteiBytes GetRecord(TKarteiRequest& request, const TKarteiCursor& cursor); // all texts end
std::string GetTableName(TKarteiRequest& request);
std::vector<std::string> GetTableNames(TKarteiRequest& request, int count);
// Refused for the result of a statement, whose folder isn't the client's to look into.
void TakeTableName(TKarteiRequest& request, TKarteiCursor& cursor);

// The session's callback for progress, which ends the work when it finds the client gone.
auto UntilClientIsGone(const TKarteiServerSession& session, const auto& callback) {
    return [&](const auto&... values) {
        callback(values...);
        if (session.ClientIsGone()) Abort();
    };
}

// Passes the cursor's events on to the client for as long as it lives. Progress that finds the
// client gone ends the work.
class TKarteiCursorReports {
public:
    struct TWanted {
        bool Progress = false;
        bool SteppedProgress = false;
        bool Log = false;
        bool DataLost = false;
        bool CacheErrors = false;
    };
    TKarteiCursorReports(TKarteiRequest& request, TKarteiCursor& cursor, const TWanted& wanted);
    ~TKarteiCursorReports();
    TKarteiCursorReports(const TKarteiCursorReports&) = delete;

private:
    TKarteiCursor& FCursor;
};

// For the reply

TKarteiCursorState StateOf(TKarteiCursor& cursor);
// The table's image unless the client has it, the state and the index. The cursor has a handle.
void ReplyOpenCursor(TKarteiRequest& request, TKarteiCursor& cursor);
// Gives the result of a statement its handle; its identity, and then the same.
void ReplyResultCursor(TKarteiRequest& request, TKarteiCursor& cursor);
void ReplyResultFields(TKarteiRequest& request, const TKarteiCursor& cursor); // with expressions

} // namespace kartei
