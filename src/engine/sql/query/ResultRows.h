// Fills the empty result table of a query. If the user cancels, the table keeps the rows so far,
// but groups are incomplete.
#pragma once

#include "engine/sql/query/Aggregates.h"
#include "engine/sql/query/CandidateRows.h"

namespace kartei {

class TKarteiResultRows {
public:
    TKarteiResultRows(TKarteiQuerySources& sources, const TKarteiResultColumns& columns,
                      TKarteiResultTable& table, const TKarteiQueryProgress& progress);

    // areInOrder: the candidates are read in the order of the result.
    void GeneratePlainRows(TKarteiCandidateRows& rows, bool areInOrder);
    void GenerateDistinctRows(TKarteiCandidateRows& rows);
    void GenerateGroupedRows(TKarteiCandidateRows& rows);
    void GenerateSingleGroupedRow(TKarteiCandidateRows& rows);
    // Computes COUNT(*) from the only table's number of records, MIN and MAX from the first or last
    // record of the active index.
    void GenerateMinMaxOrCountRow();
    void GenerateIdentityRow();

private:
    using TRow = TKarteiResultTable::TRow;

    auto KeepSourceRecordIDs();
    bool RowLimitReached(int rowsRead) const;
    void BuildRow();
    void CopySourceFields(bool onlyBlobs);
    bool KeepRowIfAmongTop();
    auto SuspendIndexesUntilEnd();
    void FinishAndFilterGroups();
    void CutToRowLimits();

    TKarteiQuerySources& FSources;
    const TKarteiQueryManager& FQuery;
    const TKarteiResultColumns& FColumns;
    TKarteiResultTable& FTable;
    const TKarteiQueryProgress& FProgress;
    TKarteiAggregates FAggregates;
    const int FTopRows; // -1: no limit, or UNION, INTERSECT or EXCEPT applies it later
    TRow FRow;
};

} // namespace kartei
