// Writes common parts of the plan, the text that explains how a query is executed.
#pragma once

#include "engine/filter/ExpressionFilter.h"
#include "engine/sql/model/SourceTable.h"
#include "engine/sql/statement/Plan.h"

#include <string>
#include <string_view>

namespace kartei {

// Each of these functions adds an empty line after its text.
void AddPlanParagraph(TKarteiPlan& plan, std::string_view text);
void AddPlanSection(TKarteiPlan& plan, std::string_view title);
void AddPlanExpression(TKarteiPlan& plan, const TKarteiExprToken& condition,
                       std::string_view whatIsDone);
void AddPlanNotes(TKarteiPlan& plan, const TKarteiExprToken& condition); // about TEXTSEARCH and NOT

const char* OptimizeLevelToStr(TKarteiOptimizeLevel level);
std::string TableText(const TKarteiSourceTable& table); // "Teiln table (t)"

// Returns the cursor's filter for a condition.
const TKarteiExpressionFilter& ConditionFilter(const TKarteiCursor& cursor, int filterHandle);
std::string FilterLevelText(const TKarteiExpressionFilter& filter);    // "is OPTIMIZED"
std::string FilterEstimateText(const TKarteiExpressionFilter& filter); // with its cost for each row

} // namespace kartei
