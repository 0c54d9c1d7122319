/*
 * Creates the result table and offers the row operations with which a SELECT fills it. Each
 * execution calls Start(), writes rows by record number, and ends with FinishAndRewind(), which
 * makes the cursor readable. Indexes are either updated with each row or, while FSuspended has
 * sorters, collected as keys and built in one go. Whether FSuspended is empty is what Append()
 * goes by, so it must be cleared as soon as the indexes exist.
 */
#include "engine/sql/query/ResultTable.h"

#include "engine/cursor/FieldExpressions.h"
#include "engine/cursor/IndexBuilder.h"
#include "engine/maintenance/TableWork.h"
#include "engine/sql/query/ColumnValues.h"

#include <utility>

namespace kartei {

// FOnField reads columns from the row buffer passed to it, so expressions can be evaluated for
// rows that aren't the cursor's current record. Hashes are computed only for INTO, for set
// operations and for DISTINCT.
TKarteiResultTable::TKarteiResultTable(TKarteiQueryManager& query,
                                       TKarteiTableDefinition definition)
    : Cursor(query.CreateResultCursor()),
      FOnField([this](const std::uint8_t* record, TKarteiExprToken& column) {
          ReadFieldIntoToken(Cursor, fnStored, record, column);
      }),
      FNeedsHashes(!query.ResultTableName.empty() || !query.MergeQueries.empty() ||
                   query.DistinctResult) {
    // These properties must be set before the table is created through this cursor.
    Cursor.Exclusive = Cursor.ResultSet = Cursor.SuppressTriggers = true;
    Cursor.Temporary = query.ResultTableName.empty();
    CreateResultTable(std::move(definition));
}

void TKarteiResultTable::CreateResultTable(TKarteiTableDefinition definition) {
    TKarteiSessionManager& session = Cursor.Session();
    // A copy, because the definition is moved away before the guard needs the password.
    const std::string password = definition.Password;
    // Whether the session knew the password is determined before it is added below. So a password
    // that was there before stays, and a new one is removed even if creating the table fails.
    TKarteiScopeGuard forget([&, isKnown = session.CheckForPassword(password)] {
        if (!isKnown) session.DeletePassword(password);
    });
    session.AddPassword(password);
    CreateTable(Cursor, std::move(definition), true, true);
}

void TKarteiResultTable::Start() {
    FSuspended.clear(); // if the last execution has failed
    Cursor.CancelRecord();
    Cursor.FreeAllBlobs(true);
    Cursor.ClearRange();
    Cursor.SelectIndexPos(NaturalOrderPos);
    Cursor.DropFilter(0);
    // Deleted records count as used too, so a table whose rows were all deleted is also emptied.
    if (Cursor.PhysicalRecordsUsed() > 0) Cursor.EmptyTable();
}

void TKarteiResultTable::FinishAndRewind() {
    if (!Cursor.Temporary) Cursor.FlushBuffers(true, false, false, false, false);
    Cursor.SelectIndexPos(PrimaryIndexPos);
    // Rows were written without refreshing the filter, so this makes up for it once.
    Cursor.RefreshRangeAndFilters();
    Cursor.SetToBegin();
}

// Values

bool TKarteiResultTable::PutValue(TRow& row, int fieldNum, const TKarteiExprToken& value) {
    return PutColumnValue(Cursor, fieldNum, row.data(), value, Cursor.LocaleID());
}

void TKarteiResultTable::EvaluateResultExpression(TKarteiExprToken& token, const TRow& row) const {
    EvaluateExprTokens(token, row.data(), Cursor.LocaleID(), FOnField);
}

// Indexes

void TKarteiResultTable::SuspendIndexes() {
    for (int pos = PrimaryIndexPos; pos <= Cursor.IndexCount(); pos++)
        FSuspended.emplace_back(*Cursor.TableManager(), Cursor.Keys(pos));
}

// Each sorter delivers its keys in index order to the builder. Clearing the sorters afterwards
// makes Append() update the indexes directly again.
void TKarteiResultTable::BuildIndexes() {
    for (TKarteiKeySorter& sorter : FSuspended) {
        TKarteiIndexBuilder builder(Cursor.Index(), sorter.Keys());
        sorter.Sort([&](const std::uint8_t* key, int number) { builder.AddKey(key, number); });
        builder.Finish();
    }
    FSuspended.clear();
}

// Single rows

void TKarteiResultTable::Append(TRow& row, bool hasHash) {
    Cursor.AppendRecord(row.data(), {.RefreshFilter = false,
                                     .SetRecordHash = FNeedsHashes && !hasHash,
                                     .SkipKeyChecks = true,
                                     .SkipKeys = !FSuspended.empty(),
                                     .SkipAutoInc = true});
    // Must follow AppendRecord(), because the key is stored with the record number that the row
    // has only then.
    for (TKarteiKeySorter& sorter : FSuspended)
        sorter.Add(Cursor.CurrentRecordBuffer(), Cursor.RecordHeader(row.data()).Number);
}

// For callers that need the hash before they append the row. They can pass hasHash to Append() so
// that it isn't computed twice.
void TKarteiResultTable::SetHash(TRow& row) {
    TKarteiRecordHeader header = Cursor.RecordHeader(row.data());
    header.Hash = Cursor.CalcRecordHash(row.data());
    Cursor.SetRecordHeader(row.data(), header);
}

int TKarteiResultTable::Find(const TRow& row, TRow* found) {
    // Record numbers start at 1, so 0 is free to mean that no row was found.
    if (!Cursor.ExactFind(row.data(), found ? found->data() : nullptr)) return 0;
    return Cursor.RecordHeader(Cursor.CurrentRecordBuffer()).Number;
}

void TKarteiResultTable::Read(int number, TRow& row) {
    Cursor.ReadRecordInto(number, row.data(), dirForward);
}

void TKarteiResultTable::Write(int number, TRow& row) {
    // ModifyRecord() works on the current record, so the number must be set first.
    Cursor.SetCurrentRecord(number);
    Cursor.ModifyRecord(row.data(), {.RefreshFilter = false, .SkipKeyChecks = true});
}

void TKarteiResultTable::Delete(int number) {
    TRow row = NewRow();
    Read(number, row);
    Cursor.SetCurrentRecord(number);
    Cursor.DeleteRecord(row.data(), false);
}

// All rows

void TKarteiResultTable::ForEachRow(const std::function<void(int number, TRow& row)>& visit) {
    TRow row = NewRow();
    // Numbers of deleted records stay in the range and are skipped by their status. That lets
    // `visit` delete the row it gets, as the HAVING step does.
    for (int number = 1; number <= Cursor.PhysicalRecordsUsed(); number++) {
        Read(number, row);
        if (Cursor.RecordHeader(row.data()).Status != rsDeleted) visit(number, row);
    }
}

// Collects the numbers before the caller changes anything, so that rows can be rewritten while
// going through the list.
std::vector<int> TKarteiResultTable::RowsInOrder() {
    std::vector<int> numbers;
    TKarteiIndexTree tree = Cursor.Tree(PrimaryIndexPos);
    TKarteiIndexPlace place = tree.First();
    for (bool found = bool(place); found; found = tree.Next(place))
        numbers.push_back(place.RecordNumber());
    return numbers;
}

bool TKarteiResultTable::ComesBeforeLast(const TRow& row) {
    const TKarteiIndexKeys& keys = Cursor.Keys(PrimaryIndexPos);
    TKarteiKey key;
    keys.GetKeyValues(row.data(), key);
    const TKarteiIndexPlace last = Cursor.Tree(PrimaryIndexPos).Last();
    // Leaves out the record ID at the end of the key, so equal sort values count as equal. If the
    // last row has 20, a new 15 comes before it, but another 20 doesn't. In an empty table the
    // answer is false, which makes TOP 0 keep nothing.
    return last &&
           keys.CompareKeys(key, last.Key(), keys.KeyPrefixLength(keys.KeyFieldCount() - 1)) < 0;
}

void TKarteiResultTable::CutTo(int rowCount) {
    // The last row is looked up again after each deletion. With 12 rows and a limit of 10, two are
    // deleted; a negative limit deletes none.
    while (rowCount >= 0 && RowCount() > rowCount) {
        const int last = Cursor.Tree(PrimaryIndexPos).Last().RecordNumber();
        Delete(last);
    }
}

} // namespace kartei
