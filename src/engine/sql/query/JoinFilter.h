// Filters the rows of a table by the conditions that join it to the tables read before it. The
// values of those tables are constants in the filter, and are set for each of their rows.
#pragma once

#include "engine/filter/ExpressionFilter.h"
#include "engine/sql/query/Conditions.h"

#include <vector>

namespace kartei {

class TKarteiJoinFilter {
public:
    // Returns whether a join filter can have this condition: each side of a comparison must use
    // either only the target or only other tables.
    static bool CanFilter(const TKarteiQuerySources& sources, const TKarteiSourceTable& target,
                          const TKarteiExprToken& condition);

    TKarteiJoinFilter(const TKarteiQuerySources& sources, const TKarteiSourceTable& target,
                      const TKarteiConditions& conditions);

    TKarteiOptimizeLevel OptimizeLevel(); // only before BuildJoinFilter()

    // Adds the join's filter to the cursor, until its filters are dropped. `calculateCosts` uses
    // the values of the other tables' current records.
    const TKarteiExpressionFilter& BuildJoinFilter(bool calculateCosts);
    void InitializeJoin(); // call it for each row of the other tables

private:
    struct TParameter {
        TKarteiExprToken* Constant; // part of the filter
        TKarteiExprTokenPtr Expression;
    };

    TKarteiExprTokenPtr RewriteForTarget(const TKarteiExprToken& token);
    TKarteiExprTokenPtr AddParameter(const TKarteiExprToken& expression);

    const TKarteiQuerySources& FSources;
    TKarteiCursor& FCursor;
    const TKarteiTableSet FTarget;
    std::vector<TParameter> FParameters;
    TKarteiExprTokenPtr FTokens; // moved to the cursor by BuildJoinFilter()
    int FJoinFilterHandle = 0;
};

} // namespace kartei
