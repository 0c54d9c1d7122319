// The interface between a dataset and the store of its records: a table in memory or a cursor of
// the table engine. The dataset handles states, events and fields; the store reads, finds and
// writes.
//
// A store has no current record: each TStoreRecord remembers its position, and MoveBy starts there.
// So a list can be painted while the dataset keeps its active record.
//
// Errors throw EDatabaseError or a derived class.
#pragma once

#include "tables/dataset/FieldDef.h"

#include <QByteArray>
#include <QVariantList>

#include <functional>
#include <memory>
#include <vector>

// Identifies a record in a dataset's current order. Empty if there is none.
using TBookmark = QByteArray;

enum TLocateOption { loCaseInsensitive = 1, loPartialKey = 2 };
Q_DECLARE_FLAGS(TLocateOptions, TLocateOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(TLocateOptions)

enum TFilterOption { foCaseInsensitive = 1, foNoPartialCompare = 2 };
Q_DECLARE_FLAGS(TFilterOptions, TFilterOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(TFilterOptions)

// A copy of a record's values, and the position where it was read. Fields are numbered from 0 in
// the order of TRecordStore::FieldDefs.
class TStoreRecord {
public:
    virtual ~TStoreRecord() = default;
    virtual QVariant Value(int field) const = 0;
    // `value` must be a result of ToFieldValue.
    virtual void SetValue(int field, const QVariant& value) = 0;
    // Copies the values and the position of another record of the same store.
    virtual void Assign(const TStoreRecord& other) = 0;
};

// Shows the records for which both Text and Accept are true.
struct TStoreFilter {
    QString Text; // such as "KatNr=12"; empty for none
    TFilterOptions Options;
    std::function<bool(const TStoreRecord& record)> Accept; // may be empty; must not throw

    bool IsEmpty() const { return Text.isEmpty() && !Accept; }
};

class TRecordStore {
public:
    virtual ~TRecordStore() = default;

    // If Open throws, the store stays closed. Open resets index, range and filter.
    virtual void Open() = 0;
    virtual void Close() = 0;

    // All functions below need an open store.

    virtual std::vector<TFieldDef> FieldDefs() = 0;
    virtual bool CanModify() = 0;
    virtual std::unique_ptr<TStoreRecord> CreateRecordBuffer() = 0;

    // --- Moving: only through records that index, range and filter show ---

    // If no record passes range and filter, both return false and leave `record` unchanged.
    virtual bool First(TStoreRecord& record) = 0;
    virtual bool Last(TStoreRecord& record) = 0;
    // A negative distance moves back. Returns the number of records moved, never negative. From a
    // deleted record, starts at its former position.
    virtual int MoveBy(TStoreRecord& record, int distance) = 0;
    // Reads the record again or, if it is gone or no longer shown, the next record or else the last
    // one.
    enum TReread { rrSame, rrNeighbour, rrNone };
    virtual TReread ReadSameOrNeighbour(TStoreRecord& record) = 0;

    virtual TBookmark GetBookmark(const TStoreRecord& record) = 0;
    virtual bool GotoBookmark(TStoreRecord& record, const TBookmark& bookmark) = 0;
    virtual int CompareBookmarks(const TBookmark& a, const TBookmark& b) = 0; // -1, 0 or 1

    // Both numbers may be approximate if the store would have to test every record.
    virtual int RecordCount() = 0;
    virtual int RecNo(const TStoreRecord& record) = 0; // from 1; 0 for a new record

    // --- Finding: the functions return false and leave `record` unchanged if there is none ---

    // Finds the first record with these values; Null equals Null. With loPartialKey, the last value
    // may be the beginning of a text.
    virtual bool Locate(TStoreRecord& record, const std::vector<int>& fields,
                        const QVariantList& values, TLocateOptions options) = 0;
    // Finds the first record whose index fields aren't below these values, or else the last one.
    virtual bool FindNearest(TStoreRecord& record, const QVariantList& values) = 0;

    // --- Filter and order. If a function throws, the former setting still applies ---

    // Selects an index by its name, or by its fields separated by ";". Empty means the table's own
    // order.
    virtual void SetIndexAndResetRange(const QString& nameOrFields, bool isFields) = 0;
    virtual std::vector<int> IndexFields() = 0; // empty if the current order has no index
    // Shows only records whose first index fields lie between `from` and `to`. Empty lists remove
    // the range.
    virtual void SetRange(const QVariantList& from, const QVariantList& to) = 0;
    virtual void SetFilter(const TStoreFilter& filter) = 0;

    // --- Changing ---

    // Fills the record with the table's default values. It has no position yet.
    virtual void InitRecord(TStoreRecord& record) = 0;
    // Reads the record again and locks it. Throws if another user has changed, deleted or locked it
    // meanwhile.
    virtual void ReadAndLockRecord(TStoreRecord& record) = 0;
    virtual void CancelEdit(TStoreRecord& record) = 0; // releases the lock
    // AppendRecord() and ModifyRecord() update `record` with its position and stored values, such
    // as automatic numbers. If they throw, nothing is stored and the lock stays.
    virtual void AppendRecord(TStoreRecord& record) = 0;
    virtual void ModifyRecord(TStoreRecord& record) = 0; // releases the lock
    virtual void DeleteRecord(const TStoreRecord& record) = 0;

    virtual void Refresh() = 0; // makes the changes of other users visible
    virtual void FlushBuffers() = 0;
};
