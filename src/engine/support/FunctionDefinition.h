// A function that the application adds to the expressions and SQL statements of the engine.
#pragma once

#include "engine/support/Types.h"

#include <string>
#include <vector>

namespace kartei {

inline constexpr int MaxFunctionCount = 1023;

struct TKarteiFunctionDefinition {
    struct TParam {
        std::uint8_t DataType = dtUnknown;
        std::uint8_t SubType = subNone;
    };

    std::string FunctionName;
    std::uint8_t ResultType = dtUnknown;
    std::uint8_t ResultSubType = subNone;
    std::vector<TParam> Params;
};

} // namespace kartei
