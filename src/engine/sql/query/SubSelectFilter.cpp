/*
 * Answers whether a value occurs in the first column of a sub-select's result. The constructor
 * adds a single filter that compares this column with FValue. For each new value, LookUpValue
 * changes FValue, resets the filter and looks whether records remain, while HasValue remembers the
 * answers.
 */
#include "engine/sql/query/SubSelectFilter.h"

#include "engine/filter/CursorConditions.h"
#include "engine/filter/FilterPreparation.h"
#include "engine/sql/query/ColumnValues.h"
#include "engine/sql/query/PlanTexts.h"
#include "engine/sql/statement/LocalStatement.h"

namespace kartei {

TKarteiSubSelectFilter::TKarteiSubSelectFilter(const TKarteiQueryManager& subSelect,
                                               const TKarteiExprToken& condition)
    : FCursor(*subSelect.ResultCursor) {
    FValue.TokenType = etCONST;
    // FValue must be filled before RewriteSubSelectCondition, which copies it into the condition.
    FValue.CopyValue(*condition.ArgumentExpTokens[0]);
    FCursor.SetIndexPos(NaturalOrderPos); // its order doesn't matter
    FSubSelectFilterHandle =
        AddFilter(FCursor, RewriteSubSelectCondition(subSelect), {.UseExisting = true});

    TKarteiPlan& plan = subSelect.Statement.Plan;
    AddPlanSection(plan, "Sub-Query Execution");
    AddPlanExpression(plan, condition,
                      FilterEstimateText(ConditionFilter(FCursor, FSubSelectFilterHandle)));
}

// Returns the condition "result column = FValue".
TKarteiExprTokenPtr
TKarteiSubSelectFilter::RewriteSubSelectCondition(const TKarteiQueryManager& subSelect) {
    // A live result is the table's own cursor, so the column keeps its number there. If the
    // sub-select returns field 4 of its table, this gives 4 for a live result and 1 for a canned
    // one.
    const int fieldNum = subSelect.LiveResult ? subSelect.ResultFields.front()->FieldNum : 1;
    auto equality = std::make_unique<TKarteiExprToken>();
    equality->TokenType = etBINARY;
    equality->TokenOperator = eoEQ;
    equality->SetBooleanType();
    equality->LeftExpToken = NewColumnToken(FCursor.GetPhysicalFieldDefinition(fieldNum), fieldNum);
    equality->RightExpToken = std::make_unique<TKarteiExprToken>();
    equality->RightExpToken->Copy(FValue);
    // The condition refers to FValue by address, so later values reach the filter without a new
    // condition. This object must therefore stay in place while the filter is used.
    equality->RightExpToken->ParamExpToken = &FValue;
    // If the first value doesn't fit the column, prepare the filter with NULL. Otherwise it would
    // never use an index, not even for later values that fit.
    TKarteiExprToken probe;
    // The conversion is tried on a copy, so FValue stays as it is. A result other than 0 means
    // that the value doesn't fit.
    probe.CopyValue(FValue);
    if (ConvertConstantToFieldType(probe, *equality->LeftExpToken) != 0)
        equality->RightExpToken->CopyAttributes(FValue);
    return equality;
}

bool TKarteiSubSelectFilter::HasValue(const TKarteiExprToken& value) {
    const std::size_t maxAnswerCount = 100'000;
    // The type is part of the key, so equal bytes of different types don't share an answer.
    std::string key = {char(value.DataType), char(value.SubType), char(value.DataDecimals)};
    if (!value.IsNull) key.append(value.Value.Data(), value.DataSize());
    const auto known = FAnswers.find(key);
    if (known != FAnswers.end()) return known->second;
    // Starting over when the limit is reached bounds the memory. It costs only repeated lookups,
    // not correctness.
    if (FAnswers.size() == maxAnswerCount) FAnswers.clear();
    // The right side is evaluated first, so a lookup that throws leaves no entry behind.
    return FAnswers[key] = LookUpValue(value);
}

bool TKarteiSubSelectFilter::LookUpValue(const TKarteiExprToken& value) {
    FValue.CopyValue(value);
    // The condition's only changing part is FValue, so there is no record and no column value to
    // supply.
    const auto noColumns = [](const std::uint8_t*, TKarteiExprToken&) {};
    ResetFilter(FCursor, FSubSelectFilterHandle, nullptr, noColumns, FCursor.LocaleID(), false);
    return FCursor.RecordCount() > 0;
}

} // namespace kartei
