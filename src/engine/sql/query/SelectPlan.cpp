/*
 * Writes the part of the statement's plan that explains how the result of a SELECT is made.
 * AddLiveResultPlan and AddCannedResultPlan each start the section and leave the details to the
 * other methods, and both can end in AddDriverOrderPlan. The code only reports decisions already
 * stored in FRowKind, FOrderByIndexPos and FTable, so these must be final before the plan is
 * written.
 */
#include "engine/sql/query/Select.h"

#include "engine/sql/query/PlanTexts.h"

namespace kartei {

static const char* const SectionTitle = "Result Set Generation";
static const char* const AnyRows = "Result set will consist of one or more rows";

// Adds a line for each column of the index.
static void AddKeyPlan(TKarteiPlan& plan, const TKarteiCursor& cursor, int indexPos,
                       bool withDirection) {
    const TKarteiIndexDefinition& index = cursor.GetIndexDefinition(indexPos);
    // The record ID ends the list, as it isn't a column to show. With the key fields 3, 1 and
    // RecordIDFieldNum, only the names of fields 3 and 1 are added.
    for (int i = 0; i < index.KeyFieldCount && index.KeyFields[i] != RecordIDFieldNum; i++) {
        const char* const direction = index.KeyDescendingFields[i] ? " DESC" : " ASC";
        plan.AddPlanLine(cursor.GetFieldDefinition(index.KeyFields[i]).FieldName.Str() +
                         (withDirection ? direction : ""));
    }
    plan.AddPlanLine();
}

void TKarteiSelect::AddLiveResultPlan() const {
    TKarteiPlan& plan = FQuery.Statement.Plan;
    AddPlanSection(plan, SectionTitle);
    AddPlanParagraph(plan, "Result set will be live");
    AddPlanParagraph(plan, AnyRows);
    AddDriverOrderPlan();
}

void TKarteiSelect::AddCannedResultPlan() const {
    TKarteiPlan& plan = FQuery.Statement.Plan;
    AddPlanSection(plan, SectionTitle);
    AddPlanParagraph(plan, "Result set will be canned");
    AddRowKindPlan();
    AddOrderPlan();
    if (!FQuery.MergeQueries.empty())
        AddPlanParagraph(plan, "Result set will be merged with another result set by the UNION, "
                               "INTERSECT, or EXCEPT operations, and any distinct merging will use "
                               "a temporary index");
}

void TKarteiSelect::AddRowKindPlan() const {
    TKarteiPlan& plan = FQuery.Statement.Plan;
    switch (FRowKind) {
    case rkSingleRow:
        return AddPlanParagraph(plan, "Result set will consist of one grouped row");
    case rkGroupedRows:
        AddPlanParagraph(plan, "Result set will consist of one or more grouped rows");
        AddPlanParagraph(
            plan, "Result set will be grouped by the following column(s) using a temporary index:");
        // FTable must already exist with its grouping index. The directions are left out because
        // grouping only needs equal keys to be next to each other.
        AddKeyPlan(plan, FTable->Cursor, ResultIndexPos, false);
        if (FQuery.HavingExpressionTokens)
            AddPlanExpression(plan, *FQuery.HavingExpressionTokens,
                              "will be applied to each grouped row in the result set after the "
                              "result set is generated");
        return;
    case rkDistinctRows:
        AddPlanParagraph(plan, "Result set will consist of one or more distinct rows");
        return AddPlanParagraph(plan, "Duplicate result set rows will be removed using a temporary "
                                      "index on all of the result set columns");
    default:
        return AddPlanParagraph(plan, AnyRows);
    }
}

// The first case that applies wins: the order in which the driver is read, then a temporary index
// for ORDER BY, then the grouping index. Plain or distinct rows with neither of the first two get
// no line about their order.
void TKarteiSelect::AddOrderPlan() const {
    TKarteiPlan& plan = FQuery.Statement.Plan;
    if (FOrderByIndexPos) {
        AddDriverOrderPlan();
    } else if (!FQuery.OrderByFields.empty()) {
        AddPlanParagraph(
            plan, std::string("Result set will be ordered by the following column(s) using a ") +
                      (FQuery.OrderByCaseInsensitive ? "case-insensitive" : "case-sensitive") +
                      " temporary index:");
        // The ORDER BY columns are the key of the result table's primary index, not of the index
        // at ResultIndexPos that AddRowKindPlan lists.
        AddKeyPlan(plan, FTable->Cursor, PrimaryIndexPos, true);
    } else if (FRowKind == rkGroupedRows) {
        AddPlanParagraph(
            plan, "Result set will be ordered by the temporary index created for the grouping");
    }
}

// Doesn't test FOrderByIndexPos or FDriver, so both must be set. AddOrderPlan checks the position
// before the call, and a live result always has one.
void TKarteiSelect::AddDriverOrderPlan() const {
    const int pos = *FOrderByIndexPos;
    // The natural order must be ruled out first, as it has no index definition to take a name
    // from.
    const std::string order = pos == NaturalOrderPos ? "in physical record order"
                              : pos == PrimaryIndexPos
                                  ? "ordered by the primary index"
                                  : "ordered by the secondary index " +
                                        FDriver->Cursor().GetIndexDefinition(pos).IndexName.Str();
    AddPlanParagraph(FQuery.Statement.Plan,
                     "Result set will be " + order + " for the table " + FDriver->TableName());
}

} // namespace kartei
