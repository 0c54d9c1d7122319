/*
 * Holds the steps that the request handlers share for reading cursor data from a client and for
 * writing cursor data back. The readers take items from request.In in the order in which the
 * client packed them, and check sizes, flags and BLOB handles before the cursor gets the bytes.
 * The writers append to request.Out, and StateOf() collects the position and the counts that many
 * handlers send after an operation. The event forwarder connects a cursor to the client's
 * callbacks for the length of one operation.
 */
#include "engine/remote/server/requests/CursorReplies.h"

#include "engine/cursor/BlobSlot.h"
#include "engine/cursor/FieldExpressions.h"
#include "engine/expression/ExprPacking.h"
#include "engine/session/EngineManager.h"

namespace kartei {

void CheckRequest(bool isValid) {
    if (!isValid) RaiseError(KARTEI_REMOTEINVREQUEST);
}

// Reading the request

bool GotoClientPosition(TKarteiRequest& request, TKarteiCursor& cursor) {
    // The position is taken out of the request even if the caller ignores the result, so the items
    // after it are read correctly. A result other than dirNone tells on which side of the lost
    // record the cursor now stands; ReplyRecordsAhead() makes use of that.
    const auto position = request.Get<TKarteiPosition>();
    return cursor.VerifyBookmarkPosition(position.Bookmark, position.IsBOF, position.IsEOF) ==
           dirNone;
}

TKarteiBytes UnpackBytes(TKarteiRequest& request, std::size_t size) {
    // Must come before the allocation, because the size may be a number from the client, as in
    // UnpackChangedBlobs().
    request.In.CheckCount(1, size);
    TKarteiBytes bytes(size);
    request.In.Unpack(std::span(bytes));
    return bytes;
}

TKarteiBytes UnpackRecord(TKarteiRequest& request, const TKarteiCursor& cursor) {
    TKarteiBytes record = UnpackBytes(request, cursor.RecordSize());
    for (int i = 1; i <= cursor.PhysicalFieldCount(); i++) {
        const TKarteiFieldDefinition& field = cursor.GetPhysicalFieldDefinitionByPos(i);
        // The first byte of a field tells whether it has a value. Just 1 counts as yes: a 2 or 255
        // from the client becomes 0.
        record.at(field.Offset) = record.at(field.Offset) == 1;
        // The data follow the flag byte, so this is the last byte of the text. With Offset 10 and
        // DataSize 20, the flag is at 10, the text at 11 to 30, and the zero goes to 30.
        if (field.DataType == dtString) record.at(field.Offset + field.DataSize) = 0;
        if (field.DataType != dtBlob) continue;
        // Rejects the BLOB handle of another field: both fields would then use the same blocks.
        const auto* blob = cursor.BlobBuffers().FindObject(LoadSlot(field, record.data()).Handle());
        CheckRequest(!blob || blob->FieldDefinition.Offset == field.Offset);
    }
    return record;
}

// Rejects names with a zero character, where the system would end the file name.
std::string UnpackTableName(TKarteiRequest& request) {
    const auto name = request.Get<std::string>();
    CheckRequest(name.find('\0') == std::string::npos);
    return name;
}

std::vector<std::string> UnpackTableNames(TKarteiRequest& request, int count) {
    request.In.CheckCount(count);
    std::vector<std::string> names;
    while (std::ssize(names) < count) names.push_back(UnpackTableName(request));
    return names;
}

void ReceiveTableName(TKarteiRequest& request, TKarteiCursor& cursor) {
    CheckRequest(!cursor.ResultSet);
    cursor.SetTableName(UnpackTableName(request));
}

// Copies field by field and not the whole record, so that the target keeps its own BLOB slots.
// After a field without a value, `value` may still hold the bytes of an earlier field, so nullptr
// is passed instead.
static void CopyValuesExceptBlobs(TKarteiCursor& cursor, const std::uint8_t* source,
                                  std::uint8_t* record) {
    std::uint8_t value[ValueBufferSize];
    for (int i = 1; i <= cursor.PhysicalFieldCount(); i++) {
        if (cursor.GetPhysicalFieldDefinitionByPos(i).DataType == dtBlob) continue;
        const bool hasValue = cursor.GetPhysicalField(i, source, value);
        cursor.PutPhysicalField(i, record, hasValue ? value : nullptr);
    }
}

TKarteiCursorEventForwarder::TKarteiCursorEventForwarder(TKarteiRequest& request,
                                                         TKarteiCursor& cursor,
                                                         const TWanted& events)
    : FCursor(cursor) {
    TKarteiServerSession& session = request.Session();
    const TKarteiCallbacks& client = session.Callbacks();
    if (events.Progress) cursor.OnProgress = UntilClientIsGone(session, client.OnProgress);
    if (events.SteppedProgress)
        cursor.OnSteppedProgress = UntilClientIsGone(session, client.OnSteppedProgress);
    if (events.Log) cursor.OnLog = client.OnLog;
    if (events.DataLost) cursor.OnDataLost = client.OnDataLost;
    // The handler below refers to the cursor and to the session's callbacks, so it must not stay
    // in the cursor after the request; the destructor removes it.
    if (!events.CacheErrors) return;
    cursor.OnCacheError = [&](int number, std::uint8_t* record, std::uint8_t* oldRecord,
                              const std::exception& error, TKarteiCacheOperation operation,
                              bool retrying) {
        const int size = cursor.RecordSize();
        TKarteiCacheConflict conflict = {{record, record + size},
                                         {oldRecord, oldRecord + size},
                                         number,
                                         operation,
                                         retrying,
                                         MakeErrorBlock(error, cursor.Engine().DataExtension),
                                         ResultCodeOf(error)};
        const TKarteiCacheResponse response = client.OnCacheError(conflict);
        // The client may have changed the record to solve the conflict, and its values come back
        // in conflict.Record. The BLOB slots refer to buffers on the server and stay as they were.
        CopyValuesExceptBlobs(cursor, conflict.Record.data(), record);
        return response;
    };
}

TKarteiCursorEventForwarder::~TKarteiCursorEventForwarder() {
    // Sets the handlers to null and doesn't restore earlier ones, so two forwarders for the same
    // cursor must not overlap.
    FCursor.OnProgress = nullptr;
    FCursor.OnSteppedProgress = nullptr;
    FCursor.OnLog = nullptr;
    FCursor.OnDataLost = nullptr;
    FCursor.OnCacheError = nullptr;
}

// Writing the reply

TKarteiCursorState StateOf(TKarteiCursor& cursor) {
    TKarteiCursorState state = {
        cursor.RecordNumber(),
        cursor.PhysicalRecordNumber(),
        cursor.RecordCount(),
        cursor.PhysicalRecordsUsed(),
        cursor.LastAutoIncID(),
        cursor.Data().LastUpdated(),
        cursor.TotalRecordCount(),
        {TKarteiBytes(cursor.BookmarkSize()), cursor.IsBOF(), cursor.IsEOF()}};
    // GetBookmark() writes into the buffer that was allocated above with BookmarkSize() bytes, so
    // the index must not change between the two steps.
    cursor.GetBookmark(state.Position.Bookmark.data());
    return state;
}

void ReplyOpenCursor(TKarteiRequest& request, TKarteiCursor& cursor) {
    // A result without a source table has a table that the client can't know yet. Otherwise a use
    // count of 1 means that this cursor is the client's first on the table; for a second cursor
    // the count is 2, and the image is left out.
    const bool isCanned = cursor.ResultSet && !cursor.SourceTable;
    if (isCanned || request.Session().ClientUseCount(*cursor.TableManager()) == 1) {
        TKarteiTableImage image = TKarteiTableImage::Of(*cursor.TableManager());
        // Shows the table as read-only if the user has none of the three rights. One of them, such
        // as drInsert alone, leaves the flag unchanged.
        image.ReadOnly |=
            !(cursor.DatabaseManager().ServerRights & RightsOf(drInsert, drUpdate, drDelete));
        image.Pack(request.Out);
    }
    request.Reply(StateOf(cursor), std::uint8_t(cursor.IndexPos()));
}

void AddAndReplyResultCursor(TKarteiRequest& request, TKarteiCursor& cursor) {
    // AddCursor() must run before ReplyOpenCursor(), which counts the client's uses of the table.
    request.Reply(TKarteiCursorIdentity{request.Session().AddCursor(cursor), cursor.TableName(),
                                        cursor.Exclusive, cursor.Temporary, cursor.ResultSet,
                                        cursor.SourceTable});
    ReplyOpenCursor(request, cursor);
}

void ReplyResultFields(TKarteiRequest& request, const TKarteiCursor& cursor) {
    request.Reply(std::uint16_t(cursor.FieldCount()));
    for (int i = 1; i <= cursor.FieldCount(); i++) {
        // A copy, because ExpressionTokens is cleared for the client while the cursor's own
        // definition must keep it. The expression is looked up before that.
        TKarteiFieldDefinition field = cursor.GetFieldDefinitionByPos(i);
        const TKarteiExprToken* const expression = FieldExpression(cursor, field);
        field.ExpressionTokens = 0;
        request.Reply(field);
        if (!field.ExpressionField) continue;
        // Token numbers depend on the client's version, so the tokens are packed with the
        // numbering that this client knows.
        request.Reply(
            SizedBlock(PackExprTokens(expression, ExprNumberingOf(request.ClientVersion()))));
    }
}

} // namespace kartei
