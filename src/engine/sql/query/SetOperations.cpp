/*
 * Merges the rows of further queries into the result table of the first one, with a new TMerge for
 * each query. Each row read is rebuilt in the layout of the result table and gets its hash. Except
 * for UNION ALL, a temporary index on the hash then finds an equal row, and the merge type decides
 * whether to append, mark or delete. INTERSECT needs a last pass that removes the unmarked rows.
 */
#include "engine/sql/query/SetOperations.h"

#include "engine/sql/query/ColumnValues.h"
#include "engine/sql/query/RecordReader.h"

namespace kartei {

namespace {

const char* const MergeIndexName = "Merge";

class TMerge {
public:
    TMerge(const TKarteiQueryManager& other, TKarteiResultTable& table)
        : FOther(other),
          FType(other.MergeType),
          FTable(table),
          FCursor(table.Cursor),
          FMarkNum(FCursor.PhysicalFieldCount()),
          FRow(table.NewRow()),
          FFound(table.NewRow()) {}

    void Run();

private:
    bool Intersects() const { return FType == mtIntersect || FType == mtIntersectAll; }
    void AddMergeIndex();
    void MergeRows();
    void BuildRow(const TKarteiRecordReader& reader);
    void MergeRow();
    void KeepMarkedRows();

    const TKarteiQueryManager& FOther;
    const TKarteiMergeType FType;
    TKarteiResultTable& FTable;
    TKarteiCursor& FCursor;
    const int FMarkNum; // field that marks rows for INTERSECT
    std::vector<TKarteiExprTokenPtr> FOtherColumns;
    TKarteiResultTable::TRow FRow, FFound;
};

void TMerge::Run() {
    // UNION ALL keeps duplicates, so it never searches and needs no index.
    if (FType == mtUnionAll) return MergeRows();
    AddMergeIndex();
    // The guard drops the index even if merging throws.
    TKarteiScopeGuard dropIndex([&] { FCursor.DeleteIndex(MergeIndexName); });
    FCursor.SelectIndexPos(FCursor.IndexCount());
    MergeRows();
    // The index goes before KeepMarkedRows, so that clearing marks and deleting rows needn't
    // maintain keys that contain the mark.
    dropIndex.Run();
    if (Intersects()) KeepMarkedRows();
}

// Adds the index that finds equal rows. Without ALL, the index is unique and removes duplicates.
// INTERSECT marks the rows that both queries have. Its index contains the mark, so a search skips
// marked rows.
void TMerge::AddMergeIndex() {
    TKarteiIndexDefinition index;
    index.IndexName = std::string_view(MergeIndexName);
    index.KeyFields[0] = RecordHashFieldNum;
    if (Intersects()) index.KeyFields[1] = static_cast<std::uint16_t>(FMarkNum);
    index.KeyUnique = FType != mtIntersectAll && FType != mtExceptAll;
    index.KeyCompressionType = icDuplicateByte;
    index.NoKeyStatistics = true;
    FCursor.AddSecondaryIndex(index, true);
}

void TMerge::MergeRows() {
    TKarteiCursor& source = *FOther.ResultCursor;
    // Columns are matched by position, not by name: number i is read from the source and written
    // to the same number in the result table.
    for (int i = 1; i <= FCursor.FieldCount() && !FCursor.GetFieldDefinition(i).Hidden; i++)
        FOtherColumns.push_back(NewColumnToken(source.GetFieldDefinition(i), i));
    TKarteiRecordReader reader(source);
    for (reader.Start(); reader.NextRecord();) {
        BuildRow(reader);
        MergeRow();
        FCursor.FreeAllBlobs(true); // if the row wasn't stored
    }
}

void TMerge::BuildRow(const TKarteiRecordReader& reader) {
    // The cleared record carries no mark, so MergeRow searches for an unmarked row.
    FCursor.ClearRecord(FRow.data());
    for (const TKarteiExprTokenPtr& column : FOtherColumns) {
        reader.SupplyValue(*column, fnCursor);
        if (!FTable.PutValue(FRow, column->FieldNumber, *column))
            FOther.ExecuteError("Internal error: type mismatch between columns in UNION, "
                                "INTERSECT, or EXCEPT operation");
    }
    // The hash must follow the last PutValue. UNION ALL needs it too, for later merges: in A UNION
    // ALL B EXCEPT C, it finds the rows that came from B.
    FTable.SetHash(FRow);
}

// With ALL, each row read uses up one equal row. If the table has A, A, B and the other query
// gives A, then EXCEPT ALL leaves A, B, and INTERSECT ALL leaves one A. For UNION, a row that is
// found needs no action.
void TMerge::MergeRow() {
    const int equal = FType == mtUnionAll ? 0 : FTable.Find(FRow, &FFound);
    if (equal == 0) {
        if (FType == mtUnion || FType == mtUnionAll) FTable.Append(FRow, true);
    } else if (Intersects()) {
        const std::uint16_t marked = 1;
        FCursor.PutPhysicalField(FMarkNum, FFound.data(), &marked);
        FTable.Write(equal, FFound);
    } else if (FType != mtUnion) {
        FTable.Delete(equal);
    }
}

// Also removes the marks, for the next INTERSECT.
void TMerge::KeepMarkedRows() {
    FTable.ForEachRow([&](int number, TKarteiResultTable::TRow& row) {
        if (!FCursor.GetPhysicalField(FMarkNum, row.data(), nullptr)) return FTable.Delete(number);
        FCursor.PutPhysicalField(FMarkNum, row.data(), nullptr);
        FTable.Write(number, row);
    });
}

} // namespace

void MergeResultSets(const TKarteiQueryManager& query, TKarteiResultTable& table) {
    if (query.MergeQueries.empty()) return;
    for (const auto& other : query.MergeQueries) TMerge(*other, table).Run();
    // TOP must wait for all merges. With the rows 1, 2, 3, TOP 2 and EXCEPT of 1, the result is 2,
    // 3; cutting first would leave only 2.
    table.CutTo(query.TopRows);
}

} // namespace kartei
