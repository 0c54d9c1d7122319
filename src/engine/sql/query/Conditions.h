// The verified conditions of a query, split at their ANDs.
//
// TKarteiConditions points to the statement's expressions. Evaluate only copies of them.
#pragma once

#include "engine/sql/query/QuerySources.h"

#include <bitset>
#include <functional>
#include <span>
#include <vector>

namespace kartei {

using TKarteiTableSet = std::bitset<MaxSourceTableCount>;       // bit 0: the query's first table
using TKarteiConditions = std::vector<const TKarteiExprToken*>; // all of them must hold

TKarteiTableSet TableSetOf(const TKarteiSourceTable& table);
TKarteiTableSet TablesOf(const TKarteiExprToken& token); // whose columns it contains
inline bool IsSubset(const TKarteiTableSet& part, const TKarteiTableSet& whole) {
    return (part & ~whole).none();
}

bool IsComparison(const TKarteiExprToken& token);
bool IsLogicalOperator(const TKarteiExprToken& token); // AND, OR and NOT
bool HasSubSelect(const TKarteiExprToken& token);

// Returns whether a filter on the table, which uses the table's locale, compares texts like the
// query.
bool FilterComparesLikeQuery(const TKarteiQuerySources& sources, const TKarteiSourceTable& table,
                             const TKarteiExprToken& condition);

TKarteiConditions SplitConditions(const TKarteiExprToken& tree);
// Returns a copy of the conditions (at least one), joined by AND in a balanced tree.
TKarteiExprTokenPtr CombineConditions(std::span<const TKarteiExprToken* const> conditions);

// Swaps the sides of all comparisons for which isReversed returns true. Searches only inside AND,
// OR and NOT.
using TKarteiSidesTest = std::function<bool(const TKarteiExprToken&, const TKarteiExprToken&)>;
void ReverseComparisons(TKarteiExprToken& tree, const TKarteiSidesTest& isReversed);
// "5 < Nr" becomes "Nr > 5", for which an index can be used.
void PutColumnsLeft(TKarteiExprToken& tree);

// Returns a copy that is ready for evaluation. Filters and row by row tests both use such copies,
// so that they select the same rows.
TKarteiExprTokenPtr PrepareCondition(const TKarteiQuerySources& sources,
                                     const TKarteiExprToken& condition);

} // namespace kartei
