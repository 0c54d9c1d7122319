/*
 * Turns a parsed TEXTSEARCH comparison into a lookup in the full-text index. Make checks the shape
 * of the condition and keeps the cursor, the field number and a view of the words, and FindRecords
 * hands them to the index each time it is called.
 */
#include "engine/filter/WordCondition.h"

#include "engine/cursor/TextIndex.h"

namespace kartei {

static bool IsConstantValue(const TKarteiExprToken& token) {
    return token.TokenType == etCONST && !token.IsNull && !token.InvalidValue;
}

// Accepts only TEXTSEARCH = TRUE. The verifier brings a TEXTSEARCH without a comparison into this
// form.
std::optional<TKarteiWordCondition> TKarteiWordCondition::Make(TKarteiCursor& cursor,
                                                               const TKarteiExprToken& condition) {
    if (condition.TokenType != etBINARY || condition.TokenOperator != eoEQ ||
        !IsTextSearchToken(*condition.LeftExpToken))
        return {};
    const TKarteiExprToken& wanted = *condition.RightExpToken;
    const TKarteiExprToken& words = *condition.LeftExpToken->ArgumentExpTokens.at(0);
    const TKarteiExprToken& column = *condition.LeftExpToken->ArgumentExpTokens.at(1);
    const bool wantsTrue = IsConstantValue(wanted) && wanted.DataType == dtBoolean &&
                           wanted.Value.Get<std::uint16_t>() != 0;
    // The order of the tests matters: the words are read as text only once they are known to be a
    // constant that is neither null nor invalid, and the field number only once the column is a
    // plain field.
    if (!wantsTrue || !IsConstantValue(words) || column.TokenType != etFIELD ||
        !cursor.TextIndex().CanFindRecords(column.FieldNumber, words.Value.Text()))
        return {};
    return TKarteiWordCondition(cursor, column.FieldNumber, words.Value.Text());
}

TKarteiSparseBitmap TKarteiWordCondition::FindRecords() const {
    return FCursor.TextIndex().FindRecords(FFieldNum, FWords);
}

} // namespace kartei
