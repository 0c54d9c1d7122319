/*
 * Lets event handlers use the raw record of an engine cursor through ordinary dataset fields.
 * Show() passes the record pointers to Exchange(), which puts a private dataset into edit state
 * and keeps the pointers in shown_. From then on, reading or writing a field goes from the dataset
 * to TValues, which has the matching column decode or encode the bytes in place. TStore supplies
 * what else the dataset needs from its storage, for one record that can't be left. Since the parts
 * share shown_ instead of copying values, a change of pointers takes effect at once.
 */
#include "tables/engine/KarteiRecord.h"

#include "tables/dataset/AnsiText.h"
#include "tables/dataset/NamedValues.h"

using kartei::TKarteiCursor;
using kartei::TKarteiNumbering;

// Reads and writes the engine's record directly.
class TKarteiRecord::TValues : public TStoreRecord {
public:
    explicit TValues(TKarteiRecord& owner) : owner_(owner) {}

    // Gives Null if the chosen pointer is nullptr: for old values when the caller has passed none,
    // and for current values when no record is shown.
    QVariant Value(int field) const override {
        std::uint8_t* const record = IsOld ? owner_.shown_.OldRecord : owner_.shown_.Record;
        return record ? Column(field).Value(owner_.cursor_, record) : QVariant();
    }
    void SetValue(int field, const QVariant& value) override {
        // Drops the write without an error. This also covers the time when no record is shown,
        // since a default TShown has IsEditing false and a null Record.
        if (!owner_.IsEditing()) return;
        Column(field).SetValue(owner_.cursor_, owner_.shown_.Record, value);
        owner_.modified_ = true;
    }
    // Called when an edit begins, to save the old values. Copies nothing, since the engine keeps
    // the old values in OldRecord. IsOld makes Value() return them.
    void Assign(const TStoreRecord&) override { IsOld = true; }

    bool IsOld = false;

private:
    // The field number is the position in columns_, and isn't checked here.
    const TKarteiColumn& Column(int field) const {
        return owner_.columns_[static_cast<std::size_t>(field)];
    }

    TKarteiRecord& owner_;
};

// Gives a dataset a single record that is only in memory. Moving to another record and posting do
// nothing.
class TKarteiRecord::TStore : public TRecordStore {
public:
    explicit TStore(TKarteiRecord& owner) : owner_(owner) {}

    void Open() override {}
    void Close() override {}
    // Must keep the order of columns_, since TValues uses a field's number as its index there.
    std::vector<TFieldDef> FieldDefs() override {
        std::vector<TFieldDef> defs;
        for (const TKarteiColumn& column : owner_.columns_) defs.push_back(column.Def);
        return defs;
    }
    bool CanModify() override { return true; }
    // A buffer has no values of its own, only the IsOld flag, so two buffers can show the old and
    // the new state of the same record.
    std::unique_ptr<TStoreRecord> CreateRecordBuffer() override {
        return std::make_unique<TValues>(owner_);
    }

    bool First(TStoreRecord&) override { return true; }
    bool Last(TStoreRecord&) override { return true; }
    int MoveBy(TStoreRecord&, int) override { return 0; }
    // Turns a buffer that Assign() has switched to the old values back to the current ones.
    TReread ReadSameOrNeighbour(TStoreRecord& record) override {
        static_cast<TValues&>(record).IsOld = false;
        return rrSame;
    }
    TBookmark GetBookmark(const TStoreRecord&) override { return {}; }
    bool GotoBookmark(TStoreRecord&, const TBookmark&) override { return false; }
    int CompareBookmarks(const TBookmark&, const TBookmark&) override { return 0; }
    int RecordCount() override { return 1; }
    int RecNo(const TStoreRecord&) override { return owner_.RecNo(); }
    bool Locate(TStoreRecord&, const std::vector<int>&, const QVariantList&,
                TLocateOptions) override {
        return false;
    }
    bool FindNearest(TStoreRecord&, const QVariantList&) override { return true; }

    void SetIndexAndResetRange(const QString&, bool) override {}
    std::vector<int> IndexFields() override { return {}; }
    void SetRange(const QVariantList&, const QVariantList&) override {}
    void SetFilter(const TStoreFilter&) override {}

    void InitRecord(TStoreRecord&) override {}
    void ReadAndLockRecord(TStoreRecord&) override {}
    // Restores nothing: SetValue() has already written into the engine's record, and those bytes
    // stay.
    void CancelEdit(TStoreRecord&) override {}
    void AppendRecord(TStoreRecord&) override {}
    void ModifyRecord(TStoreRecord&) override {}
    void DeleteRecord(const TStoreRecord&) override {}
    void Refresh() override {}
    void FlushBuffers() override {}

private:
    TKarteiRecord& owner_;
};

// Always in edit state, since the fields' OldValue() works only in this state.
class TKarteiRecord::TKarteiRecordDataSet : public TDataSet {
public:
    explicit TKarteiRecordDataSet(TKarteiRecord& owner)
        : TDataSet(std::make_unique<TStore>(owner)), name_(FromAnsi(owner.cursor_.TableName())) {}

    QString TableName() const override { return name_; }
    void EmptyTable() override {}

private:
    const QString name_;
};

// The order of the members matters: the dataset's constructor already reads cursor_, and its store
// reads columns_, so dataSet_ is declared last.
TKarteiRecord::TKarteiRecord(TKarteiCursor& cursor, TKarteiNumbering numbering)
    : cursor_(cursor),
      columns_(ColumnsOf(cursor, numbering)),
      dataSet_(std::make_unique<TKarteiRecordDataSet>(*this)) {}

TKarteiRecord::~TKarteiRecord() = default;

TKarteiRecord& TKarteiRecord::Of(TKarteiCursor& cursor, TKarteiNumbering numbering) {
    // A reference to the cursor's own pointer, so that the object created below stays with the
    // cursor and is found by the next call. The cast relies on these two pointers holding nothing
    // but a TKarteiRecord.
    std::shared_ptr<void>& kept = numbering == kartei::fnStored ? cursor.CallbackRecordObject
                                                                : cursor.CacheCallbackRecordObject;
    if (!kept) kept = std::shared_ptr<TKarteiRecord>(new TKarteiRecord(cursor, numbering));
    return *static_cast<TKarteiRecord*>(kept.get());
}

// Returns the former state, which the guard of Show() passes back here at the end. Calls can
// therefore nest: an inner Show() gives the outer record back. Restoring clears modified_ too, so
// read Modified() before the guard is destroyed.
TKarteiRecord::TShown TKarteiRecord::Exchange(const TShown& shown) {
    // Done before anything is replaced, so an exception from Open() or Edit() leaves the former
    // record in place.
    if (shown.Record) {
        dataSet_->Open();
        dataSet_->Edit();
    }
    modified_ = false;
    return std::exchange(shown_, shown);
}

QStringList TKarteiRecord::GetFieldNames() const {
    QStringList names;
    for (const TKarteiColumn& column : columns_) names.append(column.Def.Name);
    return names;
}

QVariant TKarteiRecord::GetFieldValue(const QString& fieldNames) const {
    return GetNamedValues(fieldNames,
                          [&](const QString& name) { return FieldByName(name).Value(); });
}

void TKarteiRecord::SetFieldValue(const QString& fieldNames, const QVariant& value) {
    SetNamedValues(fieldNames, value, [&](const QString& name, const QVariant& singleValue) {
        FieldByName(name).SetValue(singleValue);
    });
}

std::unique_ptr<TKarteiBlobStream> TKarteiRecord::CreateBlobStream(TField& field,
                                                                   QIODevice::OpenMode mode) const {
    return std::make_unique<TKarteiBlobStream>(field, IsEditing() ? mode : QIODevice::ReadOnly);
}

// The ID comes from the header within the record's bytes; 0 means that no record is shown.
int TKarteiRecord::RecordID() const {
    return shown_.Record ? int(TKarteiCursor::RecordHeader(shown_.Record).ID) : 0;
}

QString TKarteiRecord::RecordHash() const {
    return shown_.Record ? HashText(TKarteiCursor::RecordHeader(shown_.Record).Hash) : QString();
}
