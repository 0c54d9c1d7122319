/*
 * Handles the column list and the value list of INSERT and UPDATE, which belong together by
 * position: UpdateValues[i] goes to UpdateFields[i]. For INSERT … SELECT, BuildInsertSelectValues
 * must first create the values. VerifyUpdateColumns then resolves the columns and makes sure that
 * the counts agree, which VerifyUpdateValues and PutUpdateValues rely on when they index both
 * lists.
 */
#include "engine/sql/query/UpdateColumns.h"

#include "engine/expression/ExprVerifier.h"
#include "engine/sql/query/ColumnValues.h"

#include <utility>

namespace kartei {

// The SELECT must be prepared, since its ResultCursor supplies the definitions. Hidden columns end
// the loop, so `number` is both the count of values and the column's position in the cursor.
void BuildInsertSelectValues(TKarteiQueryManager& query) {
    const TKarteiQueryManager& select = *query.SubQueries.front();
    int number = 0;
    for (const auto& item : select.ResultFields) {
        if (item->IsHidden) break;
        number++;
        auto value = std::make_unique<TKarteiUpdateValue>();
        value->ExpressionLiteral = item->ExpressionLiteral;
        value->ExpressionTokens =
            NewColumnToken(select.ResultCursor->GetFieldDefinition(number), number);
        // The position in the SELECT's text lets a later type error point to the selected
        // expression.
        value->ExpressionTokens->Line = item->ExpressionTokens->Line;
        value->ExpressionTokens->Column = item->ExpressionTokens->Column;
        query.UpdateValues.push_back(std::move(value));
    }
}

static void ExpandAllUpdateColumns(TKarteiQueryManager& query, const TKarteiExprToken& star) {
    for (TKarteiExprTokenPtr& column : AllColumnsOf(query.MasterSourceTable(), star)) {
        auto field = std::make_unique<TKarteiUpdateField>();
        field->CopyNames(*column);
        field->ExpressionLiteral = field->FieldName;
        // The number must be read before the next line moves the token away.
        field->FieldNum = column->FieldNumber;
        field->ExpressionTokens = std::move(column);
        query.UpdateFields.push_back(std::move(field));
    }
}

void VerifyUpdateColumns(const TKarteiQuerySources& sources) {
    TKarteiQueryManager& query = sources.Query;
    const TKarteiExprVerifier& verifier = query.PrepareVerifier();
    // The old list is taken out and the new one is built in the same order, so that a star can be
    // replaced by several fields at its place.
    for (auto& field : std::exchange(query.UpdateFields, {})) {
        TKarteiExprToken& column = *field->ExpressionTokens;
        const bool isStar = field->FieldName == "*";
        const TKarteiSourceTable* table =
            sources.FindSourceField(field->AliasName, field->FieldName);
        if (!table || (isStar && query.QueryType != sqInsert))
            verifier.ExpectedTokenTypesError(column, {etFIELD});
        // The search covers all sources, so a column of a joined table is found as well, but it
        // can't be assigned.
        if (table != &query.MasterSourceTable())
            verifier.GeneralError(
                column, "Only columns from the table being updated can be assigned a value");
        if (isStar) {
            // The fields made from a star already have their numbers and need no resolving. The
            // star's own field is dropped.
            ExpandAllUpdateColumns(query, column);
            continue;
        }
        sources.ResolveQueryField(column);
        field->FieldNum = column.FieldNumber;
        query.UpdateFields.push_back(std::move(field));
    }

    // This count comes after the expansion, so a star counts as all its columns.
    const std::size_t columns = query.UpdateFields.size(), values = query.UpdateValues.size();
    // The error points to the first column without a value, or else to the last column. With 3
    // columns and 2 values the index is 2; with 2 columns and 3 values it is 1.
    if (columns != values)
        verifier.GeneralError(*query.UpdateFields[std::min(values, columns - 1)]->ExpressionTokens,
                              "The number of columns must match match the number of values");
}

void VerifyUpdateValues(const TKarteiQuerySources& sources, bool setupParameters) {
    TKarteiQueryManager& query = sources.Query;
    TKarteiExprVerifier& verifier = sources.PrepareVerifier();
    // An INSERT's values can't contain columns: the new record has no values yet.
    if (query.QueryType == sqInsert)
        verifier.OnVerifyField = [](TKarteiExprToken&) { return false; };
    // The values of INSERT … SELECT are columns of the SELECT's result. VerifyExpression must skip
    // them, because OnVerifyField above rejects every column in an INSERT.
    const bool isSelected = query.QueryType == sqInsert && !query.SubQueries.empty();
    for (std::size_t i = 0; i < query.UpdateValues.size(); i++) {
        TKarteiExprToken& column = *query.UpdateFields[i]->ExpressionTokens;
        TKarteiExprTokenPtr& value = query.UpdateValues[i]->ExpressionTokens;
        if (!isSelected) verifier.VerifyExpression(value, false, true, setupParameters);
        // Only a value that is nothing but a parameter takes the column's type here. A parameter
        // inside a larger expression is left to VerifyExpression.
        if (setupParameters && value->IsParameter)
            value->CopyAttributes(column);
        else
            verifier.VerifyDateTimeLiteral(column, *value);
        verifier.CheckArgumentTypes(column, *value, true, false);
    }
}

void PutUpdateValues(const TKarteiQuerySources& sources, std::uint8_t* record,
                     const TKarteiEvaluateFieldEvent& onField) {
    const TKarteiQueryManager& query = sources.Query;
    TKarteiCursor& cursor = query.MasterSourceTable().Cursor();
    for (std::size_t i = 0; i < query.UpdateValues.size(); i++) {
        const TKarteiUpdateField& field = *query.UpdateFields[i];
        const TKarteiUpdateValue& value = *query.UpdateValues[i];
        // The result is stored in the value's own token, from which PutColumnValue then writes it
        // to the record. Each execution overwrites the previous result.
        EvaluateExprTokens(*value.ExpressionTokens, record, sources.LocaleID(), onField);
        if (PutColumnValue(cursor, field.FieldNum, record, *value.ExpressionTokens,
                           sources.LocaleID()))
            continue;
        query.ExecuteError("Internal error: type mismatch between column " +
                           cursor.GetPhysicalFieldDefinition(field.FieldNum).FieldName.Str() +
                           " and constant value " + value.ExpressionLiteral + " in " +
                           (query.QueryType == sqInsert ? "INSERT" : "UPDATE") + " statement");
    }
}

} // namespace kartei
