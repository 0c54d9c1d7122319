// Answers IN (SELECT …) for one value after the other, by a filter on the sub-select's result. It
// serves one execution of that, whose next one drops the filter.
#pragma once

#include "engine/sql/model/QueryManager.h"

#include <string>
#include <unordered_map>

namespace kartei {

class TKarteiSubSelectFilter {
public:
    // The condition is the IN node, with the first value in its argument 0.
    TKarteiSubSelectFilter(const TKarteiQueryManager& subSelect, const TKarteiExprToken& condition);

    bool HasValue(const TKarteiExprToken& value);

private:
    bool Ask(const TKarteiExprToken& value);
    TKarteiExprTokenPtr RewriteSubSelectCondition(const TKarteiQueryManager& subSelect);

    TKarteiCursor& FCursor;
    TKarteiExprToken FValue; // where the filter asks for it
    int FSubSelectFilterHandle = 0;
    std::unordered_map<std::string, bool> FAnswers; // by type and value: many rows have the same
};

} // namespace kartei
