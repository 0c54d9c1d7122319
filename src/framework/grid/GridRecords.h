// The grid's own copy of the records it shows.
//
// A record keeps its number until all are read again, and has a value for each column, by the
// column's index. Columns that the dataset has no field for keep what the window or people put
// there, also when the records are read again.
#pragma once

#include "tables/dataset/DataSource.h"
#include "tables/dataset/RecordReader.h"

#include <QHash>

class TGridRecords {
public:
    explicit TGridRecords(const TDataSource& source) : source_(source) {}

    // One for each column; null for a column without a field. On demand records are only
    // counted now, and read when somebody asks for them; of a filtered dataset their places are
    // read. Where places are kept, what is new or has changed moves nothing until
    // UnfreezePositions.
    void Read(const std::vector<TField*>& fields, bool onDemand, bool keepsPlaces);
    void Clear();

    int Count() const { return static_cast<int>(records_.size()); } // with those deleted since
    int ExistingCount() const { return existingCount_; }
    bool Exists(int record) const;

    int Add(const QVariantList& values);
    void Delete(int record);
    QVariant Value(int record, int column) const;
    // What the table has there now, as far as these columns tell.
    enum class TStored { AsShown, Changed, Gone };
    TStored CompareStored(int record, const std::vector<int>& columns) const;
    void SetValue(int record, int column, const QVariant& value);
    void DeleteColumn(int column);

    // The record that the dataset is inserting; -1 when it isn't.
    int NewRecord() const { return newRecord_; }
    int EnsureNewRecord();
    void RemoveNewRecord();
    // Takes the values of the dataset's active record, with what is being edited. Returns the
    // columns whose value is another one now.
    std::vector<int> CopyActiveRecord(int record);

    // --- Places. Records stay where they are until UnfreezePositions ---

    // Whatever its values become, it has the place that the present ones give it.
    void FreezePosition(int record);
    void UnfreezeIfUnchanged(int record); // unless they are as before
    void UnfreezePositions();
    // While it is set, records have the values that give them their places.
    bool UseFrozenValues = false;
    // All numbers, in the dataset's order as it was then; those that have come since are the last.
    const std::vector<int>& Sequence() const { return sequence_; }
    int Arrival(int record) const { return At(record).Arrival; } // 0: was there then

    const TBookmark& Bookmark(int record) const;
    int Find(const TBookmark& bookmark) const; // -1 when it isn't there

    bool Selected(int record) const { return At(record).Selected; }
    void SetSelected(int record, bool selected);
    void ClearSelection();
    int SelectedCount() const { return selectedCount_; }

private:
    struct TRecord {
        TBookmark Bookmark;
        std::vector<QVariant> Values;
        std::vector<QVariant> FrozenValues; // the former ones, when its place goes by them
        int Arrival = 0;
        bool Selected = false;
        bool Deleted = false;
        bool Unread = false;
    };
    const TRecord& At(int record) const { return records_[static_cast<std::size_t>(record)]; }
    TRecord& At(int record) { return records_[static_cast<std::size_t>(record)]; }
    bool CanRead() const;
    void SetBookmark(int record, const TBookmark& bookmark) const;
    void EnsureRead(int record) const;
    void CopyOwnStateFrom(const std::vector<TRecord>& before);
    void RestorePositions(const std::vector<TRecord>& before, const std::vector<int>& sequence);
    void RestoreTypedRows(const std::vector<TRecord>& before, const std::vector<int>& sequence);

    const TDataSource& source_;
    mutable std::vector<TRecord> records_;
    mutable QHash<TBookmark, int> byBookmark_;
    int counted_ = 0; // so many were only counted: their numbers are those of the dataset
    std::vector<TField*> fields_;           // by column
    std::unique_ptr<TRecordReader> reader_; // of the columns that have a field, in their order
    bool hasOwnValues_ = false;             // in columns without a field
    std::vector<int> sequence_;
    bool freezesPositions_ = false;
    int existingCount_ = 0;
    int selectedCount_ = 0;
    int newRecord_ = -1;
};
