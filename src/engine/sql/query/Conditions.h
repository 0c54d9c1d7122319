// The verified conditions of a query, taken apart at their ANDs.
//
// The statement's trees stay as they were written, with the parameters in them. Each execution
// points at their parts, and evaluates copies.
#pragma once

#include "engine/sql/query/QuerySources.h"

#include <bitset>
#include <functional>
#include <span>
#include <vector>

namespace kartei {

using TKarteiTableSet = std::bitset<MaxSourceTableCount>;       // by their output order
using TKarteiConditions = std::vector<const TKarteiExprToken*>; // all of them must hold

TKarteiTableSet TableSetOf(const TKarteiSourceTable& table);
TKarteiTableSet TablesOf(const TKarteiExprToken& token); // whose columns it names
inline bool IsSubset(const TKarteiTableSet& part, const TKarteiTableSet& whole) {
    return (part & ~whole).none();
}

bool IsComparison(const TKarteiExprToken& token);
bool IsLogicalOperator(const TKarteiExprToken& token); // AND, OR and NOT
bool HasSubSelect(const TKarteiExprToken& token);

// A filter compares texts by its table's locale. Whether that gives what the query's would.
bool FilterComparesAlike(const TKarteiQuerySources& sources, const TKarteiSourceTable& table,
                         const TKarteiExprToken& condition);

TKarteiConditions SplitConditions(const TKarteiExprToken& tree);
// A copy of all as one tree, of little height however many they are. There is at least one.
TKarteiExprTokenPtr CombineConditions(std::span<const TKarteiExprToken* const> conditions);

// Reverses those comparisons among the ANDs, ORs and NOTs for whose sides the test holds.
using TKarteiSidesTest = std::function<bool(const TKarteiExprToken&, const TKarteiExprToken&)>;
void ReverseComparisons(TKarteiExprToken& tree, const TKarteiSidesTest& isReversed);
void PutColumnsLeft(TKarteiExprToken& tree); // "5 < Nr" becomes "Nr > 5", which an index answers

// The form in which a condition is evaluated, as a filter or row by row: the same for both, so that
// they agree.
TKarteiExprTokenPtr PrepareCondition(const TKarteiQuerySources& sources,
                                     const TKarteiExprToken& condition);

} // namespace kartei
