// A record of an engine table outside its table. Only TKarteiStore uses it.
#pragma once

#include "tables/engine/KarteiStore.h"

#include <map>

class TKarteiStoreRecord : public TStoreRecord {
public:
    explicit TKarteiStoreRecord(TKarteiStore& store);

    QVariant Value(int field) const override;
    void SetValue(int field, const QVariant& value) override;
    void Assign(const TStoreRecord& other) override;
    void Take(const std::uint8_t* record, int slot); // one of the engine

    static TKarteiStoreRecord& Of(TStoreRecord& record) {
        return static_cast<TKarteiStoreRecord&>(record);
    }
    static const TKarteiStoreRecord& Of(const TStoreRecord& record) {
        return static_cast<const TKarteiStoreRecord&>(record);
    }

    // No BLOB in it is ever open: images are copied freely, and an open BLOB belongs to one alone.
    // Reading a BLOB can bring its reference up to date.
    mutable std::vector<std::uint8_t> Image;
    std::map<int, QVariant> Blobs; // by field: written here, and not yet in the table

    // In the copy of cached updates the image has the number of the record that it stands for.
    TKarteiStore::TPlace Place;

    bool IsKey = false; // only the fields of the active index can be set

private:
    TKarteiStore& store_;
};
