// Filters the rows of a joined table by its join conditions. InitializeJoin() puts the current
// values of the tables read earlier into the filter.
#pragma once

#include "engine/filter/ExpressionFilter.h"
#include "engine/sql/query/Conditions.h"

#include <vector>

namespace kartei {

class TKarteiJoinFilter {
public:
    // Returns whether a filter of the table `target` can test this condition: each side of a
    // comparison must use either only `target` or only other tables.
    static bool CanFilter(const TKarteiQuerySources& sources, const TKarteiSourceTable& target,
                          const TKarteiExprToken& condition);

    TKarteiJoinFilter(const TKarteiQuerySources& sources, const TKarteiSourceTable& target,
                      const TKarteiConditions& conditions);

    TKarteiOptimizeLevel OptimizeLevel(); // only before BuildJoinFilter()

    // Adds the join's filter to the table's cursor. With `calculateCosts`, estimates the filter's
    // costs from the other tables' current records.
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
