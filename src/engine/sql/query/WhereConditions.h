// Decides whether the conditions on each table become a filter of its cursor or are tested row by
// row, and explains this in the plan. Create a new object for each execution.
#pragma once

#include "engine/sql/query/JoinTree.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace kartei {

class TKarteiWhereConditions {
public:
    TKarteiWhereConditions(const TKarteiQuerySources& sources, const TKarteiJoinTree& tree);

    // For a query on one table: makes its cursor show only the rows of the result.
    void ApplyAsFilter(bool planSaysOptimizedOnly);
    // First call this with `optimizedOnly`, for the conditions that indexes support. Then order the
    // joins by the number of remaining records, and call this for the other conditions.
    void ApplyWhereConditions(bool optimizedOnly);

    // Removes and returns the conditions on `tables` that didn't become filters.
    std::vector<TKarteiExprTokenPtr> ExtractScanConditions(const TKarteiTableSet& tables);

private:
    struct TCondition {
        TKarteiSourceTable& Table;
        TKarteiExprTokenPtr Tokens;   // for the plan
        TKarteiExprTokenPtr Prepared; // nullptr after FilterIfCheap() or ExtractScanConditions()
        bool CanBeFilter = false;
        TKarteiOptimizeLevel Level = olNone;
    };

    void AddWherePlanHeader(bool optimizedOnly) const;
    void ApplyWhereCondition(TCondition& condition);
    bool FilterIfCheap(TCondition& condition);

    const TKarteiQuerySources& FSources;
    const TKarteiJoinTree& FTree;
    std::vector<TCondition> FConditions;
    std::optional<std::int64_t> FTotalWhereCost; // of the filters so far
};

} // namespace kartei
