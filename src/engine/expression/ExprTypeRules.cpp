/*
 * Answers questions about types by looking them up in constant tables. For an operator, a function
 * argument or a CAST, a lookup returns a pointer or reference to a rule in these tables, so
 * callers never own or free it. A rule holds a set of data types and a set of sub-types, which are
 * tested independently of each other. Once the operands have passed their rules, BinaryResultType
 * and BinaryResultSubType give the type of the result. TypeRuleText turns a rule into the words
 * for an error message.
 */
#include "engine/expression/ExprTypeRules.h"

#include "engine/expression/ExprScanner.h"

#include <algorithm>
#include <iterator>

namespace kartei {

namespace {

using TTypes = TKarteiDataTypeSet;
using TRule = TKarteiTypeRule;
using TOperators = TKarteiCodeSet<TKarteiExprOperator>;

// The sets and rules below are built from one another when the program starts, in the order of
// their definition. A constant must therefore stay below those that it uses.
const TTypes integers{dtSmallInt, dtInteger, dtWord, dtLargeInt};
const TTypes shortIntegers{dtSmallInt, dtInteger, dtWord};
const TTypes numbers = integers | TTypes{dtFloat, dtBcd};
const TTypes dates{dtDate, dtTime, dtTimestamp};
const TTypes texts{dtString, dtBlob};
const TTypes rawBytes{dtBytes, dtVarBytes};
const TTypes boolean{dtBoolean};

const TKarteiSubTypeSet plain{subNone};
const TKarteiSubTypeSet integerSubTypes{subNone, subAutoInc};
const TKarteiSubTypeSet numberSubTypes{subNone, subMoney, subAutoInc};
// Nothing is left out, so this set contains all 256 possible codes.
const TKarteiSubTypeSet allSubTypes = TKarteiSubTypeSet::AllBut({});
const TKarteiSubTypeSet allButGraphic = TKarteiSubTypeSet::AllBut({subGraphic});

const TOperators equality{eoEQ, eoNE};
const TOperators order{eoGT, eoLT, eoGE, eoLE};

// Contains finds nothing in the empty sets, so no known type passes this rule. TypeRuleText shows
// it as "NULL".
const TRule onlyNull{{}, {}};
// subWideChar is missing here and in the next rule, so both refuse wide strings.
const TRule string{{dtString}, {subNone, subFixedChar, subGUID}};
const TRule stringOrMemo{texts, {subNone, subMemo, subFixedChar, subGUID}};
const TRule memo{{dtBlob}, {subMemo}};
const TRule anyBlob{{dtBlob}, {subNone, subMemo, subGraphic}};

// An operator is in one row at most. Ordering leaves out booleans and graphics, which can only be
// tested with = and <>. For an operator without a row, LeftOperandRule returns null.
const struct {
    TOperators Operators;
    TRule Left;
} leftRules[] = {
    {equality, {texts | numbers | dates | boolean | rawBytes, allSubTypes}},
    {order, {texts | numbers | dates | rawBytes, allButGraphic}},
    {{eoAND, eoOR}, {boolean, plain}},
    {{eoADD}, {texts | numbers | dates, allButGraphic}},
    {{eoSUB}, {numbers | dates, numberSubTypes}},
    {{eoMUL, eoDIV}, {numbers, numberSubTypes}},
    {{eoMOD}, {integers, integerSubTypes}},
};

// The types allowed for the right operand. If the left operand is a string or memo, see
// RightRuleForText.
const struct {
    // No two rows share both an operator and a left type, so the order of the rows doesn't matter.
    // A new row must keep this true, since the lookup takes the first match.
    TOperators Operators;
    TTypes Left;
    // The direction counts. A date accepts only whole numbers in an addition, and a whole number
    // accepts a date, but a float on the left doesn't. A timestamp minus a date is allowed, a date
    // minus a timestamp isn't.
    TRule Right;
} rightRules[] = {
    {equality | order, {dtDate, dtTimestamp}, {{dtDate, dtTimestamp}, plain}},
    {equality | order, {dtBlob}, onlyNull},
    {equality, boolean, {boolean | integers, integerSubTypes}},
    {equality, integers, {boolean | numbers, numberSubTypes}},
    {equality, {dtFloat, dtBcd}, {numbers, numberSubTypes}},
    {equality, rawBytes, {rawBytes, plain}},
    {equality | order, {dtTime}, {{dtTime}, plain}},
    {order, numbers, {numbers, numberSubTypes}},
    {{eoAND, eoOR}, boolean, {boolean, plain}},
    {{eoADD}, dates, {integers, integerSubTypes}},
    {{eoADD}, {dtBlob}, onlyNull},
    {{eoADD}, integers, {numbers | dates, numberSubTypes}},
    {{eoADD}, {dtFloat, dtBcd}, {numbers, numberSubTypes}},
    {{eoSUB}, {dtDate}, {integers | TTypes{dtDate}, integerSubTypes}},
    {{eoSUB}, numbers, {numbers, numberSubTypes}},
    {{eoSUB}, {dtTime}, {integers | TTypes{dtTime}, integerSubTypes}},
    {{eoSUB}, {dtTimestamp}, {integers | dates, integerSubTypes}},
    {{eoMUL, eoDIV}, numbers, {numbers, numberSubTypes}},
    {{eoMOD}, integers, {integers, integerSubTypes}},
};

// Targets without a row, such as dtString and dtBlob, accept every source. A date can't be made
// from a time, nor a time from a date, but a timestamp can be made from either.
const struct {
    TTypes Targets;
    TRule Source;
} castRules[] = {
    {{dtDate}, {{dtString, dtDate, dtBytes, dtTimestamp, dtVarBytes}, {subNone, subFixedChar}}},
    {boolean | numbers,
     {boolean | numbers | rawBytes | TTypes{dtString},
      {subNone, subMoney, subAutoInc, subFixedChar}}},
    {{dtTime}, {{dtString, dtBytes, dtTime, dtTimestamp, dtVarBytes}, {subNone, subFixedChar}}},
    {{dtTimestamp}, {dates | rawBytes | TTypes{dtString}, {subNone, subFixedChar}}},
};

// Indexed by TKarteiTypeFamily.
const TRule familyRules[] = {
    string,
    anyBlob,
    {numbers | dates | TTypes{dtString}, {subNone, subMoney, subAutoInc, subFixedChar, subGUID}},
    {boolean | integers, integerSubTypes},
    {numbers, numberSubTypes},
    {numbers | dates, numberSubTypes},
    {integers, integerSubTypes},
    {dates, plain},
};

// The type of the result. If no row fits the operands, they are looked up in reverse order.
const struct {
    // The reverse lookup lets one row serve both orders: 5 + date fits no row, but date + 5 gives
    // dtDate. It also decides mixed numbers: dtBcd with dtFloat fits only as dtFloat with dtBcd,
    // so the result is dtFloat. Dividing whole numbers gives dtFloat too.
    TOperators Operators;
    TTypes Left, Right;
    TKarteiDataType Result;
} resultTypes[] = {
    {{eoADD}, {dtString}, {dtString}, dtString},
    {{eoADD}, {dtBlob}, texts, dtBlob},
    {{eoADD, eoSUB}, {dtDate}, integers, dtDate},
    {{eoADD, eoSUB}, {dtTime}, integers, dtTime},
    {{eoADD, eoSUB}, {dtTimestamp}, integers, dtTimestamp},
    {{eoSUB}, {dtDate}, {dtDate}, dtInteger},
    {{eoSUB}, {dtTime}, {dtTime}, dtInteger},
    {{eoSUB}, {dtTimestamp}, dates, dtFloat},
    {{eoADD, eoSUB, eoMUL, eoMOD}, shortIntegers, shortIntegers, dtInteger},
    {{eoADD, eoSUB, eoMUL, eoMOD}, {dtLargeInt}, integers, dtLargeInt},
    {{eoDIV}, integers, integers, dtFloat},
    {{eoADD, eoSUB, eoMUL, eoDIV}, {dtFloat}, numbers, dtFloat},
    {{eoADD, eoSUB, eoMUL, eoDIV}, {dtBcd}, integers | TTypes{dtBcd}, dtBcd},
};

// Names appear in messages in this order. A type and sub-type without a row, such as a wide
// string, isn't named.
const struct {
    TKarteiDataType DataType;
    TKarteiSubType SubType;
    const char* Name;
} typeNames[] = {
    {dtString, subFixedChar, "FixedChar"},
    {dtString, subGUID, "GUID"},
    {dtString, subNone, "String"},
    {dtBytes, subNone, "Bytes"},
    {dtVarBytes, subNone, "VarBytes"},
    {dtBoolean, subNone, "Boolean"},
    {dtSmallInt, subNone, "SmallInt"},
    {dtWord, subNone, "Word"},
    {dtInteger, subAutoInc, "AutoInc"},
    {dtInteger, subNone, "Integer"},
    {dtLargeInt, subNone, "LargeInt"},
    {dtFloat, subMoney, "Currency"},
    {dtFloat, subNone, "Float"},
    {dtBcd, subNone, "BCD"},
    {dtDate, subNone, "Date"},
    {dtTime, subNone, "Time"},
    {dtTimestamp, subNone, "Timestamp"},
    {dtBlob, subMemo, "Memo"},
    {dtBlob, subGraphic, "Graphic"},
    {dtBlob, subNone, "BLOB"},
};

bool IsMemo(const TKarteiExprToken& token) {
    return token.DataType == dtBlob && token.SubType == subMemo;
}

// The left operand is a string or memo.
const TRule* RightRuleForText(const TKarteiExprToken& right) {
    // The same types pass either way, since a string is tested against the same sub-types in both
    // rules. The choice only affects the message: a refused string isn't told that a memo would
    // do.
    return right.DataType == dtString ? &string : &stringOrMemo;
}

} // namespace

const TKarteiTypeRule* LeftOperandRule(TKarteiExprOperator op) {
    for (const auto& row : leftRules) {
        if (row.Operators.Contains(op)) return &row.Left;
    }
    return nullptr;
}

// Strings and memos on the left are handled before the table, whatever the operator is. The dtBlob
// rows therefore apply only to blobs that aren't memos, which can be compared with or added to
// NULL alone.
const TKarteiTypeRule* RightOperandRule(TKarteiExprOperator op, const TKarteiExprToken& left,
                                        const TKarteiExprToken& right) {
    if (left.DataType == dtString || IsMemo(left)) return RightRuleForText(right);
    for (const auto& row : rightRules) {
        if (row.Operators.Contains(op) && row.Left.Contains(left.DataType)) return &row.Right;
    }
    return nullptr;
}

const TKarteiTypeRule* SameTypeArgumentRule(const TKarteiExprToken& reference,
                                            const TKarteiExprToken& argument) {
    // A memo goes with memos and strings. Other blobs go with any blob, which has to be decided
    // here because the table for eoEQ would allow them only NULL.
    if (IsMemo(reference)) return argument.DataType == dtString ? &string : &memo;
    if (reference.DataType == dtBlob) return &anyBlob;
    return RightOperandRule(eoEQ, reference, argument);
}

const TKarteiTypeRule* CastSourceRule(int targetType) {
    for (const auto& row : castRules) {
        if (row.Targets.Contains(targetType)) return &row.Source;
    }
    return nullptr;
}

const TKarteiTypeRule& FamilyOperandRule(TKarteiTypeFamily family, const TKarteiExprToken& token) {
    // familyRules must have its rows in the order of TKarteiTypeFamily. For tfString, a token that
    // isn't a string is measured against the memo rule instead, so a memo passes and a number is
    // refused.
    return family == tfString && token.DataType != dtString ? memo : familyRules[family];
}

// Doesn't check whether the operands are allowed in this order. For 5 - date the reverse lookup
// finds dtDate, although RightOperandRule refuses that operand, so the rules have to be applied
// first.
TKarteiDataType BinaryResultType(TKarteiExprOperator op, int left, int right) {
    // Covers the codes 3 to 11: the comparisons, NOT, AND and OR. Their result is boolean whatever
    // the operands are.
    if (op >= eoEQ && op <= eoOR) return dtBoolean;
    // All rows are tried with the operands as written before any row is tried with them exchanged.
    for (const auto& [first, second] : {std::pair(left, right), std::pair(right, left)}) {
        for (const auto& row : resultTypes) {
            if (row.Operators.Contains(op) && row.Left.Contains(first) &&
                row.Right.Contains(second)) {
                return row.Result;
            }
        }
    }
    return dtUnknown;
}

TKarteiSubType BinaryResultSubType(TKarteiExprOperator op, const TKarteiExprToken& left,
                                   const TKarteiExprToken& right) {
    if (!TOperators{eoADD, eoSUB, eoMUL, eoDIV}.Contains(op)) return subNone;
    // Joined texts become a memo as soon as one side is a blob. Two strings lose sub-types such as
    // subFixedChar.
    if (op == eoADD && texts.Contains(left.DataType)) {
        return left.DataType == dtBlob || right.DataType == dtBlob ? subMemo : subNone;
    }
    // Money on the right is enough by itself. Money on the left lasts if the right side is a
    // number, or if + or * has a right side without a sub-type.
    const bool keepsMoney = numbers.Contains(right.DataType) ||
                            ((op == eoADD || op == eoMUL) && right.SubType == subNone);
    return right.SubType == subMoney || (left.SubType == subMoney && keepsMoney) ? subMoney
                                                                                 : subNone;
}

std::string TypeRuleText(const TKarteiTypeRule& rule) {
    std::vector<const char*> names;
    for (const auto& type : typeNames) {
        // Both sets must match: whole numbers with subNone alone give no "AutoInc", and dtFloat is
        // called "Currency" only where subMoney is allowed.
        if (rule.DataTypes.Contains(type.DataType) && rule.SubTypes.Contains(type.SubType)) {
            names.push_back(type.Name);
        }
    }
    return names.empty() ? "NULL" : JoinChoices(names);
}

} // namespace kartei
