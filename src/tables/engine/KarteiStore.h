// Gives a dataset access to the records of an engine cursor, which TKarteiDataSet and its derived
// classes open and close.
//
// All functions share this cursor. A function that starts from a record first moves the cursor
// there.
#pragma once

#include "tables/engine/KarteiColumn.h"
#include "tables/engine/KarteiDataSet.h"

#include <compare>
#include <unordered_map>

class TKarteiStoreRecord;

class TKarteiStore : public TRecordStore {
public:
    explicit TKarteiStore(TKarteiDataSet& dataSet) : dataSet_(dataSet) {}

    kartei::TKarteiCursor* Cursor() const { return cursor_; } // nullptr while closed
    kartei::TKarteiCursor* TableCursor() const { return parked_.Cursor ? parked_.Cursor : cursor_; }

    void Open() override;
    void Close() override;
    void ForceClose() noexcept; // deletes the cursor even if it couldn't be closed

    std::vector<TFieldDef> FieldDefs() override;
    bool CanModify() override { return !TableCursor()->ReadOnly && !dataSet_.readOnly_; }
    std::unique_ptr<TStoreRecord> CreateRecordBuffer() override;

    bool First(TStoreRecord& record) override;
    bool Last(TStoreRecord& record) override;
    int MoveBy(TStoreRecord& record, int distance) override;
    TReread ReadSameOrNeighbour(TStoreRecord& record) override;
    TBookmark GetBookmark(const TStoreRecord& record) override;
    // `other` is from another store on the same table.
    TBookmark BookmarkOfForeignRecord(const TStoreRecord& other);
    bool GotoBookmark(TStoreRecord& record, const TBookmark& bookmark) override;
    int CompareBookmarks(const TBookmark& a, const TBookmark& b) override;
    int RecordCount() override;
    int RecNo(const TStoreRecord& record) override;
    bool GotoRecNo(TStoreRecord& record, int value);
    int RecordID(const TStoreRecord& record) const;
    void SetRecordID(TStoreRecord& record, int value) const;
    QString RecordHash(const TStoreRecord& record) const;
    bool IsHashValid(const TStoreRecord& record) const;
    bool RecordIsLocked(const TStoreRecord& record);

    bool Locate(TStoreRecord& record, const std::vector<int>& fields, const QVariantList& values,
                TLocateOptions options) override;
    bool FindNearest(TStoreRecord& record, const QVariantList& values) override;
    bool FindKey(TStoreRecord& record, const QVariantList& values); // finds only this exact key

    void SetIndexAndResetRange(const QString& nameOrFields, bool isFields) override;
    std::vector<int> IndexFields() override;
    void SetRange(const QVariantList& from, const QVariantList& to) override;
    bool IsCurrentRange(const QVariantList& from, const QVariantList& to) const;
    void SetFilter(const TStoreFilter& filter) override;
    double FilterExecutionTime() const { return filterTime_; }

    void InitRecord(TStoreRecord& record) override;
    void ReadAndLockRecord(TStoreRecord& record) override;
    void CancelEdit(TStoreRecord&) override { cursor_->CancelRecord(); }
    void AppendRecord(TStoreRecord& record) override;
    void ModifyRecord(TStoreRecord& record) override;
    void DeleteRecord(const TStoreRecord& record) override;

    void Refresh() override;
    void FlushBuffers() override;

    // Switch from the table to the copy that collects cached updates, and back. Both functions find
    // `activeRecord` again. All other records that were read before become invalid.
    void SwitchToCachedUpdates(TStoreRecord& activeRecord);
    void SwitchBackToTable(TStoreRecord& activeRecord);
    bool IsCopyModified() const { return isCopyModified_; }
    void NoteChange() { isCopyModified_ = true; }

private:
    friend class TKarteiStoreRecord;
    using TImage = std::vector<std::uint8_t>; // a record in the engine's format

    // Identifies a record. Its number may be given to another record, but its ID never is.
    struct TPlace {
        int Number = 0;
        int ID = 0;
    };

    const TKarteiColumn& Column(int field) const {
        return columns_[static_cast<std::size_t>(field)];
    }
    void CheckNotFiltering() const;
    static TPlace PlaceOf(const TStoreRecord& record);
    std::optional<int> FindSlotInCopy(int id);
    bool IsAt(TPlace place) const;
    bool Goto(TPlace place);
    bool Goto(const TStoreRecord& record);
    std::strong_ordering GotoRecordOrNeighbour(const TStoreRecord& record);
    void GotoForChange(const TStoreRecord& record);
    bool ReadCurrentRecord(TStoreRecord& record);
    void ReadRecordAt(TStoreRecord& record, int number);

    // For a cursor on a server (KarteiStoreRemote.cpp)
    void NoteKey(const TStoreRecord& record);
    bool GotoOnServer(TPlace place);
    static bool LocateID(kartei::TKarteiCursor& cursor, int id, std::uint8_t* record);

    void CheckIndexField(int field);
    TImage BuildKeyRecord(const QVariantList& values);
    bool Find(TStoreRecord& record, const QVariantList& values, bool isNearest);
    void Write(TStoreRecord& record, const std::function<int(std::uint8_t* image)>& write);
    void ActivateFilter(const TStoreFilter& filter, int textFilter);

    // The state of a cursor. During cached updates, the store uses a copy of the table, and parked_
    // keeps the state of the table's own cursor.
    struct TView {
        kartei::TKarteiCursor* Cursor = nullptr;
        std::vector<TKarteiColumn> Columns = {};
        QVariantList RangeStart = {};
        QVariantList RangeEnd = {};
        TStoreFilter Filter = {};
        int TextFilter = 0;
        int EventFilter = 0;
        double FilterTime = 0;
    };
    void SwapWithParked();
    void ReturnToTableCursor();
    void ComputeExprFieldsIfCaching(TKarteiStoreRecord& record);

    TKarteiDataSet& dataSet_;
    kartei::TKarteiCursor* cursor_ = nullptr; // owned by its database or SQL statement
    std::vector<TKarteiColumn> columns_;

    QVariantList rangeStart_;
    QVariantList rangeEnd_;
    TStoreFilter filter_;
    int textFilter_ = 0; // filter handles; 0 if there is none
    int eventFilter_ = 0;
    double filterTime_ = 0;
    std::unique_ptr<TStoreRecord> tested_; // the record that OnFilterRecord is testing
    bool isFiltering_ = false;
    std::unordered_map<int, TImage> knownKeys_; // keys of records on a server, by record ID
    TView parked_;
    bool isCopyModified_ = false;
};
