/*
 * Handles the requests that create, open, move, search, filter and free cursors. The client has
 * its own idea of the current position, so a handler that depends on it first calls
 * GotoClientPosition(), then reads its other items in the order in which they were packed, calls
 * the cursor, and replies with StateOf() so that the client can follow. A cursor is created first
 * and opened by a later request; the handlers wrapped in RunOnOpenTable are refused until then.
 * CursorRequests() hands out the table that connects request codes, rights and handlers.
 */
#include "engine/expression/ExprPacking.h"
#include "engine/filter/CursorConditions.h"
#include "engine/remote/server/requests/CursorReplies.h"

namespace kartei {

namespace {

// Opening and closing. A statement's result can only be closed with the statement.

void CreateCursor(TKarteiRequest& request, TKarteiDatabaseManager& database) {
    // The database owns the cursor, and the session gives it the handle by which the client names
    // it later.
    TKarteiCursor& cursor = database.AddCursor(std::make_unique<TKarteiCursor>(database));
    // Removes the cursor again if the session or the reply throws. Dismiss() must stay the last
    // step, because nothing here frees the cursor after it.
    TKarteiScopeGuard free([&] { database.RemoveCursor(cursor); });
    request.Reply(request.Session().AddCursor(cursor));
    free.Dismiss();
}

void OpenCursor(TKarteiRequest& request, TKarteiCursor& cursor) {
    // Comes before ReceiveTableName(), so that an open cursor never gets another table name.
    cursor.CheckNotOpen();
    ReceiveTableName(request, cursor);
    // Both flags go straight into the cursor and must be set before OpenCursor() opens the table
    // with them.
    request.In.Unpack(cursor.Exclusive, cursor.ReadOnly);
    cursor.OpenCursor();
    ReplyOpenCursor(request, cursor);
}

void CloseCursor(TKarteiRequest&, TKarteiCursor& cursor) {
    CheckRequest(!cursor.ResultSet);
    cursor.CloseCursor(true);
}

// Removes the cursor itself, whereas after CloseCursor() it still exists and can be opened again.
void FreeCursor(TKarteiRequest&, TKarteiCursor& cursor) {
    CheckRequest(!cursor.ResultSet);
    cursor.DatabaseManager().RemoveCursor(cursor);
}

// Moving

void SetToBegin(TKarteiRequest& request, TKarteiCursor& cursor) {
    // No position is read from the request here, since the target doesn't depend on where the
    // client is. The same holds for SetToEnd() and SetToRecordNumber().
    cursor.SetToBegin();
    request.Reply(StateOf(cursor));
}

void SetToEnd(TKarteiRequest& request, TKarteiCursor& cursor) {
    cursor.SetToEnd();
    request.Reply(StateOf(cursor));
}

void SetToRecordNumber(TKarteiRequest& request, TKarteiCursor& cursor) {
    cursor.SetToRecordNumber(request.Get<int>());
    request.Reply(StateOf(cursor));
}

void SetToCursor(TKarteiRequest& request, TKarteiCursor& cursor) {
    // The result doesn't matter, as the cursor is about to move to another record, but the call
    // also takes the first position out of the request. The handle of the source and the source's
    // position follow.
    GotoClientPosition(request, cursor);
    TKarteiCursor& source = request.Session().FindCursor(request.Get<int>());
    CheckRequest(source.IsOpen());
    // The source must be moved before its record number is compared, so the order of the two
    // conditions counts. The number must also exist in this cursor's table: if 50 physical records
    // are used here, a source on record 60 raises KARTEI_RECNOTFOUND.
    if (!GotoClientPosition(request, source) ||
        source.PhysicalRecordNumber() > cursor.PhysicalRecordsUsed())
        cursor.RaiseTableError(KARTEI_RECNOTFOUND);
    cursor.SetToCursor(source);
    request.Reply(StateOf(cursor));
}

void SetToBookmark(TKarteiRequest& request, TKarteiCursor& cursor) {
    const TKarteiBytes bookmark = UnpackBytes(request, cursor.BookmarkSize());
    const auto [nearSet, suppressChangeDetection] = request.Get<bool, bool>();
    // The state needs a Reply() of its own, because it must be taken after the move, and C++
    // doesn't fix the order in which the arguments of one call are evaluated.
    request.Reply(cursor.SetToBookmark(bookmark.data(), nearSet, suppressChangeDetection));
    request.Reply(StateOf(cursor));
}

// Refreshes even an exclusive table, because the client's filter may depend on other data.
void Refresh(TKarteiRequest& request, TKarteiCursor& cursor) {
    GotoClientPosition(request, cursor);
    cursor.Exclusive ? cursor.ForceRefresh() : cursor.Refresh();
    request.Reply(StateOf(cursor));
}

// Finding

template <class TSearch>
void ReplySearch(TKarteiRequest& request, TKarteiCursor& cursor, TSearch search) {
    // This is the last item of the request, so the caller must have read its own items before it
    // calls ReplySearch(). The search fills the record buffer in any case, but the record is sent
    // only on demand.
    const bool wantRecord = request.Get<bool>();
    TKarteiBytes record(cursor.RecordSize());
    // The search has to finish before StateOf() runs, or the client would get the position from
    // before the search.
    request.Reply(search(record.data()));
    request.Reply(StateOf(cursor));
    if (wantRecord) request.Reply(record);
}

void Find(TKarteiRequest& request, TKarteiCursor& cursor) {
    GotoClientPosition(request, cursor);
    // The key must have the full size for the current index, even if fieldCount says that fewer
    // fields take part.
    const TKarteiBytes key = UnpackBytes(request, cursor.KeySize());
    const int fieldCount = request.Get<int>();
    const bool isSoftSeek = request.Get<bool>();
    const int partialLength = request.Get<std::uint16_t>();
    ReplySearch(request, cursor, [&](std::uint8_t* found) {
        return cursor.Find(true, key.data(), fieldCount, isSoftSeek, partialLength, found);
    });
}

void Locate(TKarteiRequest& request, TKarteiCursor& cursor) {
    GotoClientPosition(request, cursor);
    const std::size_t count = request.Get<std::uint16_t>();
    // Must be checked before the loop and the call of Locate(), which both use the count to read
    // from fields.Numbers.
    CheckRequest(count <= MaxKeyFieldCount);
    const auto fields = request.Get<TKarteiKeyFields>();
    // The call is made for its check of the field number alone, and its result isn't used.
    for (std::size_t i = 0; i < count; i++)
        cursor.GetPhysicalFieldDefinitionByNumber(fields.Numbers[i]);
    const TKarteiBytes record = UnpackRecord(request, cursor);
    const bool isCaseInsensitive = request.Get<bool>();
    const int partialLength = request.Get<std::uint16_t>();
    ReplySearch(request, cursor, [&](std::uint8_t* found) {
        // Passes on the entries in use: with a count of 2, the rest of the fixed array is ignored.
        return cursor.Locate({fields.Numbers, count}, record.data(), isCaseInsensitive,
                             partialLength, found);
    });
}

// Index and range

// Ignores a bookmark of the wrong size: if the reply to an earlier change of index was lost, the
// client still sends a bookmark for the former index.
void SetIndexName(TKarteiRequest& request, TKarteiCursor& cursor) {
    const auto [position, name] = request.Get<TKarteiPosition, std::string>();
    // The client's bookmark belongs to the former index, so it must be verified before
    // SetIndexName() changes the index. The state sent afterwards has a bookmark for the new one.
    if (std::ssize(position.Bookmark) == cursor.BookmarkSize())
        cursor.VerifyBookmarkPosition(position.Bookmark, position.IsBOF, position.IsEOF);
    cursor.SetIndexName(name);
    request.Reply(StateOf(cursor));
}

void SetRange(TKarteiRequest& request, TKarteiCursor& cursor) {
    GotoClientPosition(request, cursor);
    const TKarteiBytes begin = UnpackBytes(request, cursor.KeySize());
    // Read in a statement of its own, because two reads among the arguments of one call could
    // happen in either order. The count for the end key can stay inside the call below, where it
    // is the single read.
    const int beginFieldCount = request.Get<int>();
    const TKarteiBytes end = UnpackBytes(request, cursor.KeySize());
    cursor.SetRange(true, begin.data(), beginFieldCount, end.data(), request.Get<int>());
    request.Reply(StateOf(cursor));
}

void ResetRange(TKarteiRequest& request, TKarteiCursor& cursor) {
    GotoClientPosition(request, cursor);
    cursor.ResetRange();
    request.Reply(StateOf(cursor));
}

// Filters

TKarteiFilterOptions UnpackFilterOptions(TKarteiRequest& request) {
    TKarteiFilterOptions options = {.UseExisting = request.Get<bool>()};
    // Older clients send one more byte here. It must be read and dropped, or the next Unpack()
    // would take it for CalculateCosts.
    if (request.ClientVersion() < ShortFilterVersion) request.Get<std::uint8_t>();
    request.In.Unpack(options.CalculateCosts);
    return options;
}

void AddExpressionFilter(TKarteiRequest& request, TKarteiCursor& cursor) {
    TKarteiBytes packed;
    bool freeTokens = false; // ignored: the filter always owns them
    request.In.Unpack(SizedBlock(packed), freeTokens);
    auto tokens = UnpackExprTokens(packed, ExprNumberingOf(request.ClientVersion()));
    // The pointer is tested first, since there may be no tokens to look at. A filter must give
    // true or false for a record, so an expression of another type is refused.
    CheckRequest(tokens && tokens->DataType == dtBoolean);
    // The options follow the tokens in the request. The filter takes over the tokens, so `tokens`
    // must not be used after this line.
    const int handle = AddFilter(cursor, std::move(tokens), UnpackFilterOptions(request));
    request.Reply(handle, std::uint8_t(cursor.FindFilter(handle).OptimizeLevel));
}

// The filter asks the client through the session, which outlives the cursor and the connection.
void AddCallbackFilter(TKarteiRequest& request, TKarteiCursor& cursor) {
    // The filter is asked long after this request has ended, so the lambda captures the session
    // and nothing else of the request. It finds the cursor's handle anew at each call, from the
    // cursor that is passed in.
    const auto ask = [&session = request.Session()](TKarteiCursor& asked,
                                                    const std::uint8_t* record, int number) {
        return session.Callbacks().OnFilter(
            {{record, record + asked.RecordSize()}, number, session.CursorHandle(asked)});
    };
    // A callback filter has no use for CalculateCosts, but the options are still read as a whole,
    // in the form in which the client sends them.
    request.Reply(
        cursor.AddFilter(TKarteiFilterEvent(ask), UnpackFilterOptions(request).UseExisting));
}

void ActivateFilter(TKarteiRequest& request, TKarteiCursor& cursor) {
    GotoClientPosition(request, cursor);
    cursor.ActivateFilter(request.Get<int>());
    // The time is left out for clients older than FilterTimeVersion, which would take its bytes
    // for the state.
    request.Reply(Since(FilterTimeVersion, cursor.FilterExecutionTime()), StateOf(cursor));
}

void DeactivateFilter(TKarteiRequest& request, TKarteiCursor& cursor) {
    GotoClientPosition(request, cursor);
    cursor.DeactivateFilter(request.Get<int>());
    // Without the filter, other records can become visible, so the client needs new counts and a
    // new position.
    request.Reply(StateOf(cursor));
}

void DropFilter(TKarteiRequest& request, TKarteiCursor& cursor) {
    GotoClientPosition(request, cursor);
    cursor.DropFilter(request.Get<int>());
    request.Reply(StateOf(cursor));
}

// The create, open, close and free handlers are not wrapped in RunOnOpenTable: the first two run
// before a table is open, and the other two may arrive for a cursor that is already closed.
// CreateCursor() takes the database, because there is no cursor yet.
const TKarteiRequestRule Rules[] = {
    {REQUEST_CREATECURSOR, NoRight, CreateCursor},
    {REQUEST_OPENCURSOR, drRead, OpenCursor},
    {REQUEST_CLOSECURSOR, NoRight, CloseCursor},
    {REQUEST_FREECURSOR, NoRight, FreeCursor},
    {REQUEST_SETTOBEGIN, NoRight, RunOnOpenTable<SetToBegin>},
    {REQUEST_SETTOEND, NoRight, RunOnOpenTable<SetToEnd>},
    {REQUEST_SETTORECNO, NoRight, RunOnOpenTable<SetToRecordNumber>},
    {REQUEST_SETTOCURSOR, NoRight, RunOnOpenTable<SetToCursor>},
    {REQUEST_SETTOBOOKMARK, NoRight, RunOnOpenTable<SetToBookmark>},
    {REQUEST_REFRESH, NoRight, RunOnOpenTable<Refresh>},
    {REQUEST_FIND, NoRight, RunOnOpenTable<Find>},
    {REQUEST_LOCATE, NoRight, RunOnOpenTable<Locate>},
    {REQUEST_SETINDEXNAME, NoRight, RunOnOpenTable<SetIndexName>},
    {REQUEST_SETRANGE, NoRight, RunOnOpenTable<SetRange>},
    {REQUEST_RESETRANGE, NoRight, RunOnOpenTable<ResetRange>},
    {REQUEST_ADDEXPRFILTER, NoRight, RunOnOpenTable<AddExpressionFilter>},
    {REQUEST_ADDCALLBACKFILTER, NoRight, RunOnOpenTable<AddCallbackFilter>},
    {REQUEST_ACTIVATEFILTER, NoRight, RunOnOpenTable<ActivateFilter>},
    {REQUEST_DEACTIVATEFILTER, NoRight, RunOnOpenTable<DeactivateFilter>},
    {REQUEST_DROPFILTER, NoRight, RunOnOpenTable<DropFilter>},
};

} // namespace

TKarteiRequestRules CursorRequests() {
    return Rules;
}

} // namespace kartei
