// The records of an engine cursor as a dataset sees them. Only TKarteiDataSet and its descendants
// use it; they open and close the cursor.
//
// All readers share one cursor. A record knows its number and its ID in the table; whoever goes on
// from it brings the cursor there first, unless it still stands there.
#pragma once

#include "tables/engine/KarteiColumn.h"
#include "tables/engine/KarteiDataSet.h"

#include <unordered_map>

class TKarteiStoreRecord;

class TKarteiStore : public TRecordStore {
public:
    explicit TKarteiStore(TKarteiDataSet& dataSet) : dataSet_(dataSet) {}

    kartei::TKarteiCursor* Cursor() const { return cursor_; } // nullptr while closed
    kartei::TKarteiCursor* OwnCursor() const { return parked_.Cursor ? parked_.Cursor : cursor_; }

    void Open() override;
    void Close() override;
    void Drop() noexcept; // closes at any price

    std::vector<TFieldDef> FieldDefs() override;
    bool CanModify() override { return !OwnCursor()->ReadOnly && !dataSet_.readOnly_; }
    std::unique_ptr<TStoreRecord> NewRecord() override;

    bool First(TStoreRecord& record) override;
    bool Last(TStoreRecord& record) override;
    int MoveBy(TStoreRecord& record, int distance) override;
    TReread Reread(TStoreRecord& record) override;
    TBookmark GetBookmark(const TStoreRecord& record) override;
    TBookmark BookmarkLike(const TStoreRecord& other); // of another store on the same table
    bool GotoBookmark(TStoreRecord& record, const TBookmark& bookmark) override;
    int CompareBookmarks(const TBookmark& a, const TBookmark& b) override;
    int RecordCount() override;
    int RecNo(const TStoreRecord& record) override;
    bool GotoRecNo(TStoreRecord& record, int value);
    int RecordID(const TStoreRecord& record) const;
    void SetRecordID(TStoreRecord& record, int value) const;
    QString RecordHash(const TStoreRecord& record) const;
    bool IsSound(const TStoreRecord& record) const; // by its hash
    bool RecordIsLocked(const TStoreRecord& record);

    bool Locate(TStoreRecord& record, const std::vector<int>& fields, const QVariantList& values,
                TLocateOptions options) override;
    bool FindNearest(TStoreRecord& record, const QVariantList& values) override;
    bool FindKey(TStoreRecord& record, const QVariantList& values); // only a record with this key

    void SetIndex(const QString& nameOrFields, bool isFields) override;
    std::vector<int> IndexFields() override;
    void SetRange(const QVariantList& from, const QVariantList& to) override;
    bool HasRange(const QVariantList& from, const QVariantList& to) const;
    void SetFilter(const TStoreFilter& filter) override;
    double FilterExecutionTime() const { return filterTime_; }

    void InitRecord(TStoreRecord& record) override;
    void EditRecord(TStoreRecord& record) override;
    void CancelEdit(TStoreRecord&) override { cursor_->CancelRecord(); }
    void AppendRecord(TStoreRecord& record) override;
    void ModifyRecord(TStoreRecord& record) override;
    void DeleteRecord(const TStoreRecord& record) override;

    void Refresh() override;
    void FlushBuffers() override;

    // Cached updates (KarteiCachedUpdates.cpp). The record becomes the same one of the other
    // cursor; all others that were read before are of no use any more.
    void BeginCaching(TStoreRecord& record);
    void EndCaching(TStoreRecord& record);
    bool IsCopyModified() const { return isCopyModified_; }
    void NoteChange() { isCopyModified_ = true; }

private:
    friend class TKarteiStoreRecord;
    using TImage = std::vector<std::uint8_t>; // a record as the engine has it

    // Where a record is: its slot may have another record by now, its ID never.
    struct TPlace {
        int Number = 0;
        int ID = 0;
    };

    const TKarteiColumn& Column(int field) const {
        return columns_[static_cast<std::size_t>(field)];
    }
    void CheckNotTesting() const;
    static TPlace PlaceOf(const TStoreRecord& record);
    int SlotInCopy(int id);
    bool IsAt(TPlace place) const;
    bool Goto(TPlace place);
    bool Goto(const TStoreRecord& record);
    int GotoKeyOf(const TStoreRecord& record);
    void StandOn(const TStoreRecord& record);
    bool TakeCurrent(TStoreRecord& record);
    void TakeStored(TStoreRecord& record, int number);

    // With a cursor on a server (KarteiStoreRemote.cpp)
    void NoteKey(const TStoreRecord& record);
    bool GotoOnServer(TPlace place);
    static bool LocateID(kartei::TKarteiCursor& cursor, int id, std::uint8_t* record);

    void CheckIndexField(int field);
    TImage KeyImage(const QVariantList& values);
    bool Find(TStoreRecord& record, const QVariantList& values, bool isNearest);
    void Write(TStoreRecord& record, const std::function<int(std::uint8_t* image)>& write);
    void ActivateFilter(const TStoreFilter& filter, int textFilter);

    // The dataset's own cursor rests during cached updates, with its range and filters in force.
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
    void SwapViews();
    void DropCopy();
    void ComputeInCopy(TKarteiStoreRecord& record);

    TKarteiDataSet& dataSet_;
    kartei::TKarteiCursor* cursor_ = nullptr; // its database or statement owns it
    std::vector<TKarteiColumn> columns_;

    QVariantList rangeStart_;
    QVariantList rangeEnd_;
    TStoreFilter filter_;
    int textFilter_ = 0; // handles; 0: none
    int eventFilter_ = 0;
    double filterTime_ = 0;
    std::unique_ptr<TStoreRecord> tested_; // what the event sees
    bool isTesting_ = false;
    std::unordered_map<int, TImage> knownKeys_; // by ID, of records that may be wanted again
    TView parked_;
    bool isCopyModified_ = false;
};
