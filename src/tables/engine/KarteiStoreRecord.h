// A copy of a record of an engine table. Only TKarteiStore uses it.
#pragma once

#include "tables/engine/KarteiStore.h"

#include <map>

class TKarteiStoreRecord : public TStoreRecord {
public:
    explicit TKarteiStoreRecord(TKarteiStore& store);

    QVariant Value(int field) const override;
    void SetValue(int field, const QVariant& value) override;
    void Assign(const TStoreRecord& other) override;
    void Load(const std::uint8_t* record, int slot); // `record` is in the engine's format

    static TKarteiStoreRecord& Of(TStoreRecord& record) {
        return static_cast<TKarteiStoreRecord&>(record);
    }
    static const TKarteiStoreRecord& Of(const TStoreRecord& record) {
        return static_cast<const TKarteiStoreRecord&>(record);
    }

    // The record in the engine's format. It must not refer to an open BLOB, since copies of the
    // record would share this BLOB. Mutable, since reading a BLOB opens it for a moment.
    mutable std::vector<std::uint8_t> Image;
    std::map<int, QVariant> Blobs; // BLOBs that aren't in the table yet, by field

    // The record's position in the table or, during cached updates, in the copy that collects them.
    // Image always contains the record's number in the table.
    TKarteiStore::TPlace Place;

    bool IsKey = false; // a search key: only fields of the active index can be set

private:
    TKarteiStore& store_;
};
