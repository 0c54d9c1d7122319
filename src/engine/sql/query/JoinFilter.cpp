/*
 * Turns join conditions into a filter on the cursor of one table, the target. The constructor
 * copies the combined conditions into a tree where parts that use only other tables become
 * constants. BuildJoinFilter() hands this tree to the cursor once, and InitializeJoin() then
 * resets the filter for each outer row. The constants point to expressions that FParameters owns,
 * so the tree stays the same while the outer records change.
 */
#include "engine/sql/query/JoinFilter.h"

#include "engine/expression/ExprTree.h"
#include "engine/filter/CursorConditions.h"
#include "engine/sql/query/PlanTexts.h"

namespace kartei {

// With target b, this is true for a.x + b.y, but false for b.y, a.x and 5.
static bool UsesTargetAndOthers(const TKarteiExprToken& token, const TKarteiTableSet& target) {
    const TKarteiTableSet tables = TablesOf(token);
    return (tables & target).any() && tables != target;
}

static bool CanRewriteAsFilter(const TKarteiExprToken& token, const TKarteiTableSet& target) {
    // A part that doesn't mix tables is kept or becomes a constant as a whole, so only mixed parts
    // need a closer look.
    if (!UsesTargetAndOthers(token, target)) return true;
    const TKarteiExprToken* const left = token.LeftExpToken.get();
    const TKarteiExprToken* const right = token.RightExpToken.get();
    if (IsLogicalOperator(token))
        return CanRewriteAsFilter(*left, target) && (!right || CanRewriteAsFilter(*right, target));
    // Uses no filter to compare a boolean with a number: in a query, TRUE equals every number
    // except 0, but a filter would find only one number.
    return IsComparison(token) && !UsesTargetAndOthers(*left, target) &&
           !UsesTargetAndOthers(*right, target) &&
           (left->DataType == dtBoolean) == (right->DataType == dtBoolean);
}

bool TKarteiJoinFilter::CanFilter(const TKarteiQuerySources& sources,
                                  const TKarteiSourceTable& target,
                                  const TKarteiExprToken& condition) {
    // RewriteForTarget() descends into mixed parts without checking their operands, so it relies
    // on conditions that passed this test.
    return CanRewriteAsFilter(condition, TableSetOf(target)) &&
           FilterComparesLikeQuery(sources, target, condition);
}

TKarteiJoinFilter::TKarteiJoinFilter(const TKarteiQuerySources& sources,
                                     const TKarteiSourceTable& target,
                                     const TKarteiConditions& conditions)
    : FSources(sources), FCursor(target.Cursor()), FTarget(TableSetOf(target)) {
    FTokens = RewriteForTarget(*CombineConditions(conditions));
}

TKarteiExprTokenPtr TKarteiJoinFilter::RewriteForTarget(const TKarteiExprToken& token) {
    // An expression without columns is a subset of every target. It stays an ordinary part of the
    // filter and doesn't become a parameter.
    if (IsSubset(TablesOf(token), FTarget)) return PrepareCondition(FSources, token);
    if (!UsesTargetAndOthers(token, FTarget)) return AddParameter(token);

    auto node = std::make_unique<TKarteiExprToken>();
    node->Copy(token);
    node->LeftExpToken = RewriteForTarget(*token.LeftExpToken);
    if (token.RightExpToken) node->RightExpToken = RewriteForTarget(*token.RightExpToken);
    if (IsComparison(token)) {
        const TKarteiExprToken& left = *token.LeftExpToken;
        const TKarteiExprToken& right = *token.RightExpToken;
        // Tests the original operands, because those of the node are already rewritten. With
        // target b, a.x < b.y is reversed, but b.y > a.x stays.
        if (TablesOf(right) == FTarget) ReverseCompareToken(*node);
        // Both sides must apply the same case function to a field: UPPER(a.x) = UPPER(b.y)
        // qualifies, but UPPER(a.x) = LOWER(b.y) doesn't.
        node->CaseInsensitive = token.TokenOperator <= eoNE && IsCaseFunctionOfField(left) &&
                                IsCaseFunctionOfField(right) &&
                                left.TokenOperator == right.TokenOperator;
    }
    return node;
}

// Returns a constant that stands for the expression in the filter. Its value may be set later.
TKarteiExprTokenPtr TKarteiJoinFilter::AddParameter(const TKarteiExprToken& expression) {
    auto constant = std::make_unique<TKarteiExprToken>();
    constant->TokenType = etCONST;
    constant->CopyAttributes(expression);
    FParameters.push_back({constant.get(), PrepareCondition(FSources, expression)});
    // The address stays valid when FParameters grows, since only the owning pointers move.
    constant->ParamExpToken = FParameters.back().Expression.get();
    return constant;
}

TKarteiOptimizeLevel TKarteiJoinFilter::OptimizeLevel() {
    return GetExpressionOptimizeLevel(FCursor, *FTokens, false);
}

const TKarteiExpressionFilter& TKarteiJoinFilter::BuildJoinFilter(bool calculateCosts) {
    if (calculateCosts) {
        // The constants need their values before AddFilter() estimates the costs.
        for (const auto& [constant, expression] : FParameters) {
            FSources.EvaluateSourceExpression(*expression);
            constant->CopyValue(*expression);
        }
    }
    FJoinFilterHandle = AddFilter(FCursor, std::move(FTokens),
                                  {.UseExisting = true, .CalculateCosts = calculateCosts});
    return ConditionFilter(FCursor, FJoinFilterHandle);
}

void TKarteiJoinFilter::InitializeJoin() {
    // Makes ResetFilter() move to the first record, not near the old position.
    FCursor.SetEmptyPosition();
    ResetFilter(FCursor, FJoinFilterHandle, nullptr, FSources.OnField(), FSources.LocaleID(),
                false);
}

} // namespace kartei
