/*
 * Takes condition trees apart, regroups them and prepares them for evaluation. Conditions are
 * split at their ANDs into pointers to the original tokens, assigned to tables by means of bit
 * sets, and joined again as copies. The functions that change a tree do so in place, so
 * PrepareCondition() copies the statement's tokens first.
 */
#include "engine/sql/query/Conditions.h"

#include "engine/expression/ExprTree.h"
#include "engine/filter/FilterPreparation.h"

namespace kartei {

// OutputOrder counts from 1: the third table sets bit 2. std::bitset throws if the number is out
// of range.
TKarteiTableSet TableSetOf(const TKarteiSourceTable& table) {
    return TKarteiTableSet().set(table.OutputOrder - 1);
}

TKarteiTableSet TablesOf(const TKarteiExprToken& token) {
    TKarteiTableSet tables;
    // Used as a walk through the tree: returning false keeps the search going, so that every
    // column is seen.
    ExprHasToken(token, [&](const TKarteiExprToken& node) {
        if (node.TokenType == etFIELD && SourceTableOf(node))
            tables |= TableSetOf(*SourceTableOf(node));
        return false;
    });
    return tables;
}

bool IsComparison(const TKarteiExprToken& token) {
    return token.TokenType == etBINARY && token.TokenOperator >= eoEQ &&
           token.TokenOperator <= eoLE;
}

bool IsLogicalOperator(const TKarteiExprToken& token) {
    return token.TokenOperator >= eoNOT && token.TokenOperator <= eoOR;
}

bool HasSubSelect(const TKarteiExprToken& token) {
    return ExprHasToken(token, [](const TKarteiExprToken& node) {
        return node.TokenOperator == eoSUBIN || node.TokenOperator == eoNOTSUBIN;
    });
}

bool FilterComparesLikeQuery(const TKarteiQuerySources& sources, const TKarteiSourceTable& table,
                             const TKarteiExprToken& condition) {
    // Different locales only matter if a text or BLOB takes part. Numbers compare alike in both.
    return table.Cursor().LocaleID() == sources.LocaleID() ||
           !ExprHasToken(condition, [](const TKarteiExprToken& node) {
               return node.DataType == dtString || node.DataType == dtBlob;
           });
}

static void CollectConditions(const TKarteiExprToken& tree, TKarteiConditions& conditions) {
    // An OR stays whole: "a AND (b OR c) AND d" gives a, "b OR c" and d, from left to right.
    if (tree.TokenOperator != eoAND) return conditions.push_back(&tree);
    CollectConditions(*tree.LeftExpToken, conditions);
    CollectConditions(*tree.RightExpToken, conditions);
}

TKarteiConditions SplitConditions(const TKarteiExprToken& tree) {
    TKarteiConditions conditions;
    CollectConditions(tree, conditions);
    return conditions;
}

TKarteiExprTokenPtr CombineConditions(std::span<const TKarteiExprToken* const> conditions) {
    if (conditions.size() == 1) return CopyExprTokens(conditions[0]);
    // Halving keeps the tree shallow: 5 conditions become 3 and 2. An empty list would never reach
    // the size of 1 that ends the recursion.
    const std::size_t half = (conditions.size() + 1) / 2;
    TKarteiExprTokenPtr tree = CombineConditions(conditions.first(half));
    AddAndToken(tree, CombineConditions(conditions.subspan(half)));
    return tree;
}

void ReverseComparisons(TKarteiExprToken& tree, const TKarteiSidesTest& isReversed) {
    if (IsComparison(tree) && isReversed(*tree.LeftExpToken, *tree.RightExpToken))
        ReverseCompareToken(tree);
    if (!IsLogicalOperator(tree)) return;
    ReverseComparisons(*tree.LeftExpToken, isReversed);
    // NOT has only a left operand.
    if (tree.RightExpToken) ReverseComparisons(*tree.RightExpToken, isReversed);
}

void PutColumnsLeft(TKarteiExprToken& tree) {
    ReverseComparisons(tree, [](const TKarteiExprToken& left, const TKarteiExprToken& right) {
        return !ExprHasFieldReference(left) && ExprHasFieldReference(right);
    });
}

TKarteiExprTokenPtr PrepareCondition(const TKarteiQuerySources& sources,
                                     const TKarteiExprToken& condition) {
    const TKarteiExprTokenPtr copy = CopyExprTokens(&condition);
    PutColumnsLeft(*copy);
    return PrepareFilterTokens(*copy, sources.LocaleID(), false, true, nullptr);
}

} // namespace kartei
