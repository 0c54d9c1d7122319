/*
 * Prepares and executes a SELECT. Preparation verifies the query and decides once between a live
 * result, which is the source table's own cursor with a filter and a field mapping, and a canned
 * one, which is a separate table. It also fixes the row kind, the driver table and the index to
 * read by, and each execution relies on these. Execution resets the sources, then either sorts and
 * filters the live cursor or fills the table again. In both cases, FQuery.ResultCursor delivers
 * the rows.
 */
#include "engine/sql/query/Select.h"

#include "engine/maintenance/TableWork.h"
#include "engine/sql/query/ResultClauses.h"
#include "engine/sql/query/ResultRows.h"
#include "engine/sql/query/SetOperations.h"
#include "engine/sql/query/WhereConditions.h"

#include <algorithm>

namespace kartei {

// Preparing

void TKarteiSelect::Prepare() {
    // Needs no source tables, so none are opened and FDriver isn't set. Code shared with this row
    // kind must allow for that.
    if (FQuery.IdentityOnly) {
        FRowKind = rkIdentityRow;
        return CreateResultTable();
    }
    FSources.OpenSourceTables();
    FColumns = VerifyResultColumns(FSources);
    if (FQuery.HavingExpressionTokens && FQuery.GroupByFields.empty())
        FQuery.PrepareVerifier().GeneralError(
            *FQuery.HavingExpressionTokens,
            "A GROUP BY clause must exist in order to use the HAVING clause");
    // Has to wait for the verified columns, because an aggregate among them decides the kind. The
    // choice between live and canned depends on it in turn.
    FRowKind = ResultRowKind();
    VerifyOrderByColumns(FQuery, FColumns);
    FSources.VerifyConditions(true);
    // The driver is the table read first, so only its indexes can deliver rows in the order of
    // ORDER BY.
    FDriver = &TKarteiJoinTree(FSources).DeclaredDriver();
    FOrderByIndexPos = FindOrderByIndex(FSources, FColumns, *FDriver);
    CanUseLiveResult() ? PrepareLiveResult() : PrepareCannedResult();
}

// Groups are always distinct, so DISTINCT has no effect on them.
TKarteiResultRowKind TKarteiSelect::ResultRowKind() const {
    if (!FQuery.GroupByFields.empty()) return rkGroupedRows;
    // Comes before the test for DISTINCT, because a single row is distinct anyway: SELECT DISTINCT
    // COUNT(*) gives rkSingleRow.
    if (std::ranges::any_of(FColumns, &TKarteiResultColumn::IsAggregate)) return rkSingleRow;
    return FQuery.DistinctResult ? rkDistinctRows : rkPlainRows;
}

// A live result shows the records of one table through a filter and an index. So anything that
// combines, drops or computes rows beyond that needs a table, and so does an ORDER BY that no
// index of the driver satisfies.
bool TKarteiSelect::CanUseLiveResult() const {
    if (!FQuery.WantLiveResult || !FQuery.ResultTableName.empty() || FRowKind != rkPlainRows ||
        FQuery.JoinedResult || FQuery.TopRows >= 0 || !FQuery.MergeQueries.empty() ||
        !FQuery.SubQueries.empty() || (!FQuery.OrderByFields.empty() && !FOrderByIndexPos))
        return false;
    // A live result can only compare texts by the table's locale.
    const bool isOtherLocale = FDriver->Cursor().LocaleID() != FSources.LocaleID();
    const TKarteiExprToken* const where = FQuery.WhereExpressionTokens.get();
    if (isOtherLocale && FQuery.SubSelectType == stSubSelect) return false;
    // The filter must select the same rows as the query would, otherwise the condition has to be
    // evaluated row by row into a table.
    if (where && !FilterComparesLikeQuery(FSources, *FDriver, *where)) return false;
    const auto needsTable = [&](const TKarteiResultColumn& column) {
        return column.Item.IsExpression && (isOtherLocale || column.Field.DataType == dtBlob ||
                                            FQuery.SubSelectType == stSubSelect);
    };
    // A live result changes with its table. So it can't be used inside an INSERT, UPDATE or DELETE
    // of the same table.
    const TKarteiQueryManager* const parent = FQuery.ParentQuery;
    // For example, INSERT INTO T SELECT * FROM T could meet its own new rows if the SELECT were
    // live.
    const bool readsTarget = parent && IsDataChange(parent->QueryType) &&
                             parent->MasterSourceTable().Location.IsSameTable(FDriver->Location);
    return std::ranges::none_of(FColumns, needsTable) && !readsTarget;
}

void TKarteiSelect::PrepareLiveResult() {
    FQuery.LiveResult = FQuery.InPlaceResult = true;
    const bool isSet = FQuery.SubSelectType == stSubSelect || FQuery.MergeType != mtNone;
    // The order of rows doesn't matter in a subselect's set or in an operand of a set operation,
    // so natural order will do. Otherwise the primary index is the default. From here on
    // FOrderByIndexPos has a value, which SortAndFilterLiveResult() dereferences without a check.
    FOrderByIndexPos = isSet ? NaturalOrderPos : FOrderByIndexPos.value_or(PrimaryIndexPos);
    FSources.OpenExtraTables();
    TKarteiCursor& cursor = FDriver->Cursor();
    // Only the outermost query's cursor is a result set; that of a subquery or operand with a
    // parent isn't.
    cursor.ResultSet = !FQuery.ParentQuery;
    SetLiveResultFieldMapping(FColumns, cursor);
    cursor.SetIndexPos(*FOrderByIndexPos);
    FQuery.ResultCursor = &cursor;
}

// Leaves FOrderByIndexPos set only for plain or distinct rows with TOP. GenerateRows() takes its
// presence as a sign that the rows arrive in the order of the result.
void TKarteiSelect::PrepareCannedResult() {
    // The result table sorts the rows itself. Reading them in order only helps TOP, which can then
    // stop early.
    if (FQuery.TopRows < 0 || (FRowKind != rkPlainRows && FRowKind != rkDistinctRows))
        FOrderByIndexPos.reset();
    FSimpleFunctionIndexPos = FindMinMaxOrCountIndex();
    if (FQuery.HavingExpressionTokens) VerifyHavingCondition(FSources, FColumns);
    if (FRowKind == rkGroupedRows) VerifyGroupByColumns(FQuery, FColumns);
    if (FRowKind == rkDistinctRows) VerifyDistinctColumns(FQuery, FColumns);
    FSources.OpenExtraTables();
    CreateResultTable(); // last, because it replaces the table after INTO
}

// For MIN and MAX, the index must begin with their column.
std::optional<int> TKarteiSelect::FindMinMaxOrCountIndex() const {
    // Returns the index with which the single result row can be found without aggregating each
    // record, or nothing if that isn't possible. The locales must match, because MIN and MAX take
    // their value from the order of the index.
    const TKarteiCursor& cursor = FDriver->Cursor();
    if (FRowKind != rkSingleRow || FColumns.size() != 1 || FQuery.JoinedResult ||
        !FQuery.SubQueries.empty() || cursor.LocaleID() != FSources.LocaleID())
        return {};
    const TKarteiResultField& item = FColumns.front().Item;
    // Counting needs no order and has no field to find an index for, so it is settled before the
    // index search.
    if (FColumns.front().CountsAll()) return NaturalOrderPos;
    if (item.IsExpression || (item.CalculationType != rcMin && item.CalculationType != rcMax))
        return {};
    return cursor.IndexAvailableForFields({&item.FieldNum, 1}, false, false);
}

void TKarteiSelect::CreateResultTable() {
    // Also sets CountNum and SumNum in FColumns, so this must happen before rows are aggregated.
    // FDriver may be null here, for an identity row.
    FTable.emplace(FQuery, BuildResultDefinition(FSources, FColumns, FRowKind, FDriver));
}

// Executing

bool TKarteiSelect::Execute() {
    // The filter holds values of the previous execution's result, so the next call of
    // BuildSubSelectFilter() must build it anew.
    FSubSelectFilter.reset();
    // Conditions were verified with the parameter values of that time. If parameters are treated
    // as constants, they are verified again for the current values.
    if (!FQuery.Statement.ConstantParameters().empty()) FSources.VerifyConditions(false);
    FSources.ResetSourceTables();
    FSources.RefreshExtraTables();
    bool isComplete = true;
    if (FQuery.LiveResult)
        SortAndFilterLiveResult();
    else
        isComplete = FillResultTable();
    FQuery.RowsAffected = FQuery.ResultCursor->RecordCount();
    return isComplete;
}

// Used where no candidate rows are checked against WHERE: for live results, and for MIN, MAX and
// COUNT(*) read straight from the cursor.
void TKarteiSelect::ApplyWhereAsFilter(bool planSaysOptimizedOnly) const {
    const TKarteiJoinTree tree(FSources);
    TKarteiWhereConditions(FSources, tree).ApplyAsFilter(planSaysOptimizedOnly);
}

void TKarteiSelect::SortAndFilterLiveResult() {
    AddLiveResultPlan();
    // The cursor is open to its reader between executions, so its index is set again before the
    // filter is applied.
    FDriver->Cursor().SetIndexPos(*FOrderByIndexPos);
    ApplyWhereAsFilter(false);
    FDriver->Cursor().SetToBegin();
}

// Returns false if the query was cancelled. Even after an error, the cursor shows the rows so far.
bool TKarteiSelect::FillResultTable() {
    AddCannedResultPlan();
    FTable->Start();
    TKarteiScopeGuard finish([&] { FTable->FinishAndRewind(); });
    TKarteiQueryProgress progress(FQuery.Statement);
    GenerateRows(progress);
    const bool isComplete = !progress.Cancelled();
    // An identity row reads no table and has no driver, so there is no progress to finish.
    if (isComplete && FDriver) progress.Finish();
    // Works on the rows this SELECT has just stored, and must come before the cursor is rewound
    // for reading. TOP is left to this step if there are set operations.
    MergeResultSets(FQuery, *FTable);
    finish.Run();
    return isComplete;
}

void TKarteiSelect::GenerateRows(TKarteiQueryProgress& progress) {
    TKarteiResultRows result(FSources, FColumns, *FTable, progress);
    // Must return before the lines below, which use FDriver.
    if (FRowKind == rkIdentityRow) return result.GenerateIdentityRow();

    // Restores the driver's index when the function ends, also after an error.
    const auto index = FDriver->Cursor().KeepIndex();
    FDriver->Cursor().SetIndexPos(
        FSimpleFunctionIndexPos.value_or(FOrderByIndexPos.value_or(NaturalOrderPos)));
    if (FSimpleFunctionIndexPos) {
        ApplyWhereAsFilter(true);
        return result.GenerateMinMaxOrCountRow();
    }
    TKarteiCandidateRows rows(FSources, progress, FOrderByIndexPos.has_value());
    switch (FRowKind) {
    case rkSingleRow:
        return result.GenerateSingleGroupedRow(rows);
    case rkGroupedRows:
        return result.GenerateGroupedRows(rows);
    case rkDistinctRows:
        return result.GenerateDistinctRows(rows);
    default:
        // With TOP 10 and rows in order, reading stops after ten rows. Without the index, an ORDER
        // BY makes it read all candidates and keep the best ten.
        return result.GeneratePlainRows(rows, FOrderByIndexPos.has_value());
    }
}

// The result

bool TKarteiSelect::BuildSubSelectFilter(TKarteiExprToken& condition) {
    // Built on the first call of an execution and reused for the following ones, which only look
    // up their left operand. So `condition` must be the same one until the next Execute().
    if (!FSubSelectFilter) FSubSelectFilter.emplace(FQuery, condition);
    return FSubSelectFilter->HasValue(*condition.ArgumentExpTokens[0]);
}

void TKarteiSelect::SaveResultToTable(std::string_view newDatabaseName,
                                      std::string_view newTableName) {
    TKarteiCursor& cursor = *FQuery.ResultCursor;
    // Keeps the old handler before it is replaced below, and puts it back even if copying fails.
    TKarteiScopeGuard restore([&, before = cursor.OnProgress] { cursor.OnProgress = before; });
    cursor.OnProgress = FQuery.Statement.OnProgress;
    CopyTable(cursor, newDatabaseName, newTableName, true, true);
}

} // namespace kartei
