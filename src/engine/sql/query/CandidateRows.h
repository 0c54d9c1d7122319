// The joined rows of a query that meet all its conditions, read in nested loops. It serves one
// execution, on tables that were just refreshed.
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
    // Sets the filters and writes the plan. Who has chosen an index of the declared driver for the
    // order of the rows keeps the driver. Its records count for the progress.
    TKarteiCandidateRows(TKarteiQuerySources& sources, TKarteiQueryProgress& progress,
                         bool keepDriver);

    // False behind the last one, and when the user has cancelled.
    bool NextCandidateRow();
    void LeaveDriverRecord() { FNextLoop = 0; } // its other rows don't matter

private:
    // For one table, or for a group.
    struct TLoop {
        TKarteiRecordReader* Reader = nullptr;
        std::unique_ptr<TKarteiJoinFilter> Filter;
        std::vector<TLoop> Members;
        bool IsBlank = false; // the group has no row for the records before it
        std::vector<TKarteiExprTokenPtr> Tests;
    };

    void AddScanPlan(const TKarteiJoin& joins) const;
    void AddJoinPlanHeader() const;
    TLoop BuildLoop(const TKarteiJoin& join);
    void BuildJoinFilter(const TKarteiJoin& join, TLoop& loop);

    bool StepMembers(std::vector<TLoop>& loops, std::size_t position, bool first);
    bool Step(TLoop& loop, bool first);
    bool StepTable(TLoop& loop, bool first);
    bool StepGroup(TLoop& loop, bool first);
    static void SetBlank(TLoop& loop);

    TKarteiQuerySources& FSources;
    TKarteiQueryProgress& FProgress;
    std::vector<TLoop> FLoops; // the driver's first
    int FDriverRecordCount = 0;
    std::size_t FNextLoop = 0; // that moves on for the next row
    bool FIsFirst = true;
};

} // namespace kartei
