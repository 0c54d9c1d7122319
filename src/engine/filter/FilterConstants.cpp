/*
 * Evaluates an expression to a constant and converts constants to the type of the column they are
 * compared with. A value that the type can't hold is replaced by one that it can, and InvalidValue
 * is set. The returned sign tells on which side of the constant the given value lies, so that a
 * caller can still decide the comparison correctly.
 */
#include "engine/filter/FilterPreparation.h"

#include "engine/expression/ExprTree.h"
#include "engine/expression/ValueConversions.h"
#include "engine/support/Decimals.h"
#include "engine/support/FieldValues.h"

#include <algorithm>
#include <utility>

namespace kartei {

namespace {

// Numbers can be converted to any type of number, and dates to timestamps and back.
bool CanConvert(int source, int target) {
    static const TKarteiDataTypeSet numbers{dtBoolean,  dtSmallInt, dtInteger, dtWord,
                                            dtLargeInt, dtFloat,    dtBcd};
    static const TKarteiDataTypeSet dates{dtDate, dtTimestamp};
    return (numbers.Contains(source) && numbers.Contains(target)) ||
           (dates.Contains(source) && dates.Contains(target));
}

// Returns the lowest and highest value of a type for whole numbers.
std::optional<std::pair<std::int64_t, std::int64_t>> WholeLimits(int dataType) {
    // Types without whole-number limits here, such as dtFloat and dtBcd, give an empty result and
    // are converted directly.
    switch (dataType) {
    case dtSmallInt:
        return {{INT16_MIN, INT16_MAX}};
    case dtWord:
        return {{0, UINT16_MAX}};
    case dtInteger:
        return {{INT32_MIN, INT32_MAX}};
    case dtLargeInt:
        return {{INT64_MIN, INT64_MAX}};
    default:
        return {};
    }
}

TKarteiExprToken ConvertedTo(int dataType, int dataSize, int decimals,
                             const TKarteiExprToken& source) {
    TKarteiExprToken result;
    result.SetType(dataType, subNone, dataSize);
    result.DataDecimals = static_cast<std::uint8_t>(decimals);
    // The callers take a null result to mean that the value doesn't fit the type.
    AssignExprValue(result, source, 0);
    return result;
}

// Returns -1, 0 or 1.
int CompareConstants(const TKarteiExprToken& a, const TKarteiExprToken& b) {
    const auto isAbove = [](const TKarteiExprToken& x, const TKarteiExprToken& y) {
        TKarteiExprToken result;
        EvaluateBinaryOperator(eoGT, x, y, result, 0);
        return result.Value.Get<std::uint16_t>() != 0;
    };
    // Equal values give 0 - 0. For 7 and 5 the result is 1 - 0 = 1, and for 5 and 7 it is -1.
    return isAbove(a, b) - isAbove(b, a);
}

bool IsNegative(const TKarteiExprToken& token) {
    return token.DataType == dtTimestamp
               ? token.Value.Get<double>() < 0
               : GetFloatFromBuffer(token.DataType, token.Value.Data()) < 0;
}

} // namespace

TKarteiExprTokenPtr EvaluateConstantToken(const TKarteiExprToken& typeToken,
                                          TKarteiExprToken& exprToken,
                                          const std::uint8_t* recordData, int localeID,
                                          const TKarteiEvaluateFieldEvent& onField,
                                          int* cutDifference) {
    EvaluateExprTokens(exprToken, recordData, localeID, onField);
    auto constant = std::make_unique<TKarteiExprToken>();
    // The constant keeps the text and position of the expression it replaces.
    constant->TokenLiteral = ExprTokensToText(&exprToken);
    constant->TokenType = etCONST;
    constant->Line = exprToken.Line;
    constant->Column = exprToken.Column;
    constant->CopyValue(exprToken);
    const int difference = ConvertConstantToFieldType(*constant, typeToken);
    if (cutDifference) *cutDifference = difference;
    return constant;
}

// Returns 1 if the given value is above the converted constant, -1 if it is below, and 0 if they
// are equal. It also returns 0 when nothing is converted, for strings and unrelated types, so 0
// doesn't prove that the types now agree.
int ConvertConstantToFieldType(TKarteiExprToken& constant, const TKarteiExprToken& typeToken) {
    constant.InvalidValue = false;
    if (constant.DataType == typeToken.DataType || constant.DataType == dtString) return 0;
    if (constant.IsNull) {
        constant.CopyAttributes(typeToken);
        return 0;
    }
    if (!CanConvert(constant.DataType, typeToken.DataType)) return 0;

    // The constant is overwritten in place, so the original value is kept for finding its sign and
    // for the final comparison.
    TKarteiExprToken given;
    given.CopyValue(constant);
    constant.CopyTypeFrom(typeToken);
    constant.SetDataSize(MaxDataSize(typeToken.DataType, typeToken.SubType));
    // Whole numbers take a detour through 64 bits, so that they can be clamped to the narrower
    // type. For dtWord, 70000 becomes 65535 and the result is 1, while -3 becomes 0 and the result
    // is -1.
    if (const auto limits = WholeLimits(constant.DataType)) {
        TKarteiExprToken whole = ConvertedTo(dtLargeInt, sizeof(std::int64_t), 0, given);
        // Null means that the value exceeds even 64 bits, so its sign selects the end of the
        // range. The null mark must then be cleared, or the constant would become null as well.
        const std::int64_t value = whole.IsNull ? (IsNegative(given) ? INT64_MIN : INT64_MAX)
                                                : whole.Value.Get<std::int64_t>();
        whole.IsNull = false;
        whole.Value.Put<std::int64_t>(std::clamp(value, limits->first, limits->second));
        AssignExprValue(constant, whole, 0);
    } else {
        AssignExprValue(constant, given, 0);
    }
    const bool isBcd = constant.DataType == dtBcd;
    if (constant.IsNull) { // the given value is outside the type's range
        constant.IsNull = false;
        const bool lowest = IsNegative(given);
        if (isBcd) {
            constant.Value.Put<TKarteiBcd>(
                CurrencyToBcd(constant.DataDecimals, lowest ? INT64_MIN : INT64_MAX));
        } else {
            constant.Value.Put<std::int32_t>(lowest ? INT32_MIN : INT32_MAX);
        }
    }

    // If a Float was converted to BCD, compares only four decimals: further ones are rounding
    // errors.
    const TKarteiExprToken exact = ConvertedTo(dtBcd, sizeof(TKarteiBcd), 4, given);
    // The float sum 0.1 + 0.2 is slightly above 0.3, but at four decimals it equals a BCD constant
    // of 0.3, so the difference is 0. If the value doesn't fit a BCD, the unrounded one is
    // compared.
    const int difference = CompareConstants(isBcd && !exact.IsNull ? exact : given, constant);
    constant.InvalidValue = difference != 0;
    return difference;
}

} // namespace kartei
