/*
 * Executes INSERT, UPDATE and DELETE on the query's first table. Prepare() opens and verifies
 * everything once, after which Execute() can run repeatedly. Apart from an INSERT of a single row,
 * the changes run inside a TKarteiChangeTransaction, which counts each row and commits when due.
 * The rows come from the result of a subquery or from TKarteiCandidateRows, and FRecord carries
 * the record being written between the methods.
 */
#include "engine/sql/query/DataChange.h"

#include "engine/sql/query/CandidateRows.h"
#include "engine/sql/query/UpdateColumns.h"

#include <algorithm>
#include <utility>

namespace kartei {

void TKarteiDataChange::Prepare() {
    FSources.OpenSourceTables();
    // The values taken from the subquery must exist before the columns and values are verified.
    if (FQuery.QueryType == sqInsert && !FQuery.SubQueries.empty()) BuildInsertSelectValues(FQuery);
    VerifyUpdateColumns(FSources);
    Verify(true);
    const TKarteiJoinTree joins(FSources); // throws if a JOIN clause is invalid
    FSources.OpenExtraTables();
    // InsertRow() and UpdateRow() write through FRecord.data(), so the buffer needs its full size
    // beforehand.
    FRecord.resize(Target().RecordSize());
}

void TKarteiDataChange::Verify(bool setupParameters) {
    VerifyUpdateValues(FSources, setupParameters);
    FSources.VerifyConditions(setupParameters);
}

bool TKarteiDataChange::Execute() {
    FQuery.RowsAffected = 0;
    if (!FQuery.Statement.ConstantParameters().empty()) Verify(false);
    FSources.RefreshExtraTables();
    // A single row needs no interval commits, so it bypasses the transaction class and sets
    // RowsAffected itself. There is no source record, hence no onField.
    if (FQuery.QueryType == sqInsert && FQuery.SubQueries.empty()) {
        InsertRow(nullptr);
        FQuery.RowsAffected = 1;
        return true;
    }

    // Keeps other users from writing between selecting and changing the rows.
    TKarteiChangeTransaction transaction(FQuery);
    FSources.ResetSourceTables();
    TKarteiQueryProgress progress(FQuery.Statement);
    if (FQuery.QueryType == sqInsert) ExecuteInsertSelect(transaction, progress);
    if (FQuery.QueryType == sqUpdate) ExecuteUpdate(transaction, progress);
    if (FQuery.QueryType == sqDelete) ExecuteDelete(transaction, progress);
    if (progress.Cancelled()) {
        // Undoes only the rows since the last interval commit. In a transaction that was already
        // open, Rollback() does nothing and the changed rows stay in it.
        transaction.Rollback();
    } else {
        transaction.Commit();
        progress.Finish();
    }
    return true;
}

// INSERT

void TKarteiDataChange::ExecuteInsertSelect(TKarteiChangeTransaction& transaction,
                                            TKarteiQueryProgress& progress) {
    TKarteiCursor& source = *FQuery.SubQueries.front()->ResultCursor;
    TKarteiRecordReader reader(source);
    // The columns of the SELECT take their values from the reader's current record.
    const TKarteiEvaluateFieldEvent onField = [&](const std::uint8_t*, TKarteiExprToken& column) {
        reader.SupplyValue(column, fnCursor);
    };
    for (reader.Start(); reader.NextRecord() && progress.RowRead(source.RecordCount());) {
        InsertRow(onField);
        transaction.CountRowAndCommitIfDue();
    }
}

void TKarteiDataChange::InsertRow(const TKarteiEvaluateFieldEvent& onField) {
    TKarteiCursor& cursor = Target();
    // Runs on success and on an exception, so that no BLOB of this row is still open for the next
    // one.
    const TKarteiScopeGuard freeBlobs([&] { cursor.FreeAllBlobs(true); });
    // Clears what the previous row left in the buffer. Otherwise columns that the statement
    // doesn't set would repeat its values.
    cursor.InitRecord(FRecord.data());
    PutUpdateValues(FSources, FRecord.data(), onField);
    cursor.AppendRecord(FRecord.data(), {.RefreshFilter = false});
}

// UPDATE

// If the joins return a record several times, it is changed each time, beginning with the result of
// the previous change.
void TKarteiDataChange::ExecuteUpdate(TKarteiChangeTransaction& transaction,
                                      TKarteiQueryProgress& progress) {
    TKarteiCandidateRows rows(FSources, progress, false);
    const TKarteiRecordReader& reader = FSources.Reader(FQuery.MasterSourceTable());
    for (int last = 0; rows.NextCandidateRow(); last = reader.RecordNumber()) {
        // If record 7 comes twice in a row, the second pass finds last == 7 and keeps FRecord,
        // which UpdateRow() has filled with the first result.
        if (reader.RecordNumber() != last) FRecord = reader.Record();
        UpdateRow(reader.RecordNumber());
        transaction.CountRowAndCommitIfDue();
    }
}

void TKarteiDataChange::UpdateRow(int recordNumber) {
    TKarteiCursor& cursor = Target();
    auto read = cursor.ReadAccess();
    cursor.SetCurrentRecord(recordNumber);
    cursor.GetCurrentRecord(FRecord.data(), true);
    // If computing the values or writing them throws, the started change is cancelled and its
    // BLOBs are closed.
    TKarteiScopeGuard cancel([&] {
        cursor.FreeAllBlobs(true);
        cursor.CancelRecord();
    });
    read.Run();
    PutUpdateValues(FSources, FRecord.data(), FSources.OnField());
    cursor.ModifyRecord(FRecord.data(), {.RefreshFilter = false});
    // From here on the record is written and must not be cancelled, so only the BLOBs are left to
    // free.
    cancel.Dismiss();
    cursor.FreeAllBlobs(true);
    // Takes over the record as the cursor now holds it, as the starting point if the same record
    // follows again.
    std::copy_n(cursor.CurrentRecordBuffer(), FRecord.size(), FRecord.data());
}

// DELETE

void TKarteiDataChange::ExecuteDelete(TKarteiChangeTransaction& transaction,
                                      TKarteiQueryProgress& progress) {
    TKarteiCandidateRows rows(FSources, progress, false);
    const TKarteiRecordReader& reader = FSources.Reader(FQuery.MasterSourceTable());
    while (rows.NextCandidateRow()) {
        FRecord = reader.Record();
        // DeleteRecord() gets no record number, so the cursor must be placed on the reader's
        // record first.
        Target().SetCurrentRecord(reader.RecordNumber());
        Target().DeleteRecord(FRecord.data(), false);
        transaction.CountRowAndCommitIfDue();
        rows.SkipToNextDriverRecord();
    }
}

} // namespace kartei
