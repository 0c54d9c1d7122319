// Reads the joined rows of a query that meet all its conditions, in nested loops. Create it for
// each execution, after refreshing the tables.
//
//     TKarteiCandidateRows rows(sources, progress, false);
//     while (rows.NextCandidateRow()) sources.EvaluateSourceExpression(column);
#pragma once

#include "engine/sql/query/JoinFilter.h"
#include "engine/sql/query/JoinTree.h"
#include "engine/sql/query/QueryProgress.h"

#include <memory>
#include <vector>

namespace kartei {

class TKarteiCandidateRows {
public:
    // Sets the filters and writes the query plan. The driver is the table of the outermost loop.
    // Set keepDriver if one of its indexes gives the rows their order. Otherwise a smaller table
    // may replace it.
    TKarteiCandidateRows(TKarteiQuerySources& sources, TKarteiQueryProgress& progress,
                         bool keepDriver);

    // Returns false after the last row or a cancel.
    bool NextCandidateRow();
    // Skips the remaining rows that contain the current record of the driver, the table of the
    // outermost loop.
    void SkipToNextDriverRecord() { FNextLoop = 0; }

private:
    // Loops over the rows of one table, or of a group of joined tables (Members).
    struct TLoop {
        TKarteiRecordReader* Reader = nullptr;
        std::unique_ptr<TKarteiJoinFilter> Filter;
        std::vector<TLoop> Members;
        bool IsBlank = false; // the group has no row for the records of the outer loops
        std::vector<TKarteiExprTokenPtr> Tests;
    };

    void AddScanPlan(const TKarteiJoin& joins) const;
    void AddJoinPlanHeader() const;
    TLoop BuildLoop(const TKarteiJoin& join);
    void BuildJoinFilter(const TKarteiJoin& join, TLoop& loop);

    bool StepNestedLoops(std::vector<TLoop>& loops, std::size_t position, bool isFirst);
    bool Step(TLoop& loop, bool isFirst);
    bool StepWithinTable(TLoop& loop, bool isFirst);
    bool StepWithinJoinedTables(TLoop& loop, bool isFirst);
    static void SetBlank(TLoop& loop);

    TKarteiQuerySources& FSources;
    TKarteiQueryProgress& FProgress;
    std::vector<TLoop> FLoops; // the driver's loop first
    int FDriverRecordCount = 0;
    std::size_t FNextLoop = 0; // loop that moves on for the next row
    bool FIsFirst = true;
};

} // namespace kartei
