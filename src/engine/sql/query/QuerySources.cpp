/*
 * Binds a query's expressions to its tables, first by name while preparing and then by value while
 * executing. OpenSourceTables has to come first, because finding a column needs an open cursor.
 * ResolveQueryField stores the table and the field number in the column's token, and
 * GetSourceFieldValue later relies on both. Values come from one reader per source table, except
 * where the caller passes a record for the first table. ResetSourceTables puts the cursors and
 * readers into a known state before records are read.
 */
#include "engine/sql/query/QuerySources.h"

#include "engine/cursor/FieldExpressions.h"
#include "engine/sql/query/ColumnValues.h"
#include "engine/sql/query/PlanTexts.h"
#include "engine/sql/statement/LocalStatement.h"
#include "engine/support/text/TextRoutines.h"

namespace kartei {

TKarteiQuerySources::TKarteiQuerySources(TKarteiQueryManager& query)
    : Query(query), FOnField([this](const std::uint8_t* masterRecord, TKarteiExprToken& column) {
          GetSourceFieldValue(masterRecord, column);
      }) {}

// Preparing

void TKarteiQuerySources::OpenSourceTables() {
    for (const auto& table : Query.SourceTables) {
        // Reader() indexes FReaders by OutputOrder - 1, so the readers must be appended in the
        // order of the tables, one for each.
        table->Open(Query.WantLiveResult);
        FReaders.emplace_back(table->Cursor());
    }
    // The argument of value_or is evaluated even if the query has a locale, so the check for an
    // empty list is needed in both cases.
    FLocaleID = Query.TableOptions.LocaleID.value_or(
        FReaders.empty() ? 0 : Query.MasterSourceTable().Cursor().LocaleID());
}

void TKarteiQuerySources::OpenExtraTables() {
    for (const auto& table : Query.ExtraTables) table->Open(false);
}

TKarteiSourceTable* TKarteiQuerySources::FindSourceField(std::string_view aliasName,
                                                         std::string_view fieldName) const {
    for (const auto& table : Query.SourceTables) {
        if (!aliasName.empty() && !SameName(aliasName, table->AliasName)) continue;
        // Field numbers start at 1, and 0 means that the table has no such field.
        if (fieldName == "*" || table->Cursor().GetPhysicalFieldNumber(fieldName) != 0)
            return table.get();
    }
    return nullptr;
}

bool TKarteiQuerySources::ResolveQueryField(TKarteiExprToken& column) const {
    if (column.SourceObject != &Query) { // a sub-select, which has the type of its only column
        // The type is read from the sub-select's result, so its ResultCursor must exist before the
        // outer expression is verified.
        const auto& subSelect = static_cast<const TKarteiQueryManager&>(*column.SourceObject);
        CopyFieldType(column, subSelect.ResultCursor->GetFieldDefinition(1));
        return true;
    }
    TKarteiSourceTable* const table = FindSourceField(column.SourceAlias, column.FieldName);
    if (!table) return false;
    column.DataSource = table;
    column.SourceAlias = table->AliasName;
    column.FieldNumber =
        static_cast<std::uint16_t>(table->Cursor().GetPhysicalFieldNumber(column.FieldName));
    CopyFieldType(column, table->Cursor().GetPhysicalFieldDefinition(column.FieldNumber));
    return true;
}

TKarteiExprVerifier& TKarteiQuerySources::PrepareVerifier() const {
    TKarteiExprVerifier& verifier = Query.PrepareVerifier();
    verifier.OnVerifyField = [this](TKarteiExprToken& column) { return ResolveQueryField(column); };
    return verifier;
}

void TKarteiQuerySources::VerifyConditions(bool setupParameters) const {
    TKarteiExprVerifier& verifier = PrepareVerifier();
    const auto verify = [&](TKarteiExprTokenPtr& condition) {
        verifier.VerifyExpression(condition, true, true, setupParameters);
        // The condition as a whole must have a type that could stand to the left of AND.
        verifier.CheckTypes(*condition, *LeftOperandRule(eoAND), true);
    };
    for (const auto& join : Query.JoinExpressions) verify(join->JoinTokens);
    if (Query.WhereExpressionTokens) verify(Query.WhereExpressionTokens);
}

std::vector<TKarteiExprTokenPtr> AllColumnsOf(const TKarteiSourceTable& table,
                                              const TKarteiExprToken& star) {
    std::vector<TKarteiExprTokenPtr> columns;
    for (int i = 1; i <= table.Cursor().PhysicalFieldCount(); i++) {
        // Hidden fields are skipped but still counted: if field 2 of 3 is hidden, the tokens get
        // the numbers 1 and 3.
        const TKarteiFieldDefinition& field = table.Cursor().GetPhysicalFieldDefinition(i);
        if (field.Hidden) continue;
        TKarteiExprToken& column = *columns.emplace_back(NewColumnToken(field, i));
        column.SourceAlias = table.AliasName;
        // Without this, ResolveQueryField would take the column for a sub-select.
        column.SourceObject = &table.QueryManager;
        // An error in one of the columns is then reported at the position of the star.
        column.Line = star.Line;
        column.Column = star.Column;
    }
    return columns;
}

// Executing

void TKarteiQuerySources::ResetSourceTables() {
    for (const auto& table : Query.SourceTables) {
        TKarteiCursor& cursor = table->Cursor();
        cursor.ClearRange(); // the user of a live result may have set one
        cursor.SelectIndexPos(NaturalOrderPos);
        cursor.DropFilter(0);
        cursor.Refresh();
        Reader(*table).SetBlank();
    }
    // Comes after the refresh, so that the plan shows current row counts.
    AddTablesInvolvedPlan();
}

void TKarteiQuerySources::AddTablesInvolvedPlan() const {
    TKarteiPlan& plan = Query.Statement.Plan;
    AddPlanSection(plan, "Tables Involved");
    for (const auto& table : Query.SourceTables) {
        plan.AddPlanLine(table->TableName() + " (" + table->AliasName + ") table opened " +
                         (table->Exclusive ? "exclusive" : "shared") + ", has " +
                         std::to_string(table->Cursor().TotalRecordCount()) + " rows");
    }
    plan.AddPlanLine();
}

void TKarteiQuerySources::RefreshExtraTables() const {
    for (const auto& table : Query.ExtraTables) {
        if (!table->IsOpen())
            Query.ExecuteError("Illegal use of LASTAUTOINC() or IDENT_CURRENT() functions");
        table->Cursor().Refresh();
    }
}

void TKarteiQuerySources::GetSourceFieldValue(const std::uint8_t* masterRecord,
                                              TKarteiExprToken& column) {
    const TKarteiSourceTable& table = *SourceTableOf(column);
    // Table objects are compared, not names. If a table is joined to itself, only its first
    // occurrence takes the value from masterRecord.
    if (masterRecord && &table == &Query.MasterSourceTable())
        ReadFieldIntoToken(table.Cursor(), fnStored, masterRecord, column);
    else
        Reader(table).SupplyValue(column, fnStored);
}

} // namespace kartei
