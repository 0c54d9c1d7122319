/*
 * Decides how the WHERE conditions on each table are carried out: as a filter on the table's
 * cursor before any joins, or as a test on each candidate row. The constructor combines and
 * prepares them per table, the Apply methods turn suitable ones into filters, and
 * ExtractScanConditions hands out the rest. A condition's Prepared tokens show its state: they are
 * set until a filter or a scan has taken over the condition.
 */
#include "engine/sql/query/WhereConditions.h"

#include "engine/expression/ExprTree.h"
#include "engine/filter/CursorConditions.h"
#include "engine/sql/query/PlanTexts.h"
#include "engine/sql/statement/LocalStatement.h"

namespace kartei {

// Returns whether the statement changes a table and joins it once more as `table`. Then callers set
// no filter on `table`, since it would have to be rebuilt after each changed row.
static bool IsSecondUseOfTarget(const TKarteiQueryManager& query, const TKarteiSourceTable& table) {
    const TKarteiSourceTable& target = query.MasterSourceTable();
    // The target itself may have a filter; only another source on the same table is refused. If
    // table T is updated and joined to itself as B, this is true for B and false for T.
    return query.QueryType != sqSelect && &table != &target &&
           table.Location.IsSameTable(target.Location);
}

TKarteiWhereConditions::TKarteiWhereConditions(const TKarteiQuerySources& sources,
                                               const TKarteiJoinTree& tree)
    : FSources(sources), FTree(tree) {
    for (const auto& [table, conditions] : tree.WhereConditions()) {
        TKarteiExprTokenPtr tokens = CombineConditions(conditions);
        // This has to come before PrepareCondition, so that the tokens kept for the plan and the
        // prepared ones have the same form.
        PutColumnsLeft(*tokens);
        TKarteiExprTokenPtr prepared = PrepareCondition(sources, *tokens);
        const bool canBeFilter = FilterComparesLikeQuery(sources, *table, *tokens) &&
                                 !IsSecondUseOfTarget(sources.Query, *table);
        // A condition that can't be a filter gets olNone and so belongs to the un-optimized ones
        // in ApplyWhereConditions.
        const TKarteiOptimizeLevel level =
            canBeFilter ? GetExpressionOptimizeLevel(table->Cursor(), *prepared, false) : olNone;
        FConditions.push_back({*table, std::move(tokens), std::move(prepared), canBeFilter, level});
    }
}

void TKarteiWhereConditions::AddWherePlanHeader(bool optimizedOnly) const {
    TKarteiPlan& plan = FSources.Query.Statement.Plan;
    if (FConditions.empty() || !plan.Wanted()) return;
    AddPlanSection(plan, optimizedOnly ? "WHERE Clause Execution (Optimized Only)"
                                       : "WHERE Clause Execution (Optimized and Un-Optimized)");
    if (!FSources.Query.NoWhereJoins) {
        plan.AddPlanLine(
            "Optimizer will attempt to move any joins in the WHERE clause into the JOIN clause");
        AddPlanParagraph(plan, "Use the NOWHEREJOINS clause at the end of the SQL statement to "
                               "force the optimizer to leave the joins in the WHERE clause so that "
                               "they are evaluated after the JOIN clause expressions");
    }
    // This list only borrows the tokens; FConditions keeps owning them.
    TKarteiConditions all;
    for (const TCondition& condition : FConditions) all.push_back(condition.Tokens.get());
    AddPlanNotes(plan, *CombineConditions(all));
}

// Tries every condition without looking at CanBeFilter or at outer joins, unlike
// ApplyWhereCondition. If no filter was added before, the first one is kept whatever it costs.
void TKarteiWhereConditions::ApplyAsFilter(bool planSaysOptimizedOnly) {
    AddWherePlanHeader(planSaysOptimizedOnly);
    for (TCondition& condition : FConditions) FilterIfCheap(condition);
}

// A call with true and one with false together visit each condition once. If the one with true
// comes first, the costs of the indexed filters become the limit for those without an index.
void TKarteiWhereConditions::ApplyWhereConditions(bool optimizedOnly) {
    AddWherePlanHeader(optimizedOnly);
    for (TCondition& condition : FConditions)
        if ((condition.Level != olNone) == optimizedOnly) ApplyWhereCondition(condition);
}

// Makes the condition a filter if an index supports it or the table is joined. Otherwise the
// condition is tested row by row, since a filter would read the whole table.
void TKarteiWhereConditions::ApplyWhereCondition(TCondition& condition) {
    TKarteiPlan& plan = FSources.Query.Statement.Plan;
    const std::string table = TableText(condition.Table);
    // A filter before the join would make matching rows look missing. With WHERE B.X IS NULL, it
    // would hide a matching row whose X is 5, and the outer join would then supply NULLs that
    // wrongly pass the condition.
    if (FTree.IsOuterJoinTarget(condition.Table)) {
        return AddPlanExpression(plan, *condition.Tokens,
                                 "will be applied to each candidate row in the result set as the "
                                 "result set is generated due to the " +
                                     table + " being the target of an OUTER join");
    }
    const bool isWorthwhile = condition.Level != olNone || FSources.Query.JoinedResult;
    // FilterIfCheap must come last, because it adds a filter and changes the total cost.
    if (condition.CanBeFilter && isWorthwhile && FilterIfCheap(condition)) return;
    AddPlanExpression(plan, *condition.Tokens,
                      "is UN-OPTIMIZED and will be applied to each candidate row in the " + table +
                          " as the result set is generated");
}

// Makes the condition a filter. But if no index supports the filter, and it costs more than all
// previous filters together, removes it and returns false.
bool TKarteiWhereConditions::FilterIfCheap(TCondition& condition) {
    TKarteiCursor& cursor = condition.Table.Cursor();
    // The filter gets a copy, so that the prepared condition is still there for the scan if the
    // filter is dropped.
    const int handle = AddFilter(cursor, CopyExprTokens(condition.Prepared.get()));
    const TKarteiExpressionFilter& filter = ConditionFilter(cursor, handle);
    const std::int64_t cost = filter.FilterTokens().OptimizeCost;
    // If the previous filters cost 4000 and 1000, an un-optimized one that costs 6000 is dropped,
    // while one that costs 5000 is kept and raises the total to 10000. An empty total means that
    // there is no filter yet to compare with.
    if (condition.Level == olNone && FTotalWhereCost && cost > *FTotalWhereCost) {
        cursor.DropFilter(handle);
        return false;
    }
    FTotalWhereCost = FTotalWhereCost.value_or(0) + cost;
    // Without this, ExtractScanConditions would hand out the condition too, and it would be tested
    // again for each row.
    condition.Prepared.reset();
    AddPlanExpression(FSources.Query.Statement.Plan, *condition.Tokens,
                      FilterLevelText(filter) + ", covers " +
                          std::to_string(filter.FilterTokens().OptimizeCount) +
                          " rows or index keys, costs " + std::to_string(cost) +
                          " bytes, and will be applied to the " + TableText(condition.Table) +
                          " before any joins");
    // The filter takes effect only here, after the decision to keep it.
    cursor.ActivateFilter(handle);
    return true;
}

std::vector<TKarteiExprTokenPtr>
TKarteiWhereConditions::ExtractScanConditions(const TKarteiTableSet& tables) {
    std::vector<TKarteiExprTokenPtr> taken;
    for (TCondition& condition : FConditions) {
        // Moving the tokens out leaves Prepared empty, so each condition is handed out at most
        // once. When called with growing sets of tables, the first set that contains the
        // condition's table gets it.
        if (condition.Prepared && IsSubset(TableSetOf(condition.Table), tables))
            taken.push_back(std::move(condition.Prepared));
    }
    return taken;
}

} // namespace kartei
