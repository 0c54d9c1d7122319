// The BLOBs of a remote cursor. Opening one fetches its content, and writing the record sends
// changes. Client and server have different handles for a BLOB.

#include "engine/remote/client/RemoteCursor.h"

namespace kartei {

// Opening and closing

TKarteiBlobBuffer& TKarteiRemoteCursor::OpenClosedBlob(int fieldNum, std::uint8_t* record,
                                                       TKarteiBlobMode mode,
                                                       TKarteiNumbering numbering,
                                                       bool systemBlob) {
    const TKarteiFieldDefinition& field = GetFieldDefinition(fieldNum, numbering);
    const TBlobSlot closed = LoadSlot(field, record);
    // Asks for write access even for reading, because the client may write later without another
    // request. Only a copy doesn't need it.
    TKarteiBytes serverRecord = RecordForServer(record), content;
    Call({REQUEST_OPENBLOB}, std::uint16_t(fieldNum), serverRecord,
         mode == bmCopy ? bmCopy : bmReadWrite, numbering == fnStored, systemBlob)
        .Unpack(std::span(serverRecord), SizedBlock(content));

    TKarteiBlobBuffer& blob =
        AddReceivedBlob(field, LoadSlot(field, serverRecord.data()), std::move(content), record);
    blob.BlockNumber = closed.Reference;
    blob.Signature = closed.Signature;
    blob.OpenMode = mode;
    blob.EngineAllocated = systemBlob;
    return blob;
}

// Adds a buffer for a BLOB opened on the server, and puts its handle into the record.
TKarteiBlobBuffer& TKarteiRemoteCursor::AddReceivedBlob(const TKarteiFieldDefinition& field,
                                                        TBlobSlot slot, TKarteiBytes content,
                                                        std::uint8_t* record) {
    if (slot.Handle() == 0) FSession.Raise(KARTEI_UNCOMPRESS);
    auto blob = std::make_unique<TKarteiBlobBuffer>(field);
    blob->RemoteID = slot.Handle();
    blob->RecordNumber = RecordHeader(record).Number;
    blob->Buffer = std::move(content);
    blob->UseCount = 1;
    slot.Reference = -AddBlobBuffer(std::move(blob));
    StoreSlot(field, record, slot);
    return FindBlobBuffer(slot.Handle());
}

// If the request fails, the BLOB stays open on the server until the table is closed.
void TKarteiRemoteCursor::RemoveBlobBuffer(int handle) {
    const auto removed = FBlobBuffers.RemoveObject(handle);
    const TKarteiBlobBuffer& blob = *removed;
    const TKarteiScopeGuard free([&] {
        TKarteiBytes record(RecordSize());
        TBlobSlot slot;
        slot.Reference = -blob.RemoteID;
        StoreSlot(blob.FieldDefinition, record.data(), slot);
        Call({REQUEST_FREEBLOB}, StoredFieldPos(blob.FieldDefinition), record, true, false);
    });
}

TKarteiBytes TKarteiRemoteCursor::ReadClosedBlob(const TKarteiFieldDefinition& field,
                                                 const std::uint8_t* record) {
    TKarteiBytes copy(record, record + RecordSize());
    const TKarteiBlobBuffer& blob =
        OpenClosedBlob(StoredFieldPos(field), copy.data(), bmRead, fnStored, false);
    const TKarteiScopeGuard free([&] { FreeBlob(field, copy.data()); });
    return blob.Buffer;
}

// Requests each BLOB on its own: the reply to the clone request doesn't say which BLOB is which.
void TKarteiRemoteCursor::FetchClonedBlobs(std::uint8_t* record) {
    const TKarteiBytes serverRecord(record, record + RecordSize());
    ForEachBlobField(*this, [&](const auto& field) { StoreSlot(field, record, {}); });
    TKarteiScopeGuard release([&] { ReleaseBlobHandles(record, fnCursor); });
    ForEachBlobField(*this, [&](const TKarteiFieldDefinition& field) {
        const TBlobSlot slot = LoadSlot(field, serverRecord.data());
        if (slot.Handle() == 0) return;
        TKarteiBytes content;
        Call({REQUEST_GETBLOB}, StoredFieldPos(field), serverRecord, 0, INT32_MAX, true)
            .Unpack(SizedBlock(content));
        TKarteiBlobBuffer& blob = AddReceivedBlob(field, slot, std::move(content), record);
        blob.OpenMode = bmReadWrite;
        blob.IsDirty = true;
    });
    release.Dismiss();
}

// Records with open BLOBs

std::uint16_t TKarteiRemoteCursor::StoredFieldPos(const TKarteiFieldDefinition& blobField) const {
    std::uint16_t position = 0;
    ForEachBlobField(*this, [&](const TKarteiFieldDefinition& stored) {
        if (stored.Offset == blobField.Offset) position = stored.FieldPos;
    });
    return position;
}

TKarteiBytes TKarteiRemoteCursor::RecordForServer(const std::uint8_t* record) const {
    TKarteiBytes sent(record, record + RecordSize());
    ForEachBlobField(*this, [&](const TKarteiFieldDefinition& field) {
        TBlobSlot slot = LoadSlot(field, record);
        if (slot.Handle() == 0) return;
        const TKarteiBlobBuffer* const blob = BlobBuffers().FindObject(slot.Handle());
        // An unknown handle becomes an invalid one, because on the server it may mean another BLOB.
        slot.Reference = blob ? -blob->RemoteID : -INT32_MAX;
        StoreSlot(field, sent.data(), slot);
    });
    return sent;
}

std::vector<TKarteiBlobBuffer*>
TKarteiRemoteCursor::ChangedBlobs(const std::uint8_t* record) const {
    std::vector<TKarteiBlobBuffer*> blobs;
    ForEachBlobField(*this, [&](const TKarteiFieldDefinition& field) {
        auto* const blob = BlobBuffers().FindObject(LoadSlot(field, record).Handle());
        if (blob && blob->IsDirty && blob->OpenMode != bmCopy) blobs.push_back(blob);
    });
    return blobs;
}

// EngineAllocated is sent as false, so that the server doesn't free the BLOBs itself.
void TKarteiRemoteCursor::PackChangedBlobs(TKarteiPacker& out, const std::uint8_t* record) const {
    const std::vector<TKarteiBlobBuffer*> blobs = ChangedBlobs(record);
    out.Pack(static_cast<int>(blobs.size()));
    for (const TKarteiBlobBuffer* blob : blobs) {
        out.Pack(blob->RemoteID, false, blob->Size());
        if (blob->Size() > 0) out.Pack(blob->Buffer);
    }
}

// Sends the changed BLOBs before REQUEST_LOCATE, which can't contain them.
void TKarteiRemoteCursor::SendChangedBlobs(const std::uint8_t* record) {
    for (const TKarteiBlobBuffer* blob : ChangedBlobs(record)) {
        const std::uint16_t position = StoredFieldPos(blob->FieldDefinition);
        Call({REQUEST_TRUNCATEBLOB}, position, RecordForServer(record), 0, true);
        Call({REQUEST_PUTBLOB}, position, RecordForServer(record), 0, SizedBlock(blob->Buffer),
             true);
    }
}

// Call this after writing the record. Copies each changed BLOB's first block and signature from the
// stored record to the BLOB's buffer.
void TKarteiRemoteCursor::UpdateWrittenBlobs(const std::uint8_t* record, int recordNumber) {
    const std::vector<TKarteiBlobBuffer*> blobs = ChangedBlobs(record);
    for (TKarteiBlobBuffer* blob : blobs) blob->IsDirty = false;
    const TKarteiScopeGuard free([&] { FreeAllBlobs(false); });
    if (blobs.empty()) return;
    const std::uint8_t* const stored = CurrentRecordBuffer();
    if (recordNumber == 0 || RecordHeader(stored).Number != recordNumber) return;
    for (TKarteiBlobBuffer* blob : blobs) {
        const TBlobSlot slot = LoadSlot(blob->FieldDefinition, stored);
        blob->BlockNumber = slot.Reference;
        blob->Signature = slot.Signature;
    }
}

} // namespace kartei
