// Requests about BLOBs. They need no access right, because changes are stored only with the record,
// which needs one.

#include "engine/remote/server/requests/CursorReplies.h"

namespace kartei {

namespace {

// Opens, reads, writes, truncates and frees the BLOBs of a record for a client. Except in
// FreeAllBlobs, a request starts with the field's number and the record, and ends with the
// numbering, which ReadBlobFieldNumbering reads while checking the field. The handlers must unpack
// in exactly this order. OpenBlob, PutBlob and TruncateBlob pass the cursor their copy of the
// record and send it back with the reply.
struct TField {
    int Number = 0;
    TKarteiBytes Record;
};

TField UnpackFieldAndRecord(TKarteiRequest& request, const TKarteiCursor& cursor) {
    // The braces matter: they guarantee evaluation from left to right, so the number is read
    // before the record.
    return {request.Get<std::uint16_t>(), UnpackRecord(request, cursor)};
}

// Reads the last item of the request: whether the field's number is its position among the stored
// fields or among the cursor's fields. Throws if the field isn't a BLOB.
TKarteiNumbering ReadBlobFieldNumbering(TKarteiRequest& request, const TKarteiCursor& cursor,
                                        const TField& field) {
    // Reads from the request, so the caller must have unpacked everything else by now.
    const TKarteiNumbering numbering = request.Get<bool>() ? fnStored : fnCursor;
    const TKarteiFieldDefinition& definition = cursor.GetFieldDefinition(field.Number, numbering);
    if (definition.DataType != dtBlob)
        RaiseError(KARTEI_NOTABLOB, {.TableName = cursor.ProperTableName(),
                                     .DatabaseName = cursor.ProperDatabaseName(),
                                     .FieldName = definition.FieldName.Str()});
    return numbering;
}

void OpenBlob(TKarteiRequest& request, TKarteiCursor& cursor) {
    TField field = UnpackFieldAndRecord(request, cursor);
    const auto mode = request.Get<TKarteiBlobMode>();
    // The mode comes from the client as a bare number, so it is checked before the cursor gets it.
    CheckRequest(mode >= bmRead && mode <= bmCopy);
    const TKarteiNumbering numbering = ReadBlobFieldNumbering(request, cursor, field);
    const int size = cursor.OpenBlob(field.Number, field.Record.data(), mode, numbering);
    // The whole content goes out with the reply, so the client needs no GetBlob request after
    // opening. A size of 0 gives an empty block.
    TKarteiBytes content(size);
    cursor.GetBlob(field.Number, field.Record.data(), 0, content.data(), size, numbering);
    request.Reply(field.Record, SizedBlock(content));
}

void FreeBlob(TKarteiRequest& request, TKarteiCursor& cursor) {
    TField field = UnpackFieldAndRecord(request, cursor);
    // Only the last argument reads from the request, so the order in which the arguments are
    // evaluated doesn't matter.
    cursor.FreeBlob(field.Number, field.Record.data(),
                    ReadBlobFieldNumbering(request, cursor, field));
}

void FreeAllBlobs(TKarteiRequest& request, TKarteiCursor& cursor) {
    cursor.FreeAllBlobs(request.Get<bool>());
}

void GetBlob(TKarteiRequest& request, TKarteiCursor& cursor) {
    const TField field = UnpackFieldAndRecord(request, cursor);
    const auto [offset, wanted] = request.Get<int, int>();
    const TKarteiNumbering numbering = ReadBlobFieldNumbering(request, cursor, field);
    // Keeps the buffer between 0 and the BLOB's size, whatever the client asks for. With a BLOB of
    // 200 bytes, 500 becomes 200 and -5 becomes 0.
    const int count =
        std::clamp(wanted, 0, cursor.GetBlobSize(field.Number, field.Record.data(), numbering));
    TKarteiBytes content(count);
    // The limit above ignores the offset, so fewer bytes may be read than `count`. The block is
    // cut to the number that GetBlob returns.
    content.resize(cursor.GetBlob(field.Number, field.Record.data(), offset, content.data(), count,
                                  numbering));
    request.Reply(SizedBlock(content));
}

void GetBlobSize(TKarteiRequest& request, TKarteiCursor& cursor) {
    const TField field = UnpackFieldAndRecord(request, cursor);
    request.Reply(cursor.GetBlobSize(field.Number, field.Record.data(),
                                     ReadBlobFieldNumbering(request, cursor, field)));
}

// Limits how far a short request can enlarge a BLOB. With 1000 bytes present, a size of 1000 +
// MaxUnsentBytes passes and one byte more is refused.
void CheckGrowth(TKarteiCursor& cursor, const TField& field, TKarteiNumbering numbering, int size) {
    CheckRequest(size <=
                 cursor.GetBlobSize(field.Number, field.Record.data(), numbering) + MaxUnsentBytes);
}

void PutBlob(TKarteiRequest& request, TKarteiCursor& cursor) {
    TField field = UnpackFieldAndRecord(request, cursor);
    int offset = 0;
    TKarteiBytes content;
    request.In.Unpack(offset, SizedBlock(content));
    const TKarteiNumbering numbering = ReadBlobFieldNumbering(request, cursor, field);
    // Checks only where the content starts. The content itself was sent with the request, while a
    // gap before it was not.
    CheckGrowth(cursor, field, numbering, offset);
    cursor.PutBlob(field.Number, field.Record.data(), offset, content.data(),
                   static_cast<int>(content.size()), numbering);
    request.Reply(field.Record);
}

void TruncateBlob(TKarteiRequest& request, TKarteiCursor& cursor) {
    TField field = UnpackFieldAndRecord(request, cursor);
    const int size = request.Get<int>();
    const TKarteiNumbering numbering = ReadBlobFieldNumbering(request, cursor, field);
    // The size asked for may be above the present one, so growth is limited here too.
    CheckGrowth(cursor, field, numbering, size);
    cursor.TruncateBlob(field.Number, field.Record.data(), size, numbering);
    request.Reply(field.Record);
}

// While a client's callback filter checks a record, the client may read the record's BLOBs.
const int AlsoForFilters = OnMainPort | InFilterCallbacks;

// RunOnOpenTable gives each handler its cursor. The last two entries change a BLOB and so leave
// out AlsoForFilters.
const TKarteiRequestRule Rules[] = {
    {REQUEST_OPENBLOB, NoRight, RunOnOpenTable<OpenBlob>, AlsoForFilters},
    {REQUEST_FREEBLOB, NoRight, RunOnOpenTable<FreeBlob>, AlsoForFilters},
    {REQUEST_FREEALLBLOBS, NoRight, RunOnOpenTable<FreeAllBlobs>, AlsoForFilters},
    {REQUEST_GETBLOB, NoRight, RunOnOpenTable<GetBlob>, AlsoForFilters},
    {REQUEST_GETBLOBSIZE, NoRight, RunOnOpenTable<GetBlobSize>, AlsoForFilters},
    {REQUEST_PUTBLOB, NoRight, RunOnOpenTable<PutBlob>},
    {REQUEST_TRUNCATEBLOB, NoRight, RunOnOpenTable<TruncateBlob>},
};

} // namespace

TKarteiRequestRules BlobRequests() {
    return Rules;
}

} // namespace kartei
