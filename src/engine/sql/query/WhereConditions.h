// Decides for the conditions on each single table whether they become a filter of its cursor or are
// tested row by row, and says so in the plan. It serves one execution.
#pragma once

#include "engine/sql/query/JoinTree.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace kartei {

class TKarteiWhereConditions {
public:
    TKarteiWhereConditions(const TKarteiQuerySources& sources, const TKarteiJoinTree& tree);

    // For a query on one table whose cursor is to show just the rows of the result.
    void ApplyAsFilter(bool optimizedOnly);
    // First those that indexes answer, so that the joins are ordered by what they leave, and then
    // the others.
    void ApplyWhereConditions(bool optimizedOnly);

    // Prepared: what has become no filter, of the conditions on these tables.
    std::vector<TKarteiExprTokenPtr> TakeTempScanConditions(const TKarteiTableSet& tables);

private:
    struct TCondition {
        TKarteiSourceTable& Table;
        TKarteiExprTokenPtr Tokens;   // for the plan
        TKarteiExprTokenPtr Prepared; // until a filter or the rows have it
        bool CanBeFilter = false;
        TKarteiOptimizeLevel Level = olNone;
    };

    void AddWherePlanHeader(bool optimizedOnly) const;
    void ApplyWhereCondition(TCondition& condition);
    bool TryFilter(TCondition& condition);

    const TKarteiQuerySources& FSources;
    const TKarteiJoinTree& FTree;
    std::vector<TCondition> FConditions;
    std::optional<std::int64_t> FTotalWhereCost; // of the filters so far
};

} // namespace kartei
