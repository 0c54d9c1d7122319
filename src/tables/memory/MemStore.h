// The records of a table in memory. Only TMemTable uses it.
#pragma once

#include "tables/dataset/KeyPart.h"
#include "tables/memory/MemFilter.h"
#include "tables/memory/MemTable.h"

class TMemRecord;

class TMemStore : public TRecordStore {
public:
    explicit TMemStore(int localeID);

    void ClearAndSetFieldDefs(const std::vector<TFieldDef>& fields);
    void AddIndex(const TMemIndex& index) { indexes_.push_back(index); }
    void Clear();

    void Open() override;
    void Close() override {}

    std::vector<TFieldDef> FieldDefs() override { return fields_; }
    bool CanModify() override { return true; }
    std::unique_ptr<TStoreRecord> CreateRecordBuffer() override;

    bool First(TStoreRecord& record) override;
    bool Last(TStoreRecord& record) override;
    int MoveBy(TStoreRecord& record, int distance) override;
    TReread ReadSameOrNeighbour(TStoreRecord& record) override;
    TBookmark GetBookmark(const TStoreRecord& record) override;
    bool GotoBookmark(TStoreRecord& record, const TBookmark& bookmark) override;
    int CompareBookmarks(const TBookmark& a, const TBookmark& b) override;
    int RecordCount() override;
    int RecNo(const TStoreRecord& record) override;

    bool Locate(TStoreRecord& record, const std::vector<int>& fields, const QVariantList& values,
                TLocateOptions options) override;
    bool FindNearest(TStoreRecord& record, const QVariantList& values) override;

    void SetIndexAndResetRange(const QString& nameOrFields, bool isFields) override;
    std::vector<int> IndexFields() override;
    void SetRange(const QVariantList& from, const QVariantList& to) override;
    void SetFilter(const TStoreFilter& filter) override;

    void InitRecord(TStoreRecord& record) override;
    void ReadAndLockRecord(TStoreRecord& record) override;
    void CancelEdit(TStoreRecord&) override {}
    void AppendRecord(TStoreRecord& record) override;
    void ModifyRecord(TStoreRecord& record) override;
    void DeleteRecord(const TStoreRecord& record) override;
    void Refresh() override;
    void FlushBuffers() override {}

private:
    using TKey = std::vector<TKeyPart>;
    // Identifies a row by an ascending number that is never reused. 0 stands for no row.
    using TRowNo = quint32;

    struct TKeyField {
        int Field;
        bool Descending;
        bool CaseInsensitive;
    };

    bool IsAlive(TRowNo row) const;
    QVariantList& Row(TRowNo row) { return rows_[row - firstRow_]; }
    TKey& KeyOfRow(TRowNo row) { return keys_[row - firstRow_]; }

    std::vector<TKeyField> KeyFieldsFor(const QString& nameOrFields, bool isFields) const;
    std::vector<int> FieldNumbers(const QString& names) const;
    TKey MakeKey(const QVariantList& row) const;
    // The key has values for the first key fields only.
    TKey MakePartialKey(const QVariantList& values) const;
    // Compares only as many parts as both keys have.
    int CompareKeys(const TKey& a, const TKey& b) const;
    bool IsBefore(TRowNo row, const TKey& otherKey, TRowNo otherRow);

    void EnsureOrder(); // brings order_ up to date
    void UpdateRange();
    std::size_t FindKey(const TKey& key, TRowNo row);
    std::size_t PlaceOf(const TMemRecord& record);
    bool IsAt(std::size_t place, TRowNo row) const;
    void ReadAt(std::size_t place, TMemRecord& record);

    bool IsShown(TRowNo row);
    void Hide(TRowNo row);
    std::size_t Show(TRowNo row); // returns the row's position in order_
    void CheckRequired(const QVariantList& row) const;
    std::function<bool(const QVariantList&)> Matcher(const std::vector<int>& fields,
                                                     const QVariantList& values,
                                                     TLocateOptions options) const;

    int localeID_;
    std::vector<TFieldDef> fields_;
    std::vector<TMemIndex> indexes_;

    std::vector<QVariantList> rows_; // deleted rows are empty
    std::vector<TKey> keys_;         // the key of each row in the current order
    TRowNo firstRow_ = 1;
    int lastAutoInc_ = 0;

    std::vector<TKeyField> keyFields_;
    std::vector<TRowNo> order_; // the rows that pass the filter
    std::size_t begin_ = 0;     // the range within order_
    std::size_t end_ = 0;
    bool isOrdered_ = false;

    TKey from_;
    TKey to_;
    TRowCondition condition_;
    std::function<bool(const TStoreRecord&)> accept_;
};
