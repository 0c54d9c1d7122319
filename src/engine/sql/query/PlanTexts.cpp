/*
 * Produces the recurring texts of a query plan, so that sections, expressions and filter levels
 * look the same wherever they are written. The filter texts begin with a verb, so the caller puts
 * the subject in front.
 */
#include "engine/sql/query/PlanTexts.h"

#include "engine/expression/ExprTree.h"

namespace kartei {

void AddPlanParagraph(TKarteiPlan& plan, std::string_view text) {
    plan.AddPlanLine(text);
    plan.AddPlanLine();
}

void AddPlanSection(TKarteiPlan& plan, std::string_view title) {
    plan.AddPlanLine(title);
    // The underline is as long as the title: "Join Ordering" gets 13 dashes.
    AddPlanParagraph(plan, std::string(title.size(), '-'));
}

void AddPlanExpression(TKarteiPlan& plan, const TKarteiExprToken& condition,
                       std::string_view whatIsDone) {
    // Avoids converting the expression to text if nobody wants the plan.
    if (!plan.Wanted()) return;
    AddPlanParagraph(plan, "The expression:");
    AddPlanParagraph(plan, ExprTokensToText(&condition));
    AddPlanParagraph(plan, whatIsDone);
}

void AddPlanNotes(TKarteiPlan& plan, const TKarteiExprToken& condition) {
    // The two tests are independent, so a condition can get both notes.
    if (ExprHasTextSearch(condition))
        AddPlanParagraph(plan, "NOTE: Optimized TEXTSEARCH() conditions do not use statistics and "
                               "will show zero (0) for any I/O costs");
    if (ExprHasNotOperator(condition))
        AddPlanParagraph(plan, "NOTE: Using a NOT operator will force an optimized condition to be "
                               "partially-optimized due to the need for an additional record scan "
                               "to remove deleted records");
}

const char* OptimizeLevelToStr(TKarteiOptimizeLevel level) {
    // Indexed by the enum's value, so the texts must keep the order of the levels.
    static const char* const texts[] = {"UN-OPTIMIZED", "PARTIALLY-OPTIMIZED", "OPTIMIZED"};
    return texts[level];
}

std::string TableText(const TKarteiSourceTable& table) {
    return table.TableName() + " table (" + table.AliasName + ")";
}

const TKarteiExpressionFilter& ConditionFilter(const TKarteiCursor& cursor, int filterHandle) {
    // The cast isn't checked, so the handle must belong to an expression filter.
    return static_cast<const TKarteiExpressionFilter&>(cursor.FindFilter(filterHandle));
}

std::string FilterLevelText(const TKarteiExpressionFilter& filter) {
    return std::string(filter.Rewritten() ? "has been rewritten and is " : "is ") +
           OptimizeLevelToStr(filter.OptimizeLevel);
}

std::string FilterEstimateText(const TKarteiExpressionFilter& filter) {
    // Gives, for example, "is OPTIMIZED and is estimated to cost 512 bytes per candidate row".
    return FilterLevelText(filter) + " and is estimated to cost " +
           std::to_string(filter.FilterTokens().OptimizeCost) + " bytes per candidate row";
}

} // namespace kartei
