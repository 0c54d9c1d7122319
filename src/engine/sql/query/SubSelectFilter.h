// Tests values for IN (SELECT …), by a filter on the sub-select's result. Each execution of the
// sub-select drops the filter, so create a new object afterwards.
#pragma once

#include "engine/sql/model/QueryManager.h"

#include <string>
#include <unordered_map>

namespace kartei {

class TKarteiSubSelectFilter {
public:
    // `condition` is the IN expression, and its argument 0 is the value before IN.
    TKarteiSubSelectFilter(const TKarteiQueryManager& subSelect, const TKarteiExprToken& condition);

    bool HasValue(const TKarteiExprToken& value);

private:
    bool LookUpValue(const TKarteiExprToken& value);
    TKarteiExprTokenPtr RewriteSubSelectCondition(const TKarteiQueryManager& subSelect);

    TKarteiCursor& FCursor;
    TKarteiExprToken FValue; // the value that the filter compares
    int FSubSelectFilterHandle = 0;
    std::unordered_map<std::string, bool> FAnswers; // by type and value
};

} // namespace kartei
