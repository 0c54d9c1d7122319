/*
 * Turns the join tree and the WHERE conditions of a query into nested loops and steps through
 * them, one joined row per call. The constructor settles the order of the tables, writes the plan
 * and builds a loop for each top-level join, with a filter for its join conditions if it has any,
 * and with tests that are evaluated row by row. No row is returned as data: it consists of the
 * current records of the readers in the shared TKarteiQuerySources, from which the tests and the
 * caller's expressions take their values.
 */
#include "engine/sql/query/CandidateRows.h"

#include "engine/expression/ExprEvaluator.h"
#include "engine/sql/query/JoinOrder.h"
#include "engine/sql/query/PlanTexts.h"
#include "engine/sql/query/WhereConditions.h"

#include <algorithm>
#include <utility>

namespace kartei {

// Building the loops

TKarteiCandidateRows::TKarteiCandidateRows(TKarteiQuerySources& sources,
                                           TKarteiQueryProgress& progress, bool keepDriver)
    : FSources(sources), FProgress(progress) {
    const TKarteiJoinTree tree(sources);
    TKarteiWhereConditions where(sources, tree);
    where.ApplyWhereConditions(true);
    // Only a joined result whose row order doesn't depend on the driver may be reordered.
    // Otherwise the declared driver stays outermost.
    const TKarteiJoin joins = sources.Query.JoinedResult && !keepDriver
                                  ? OptimizeJoinOrder(sources, tree)
                                  : tree.RerootJoinTree(tree.DeclaredDriver());
    where.ApplyWhereConditions(false);
    AddScanPlan(joins);
    // Must precede BuildLoop(), which adds the plan lines of the single joins below this header.
    AddJoinPlanHeader();
    for (const TKarteiJoin& join : joins.Members) {
        auto& tests = FLoops.emplace_back(BuildLoop(join)).Tests;
        // Puts these conditions in front of the tests from BuildLoop(), so that Step() tries them
        // first. As they belong to the outermost level, they also judge the blank row of an outer
        // join.
        std::ranges::move(where.ExtractScanConditions(join.Tables),
                          std::inserter(tests, tests.begin()));
    }
    FDriverRecordCount = joins.DriverTable().Cursor().RecordCount();
}

static void CollectScanConditions(const TKarteiJoin& join, TKarteiConditions& conditions) {
    for (const TKarteiJoin& member : join.Members) CollectScanConditions(member, conditions);
    std::ranges::copy(join.ScanTokens, std::back_inserter(conditions));
}

void TKarteiCandidateRows::AddScanPlan(const TKarteiJoin& joins) const {
    TKarteiPlan& plan = FSources.Query.Statement.Plan;
    TKarteiConditions conditions;
    CollectScanConditions(joins, conditions);
    // CombineConditions() needs at least one condition, so an empty list must not get past this
    // line.
    if (conditions.empty() || !plan.Wanted()) return;
    AddPlanSection(plan, "Scan Expression Execution");
    AddPlanExpression(plan, *CombineConditions(conditions),
                      "is UN-OPTIMIZED and will be applied to each candidate row in the result set "
                      "as the result set is generated");
}

void TKarteiCandidateRows::AddJoinPlanHeader() const {
    const TKarteiQueryManager& query = FSources.Query;
    if (!query.JoinedResult || query.QueryType != sqSelect) return;
    TKarteiPlan& plan = query.Statement.Plan;
    AddPlanSection(plan, "Join Execution");
    if (query.JoinOptimizeCosts) {
        plan.AddPlanLine("Costs ARE being taken into account when executing this join");
        AddPlanParagraph(plan, "Remove the JOINOPTIMIZECOSTS clause at the end of the SQL "
                               "statement to force the optimizer to stop considering costs when "
                               "optimizing this join");
    } else {
        plan.AddPlanLine("Costs ARE NOT being taken into account when executing this join");
        AddPlanParagraph(plan, "Use the JOINOPTIMIZECOSTS clause at the end of the SQL statement "
                               "to force the optimizer to consider costs when optimizing this "
                               "join");
    }
}

// Builds the members recursively. A join without a target table leaves Reader null, by which
// Step() recognizes a group of joined tables.
TKarteiCandidateRows::TLoop TKarteiCandidateRows::BuildLoop(const TKarteiJoin& join) {
    TLoop loop;
    for (const TKarteiJoin& member : join.Members) loop.Members.push_back(BuildLoop(member));
    if (join.TargetTable) {
        loop.Reader = &FSources.Reader(*join.TargetTable);
        BuildJoinFilter(join, loop);
    }
    // The tests are prepared copies, because evaluating a token stores the result in it.
    for (const TKarteiConditions* conditions : {&join.JoinScanTokens, &join.ScanTokens})
        for (const TKarteiExprToken* condition : *conditions)
            loop.Tests.push_back(PrepareCondition(FSources, *condition));
    return loop;
}

void TKarteiCandidateRows::BuildJoinFilter(const TKarteiJoin& join, TLoop& loop) {
    TKarteiPlan& plan = FSources.Query.Statement.Plan;
    const bool withCosts = FSources.Query.JoinOptimizeCosts;
    if (!join.JoinTokens.empty()) {
        loop.Filter =
            std::make_unique<TKarteiJoinFilter>(FSources, *join.TargetTable, join.JoinTokens);
        const TKarteiExpressionFilter& filter = loop.Filter->BuildJoinFilter(withCosts);
        const TKarteiExprTokenPtr condition = CombineForPlan(join, join.JoinTokens);
        AddPlanNotes(plan, *condition);
        AddPlanExpression(plan, *condition,
                          withCosts ? FilterEstimateText(filter) : FilterLevelText(filter));
    }
    if (!join.JoinScanTokens.empty())
        AddPlanExpression(plan, *CombineForPlan(join, join.JoinScanTokens), "is UN-OPTIMIZED");
    if (withCosts) { // the first record is used to estimate the costs of the next joins
        // The query doesn't lose this record: the first step of the loop calls Start() again.
        loop.Reader->Start();
        loop.Reader->NextRecord();
    }
}

// Reading rows

bool TKarteiCandidateRows::NextCandidateRow() {
    return StepNestedLoops(FLoops, std::exchange(FNextLoop, FLoops.size() - 1),
                           std::exchange(FIsFirst, false));
}

// If isFirst is true, the loop at `position` starts at its first row. Otherwise it moves on.
bool TKarteiCandidateRows::StepNestedLoops(std::vector<TLoop>& loops, std::size_t position,
                                           bool isFirst) {
    // A found row leads one loop inward, which then starts afresh. A missing one leads one loop
    // outward, which then moves on. Example: the driver has records A and B, and only A has
    // matches, 1 and 2. The calls give A1 and A2. The third finds nothing after 2, moves the
    // driver to B, finds no match, moves the driver past its end at position 0 and returns false.
    for (;;) {
        isFirst = Step(loops[position], isFirst);
        if (isFirst ? ++position == loops.size() : position-- == 0) return isFirst;
    }
}

bool TKarteiCandidateRows::Step(TLoop& loop, bool isFirst) {
    const auto holds = [&](const TKarteiExprTokenPtr& test) {
        FSources.EvaluateSourceExpression(*test);
        return IsTrue(*test);
    };
    // Moves on until a row passes all tests. Only the first attempt may start the loop, so isFirst
    // is cleared before the next one.
    for (; loop.Reader ? StepWithinTable(loop, isFirst) : StepWithinJoinedTables(loop, isFirst);
         isFirst = false)
        if (std::ranges::all_of(loop.Tests, holds)) return true;
    return false;
}

bool TKarteiCandidateRows::StepWithinTable(TLoop& loop, bool isFirst) {
    const TKarteiQueryManager& query = FSources.Query;
    if (query.QueryType == sqSelect && query.Statement.OnSelectRow) query.Statement.OnSelectRow();
    // The outer loops may have moved since the last start, so the filter is set up again before
    // the reader starts.
    if (isFirst && loop.Filter) loop.Filter->InitializeJoin();
    if (isFirst) loop.Reader->Start();
    if (!loop.Reader->NextRecord()) return false;
    // Only records of the driver count as progress. If RowRead() returns false, the outermost loop
    // ends as if the table had no more records, and so does the query.
    return &loop != &FLoops.front() || FProgress.RowRead(FDriverRecordCount);
}

// Moves to the next row of a group of joined tables. If an outer join finds none, the group has one
// blank row.
bool TKarteiCandidateRows::StepWithinJoinedTables(TLoop& loop, bool isFirst) {
    // A blank row is the only row of its group. If it fails the group's tests, or the next row is
    // wanted, the group ends here.
    if (!isFirst)
        return !loop.IsBlank && StepNestedLoops(loop.Members, loop.Members.size() - 1, false);
    loop.IsBlank = !StepNestedLoops(loop.Members, 0, true);
    if (loop.IsBlank) SetBlank(loop);
    return true;
}

void TKarteiCandidateRows::SetBlank(TLoop& loop) {
    if (loop.Reader) loop.Reader->SetBlank();
    for (TLoop& member : loop.Members) SetBlank(member);
}

} // namespace kartei
