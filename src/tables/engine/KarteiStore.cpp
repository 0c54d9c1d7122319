/*
 * Reads, finds and changes the records of an engine table for a dataset by moving a single cursor.
 * A record buffer holds an image in the engine's format, BLOB values that aren't written yet, and
 * a place through which the cursor finds the record again. Moving starts from that place and loads
 * the reached record into the buffer; writing works on a copy of the image and then reloads the
 * buffer. Open() must have supplied the cursor before records are used, and a caller can't count
 * on the cursor staying where an earlier call left it. During cached updates the cursor belongs to
 * a copy of the table, whose record positions differ from the table's.
 */
#include "tables/engine/KarteiStore.h"

#include "engine/transfer/CachedUpdates.h"
#include "tables/dataset/AnsiText.h"
#include "tables/engine/KarteiStoreRecord.h"

#include <QScopeGuard>

using namespace kartei;

// --- Records ---

TKarteiStoreRecord::TKarteiStoreRecord(TKarteiStore& store)
    : Image(static_cast<std::size_t>(store.cursor_->RecordSize())), store_(store) {}

QVariant TKarteiStoreRecord::Value(int field) const {
    // Values that aren't written yet hide those in the table, so a caller reads back what it has
    // just set.
    if (!Blobs.empty()) {
        if (const auto blob = Blobs.find(field); blob != Blobs.end()) return blob->second;
    }
    return store_.Column(field).Value(*store_.cursor_, Image.data());
}

void TKarteiStoreRecord::SetValue(int field, const QVariant& value) {
    if (IsKey) store_.CheckIndexField(field);
    const TKarteiColumn& column = store_.Column(field);
    if (IsBlobField(column.Def.DataType)) {
        // Stays outside the image until Write() puts it into a copy, so the image never refers to
        // an open BLOB.
        Blobs[field] = value;
    } else {
        column.SetValue(*store_.cursor_, Image.data(), value);
    }
    if (!IsKey) store_.ComputeExprFieldsIfCaching(*this);
}

// IsKey isn't copied: a buffer stays a search key or a normal record, whatever it is assigned.
void TKarteiStoreRecord::Assign(const TStoreRecord& other) {
    Image = Of(other).Image;
    Blobs = Of(other).Blobs;
    Place = Of(other).Place;
}

void TKarteiStoreRecord::Load(const std::uint8_t* record, int slot) {
    Image.assign(record, record + store_.cursor_->RecordSize());
    Blobs.clear();
    const TKarteiRecordHeader header = TKarteiCursor::RecordHeader(record);
    // Suppose record 12 of the table is in slot 3 of the copy. During cached updates, Place gets
    // number 3 while the header in Image still says 12. Otherwise Place gets 12 from the header,
    // and `slot` is ignored.
    Place = {store_.cursor_->CachedUpdates ? slot : int(header.Number), header.ID};
}

std::unique_ptr<TStoreRecord> TKarteiStore::CreateRecordBuffer() {
    return std::make_unique<TKarteiStoreRecord>(*this);
}

// --- Opening and closing ---

void TKarteiStore::Open() {
    Close(); // again, if closing failed the last time
    cursor_ = &dataSet_.OpenEngineCursor();
    // If a later step throws, the cursor is dropped again, so the store is never left half open.
    auto drop = qScopeGuard([this] { ForceClose(); });
    cursor_->ReadAheadRecords = dataSet_.localReadSize_;
    cursor_->RecordsToRead = dataSet_.remoteReadSize_;
    columns_ = ColumnsOf(*cursor_);
    drop.dismiss();
}

// If closing fails, the cursor keeps its unwritten data, and the caller can try again. The cursor
// of a query's result stays open, but no longer refers to this store.
void TKarteiStore::Close() {
    if (!cursor_) return;
    dataSet_.RestoreParkedFilters();
    // From here on, cursor_ is the table's own cursor again, so the code below doesn't close the
    // copy by mistake.
    ReturnToTableCursor();
    filter_ = {};
    if (cursor_->ResultSet) {
        // This cursor outlives the store's use of it. The guard makes the store forget it even if
        // cancelling the edit or removing the filters throws.
        const auto drop = qScopeGuard([this] { ForceClose(); });
        cursor_->CancelRecord();
        ActivateFilter({}, 0);
    } else {
        textFilter_ = eventFilter_ = 0;
        // If this throws, ForceClose() is skipped and cursor_ stays set, which lets a second
        // Close() get past its first line.
        dataSet_.CloseEngineCursor(*cursor_);
        ForceClose();
    }
}

void TKarteiStore::ForceClose() noexcept {
    tested_.reset();
    knownKeys_.clear();
    textFilter_ = eventFilter_ = 0;
    // cursor_ is already null while DropEngineCursor() runs, so a nested call can't drop the
    // cursor twice.
    if (cursor_) dataSet_.DropEngineCursor(*std::exchange(cursor_, nullptr));
}

std::vector<TFieldDef> TKarteiStore::FieldDefs() {
    std::vector<TFieldDef> defs;
    // During cached updates, the table's own columns are parked. They are used together with
    // TableCursor() below, so that positions and definitions belong to the same cursor.
    for (const TKarteiColumn& column : parked_.Cursor ? parked_.Columns : columns_) {
        defs.push_back(column.Def);
        if (!dataSet_.AutoDisplayLabels()) continue;
        const TKarteiFieldDefinition& field =
            TableCursor()->GetFieldDefinitionByPos(column.Position);
        defs.back().DisplayLabel = FromAnsi(field.Description);
    }
    return defs;
}

// --- Places ---

// During OnFilterRecord, the cursor is in the middle of an operation and can't be moved.
void TKarteiStore::CheckNotFiltering() const {
    if (isFiltering_) throw EDatabaseError("Ein Filter kann die eigene Tabelle nicht durchsuchen");
}

TKarteiStore::TPlace TKarteiStore::PlaceOf(const TStoreRecord& record) {
    return TKarteiStoreRecord::Of(record).Place;
}

static const std::uint8_t* ImageOf(const TStoreRecord& record) {
    return TKarteiStoreRecord::Of(record).Image.data();
}

bool TKarteiStore::IsAt(TPlace place) const {
    if (cursor_->IsBOF() || cursor_->IsEOF()) return false;
    // The number alone isn't enough. If record {5, ID 20} was deleted and number 5 now belongs to
    // ID 31, the place {5, 20} must not match. Number 0 stands for no place.
    return place.Number != 0 && place.Number == cursor_->PhysicalRecordNumber() &&
           place.ID == TKarteiCursor::RecordHeader(cursor_->CurrentRecordBuffer()).ID;
}

// Returns false if the record is gone or isn't shown. The cursor may be anywhere then.
bool TKarteiStore::Goto(TPlace place) {
    CheckNotFiltering();
    if (place.Number == 0) return false;
    auto read = cursor_->ReadAccess();
    bool found = IsAt(place);
    if (!found && cursor_->Remote()) {
        found = GotoOnServer(place);
    } else if (!found) {
        cursor_->SetCurrentRecord(place.Number);
        // SetCurrentRecord() goes to the number even if a range or filter hides the record.
        // Repositioning leaves such a record, so the second IsAt() fails for it, as it does if the
        // number now belongs to another ID.
        cursor_->RepositionCurrentRecord();
        found = IsAt(place);
    }
    read.Run();
    return found;
}

bool TKarteiStore::Goto(const TStoreRecord& record) {
    // A place contains no key, so the key is noted in case the record has to be searched for on a
    // server. This isn't needed if the cursor is already at that number.
    if (cursor_->IsBOF() || cursor_->IsEOF() ||
        PlaceOf(record).Number != cursor_->PhysicalRecordNumber())
        NoteKey(record);
    return Goto(PlaceOf(record));
}

// Goes to the record. If it is gone, goes to the next record or, if there is none, to the previous
// one. Returns how the reached record compares with `record`.
std::strong_ordering TKarteiStore::GotoRecordOrNeighbour(const TStoreRecord& record) {
    TKarteiKey key;
    cursor_->GetKeyValues(ImageOf(record), key);
    // Example with keys 10, 20 and 30: if 20 is gone, the cursor reaches 30 and the result is
    // `greater`. If 30 is gone, it reaches 20 and the result is `less`.
    cursor_->SetToBookmark(key, true);
    return cursor_->CompareKeys(cursor_->CurrentKey(), key, cursor_->KeySize()) <=> 0;
}

// Goes to a record; in a local session, even if a range or filter hides it. Call
// RepositionCurrentRecord() afterwards.
void TKarteiStore::GotoForChange(const TStoreRecord& record) {
    const TPlace place = PlaceOf(record);
    if (IsAt(place)) return;
    if (cursor_->Remote()) {
        // On a server, a record hidden by a range or filter can't be reached this way and raises
        // the same error as a deleted one.
        if (!Goto(record)) cursor_->RaiseTableError(KARTEI_KEYORRECDELETED);
        return;
    }
    cursor_->SetCurrentRecord(place.Number);
    const TKarteiRecordHeader current = TKarteiCursor::RecordHeader(cursor_->CurrentRecordBuffer());
    // The number may have been given to another record, or its record may be deleted. The cursor
    // is repositioned before the error is raised, so that it doesn't stay on such a record.
    if (current.ID != place.ID || current.Status == rsDeleted) {
        cursor_->RepositionCurrentRecord();
        cursor_->RaiseTableError(KARTEI_KEYORRECDELETED);
    }
}

bool TKarteiStore::ReadCurrentRecord(TStoreRecord& record) {
    // Only if both are true is there no record to load; being at one end alone doesn't rule out a
    // current record.
    if (cursor_->IsBOF() && cursor_->IsEOF()) return false;
    TKarteiStoreRecord::Of(record).Load(cursor_->CurrentRecordBuffer(),
                                        cursor_->PhysicalRecordNumber());
    return true;
}

// The record may be hidden by range or filters.
void TKarteiStore::ReadRecordAt(TStoreRecord& record, int number) {
    if (number == cursor_->PhysicalRecordNumber()) {
        ReadCurrentRecord(record);
        return;
    }
    // Reads into a separate image, so `record` keeps its contents if reading fails.
    TImage image(static_cast<std::size_t>(cursor_->RecordSize()));
    auto read = cursor_->ReadAccess();
    cursor_->ReadRecordInto(number, image.data());
    TKarteiStoreRecord::Of(record).Load(image.data(), number);
    read.Run();
}

// --- Moving ---

bool TKarteiStore::First(TStoreRecord& record) {
    CheckNotFiltering();
    // Goes in as the number of records wanted and comes back as the number read, so it is no
    // longer 1 if there is no record.
    int count = 1;
    cursor_->ReadFirstRecordBlock(count, nullptr, nullptr);
    return count == 1 && ReadCurrentRecord(record);
}

bool TKarteiStore::Last(TStoreRecord& record) {
    CheckNotFiltering();
    int count = 1;
    cursor_->ReadLastRecordBlock(count, nullptr, nullptr);
    return count == 1 && ReadCurrentRecord(record);
}

int TKarteiStore::MoveBy(TStoreRecord& record, int distance) {
    CheckNotFiltering();
    const bool isForward = distance > 0;
    int moved = 0;
    if (!IsAt(PlaceOf(record))) {
        const std::strong_ordering side = GotoRecordOrNeighbour(record);
        // The record is gone and only an earlier one was found, so nothing follows it.
        if (isForward && side < 0) return 0;
        // Reaching the neighbour may already be a step. With keys 10, 20 and 30 and 20 deleted,
        // the cursor is on 30: MoveBy(1) counts this as its one step, while MoveBy(-1) still has
        // to go back to 10.
        if (isForward ? side > 0 : side < 0) moved = 1;
    }
    const int wanted = std::abs(distance);
    while (moved < wanted &&
           (isForward ? cursor_->GetNextRecord(nullptr) : cursor_->GetPriorRecord(nullptr)) == 0) {
        ++moved;
    }
    // Can be less than the distance: with two records left, moving by 5 returns 2. If there was no
    // step, `record` stays unchanged.
    return moved > 0 && ReadCurrentRecord(record) ? moved : 0;
}

TRecordStore::TReread TKarteiStore::ReadSameOrNeighbour(TStoreRecord& record) {
    if (Goto(record)) {
        ReadCurrentRecord(record);
        return rrSame;
    }
    GotoRecordOrNeighbour(record);
    return ReadCurrentRecord(record) ? rrNeighbour : rrNone;
}

// --- Bookmarks ---

TBookmark TKarteiStore::GetBookmark(const TStoreRecord& record) {
    // The bookmark contains only number and ID, so the key is noted now for a later search on a
    // server.
    NoteKey(record);
    const TPlace place = PlaceOf(record);
    return {reinterpret_cast<const char*>(&place), sizeof place};
}

TBookmark TKarteiStore::BookmarkOfForeignRecord(const TStoreRecord& other) {
    const int id = PlaceOf(other).ID;
    // Taken from the image, because the other record's Place may be a slot in its own store's
    // copy.
    const int number = TKarteiCursor::RecordHeader(ImageOf(other)).Number;
    // During cached updates, the table's number is replaced by the slot found through the ID. A
    // record that isn't in the copy gets 0, which Goto() refuses.
    const TPlace place = {parked_.Cursor && number != 0 ? FindSlotInCopy(id).value_or(0) : number,
                          id};
    return {reinterpret_cast<const char*>(&place), sizeof place};
}

static bool ReadBookmark(const TBookmark& bookmark, auto& place) {
    // Refuses an empty bookmark or one of another size, before its bytes are copied.
    if (bookmark.size() != sizeof place) return false;
    std::memcpy(&place, bookmark.data(), sizeof place);
    return true;
}

bool TKarteiStore::GotoBookmark(TStoreRecord& record, const TBookmark& bookmark) {
    TPlace place;
    return ReadBookmark(bookmark, place) && Goto(place) && ReadCurrentRecord(record);
}

// Bookmarks of deleted or hidden records come last.
int TKarteiStore::CompareBookmarks(const TBookmark& a, const TBookmark& b) {
    // Moves the cursor to each bookmark in turn and leaves it there. Two bookmarks that can't be
    // found compare as equal.
    const auto place = [this](const TBookmark& bookmark) {
        TPlace place;
        const bool found = ReadBookmark(bookmark, place) && Goto(place);
        return found ? cursor_->RecordNumber() : std::numeric_limits<int>::max();
    };
    const int placeA = place(a);
    const int placeB = place(b);
    return placeA < placeB ? -1 : placeA > placeB;
}

// With a filter, counts hidden records too if the engine's option FilterRecordCounts is off.
int TKarteiStore::RecordCount() {
    const bool counts =
        !cursor_->FiltersInEffect() || dataSet_.Session().Engine().FilterRecordCounts;
    return counts ? cursor_->RecordCount() : cursor_->TotalRecordCount();
}

int TKarteiStore::RecNo(const TStoreRecord& record) {
    return Goto(record) ? cursor_->RecordNumber() : 0;
}

bool TKarteiStore::GotoRecNo(TStoreRecord& record, int value) {
    CheckNotFiltering();
    cursor_->SetToRecordNumber(value);
    return ReadCurrentRecord(record);
}

int TKarteiStore::RecordID(const TStoreRecord& record) const {
    return TKarteiCursor::RecordHeader(ImageOf(record)).ID;
}

// Changes only the buffer's image. Place keeps its ID, and the table isn't touched.
void TKarteiStore::SetRecordID(TStoreRecord& record, int value) const {
    std::uint8_t* const image = TKarteiStoreRecord::Of(record).Image.data();
    TKarteiRecordHeader header = TKarteiCursor::RecordHeader(image);
    header.ID = value;
    TKarteiCursor::SetRecordHeader(image, header);
}

QString TKarteiStore::RecordHash(const TStoreRecord& record) const {
    return HashText(TKarteiCursor::RecordHeader(ImageOf(record)).Hash);
}

bool TKarteiStore::IsHashValid(const TStoreRecord& record) const {
    const std::uint8_t* const image = ImageOf(record);
    return TKarteiCursor::RecordHeader(image).Hash == cursor_->CalcRecordHash(image);
}

bool TKarteiStore::RecordIsLocked(const TStoreRecord& record) {
    return Goto(record) && cursor_->RecordIsLocked();
}

// --- Changing ---

void TKarteiStore::InitRecord(TStoreRecord& record) {
    TKarteiStoreRecord& newRecord = TKarteiStoreRecord::Of(record);
    newRecord.Blobs.clear();
    cursor_->InitRecord(newRecord.Image.data());
    ComputeExprFieldsIfCaching(newRecord);
    if (!dataSet_.CopyOnAppend || dataSet_.IsEmpty()) return;
    const TStoreRecord& source = *dataSet_.ActiveRecord().Stored;
    for (int i = 0; i < static_cast<int>(columns_.size()); ++i) {
        // Counters aren't copied, so that the new record doesn't take over the number of its
        // source.
        const bool isCounter = Column(i).Def.DataType == ftAutoInc;
        if (!isCounter) newRecord.SetValue(i, source.Value(i));
    }
}

void TKarteiStore::ReadAndLockRecord(TStoreRecord& record) {
    // The cursor reads into this copy, so `record` changes only after the read has succeeded.
    TImage image = TKarteiStoreRecord::Of(record).Image;
    GotoForChange(record);
    // Ignores errors of repositioning: if they made the edit fail, the record would stay locked.
    const TKarteiScopeGuard reposition([this] { cursor_->RepositionCurrentRecord(); });
    if (cursor_->GetCurrentRecord(image.data(), true) != 0) {
        cursor_->RaiseTableError(KARTEI_KEYORRECDELETED);
    }
    TKarteiStoreRecord::Of(record).Load(image.data(), PlaceOf(record).Number);
}

void TKarteiStore::AppendRecord(TStoreRecord& record) {
    Write(record, [this](std::uint8_t* image) {
        cursor_->AppendRecord(image);
        return int(TKarteiCursor::RecordHeader(image).Number);
    });
}

void TKarteiStore::ModifyRecord(TStoreRecord& record) {
    Write(record, [&](std::uint8_t* image) {
        cursor_->ModifyRecord(image);
        return PlaceOf(record).Number;
    });
}

// Writes the BLOBs into a copy, so that an error leaves `record` unchanged. `write` stores the copy
// and returns the record's number.
void TKarteiStore::Write(TStoreRecord& record,
                         const std::function<int(std::uint8_t* image)>& write) {
    TImage image = TKarteiStoreRecord::Of(record).Image;
    int slot = 0;
    {
        // Runs at the end of this block, on errors too. The image is loaded into `record` further
        // down, and by then it must not refer to open BLOBs.
        TKarteiScopeGuard release([&] { cursor_->ReleaseBlobHandles(image.data(), fnCursor); });
        for (const auto& [field, value] : TKarteiStoreRecord::Of(record).Blobs) {
            Column(field).SetValue(*cursor_, image.data(), value);
        }
        slot = write(image.data());
    }
    NoteChange();
    try {
        // Reads the stored record back. On a server this is done only if the cursor is already
        // there; otherwise the written image is used below.
        if (!cursor_->Remote() || (slot != 0 && slot == cursor_->PhysicalRecordNumber()))
            return ReadRecordAt(record, slot);
    } catch (const EDatabaseError&) { // the record is stored nevertheless
    }
    // Also clears Blobs, whose values are now in the table; otherwise they would go on hiding it.
    TKarteiStoreRecord::Of(record).Load(image.data(), slot);
    // If the new record is hidden, gives it an ID that sorts behind all others with the same key.
    if (slot == 0) SetRecordID(record, INT32_MAX);
}

void TKarteiStore::DeleteRecord(const TStoreRecord& record) {
    TImage image = TKarteiStoreRecord::Of(record).Image;
    GotoForChange(record);
    // Runs only if deleting fails, since GotoForChange() may have left the cursor on a hidden
    // record.
    TKarteiScopeGuard reposition([this] { cursor_->RepositionCurrentRecord(); });
    cursor_->DeleteRecord(image.data());
    reposition.Dismiss();
    NoteChange();
}

// Refreshes an exclusive table too, since other data that OnFilterRecord uses may have changed.
void TKarteiStore::Refresh() {
    dataSet_.CheckNotApplying();
    TKarteiCursor& own = *TableCursor();
    // Works on the table's own cursor even during cached updates; the copy is then filled from it
    // again below.
    own.Exclusive ? own.ForceRefresh() : own.Refresh();
    if (!parked_.Cursor) return;
    PopulateCachedUpdates(own);
    // The copy has just been refilled from the table, so it no longer contains changes of its own.
    isCopyModified_ = false;
}

void TKarteiStore::FlushBuffers() {
    if (cursor_->InTransaction()) return; // nothing is written before the transaction ends
    if (cursor_->Exclusive) cursor_->FlushBuffers(true, false, false, false, false);
    cursor_->FlushOSBuffers();
}
