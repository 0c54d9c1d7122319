#include "framework/tabledb/DBKeys.h"

#include "base/Abort.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBTables.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/RecordReader.h"

namespace {

// If this returns true, use the table's own cursor: the table can't be opened a second time.
bool IsOpenExclusive(const TKarteiTable& table) {
    return table.Active() && table.Exclusive();
}

void OpenClone(const TKarteiTable& table, TKarteiTable& clone) {
    AssignTableLink(table, clone);
    clone.SetExclusive(false);
    OpenTable(clone);
}

// Returns Null if there is no record.
QVariant HighestValue(TKarteiTable& table, const QString& fieldName) {
    const auto nameIn = [&](const TKarteiTable& t) {
        return fieldName.isEmpty() ? t.Fields(0).FieldName() : fieldName;
    };
    if (IsOpenExclusive(table)) {
        QVariant highest;
        for (TRecordReader record(table, {nameIn(table)}); record.Next();) {
            const QVariant value = record.Value(0);
            if (highest.isNull() || value.toInt() > highest.toInt()) highest = value;
        }
        return highest;
    }
    TKarteiTable clone;
    OpenClone(table, clone);
    clone.SetIndexName(fieldName);
    clone.Last();
    return clone.IsEmpty() ? QVariant() : clone.FieldByName(nameIn(clone)).Value();
}

bool HasRecordWithValue(TKarteiTable& table, const QString& fieldName, const QVariant& value,
                        bool includesCurrentRecord) {
    const bool isInserting = table.State() == dsInsert;
    if (IsOpenExclusive(table)) {
        const TBookmark active = includesCurrentRecord ? TBookmark() : table.GetBookmark();
        for (TRecordReader record(table, {fieldName}); record.Next();) {
            if (VarEqual(record.Value(0), value) && record.GetBookmark() != active) return true;
        }
        return false;
    }
    const int active =
        includesCurrentRecord || isInserting || !table.Active() ? 0 : table.RecordID();
    TKarteiTable clone;
    OpenClone(table, clone);
    if (!clone.Locate(fieldName, value, loCaseInsensitive)) return false;
    if (clone.RecordID() != active) return true;
    // Locate() has found only the current record, so look for other records with the value.
    clone.SetFilterOptions(foCaseInsensitive | foNoPartialCompare);
    clone.SetFilter(FilterText(fieldName, value));
    clone.SetFiltered(true);
    for (; !clone.Eof(); clone.Next()) {
        if (clone.RecordID() != active) return true;
    }
    return false;
}

} // namespace

int GetNextIdNr(TKarteiTable& table, const QString& fieldName, int startValue) {
    const QVariant highest = HighestValue(table, fieldName);
    const int last = highest.toInt();
    return highest.isNull() ? startValue : std::max(startValue, last < INT_MAX ? last + 1 : last);
}

static int& LastSkippedIdNr(const TKarteiTable& table) {
    static QHash<QString, int> last;
    return last[table.DatabaseName() + '/' + table.TableName()];
}

void SkipIdNrs(const TKarteiTable& table, int last) {
    LastSkippedIdNr(table) = last;
}

// Avoids the numbers of deleted records, which were usually the same as their RecordIDs.
int GetNewIdNr(TKarteiTable& table) {
    const int next = GetNextIdNr(table, {}, LastSkippedIdNr(table) + 1);
    const int lastRecord = table.LastRecordID();
    return lastRecord < INT_MAX ? std::max(next, lastRecord + 1) : next;
}

void SetNextIdOnInsert(TKarteiTable& table) {
    if (table.State() != dsInsert) return;
    try {
        table.Fields(0).SetValue(GetNewIdNr(table));
    } catch (const EKarteiEngineError& error) {
        ShowKarteiError(nullptr, error, table.TableName());
        Abort(); // a record without a number must not be stored
    }
}

bool IsFieldUnique(const TField& field) {
    return IsFieldUnique(field, field.FieldName(), field.Value());
}

bool IsFieldUnique(const TField& field, const QString& fieldName, const QVariant& value) {
    return !HasRecordWithValue(dynamic_cast<TKarteiTable&>(field.DataSet()), fieldName, value,
                               false);
}

bool IsValueUnique(TKarteiTable& table, const QString& fieldName, const QVariant& value,
                   bool mustBeAbsent) {
    if (fieldName.isEmpty() || value.isNull()) return false;
    return !HasRecordWithValue(table, fieldName, value, mustBeAbsent);
}
