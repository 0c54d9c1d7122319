// The conditions that join a table to those read before it, as a filter of its cursor. The values
// of the other tables stand in it as constants, which are asked anew for each of their rows.
#pragma once

#include "engine/filter/ExpressionFilter.h"
#include "engine/sql/query/Conditions.h"

#include <vector>

namespace kartei {

class TKarteiJoinFilter {
public:
    // Only where each side of a comparison can be computed from the target alone or without it.
    static bool CanHold(const TKarteiQuerySources& sources, const TKarteiSourceTable& target,
                        const TKarteiExprToken& condition);

    TKarteiJoinFilter(const TKarteiQuerySources& sources, const TKarteiSourceTable& target,
                      const TKarteiConditions& conditions);

    TKarteiOptimizeLevel OptimizeLevel(); // before it is built

    // The cursor keeps the filter until its filters are dropped. Costs are those for the records
    // that the other tables have reached.
    const TKarteiExpressionFilter& BuildJoinFilter(bool calculateCosts);
    void InitializeJoin(); // for the present records of the other tables

private:
    struct TParameter {
        TKarteiExprToken* Constant; // in the filter
        TKarteiExprTokenPtr Expression;
    };

    TKarteiExprTokenPtr Rewrite(const TKarteiExprToken& token);
    TKarteiExprTokenPtr NewParameter(const TKarteiExprToken& expression);

    const TKarteiQuerySources& FSources;
    TKarteiCursor& FCursor;
    const TKarteiTableSet FTarget;
    std::vector<TParameter> FParameters;
    TKarteiExprTokenPtr FTokens; // until the cursor has them
    int FJoinFilterHandle = 0;
};

} // namespace kartei
