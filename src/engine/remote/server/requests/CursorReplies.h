#pragma once

#include "base/Abort.h"
#include "engine/cursor/Cursor.h"
#include "engine/remote/protocol/CursorItems.h"
#include "engine/remote/server/requests/Request.h"

namespace kartei {

// If a request announces a count or size, the server reserves at most this much memory before the
// data arrive.
inline constexpr std::int64_t MaxUnsentBytes = 64 << 20;

void CheckRequest(bool isValid); // throws KARTEI_REMOTEINVREQUEST if false

template <void (*Handler)(TKarteiRequest&, TKarteiCursor&)>
void RunOnOpenTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    CheckRequest(cursor.IsOpen());
    Handler(request, cursor);
}

// Reading the request

// Moves the cursor to the client's position. Returns false if the record there is gone.
bool GotoClientPosition(TKarteiRequest& request, TKarteiCursor& cursor);
TKarteiBytes UnpackBytes(TKarteiRequest& request, std::size_t size); // an item of exactly this size
// Reads a record, and ends each text in it with a zero.
TKarteiBytes UnpackRecord(TKarteiRequest& request, const TKarteiCursor& cursor);
std::string UnpackTableName(TKarteiRequest& request);
std::vector<std::string> UnpackTableNames(TKarteiRequest& request, int count);
// Sets the cursor's table. Throws for the cursor of an SQL result: clients may not open other
// tables in its temporary folder.
void ReceiveTableName(TKarteiRequest& request, TKarteiCursor& cursor);

auto UntilClientIsGone(const TKarteiServerSession& session, const auto& callback) {
    return [&](const auto&... values) {
        callback(values...);
        if (session.ClientIsGone()) Abort();
    };
}

// Forwards the cursor's events to the client while this object exists. A progress event aborts the
// request if the client has disconnected.
class TKarteiCursorEventForwarder {
public:
    struct TWanted {
        bool Progress = false;
        bool SteppedProgress = false;
        bool Log = false;
        bool DataLost = false;
        bool CacheErrors = false;
    };
    TKarteiCursorEventForwarder(TKarteiRequest& request, TKarteiCursor& cursor,
                                const TWanted& events);
    ~TKarteiCursorEventForwarder();
    TKarteiCursorEventForwarder(const TKarteiCursorEventForwarder&) = delete;

private:
    TKarteiCursor& FCursor;
};

// Writing the reply

TKarteiCursorState StateOf(TKarteiCursor& cursor);
// Sends the table's headers and definitions if the client doesn't have them, then the cursor's
// state and index. The cursor must have a handle.
void ReplyOpenCursor(TKarteiRequest& request, TKarteiCursor& cursor);
// Gives the result of an SQL statement a handle. Sends the handle and the table's name and flags,
// then the same values as ReplyOpenCursor().
void AddAndReplyResultCursor(TKarteiRequest& request, TKarteiCursor& cursor);
void ReplyResultFields(TKarteiRequest& request, const TKarteiCursor& cursor);

} // namespace kartei
