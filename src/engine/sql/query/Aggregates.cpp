/*
 * Computes the aggregate columns of a grouped result, one row at a time. A group row is started,
 * each source row is accumulated into it, and finishing turns sums and counts into averages and
 * deviations. The intermediate values live in fields of the group row itself, so the object holds
 * no state per group, only tokens that it reuses as scratch space. Running sums are added
 * separately, in a row of totals that the caller keeps. Expressions over aggregates come after the
 * columns they read, and are calculated again after the running sums.
 */
#include "engine/sql/query/Aggregates.h"

#include "engine/cursor/FieldExpressions.h"
#include "engine/expression/ExprEvaluator.h"
#include "engine/expression/ValueConversions.h"
#include "engine/sql/query/ColumnValues.h"
#include "engine/support/Decimals.h"

#include <algorithm>
#include <cmath>

namespace kartei {

TKarteiAggregates::TKarteiAggregates(const TKarteiQuerySources& sources,
                                     const TKarteiResultColumns& columns, TKarteiResultTable& table)
    : FSources(sources), FTable(table), FCursor(table.Cursor) {
    // Only pointers are kept, so the columns must outlive this object and must not move.
    for (const TKarteiResultColumn& column : columns) {
        if (column.IsAggregate()) FAggregates.push_back(&column);
        if (column.Item.IsAggregateExpression) FExpressions.push_back(&column);
    }
    FComparison.SetBooleanType();
}

// Fields

template <class T>
T TKarteiAggregates::Get(const TRow& row, int fieldNum) const {
    // Begins at zero, so that Add has a defined starting value even if the read leaves the
    // variable untouched.
    T value{};
    FCursor.GetPhysicalField(fieldNum, row.data(), &value);
    return value;
}

template <class T>
void TKarteiAggregates::Put(TRow& row, int fieldNum, const T& value) {
    // Passes a bare address, so T must have exactly the type in which the field is stored.
    FCursor.PutPhysicalField(fieldNum, row.data(), &value);
}

// Integers must be unsigned, so that they wrap around as in expressions.
template <class T>
void TKarteiAggregates::Add(TRow& row, int fieldNum, T value) {
    Put<T>(row, fieldNum, Get<T>(row, fieldNum) + value);
}

// The returned token is valid until the next call.
const TKarteiExprToken& TKarteiAggregates::ValueOf(const TKarteiResultColumn& column,
                                                   const TRow& group) {
    FStored.FieldNumber = column.Field.FieldNum;
    CopyFieldType(FStored, column.Field);
    ReadFieldIntoToken(FCursor, fnStored, group.data(), FStored);
    return FStored;
}

// Adding rows to groups

void TKarteiAggregates::StartGroupRow(TRow& group) {
    // A count must be 0, not null, if no value is ever counted. The other aggregates get no
    // starting value here.
    for (const TKarteiResultColumn* column : FAggregates)
        if (column->Item.CalculationType == rcCount)
            Put<std::int32_t>(group, column->ResultNum(), 0);
}

void TKarteiAggregates::AccumulateGroupRow(TRow& group) {
    for (const TKarteiResultColumn* column : FAggregates) {
        TKarteiExprToken& value = column->Value();
        // A column that counts all rows skips the evaluation and includes rows with nulls. For the
        // others, an empty text is passed over like a null: of 'x', '' and null, COUNT(A) counts
        // one.
        if (!column->CountsAll()) {
            FSources.EvaluateSourceExpression(value);
            if (value.IsNull || (IsTextValue(value) && value.Value.Text().empty())) continue;
        }
        AccumulateAggregate(*column, group, value);
    }
}

void TKarteiAggregates::AccumulateAggregate(const TKarteiResultColumn& column, TRow& group,
                                            const TKarteiExprToken& value) {
    // Counts only the values that were not passed over, which is the divisor that finishing needs.
    // The number 0 means that the column has no count field.
    if (column.CountNum != 0) Add<std::uint32_t>(group, column.CountNum, 1);
    switch (column.Item.CalculationType) {
    case rcCount:
        return Add<std::uint32_t>(group, column.ResultNum(), 1);
    case rcMin:
    case rcMax:
        return KeepExtreme(column, group, value);
    case rcList:
        return AppendToList(column, group, ValueAsBlobContent(value));
    // For the values 2, 4 and 6, SumNum ends at 12 and the result column at 4 + 16 + 36 = 56.
    // FinishDeviation replaces the latter.
    case rcStdDev: { // the column holds the sum of the squares
        const double number = GetFloatFromBuffer(value.DataType, value.Value.Data());
        Add(group, column.SumNum, number);
        return Add(group, column.ResultNum(), number * number);
    }
    default:
        // Handles sums, running sums and averages. Where there is no separate sum field, the
        // result column holds the sum itself, and FinishAverage later divides it in place.
        return AddValue(group, column.SumNum != 0 ? column.SumNum : column.ResultNum(), value);
    }
}

// The value must be an integer, a date or a time.
static std::int64_t WholeOf(const TKarteiExprToken& value) {
    if (value.DataType == dtLargeInt) return value.Value.Get<std::int64_t>();
    if (value.DataType == dtDate || value.DataType == dtTime)
        return value.Value.Get<std::int32_t>();
    return GetIntegerFromBuffer(value.DataType, value.Value.Data());
}

// The field must have the value's type or a larger integer type.
void TKarteiAggregates::AddValue(TRow& row, int fieldNum, const TKarteiExprToken& value) {
    const TKarteiFieldDefinition& field = FCursor.GetPhysicalFieldDefinition(fieldNum);
    // The field's type decides, not the value's, so a small integer can be added to a 64-bit sum.
    switch (field.DataType) {
    case dtInteger:
        // The conversion keeps the sum right for negative values: 5 + (-1) is computed as 5 +
        // 4294967295 and wraps around to 4.
        return Add(row, fieldNum, static_cast<std::uint32_t>(WholeOf(value)));
    case dtLargeInt:
        return Add(row, fieldNum, static_cast<std::uint64_t>(WholeOf(value)));
    // Adds in whole currency units, unsigned for the same wrap-around. The value must be a BCD
    // too, since its bytes are read as one. The sum is stored with the decimals of the field.
    case dtBcd: {
        const std::uint64_t sum =
            static_cast<std::uint64_t>(BcdToCurrency(Get<TKarteiBcd>(row, fieldNum))) +
            static_cast<std::uint64_t>(BcdToCurrency(value.Value.Get<TKarteiBcd>()));
        return Put(row, fieldNum,
                   CurrencyToBcd(field.DataDecimals, static_cast<TKarteiCurrency>(sum)));
    }
    default:
        return Add(row, fieldNum, value.Value.Get<double>());
    }
}

void TKarteiAggregates::KeepExtreme(const TKarteiResultColumn& column, TRow& group,
                                    const TKarteiExprToken& value) {
    // A null means that the group has no value yet, so the first one is stored without a
    // comparison.
    const TKarteiExprToken& kept = ValueOf(column, group);
    if (!kept.IsNull) {
        // The new value is the left operand. For MIN with 5 kept, 3 < 5 is true and 3 replaces it.
        // The comparison is strict, so of equal values the earlier one stays.
        EvaluateBinaryOperator(column.Item.CalculationType == rcMin ? eoLT : eoGT, value, kept,
                               FComparison, FSources.LocaleID());
        if (!IsTrue(FComparison)) return;
    }
    FTable.PutValue(group, column.ResultNum(), value);
}

void TKarteiAggregates::AppendToList(const TKarteiResultColumn& column, TRow& group,
                                     std::string_view text) {
    const int number = column.ResultNum();
    const int size = FCursor.OpenBlob(number, group.data(), bmReadWrite, fnStored, true);
    // The separator goes in front of each value except the first. With "a" stored and "b" added,
    // ",b" is written at offset 1, without rewriting the existing text.
    const std::string added = (size > 0 ? column.Item.ListSeparator : "") + std::string(text);
    FCursor.PutBlob(number, group.data(), size, added.data(), static_cast<int>(added.size()),
                    fnStored);
}

// Finishing the groups

bool TKarteiAggregates::NeedsFinishing() const {
    // A count field other than 0 marks an average or a deviation, whose stored sums aren't results
    // yet.
    return !FExpressions.empty() ||
           std::ranges::any_of(FAggregates, &TKarteiResultColumn::CountNum);
}

void TKarteiAggregates::FinishGroupRow(TRow& group) {
    for (const TKarteiResultColumn* column : FAggregates) {
        // A count of 0 means that the group had no values. Its columns stay as they are, and no
        // division by zero can occur.
        if (column->CountNum == 0 || Get<std::int32_t>(group, column->CountNum) == 0) continue;
        if (column->Item.CalculationType == rcAvg)
            FinishAverage(*column, group);
        else
            FinishDeviation(*column, group);
    }
    // Must come last, because these expressions read the columns finished above. It also runs for
    // groups without values.
    CalculateAggregateExpressions(group);
}

void TKarteiAggregates::FinishAverage(const TKarteiResultColumn& column, TRow& group) {
    const int number = column.ResultNum();
    const auto count = Get<std::int32_t>(group, column.CountNum);
    // A separate sum field holds 64 bits, so that the sum of many 32-bit integers has room.
    // Integer averages drop the fraction: 7 / 2 gives 3, and -7 / 2 gives -3.
    if (column.SumNum != 0) {
        Put(group, number,
            static_cast<std::int32_t>(Get<std::int64_t>(group, column.SumNum) / count));
    } else if (column.Field.DataType == dtLargeInt) {
        Put(group, number, Get<std::int64_t>(group, number) / count);
    } else if (column.Field.DataType == dtBcd) {
        // Divides in currency units and rounds to a whole unit, where the integer branches
        // truncate: 11 units over 4 values give 2.75, stored as 3.
        const long double sum = BcdToCurrency(Get<TKarteiBcd>(group, number));
        const int decimals = FCursor.GetPhysicalFieldDefinition(number).DataDecimals;
        Put(group, number, CurrencyToBcd(decimals, std::llrint(sum / count)));
    } else {
        Put(group, number, Get<double>(group, number) / count);
    }
}

// Computes the standard deviation of a sample. If all values are equal, it is 0, but `spread` may
// be negative by rounding.
void TKarteiAggregates::FinishDeviation(const TKarteiResultColumn& column, TRow& group) {
    const auto count = Get<std::int32_t>(group, column.CountNum);
    const auto sum = Get<double>(group, column.SumNum);
    // With 2, 4 and 6, the squares add up to 56 and the sum is 12, so this is 56 - 144 / 3 = 8.
    // The result is then the root of 8 / 2, which is 2.
    const double spread = Get<double>(group, column.ResultNum()) - sum * sum / count;
    // The test of the count also keeps a single value from dividing by zero. Its deviation is 0.
    Put(group, column.ResultNum(), count > 1 && spread > 0 ? std::sqrt(spread / (count - 1)) : 0.0);
}

void TKarteiAggregates::CalculateAggregateExpressions(TRow& group) {
    // The result is computed in the column's own token and then stored in the group row, where the
    // next expression or the reader of the row finds it.
    for (const TKarteiResultColumn* column : FExpressions) {
        FTable.EvaluateResultExpression(column->Value(), group);
        FTable.PutValue(group, column->ResultNum(), column->Value());
    }
}

static bool IsRunSum(const TKarteiResultColumn* column) {
    return column->Item.CalculationType == rcRunSum;
}

bool TKarteiAggregates::HasRunSums() const {
    return std::ranges::any_of(FAggregates, IsRunSum);
}

void TKarteiAggregates::AddRunningSums(TRow& group, TRow& totals) {
    // `totals` must be the same row for all groups, and the groups must come in result order. Sums
    // of 10, 20 and 5 become 10, 30 and 35.
    for (const TKarteiResultColumn* column : FAggregates) {
        if (!IsRunSum(column)) continue;
        const TKarteiExprToken& sum = ValueOf(*column, group);
        // A null sum adds nothing, but the group still gets the total so far: 10, null and 5
        // become 10, 10 and 15. `sum` must be used up here, because the next call of ValueOf
        // overwrites the same token.
        if (!sum.IsNull) AddValue(totals, column->ResultNum(), sum);
        FTable.PutValue(group, column->ResultNum(), ValueOf(*column, totals));
    }
    // An expression may contain a running sum, which has just changed, so a value calculated by
    // FinishGroupRow would be out of date.
    CalculateAggregateExpressions(group);
}

} // namespace kartei
