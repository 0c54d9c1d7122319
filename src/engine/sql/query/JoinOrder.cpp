/*
 * Chooses the driver table and records the choice in the plan. OptimizeJoinOrder() first arranges
 * the joins from the declared driver. For a SELECT without NOJOINOPTIMIZE, it then tries smaller
 * inner-joined tables, the smallest first, and takes the first whose arrangement has at least the
 * same optimize level. Each try is a new arrangement made by the tree, so a rejected one leaves
 * nothing to undo.
 */
#include "engine/sql/query/JoinOrder.h"

#include "engine/expression/ExprTree.h"
#include "engine/filter/FilterOptimizer.h"
#include "engine/sql/query/JoinFilter.h"
#include "engine/sql/query/PlanTexts.h"
#include "engine/sql/statement/LocalStatement.h"

#include <algorithm>
#include <optional>

namespace kartei {

TKarteiExprTokenPtr CombineForPlan(const TKarteiJoin& join, const TKarteiConditions& conditions) {
    TKarteiExprTokenPtr tree = CombineConditions(conditions);
    // For the join of b, b.y = a.x is reversed. b.y = 5 isn't, because a side without columns is a
    // subset of any table set.
    ReverseComparisons(*tree, [&](const TKarteiExprToken& left, const TKarteiExprToken& right) {
        return TablesOf(left) == join.Tables && !IsSubset(TablesOf(right), join.Tables);
    });
    PutColumnsLeft(*tree);
    return tree;
}

namespace {

const char* JoinTypeToStr(TKarteiJoinType type) {
    return type == jtNone ? "CARTESIAN JOIN" : type == jtInner ? "INNER JOIN" : "LEFT OUTER JOIN";
}

void DescribeJoin(TKarteiPlan& plan, const TKarteiJoin& join) {
    // Works on a copy, so that the plan can show the filter conditions followed by the scanned
    // ones as one expression.
    TKarteiConditions conditions = join.JoinTokens;
    std::ranges::copy(join.JoinScanTokens, std::back_inserter(conditions));
    const std::string start = "The " + TableText(*join.SourceTable) + " is joined to the " +
                              TableText(*join.TargetTable) + " with ";
    if (conditions.empty())
        return AddPlanParagraph(plan, start + "a " + JoinTypeToStr(join.JoinType));
    AddPlanParagraph(plan, start + "the " + JoinTypeToStr(join.JoinType) + " expression:");
    AddPlanParagraph(plan, ExprTokensToText(CombineForPlan(join, conditions).get()));
}

void DescribeJoins(TKarteiPlan& plan, std::string_view title, const TKarteiJoin& joins) {
    if (!plan.Wanted()) return;
    AddPlanSection(plan, title);
    AddPlanParagraph(plan, "The driver table is the " + TableText(joins.DriverTable()));
    const std::vector<const TKarteiJoin*> all = joins.TableJoins();
    // Lists the joins by source table, not strictly in reading order. If b and d are joined to a,
    // and c to b, the order a, b, c, d gives the texts for b, d, c. The driver gets no text,
    // because its SourceTable is nullptr and matches no table.
    for (const TKarteiJoin* source : all)
        for (const TKarteiJoin* join : all)
            if (join->SourceTable == source->TargetTable) DescribeJoin(plan, *join);
}

TKarteiOptimizeLevel GetJoinOptimizeLevel(const TKarteiQuerySources& sources,
                                          const TKarteiJoin& joins) {
    std::optional<TKarteiOptimizeLevel> level;
    for (const TKarteiJoin* join : joins.TableJoins()) {
        // The driver and cartesian joins usually have no conditions, so they don't affect the
        // level.
        if (join->JoinTokens.empty() && join->JoinScanTokens.empty()) continue;
        // A join that has only scanned conditions counts as olNone. Otherwise a temporary filter
        // rates the JoinTokens. It is never built, so this adds no filter to the cursor.
        const TKarteiOptimizeLevel joinLevel =
            join->JoinTokens.empty()
                ? olNone
                : TKarteiJoinFilter(sources, *join->TargetTable, join->JoinTokens).OptimizeLevel();
        // The first join is combined with itself, since there is no earlier level yet.
        level = EvaluateAndOptimizeLevels(level.value_or(joinLevel), joinLevel);
    }
    return level.value_or(olFull);
}

// Returns the tables that can be read first instead of the first table in the declared order. They
// are smaller than that table.
std::vector<const TKarteiSourceTable*> SmallerDriverCandidates(const TKarteiJoin& declared) {
    const auto hasScan = [](const TKarteiJoin* join) { return !join->JoinScanTokens.empty(); };
    // A single scanned join condition, even inside a group, rules out all candidates.
    if (std::ranges::any_of(declared.TableJoins(), hasScan)) return {};

    const auto size = [](const TKarteiSourceTable* table) { return table->Cursor().RecordCount(); };
    std::vector<const TKarteiSourceTable*> candidates;
    for (const TKarteiJoin& join : declared.Members) {
        // A group has no TargetTable, but its JoinType stays jtNone, so size() isn't called for
        // it. Tables inside groups aren't visited. If the driver has 500 records and the others
        // have 500, 80 and 20, the candidates are those with 80 and 20.
        if (join.JoinType == jtInner && size(join.TargetTable) < size(&declared.DriverTable()))
            candidates.push_back(join.TargetTable);
    }
    // Tables of equal size keep their declared order.
    std::ranges::stable_sort(candidates, {}, size);
    return candidates;
}

std::optional<TKarteiJoin> MakeSmallestTableDriver(const TKarteiQuerySources& sources,
                                                   const TKarteiJoinTree& tree,
                                                   const TKarteiJoin& declared) {
    const TKarteiOptimizeLevel declaredLevel = GetJoinOptimizeLevel(sources, declared);
    for (const TKarteiSourceTable* candidate : SmallerDriverCandidates(declared)) {
        TKarteiJoin joins = tree.RerootJoinTree(*candidate);
        // Relies on the order of the enum, where a higher value means better optimized. An equal
        // level is enough, because the candidate is already smaller.
        if (GetJoinOptimizeLevel(sources, joins) >= declaredLevel) return joins;
    }
    return {};
}

} // namespace

TKarteiJoin OptimizeJoinOrder(const TKarteiQuerySources& sources, const TKarteiJoinTree& tree) {
    const TKarteiQueryManager& query = sources.Query;
    TKarteiPlan& plan = query.Statement.Plan;
    TKarteiJoin declared = tree.RerootJoinTree(tree.DeclaredDriver());
    // Comes before the test of NoJoinOptimizations, so the plan shows the declared order in either
    // case.
    DescribeJoins(plan, "Join Ordering", declared);
    if (query.NoJoinOptimizations) {
        AddPlanParagraph(plan, "The joins have not been attempted to be optimized due to the "
                               "inclusion of the NOJOINOPTIMIZE clause");
        return declared;
    }
    plan.AddPlanLine("Optimizer will attempt to re-order the joins to a more optimal order");
    AddPlanParagraph(plan, "Use the NOJOINOPTIMIZE clause at the end of the SQL statement to force "
                           "the optimizer to leave the joins in their declared order");
    if (query.QueryType == sqSelect) {
        if (std::optional<TKarteiJoin> reordered =
                MakeSmallestTableDriver(sources, tree, declared)) {
            DescribeJoins(plan, "Optimized Join Ordering", *reordered);
            // Moves the joins out of the optional. Without std::move, the whole tree would be
            // copied.
            return std::move(*reordered);
        }
    }
    AddPlanParagraph(plan,
                     "The joins are already in optimal order and cannot be optimized any further");
    return declared;
}

} // namespace kartei
