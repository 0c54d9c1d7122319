// Computes the operators of expressions, by the data types of their operands.
#include "engine/expression/Evaluation.h"

#include "engine/expression/ValueConversions.h"
#include "engine/support/DateTime.h"
#include "engine/support/Decimals.h"
#include "engine/support/text/LocaleText.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>
#include <cmath>
#include <compare>

namespace kartei {

namespace {

// Data types that operators treat alike.
enum TGroup {
    gInteger, // SmallInt, Integer, Word
    gLargeInt,
    gFloat,
    gBcd,
    gDate,
    gTime,
    gTimestamp,
    gText, // String, BLOB
    gBoolean,
    gBytes,
    gOther
};

constexpr TGroup GroupOf(int dataType) {
    switch (dataType) {
    case dtSmallInt:
    case dtInteger:
    case dtWord:
        return gInteger;
    case dtLargeInt:
        return gLargeInt;
    case dtFloat:
        return gFloat;
    case dtBcd:
        return gBcd;
    case dtDate:
        return gDate;
    case dtTime:
        return gTime;
    case dtTimestamp:
        return gTimestamp;
    case dtString:
    case dtBlob:
        return gText;
    case dtBoolean:
        return gBoolean;
    case dtBytes:
    case dtVarBytes:
        return gBytes;
    default:
        return gOther;
    }
}

constexpr bool IsWhole(TGroup group) {
    return group == gInteger || group == gLargeInt;
}

// Returns the value of a whole number, Boolean, date or time.
std::int64_t WholeOf(const TKarteiExprToken& token) {
    switch (token.DataType) {
    case dtLargeInt:
        return token.Value.Get<std::int64_t>();
    case dtDate:
    case dtTime:
        return token.Value.Get<std::int32_t>();
    case dtBoolean:
        return token.Value.Get<std::uint16_t>() != 0;
    default:
        return GetIntegerFromBuffer(token.DataType, token.Value.Data());
    }
}

TKarteiCurrency CurrencyOf(const TKarteiExprToken& token) {
    return BcdToCurrency(token.Value.Get<TKarteiBcd>());
}

double TimestampOf(const TKarteiExprToken& token) {
    return token.DataType == dtDate ? static_cast<double>(WholeOf(token) * MSecsPerDay)
                                    : token.Value.Get<double>();
}

void PutBoolean(TKarteiExprToken& result, bool value) {
    result.Value.Put<std::uint16_t>(value);
}

// Stores a currency value, in ten-thousandths, as BCD. A value out of range becomes the nearest
// limit.
void PutCurrency(TKarteiExprToken& result, long double tenThousandths, int decimals) {
    constexpr long double end = 9223372036854775808.0L; // 2^63
    const long double rounded = std::nearbyint(tenThousandths);
    const TKarteiCurrency currency = rounded >= end    ? INT64_MAX
                                     : rounded >= -end ? static_cast<TKarteiCurrency>(rounded)
                                                       : INT64_MIN;
    result.Value.Put<TKarteiBcd>(CurrencyToBcd(decimals, currency));
}

// ---- comparisons ----

bool Holds(TKarteiExprOperator op, std::partial_ordering order) {
    switch (op) {
    case eoEQ:
        return order == 0;
    case eoNE:
        return order != 0;
    case eoGT:
        return order > 0;
    case eoLT:
        return order < 0;
    case eoGE:
        return order >= 0;
    default:
        return order <= 0;
    }
}

std::partial_ordering CompareBcdWithWhole(TKarteiCurrency a, std::int64_t b) {
    const std::int64_t whole = a / CurrencyUnit;
    return whole == b ? a % CurrencyUnit <=> 0 : whole <=> b;
}

std::partial_ordering CompareNumbers(const TKarteiExprToken& left, TGroup leftGroup,
                                     const TKarteiExprToken& right, TGroup rightGroup) {
    if (IsWhole(leftGroup) && IsWhole(rightGroup)) return WholeOf(left) <=> WholeOf(right);
    if (leftGroup == gBcd && rightGroup == gBcd) return CurrencyOf(left) <=> CurrencyOf(right);
    if (leftGroup == gBcd && IsWhole(rightGroup)) {
        return CompareBcdWithWhole(CurrencyOf(left), WholeOf(right));
    }
    if (IsWhole(leftGroup) && rightGroup == gBcd) {
        return 0 <=> CompareBcdWithWhole(CurrencyOf(right), WholeOf(left));
    }
    return GetFloatFromBuffer(left.DataType, left.Value.Data()) <=>
           GetFloatFromBuffer(right.DataType, right.Value.Data());
}

// Returns unordered if the types can't be compared.
std::partial_ordering CompareValues(const TKarteiExprToken& left, const TKarteiExprToken& right,
                                    int localeID) {
    const TGroup a = GroupOf(left.DataType), b = GroupOf(right.DataType);
    if (a <= gBcd && b <= gBcd) return CompareNumbers(left, a, right, b);
    if (a == gText && b == gText) {
        return CompareStringsLocale(localeID, left.Value.Text(), right.Value.Text(), false) <=> 0;
    }
    if ((a == gBoolean && (b == gBoolean || IsWhole(b))) || (b == gBoolean && IsWhole(a))) {
        return (WholeOf(left) != 0) <=> (WholeOf(right) != 0);
    }
    if ((a == gDate && b == gDate) || (a == gTime && b == gTime)) {
        return WholeOf(left) <=> WholeOf(right);
    }
    if ((a == gDate || a == gTimestamp) && (b == gDate || b == gTimestamp)) {
        return TimestampOf(left) <=> TimestampOf(right);
    }
    if (a == gBytes && b == gBytes && left.DataSize() <= right.Value.Size()) {
        return CompareBytes(left.Value.Data(), right.Value.Data(),
                            static_cast<std::size_t>(left.DataSize())) <=> 0;
    }
    return std::partial_ordering::unordered;
}

// Two NULLs are equal, and one NULL is neither above nor below a value.
bool CompareNulls(TKarteiExprOperator op, bool bothNull) {
    return bothNull ? op == eoEQ || op == eoGE || op == eoLE : op == eoNE;
}

void EvaluateComparison(TKarteiExprOperator op, const TKarteiExprToken& left,
                        const TKarteiExprToken& right, TKarteiExprToken& result, int localeID) {
    const bool compareTexts = op != eoEQ && op != eoNE && GroupOf(left.DataType) == gText &&
                              GroupOf(right.DataType) == gText;
    if ((left.IsNull || right.IsNull) && !compareTexts) {
        PutBoolean(result, CompareNulls(op, left.IsNull && right.IsNull));
    } else {
        PutBoolean(result, Holds(op, CompareValues(left, right, localeID)));
    }
}

// ---- arithmetic ----

// The type in which an operator computes, for each pair of operand types:
// - '4' and '8': whole numbers with 4 or 8 bytes
// - 'f' and 'b': double and BCD
// - '+': joins texts
// - '.': not possible
//
// Kinds has a group of letters for each type of the left operand, with a letter for each type of
// the right one.
const struct {
    TKarteiExprOperator Operator;
    const char* Kinds;
} arithmetic[] = {
    // Integer  LargeInt Float    BCD      Date     Time     Timestamp Text
    {eoADD, "48fb44f. 88fb88f. ffff.... bbfb.... 44...... 44...... ff...... .......+"},
    {eoSUB, "48fb.... 88fb.... ffff.... bbfb.... 44..4... 44...4.. ff..fff. ........"},
    {eoMUL, "48fb.... 88fb.... ffff.... bbfb.... ........ ........ ........ ........"},
    {eoDIV, "fffb.... fffb.... ffff.... bbfb.... ........ ........ ........ ........"},
    {eoMOD, "48...... 88...... ........ ........ ........ ........ ........ ........"},
};

char ArithmeticKind(TKarteiExprOperator op, TGroup left, TGroup right) {
    if (op == eoCONCAT) return '+';
    const auto* table = std::find_if(std::begin(arithmetic), std::end(arithmetic),
                                     [&](const auto& entry) { return entry.Operator == op; });
    return table == std::end(arithmetic) || left > gText || right > gText
               ? '.'
               : table->Kinds[left * (gText + 2) + right];
}

void ConcatTexts(const TKarteiExprToken& left, const TKarteiExprToken& right,
                 TKarteiExprToken& result) {
    const std::string_view a = left.Value.Text(), b = right.Value.Text();
    const auto length = static_cast<std::int64_t>(a.size() + b.size());
    result.SetDataSize(std::max(std::int64_t(left.DataSize()) + right.DataSize() - 1, length + 1));
    result.DataDecimals = 0;
    char* end = result.Value.Data() + a.copy(result.Value.Data(), a.size());
    end += b.copy(end, b.size());
    std::memset(end, 0, static_cast<std::size_t>(result.DataSize() - length));
}

// Overflow wraps around.
std::int64_t ComputeWhole(TKarteiExprOperator op, std::int64_t a, std::int64_t b) {
    const auto x = static_cast<std::uint64_t>(a), y = static_cast<std::uint64_t>(b);
    switch (op) {
    case eoADD:
        return static_cast<std::int64_t>(x + y);
    case eoSUB:
        return static_cast<std::int64_t>(x - y);
    case eoMUL:
        return static_cast<std::int64_t>(x * y);
    default:
        return b == -1 ? 0 : a % b; // the processor can't divide the lowest number by -1
    }
}

template <class T>
T Compute(TKarteiExprOperator op, T a, T b) {
    switch (op) {
    case eoADD:
        return a + b;
    case eoSUB:
        return a - b;
    case eoMUL:
        return a * b;
    default:
        return a / b;
    }
}

// At least one operand must be BCD. Returns the result in ten-thousandths.
template <class T>
T ComputeCurrency(TKarteiExprOperator op, const TKarteiExprToken& left,
                  const TKarteiExprToken& right) {
    const auto value = [](const TKarteiExprToken& token) {
        return token.DataType == dtBcd     ? static_cast<T>(CurrencyOf(token))
               : token.DataType == dtFloat ? static_cast<T>(token.Value.Get<double>())
                                           : static_cast<T>(WholeOf(token));
    };
    const T unit = CurrencyUnit;
    const bool leftIsBcd = left.DataType == dtBcd, rightIsBcd = right.DataType == dtBcd;
    if (op == eoADD || op == eoSUB) {
        return Compute(op, value(left) * (leftIsBcd ? 1 : unit),
                       value(right) * (rightIsBcd ? 1 : unit));
    }
    const T result = Compute(op, value(left), value(right));
    if (op == eoMUL) return leftIsBcd && rightIsBcd ? result / unit : result;
    return !rightIsBcd ? result : leftIsBcd ? result * unit : result * unit * unit;
}

double FloatOf(const TKarteiExprToken& token) {
    switch (token.DataType) {
    case dtDate:
    case dtTimestamp:
        return TimestampOf(token);
    case dtTime:
        return static_cast<double>(WholeOf(token));
    default:
        return GetFloatFromBuffer(token.DataType, token.Value.Data());
    }
}

bool IsZero(const TKarteiExprToken& token) {
    return token.DataType == dtBcd     ? CurrencyOf(token) == 0
           : token.DataType == dtFloat ? token.Value.Get<double>() == 0
                                       : WholeOf(token) == 0;
}

void EvaluateArithmetic(TKarteiExprOperator op, const TKarteiExprToken& left,
                        const TKarteiExprToken& right, TKarteiExprToken& result) {
    const char kind = ArithmeticKind(op, GroupOf(left.DataType), GroupOf(right.DataType));
    if (kind == '+') return ConcatTexts(left, right, result);
    const bool divides = kind != '.' && (op == eoDIV || op == eoMOD);
    if (left.IsNull || right.IsNull || (divides && IsZero(right))) return AssignNull(result);

    const bool hasBcd = left.DataType == dtBcd || right.DataType == dtBcd;
    switch (kind) {
    case '4':
        return result.Value.Put<std::int32_t>(
            static_cast<std::int32_t>(ComputeWhole(op, WholeOf(left), WholeOf(right))));
    case '8':
        return result.Value.Put<std::int64_t>(ComputeWhole(op, WholeOf(left), WholeOf(right)));
    case 'f':
        return result.Value.Put<double>(hasBcd ? ComputeCurrency<double>(op, left, right) /
                                                     CurrencyUnit
                                               : Compute(op, FloatOf(left), FloatOf(right)));
    case 'b':
        return PutCurrency(result, ComputeCurrency<long double>(op, left, right),
                           std::max(left.DataDecimals, right.DataDecimals));
    default:
        return;
    }
}

} // namespace

void EvaluateUnaryOperator(TKarteiExprOperator op, const TKarteiExprToken& operand,
                           TKarteiExprToken& result) {
    result.IsNull = false;
    if (op == eoNOT) return PutBoolean(result, operand.Value.Get<std::uint16_t>() == 0);
    if (operand.IsNull) return AssignNull(result);

    const bool negative = op == eoMINUS;
    const auto whole = [&] { return ComputeWhole(eoMUL, WholeOf(operand), negative ? -1 : 1); };
    switch (operand.DataType) {
    case dtSmallInt:
    case dtWord:
        return result.Value.Put<std::int16_t>(static_cast<std::int16_t>(whole()));
    case dtInteger:
    case dtDate:
    case dtTime:
        return result.Value.Put<std::int32_t>(static_cast<std::int32_t>(whole()));
    case dtLargeInt:
        return result.Value.Put<std::int64_t>(whole());
    case dtFloat:
    case dtTimestamp: {
        const double value = operand.Value.Get<double>();
        return result.Value.Put<double>(negative ? -value : value);
    }
    case dtBcd: {
        const auto value = static_cast<long double>(CurrencyOf(operand));
        return PutCurrency(result, negative ? -value : value, operand.DataDecimals);
    }
    default:
        return;
    }
}

void EvaluateBinaryOperator(TKarteiExprOperator op, const TKarteiExprToken& left,
                            const TKarteiExprToken& right, TKarteiExprToken& result, int localeID) {
    result.IsNull = false;
    const auto isTrue = [](const TKarteiExprToken& token) {
        return token.Value.Get<std::uint16_t>() != 0;
    };
    if (op >= eoEQ && op <= eoLE) {
        EvaluateComparison(op, left, right, result, localeID);
    } else if (op == eoAND) {
        PutBoolean(result, isTrue(left) && isTrue(right));
    } else if (op == eoOR) {
        PutBoolean(result, isTrue(left) || isTrue(right));
    } else {
        EvaluateArithmetic(op, left, right, result);
    }
}

void EvaluateStringComparison(TKarteiExprOperator op, const TKarteiExprToken& left,
                              const TKarteiExprToken& right, TKarteiExprToken& result, int localeID,
                              bool caseInsensitive, int partialLength) {
    result.IsNull = false;
    if (left.IsNull || right.IsNull) {
        return PutBoolean(result, CompareNulls(op, left.IsNull && right.IsNull));
    }
    const int order =
        CompareStringsLocale(localeID, left.Value.Text(), right.Value.Text(), caseInsensitive,
                             static_cast<std::size_t>(std::max(partialLength, 0)));
    PutBoolean(result, (order == 0) == (op == eoEQ));
}

} // namespace kartei
