#include "engine/sql/query/ResultRows.h"

#include "engine/expression/ExprEvaluator.h"
#include "engine/sql/query/ResultStructure.h"
#include "engine/sql/query/RowSet.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>
#include <span>

namespace kartei {

TKarteiResultRows::TKarteiResultRows(TKarteiQuerySources& sources,
                                     const TKarteiResultColumns& columns, TKarteiResultTable& table,
                                     const TKarteiQueryProgress& progress)
    : FSources(sources),
      FQuery(sources.Query),
      FColumns(columns),
      FTable(table),
      FProgress(progress),
      FAggregates(sources, columns, table),
      FTopRows(FQuery.MergeQueries.empty() ? FQuery.TopRows : -1),
      FRow(table.NewRow()) {}

// Building a row

// Builds the row without its BLOBs, which are only copied if the row is stored.
void TKarteiResultRows::BuildRow() {
    std::ranges::fill(FRow, 0);
    if (FTable.Cursor.SuppressRecordIDs) {
        const std::uint8_t* const source =
            FSources.Reader(FQuery.MasterSourceTable()).Record().data();
        TKarteiCursor::SetRecordHeader(FRow.data(), {.ID = TKarteiCursor::RecordHeader(source).ID});
    }
    CopySourceFields(false);
}

void TKarteiResultRows::CopySourceFields(bool onlyBlobs) {
    for (const TKarteiResultColumn& column : FColumns) {
        if (column.IsAggregate() || column.Item.IsAggregateExpression ||
            (column.Field.DataType == dtBlob) != onlyBlobs)
            continue;
        FSources.EvaluateSourceExpression(column.Value());
        FTable.PutValue(FRow, column.ResultNum(), column.Value());
    }
}

// Plain and distinct rows

// If the result of a single table is ordered by record ID, the rows keep their IDs.
auto TKarteiResultRows::KeepSourceRecordIDs() {
    FTable.Cursor.SuppressRecordIDs = !FQuery.JoinedResult && FTable.Cursor.AutoPrimaryIndex();
    return TKarteiScopeGuard([this] { FTable.Cursor.SuppressRecordIDs = false; });
}

bool TKarteiResultRows::RowLimitReached(int rowsRead) const {
    return FQuery.MaxNumOfRows >= 0 && rowsRead >= FQuery.MaxNumOfRows;
}

// Of equal rows, the first ones stay.
bool TKarteiResultRows::KeepRowIfAmongTop() {
    const bool isFull = FTopRows >= 0 && FTable.RowCount() >= FTopRows;
    if (isFull && !FTable.ComesBeforeLast(FRow)) return false;
    CopySourceFields(true);
    FTable.Append(FRow);
    FTable.CutTo(FTopRows);
    return true;
}

// Building the indexes at the end is faster, but with TOP each new row needs them.
auto TKarteiResultRows::SuspendIndexesUntilEnd() {
    const bool isLater = FTopRows < 0;
    if (isLater) FTable.SuspendIndexes();
    return TKarteiScopeGuard([this, isLater] {
        if (isLater) FTable.BuildIndexes();
    });
}

void TKarteiResultRows::GeneratePlainRows(TKarteiCandidateRows& rows, bool areInOrder) {
    const auto recordIDs = KeepSourceRecordIDs();
    auto buildIndexes = SuspendIndexesUntilEnd();
    const int maxCount = areInOrder || FQuery.OrderByFields.empty() ? FTopRows : -1;
    for (int count = 0; count != maxCount && !RowLimitReached(count) && rows.NextCandidateRow();
         count++) {
        BuildRow();
        KeepRowIfAmongTop();
    }
    buildIndexes.Run();
}

void TKarteiResultRows::GenerateDistinctRows(TKarteiCandidateRows& rows) {
    const auto recordIDs = KeepSourceRecordIDs();
    auto buildIndexes = SuspendIndexesUntilEnd();
    TKarteiRowSet stored;
    // TKarteiRowSet needs rows whose size is a multiple of 8 bytes. The field values are one byte
    // short of that. So `values` begins with the last byte of the record header, which is always 0
    // here.
    const auto values = std::span(FRow).subspan(RecordHeaderSize - 1);
    for (int count = 0; !RowLimitReached(count) && rows.NextCandidateRow();
         count = NextCounter(count)) {
        BuildRow();
        if (!stored.Contains(values) && KeepRowIfAmongTop()) stored.Add(values);
    }
    buildIndexes.Run();
}

// Groups

// Columns that are neither grouped nor aggregates have the values of the group's first row.
void TKarteiResultRows::GenerateGroupedRows(TKarteiCandidateRows& rows) {
    FTable.Cursor.SelectIndexPos(ResultIndexPos);
    TRow group = FTable.NewRow();
    while (rows.NextCandidateRow()) {
        BuildRow();
        const int number = FTable.Find(FRow, &group);
        if (number == 0) {
            CopySourceFields(true);
            FAggregates.StartGroupRow(FRow);
            FAggregates.AccumulateGroupRow(FRow);
            FTable.Append(FRow);
        } else if (FAggregates.HasAny()) {
            FAggregates.AccumulateGroupRow(group);
            FTable.Write(number, group);
        }
    }
    if (FProgress.Cancelled()) return;
    FinishAndFilterGroups();
    CutToRowLimits();
}

// Computes the averages before the running sums, whose order may depend on them.
void TKarteiResultRows::FinishAndFilterGroups() {
    if (FAggregates.NeedsFinishing()) {
        FTable.ForEachRow([&](int number, TRow& group) {
            FAggregates.FinishGroupRow(group);
            FTable.Write(number, group);
        });
    }
    if (FAggregates.HasRunSums()) {
        TRow totals = FTable.NewRow();
        for (const int number : FTable.RowsInOrder()) {
            FTable.Read(number, FRow);
            FAggregates.AddRunningSums(FRow, totals);
            FTable.Write(number, FRow);
        }
    }
    if (TKarteiExprToken* const having = FQuery.HavingExpressionTokens.get()) {
        FTable.ForEachRow([&](int number, TRow& group) {
            FTable.EvaluateResultExpression(*having, group);
            if (!IsTrue(*having)) FTable.Delete(number);
        });
    }
}

void TKarteiResultRows::CutToRowLimits() {
    FTable.CutTo(FTopRows);
    FTable.CutTo(FQuery.MaxNumOfRows);
}

// Without GROUP BY, only aggregates use the tables' columns, so BuildRow() needs no record.
void TKarteiResultRows::GenerateSingleGroupedRow(TKarteiCandidateRows& rows) {
    BuildRow();
    CopySourceFields(true);
    FAggregates.StartGroupRow(FRow);
    while (rows.NextCandidateRow()) FAggregates.AccumulateGroupRow(FRow);
    if (FProgress.Cancelled()) return;
    FAggregates.FinishGroupRow(FRow);
    FTable.Append(FRow);
    CutToRowLimits();
}

void TKarteiResultRows::GenerateMinMaxOrCountRow() {
    const TKarteiResultColumn& column = FColumns.front();
    TKarteiCursor& source = column.SourceTable->Cursor();
    if (column.CountsAll()) {
        const std::int32_t count = source.RecordCount();
        FTable.Cursor.PutPhysicalField(1, FRow.data(), &count);
    } else {
        const bool descending = source.Keys().Definition().KeyDescendingFields[0];
        TKarteiRecordReader& reader = FSources.Reader(*column.SourceTable);
        reader.Start((column.Item.CalculationType == rcMin) != descending ? dirForward
                                                                          : dirBackward);
        while (!FTable.Cursor.GetPhysicalField(1, FRow.data(), nullptr) && reader.NextRecord())
            FAggregates.AccumulateGroupRow(FRow);
    }
    FTable.Append(FRow);
    CutToRowLimits();
}

void TKarteiResultRows::GenerateIdentityRow() {
    FTable.Cursor.PutPhysicalField(1, FRow.data(), &FTable.Cursor.Session().SessionLastAutoInc);
    FTable.Append(FRow);
}

} // namespace kartei
