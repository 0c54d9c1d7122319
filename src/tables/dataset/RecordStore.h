// What a dataset needs from the place where its records are: a table in memory or a cursor of the
// table engine. States, events and fields are the dataset's; the store reads, finds and writes.
//
// A store moves no position of its own that a caller could see. Each record remembers where it was
// read from, and moving starts there, so a list can be painted while the dataset stays on its
// record. A cursor that stands elsewhere goes to the record's place first.
//
// What a store can't do it reports by raising EDatabaseError or one of its descendants.
#pragma once

#include "tables/dataset/FieldDef.h"

#include <QByteArray>
#include <QVariantList>

#include <functional>
#include <memory>
#include <vector>

// Marks a record of one dataset in its present order. An empty one marks none.
using TBookmark = QByteArray;

enum TLocateOption { loCaseInsensitive = 1, loPartialKey = 2 };
Q_DECLARE_FLAGS(TLocateOptions, TLocateOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(TLocateOptions)

enum TFilterOption { foCaseInsensitive = 1, foNoPartialCompare = 2 };
Q_DECLARE_FLAGS(TFilterOptions, TFilterOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(TFilterOptions)

// A record outside its store: the values and the place they were read from. Fields count from 0 in
// the order of TRecordStore::FieldDefs.
class TStoreRecord {
public:
    virtual ~TStoreRecord() = default;
    virtual QVariant Value(int field) const = 0;
    virtual void SetValue(int field, const QVariant& value) = 0; // as ToFieldValue gives it
    // Takes values and place of a record of the same store.
    virtual void Assign(const TStoreRecord& other) = 0;
};

// Which records are shown. Both conditions must hold.
struct TStoreFilter {
    QString Text; // "KatNr=12"; empty: none
    TFilterOptions Options;
    std::function<bool(const TStoreRecord& record)> Accept; // may be empty; never raises

    bool IsEmpty() const { return Text.isEmpty() && !Accept; }
};

class TRecordStore {
public:
    virtual ~TRecordStore() = default;

    // Closed again when it raises. An open store shows all records in the table's own order; index,
    // range and filter are set each time after it.
    virtual void Open() = 0;
    virtual void Close() = 0;

    // The rest needs an open store.

    virtual std::vector<TFieldDef> FieldDefs() = 0;
    virtual bool CanModify() = 0;
    virtual std::unique_ptr<TStoreRecord> NewRecord() = 0;

    // --- Moving: only through records that index, range and filter show ---

    // False when no record is shown; the given one then stays as it is.
    virtual bool First(TStoreRecord& record) = 0;
    virtual bool Last(TStoreRecord& record) = 0;
    // Forward or, below 0, back, up to the last or first record. Returns how many records it went,
    // 0 or above. When the record is gone by now, its former neighbours count.
    virtual int MoveBy(TStoreRecord& record, int distance) = 0;
    // Reads the record again. When it is gone or no longer shown: the next one, else the last.
    enum TReread { rrSame, rrNeighbour, rrNone };
    virtual TReread Reread(TStoreRecord& record) = 0;

    virtual TBookmark GetBookmark(const TStoreRecord& record) = 0;
    virtual bool GotoBookmark(TStoreRecord& record, const TBookmark& bookmark) = 0;
    virtual int CompareBookmarks(const TBookmark& a, const TBookmark& b) = 0; // -1, 0 or 1

    // Both may be approximate where the store would have to test every record for them.
    virtual int RecordCount() = 0;
    virtual int RecNo(const TStoreRecord& record) = 0; // from 1; 0 for a new record

    // --- Finding: false leaves the record as it is ---

    // The first record whose fields have these values; Null finds Null. With loPartialKey the last
    // value may be the beginning of a text.
    virtual bool Locate(TStoreRecord& record, const std::vector<int>& fields,
                        const QVariantList& values, TLocateOptions options) = 0;
    // The first record whose index fields are not below these values, else the last one.
    virtual bool FindNearest(TStoreRecord& record, const QVariantList& values) = 0;

    // --- Which records, in what order. What raises leaves the former choice in force ---

    // An index by its name, or by its fields separated by ";". Empty: the table's own order.
    // Removes the range.
    virtual void SetIndex(const QString& nameOrFields, bool isFields) = 0;
    virtual std::vector<int> IndexFields() = 0; // none in the table's own order, unless it has one
    // Records whose first index fields lie between the two; empty lists remove the range.
    virtual void SetRange(const QVariantList& from, const QVariantList& to) = 0;
    virtual void SetFilter(const TStoreFilter& filter) = 0;

    // --- Changing ---

    // A new record with the table's default values and no place yet.
    virtual void InitRecord(TStoreRecord& record) = 0;
    // Reads the record again and locks it. Raises when another user has changed, deleted or locked
    // it since it was read.
    virtual void EditRecord(TStoreRecord& record) = 0;
    virtual void CancelEdit(TStoreRecord& record) = 0; // gives the lock back
    // Both leave the record with the place and the values it has now, automatic numbers included.
    // When they raise, nothing is stored and the lock stays.
    virtual void AppendRecord(TStoreRecord& record) = 0;
    virtual void ModifyRecord(TStoreRecord& record) = 0; // gives the lock back
    virtual void DeleteRecord(const TStoreRecord& record) = 0;

    virtual void Refresh() = 0; // what other users changed becomes visible
    virtual void FlushBuffers() = 0;
};
