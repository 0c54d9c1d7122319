// The grid's own copy of the records it shows.
//
// A record keeps its number until all records are read again. It has a value for each column.
// Values of columns without a field come from the window or the user, and are kept when the records
// are read again.
#pragma once

#include "tables/dataset/DataSource.h"
#include "tables/dataset/RecordReader.h"

#include <QHash>

class TGridRecords {
public:
    explicit TGridRecords(const TDataSource& source) : source_(source) {}

    // `fields` has the field of each column, or nullptr. With onDemand, only counts the records,
    // and reads their values when they are needed. With keepsPlaces, changed records stay in their
    // places and new ones come last until UnfreezePositions().
    void Read(const std::vector<TField*>& fields, bool onDemand, bool keepsPlaces);
    void Clear();

    int Count() const { return static_cast<int>(records_.size()); } // including deleted ones
    int ExistingCount() const { return existingCount_; }
    bool Exists(int record) const;

    int Add(const QVariantList& values);
    void Delete(int record);
    QVariant Value(int record, int column) const;
    // Compares the record's values in `columns` with those that the table contains now.
    enum class TStored { AsShown, Changed, Gone };
    TStored CompareStored(int record, const std::vector<int>& columns) const;
    void SetValue(int record, int column, const QVariant& value);
    void RemoveColumn(int column);

    // The record that the dataset is inserting, or -1.
    int NewRecord() const { return newRecord_; }
    int EnsureNewRecord();
    void RemoveNewRecord();
    // Copies the values of the dataset's current record, including unsaved edits, to `record`.
    // Returns the columns whose value has changed.
    std::vector<int> CopyChangesFromDataSet(int record);

    // --- Places. Records stay where they are until UnfreezePositions ---

    void FreezePosition(int record);
    void UnfreezePositionIfUnchanged(int record);
    void UnfreezePositions();
    // While this is true, Value() returns the values by which the rows are sorted, not later edits.
    bool UseFrozenValues = false;
    // All record numbers, in the dataset's order at the last UnfreezePositions(). Records added
    // since come last.
    const std::vector<int>& Sequence() const { return sequence_; }
    // The order in which records were added since the last sort. 0 for older records.
    int InsertionOrder(int record) const { return At(record).Arrival; }

    const TBookmark& Bookmark(int record) const;
    int Find(const TBookmark& bookmark) const; // -1 if it isn't found

    bool Selected(int record) const { return At(record).Selected; }
    void SetSelected(int record, bool selected);
    void ClearSelection();
    int SelectedCount() const { return selectedCount_; }

private:
    struct TRecord {
        TBookmark Bookmark;
        std::vector<QVariant> Values;
        std::vector<QVariant> FrozenValues; // determine the record's place; empty: Values do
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
    void CopySelectionAndOwnValues(const std::vector<TRecord>& before);
    void RestorePositions(const std::vector<TRecord>& before, const std::vector<int>& sequence);
    void RestorePositionsOfEditedRecords(const std::vector<TRecord>& before,
                                         const std::vector<int>& sequence);

    const TDataSource& source_;
    mutable std::vector<TRecord> records_;
    mutable QHash<TBookmark, int> byBookmark_;
    // The first counted_ records were only counted, and are read when needed. A record's RecNo is
    // its number + 1.
    int counted_ = 0;
    std::vector<TField*> fields_;           // by column
    std::unique_ptr<TRecordReader> reader_; // of the columns that have a field, in their order
    bool hasOwnValues_ = false;             // in columns without a field
    std::vector<int> sequence_;
    bool freezesPositions_ = false;
    int existingCount_ = 0;
    int selectedCount_ = 0;
    int newRecord_ = -1;
};
