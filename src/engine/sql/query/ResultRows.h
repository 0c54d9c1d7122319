// Fills the empty table of a result from the candidate rows. After a cancel it keeps what it has
// got, without finishing the groups.
#pragma once

#include "engine/sql/query/Aggregates.h"
#include "engine/sql/query/CandidateRows.h"

namespace kartei {

class TKarteiResultRows {
public:
    TKarteiResultRows(TKarteiQuerySources& sources, const TKarteiResultColumns& columns,
                      TKarteiResultTable& table, const TKarteiQueryProgress& progress);

    // comeInOrder: the candidates are read in the order of the result.
    void GeneratePlainRows(TKarteiCandidateRows& rows, bool comeInOrder);
    void GenerateDistinctRows(TKarteiCandidateRows& rows);
    void GenerateGroupedRows(TKarteiCandidateRows& rows);
    void GenerateSingleGroupedRow(TKarteiCandidateRows& rows);
    // COUNT(*), or MIN or MAX by the active index, of the records that the one table's cursor
    // shows.
    void GenerateSimpleFunctionRow();
    void GenerateIdentityRow();

private:
    using TRow = TKarteiResultTable::TRow;

    auto KeepRecordIDs();
    bool RowLimitReached(int rowsRead) const;
    void BuildRow();
    void CopySourceFields(bool blobs);
    bool StoreRow();
    auto IndexAtTheEnd();
    void FinishGroups();
    void CutGroups();

    TKarteiQuerySources& FSources;
    const TKarteiQueryManager& FQuery;
    const TKarteiResultColumns& FColumns;
    TKarteiResultTable& FTable;
    const TKarteiQueryProgress& FProgress;
    TKarteiAggregates FAggregates;
    const int FTopRows; // -1 also where TOP counts the rows after a set operation
    TRow FRow;
};

} // namespace kartei
