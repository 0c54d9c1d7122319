// Finds a record again on a server, by its key instead of its position in the table. If the key has
// changed or isn't known, the server searches for the record's ID.
#include "tables/engine/KarteiStoreRecord.h"

using namespace kartei;

void TKarteiStore::NoteKey(const TStoreRecord& record) {
    if (!cursor_->Remote()) return;
    TImage& key = knownKeys_[PlaceOf(record).ID];
    key.resize(static_cast<std::size_t>(cursor_->KeySize()));
    cursor_->GetKeyValues(TKarteiStoreRecord::Of(record).Image.data(), key.data());
}

bool TKarteiStore::GotoOnServer(TPlace place) {
    const auto known = knownKeys_.find(place.ID);
    if (known != knownKeys_.end() && std::ssize(known->second) == cursor_->BookmarkSize() &&
        cursor_->SetToBookmark(known->second.data(), false) && IsAt(place)) {
        return true;
    }
    return LocateID(*cursor_, place.ID, nullptr) && IsAt(place);
}

bool TKarteiStore::LocateID(TKarteiCursor& cursor, int id, std::uint8_t* record) {
    TImage search(static_cast<std::size_t>(cursor.RecordSize()));
    TKarteiRecordHeader header;
    header.ID = id;
    TKarteiCursor::SetRecordHeader(search.data(), header);
    return cursor.Locate({&RecordIDFieldNum, 1}, search.data(), false, 0, record);
}
