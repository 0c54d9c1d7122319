/*
 * Walks expression trees recursively to search, copy, compare or rearrange them, or to turn them
 * into text. The searches share AnyOperand, which knows where a node type keeps its operands: in
 * the left and right child, or in the argument list. A search tests the node itself and then hands
 * its own function to AnyOperand for the operands. The functions that rearrange a tree move the
 * owning pointers, so nodes keep their addresses, but UpperExpToken isn't updated. Where a node
 * got another parent, it has to be set again before code that follows it, such as
 * ExchangeSubTrees, runs on that node.
 */
#include "engine/expression/ExprTree.h"

#include "engine/expression/ExprFunctions.h"
#include "engine/support/FieldValues.h"

#include <algorithm>
#include <utility>

namespace kartei {

namespace {

// Tests the direct operands only; callers go deeper by passing their own recursive function. It
// stops at the first match, left before right and arguments in order. Fields, constants and tuples
// count as nodes without operands.
template <class TTest>
bool AnyOperand(const TKarteiExprToken& token, TTest test) {
    // Empty operand slots are skipped. The pointer is const here, but the node behind it isn't,
    // which FindFirstFieldToken needs to return a node that can be changed.
    const auto holds = [&](const TKarteiExprTokenPtr& operand) {
        return operand && test(*operand);
    };
    switch (token.TokenType) {
    case etUNARY:
        return holds(token.LeftExpToken);
    case etBINARY:
    case etCOMPARE:
        return holds(token.LeftExpToken) || holds(token.RightExpToken);
    case etEXTBINARY:
    case etFUNC:
        return std::any_of(token.ArgumentExpTokens.begin(), token.ArgumentExpTokens.end(), holds);
    default:
        return false;
    }
}

} // namespace

bool ExprHasToken(const TKarteiExprToken& token,
                  const std::function<bool(const TKarteiExprToken&)>& isOfKind) {
    return isOfKind(token) || AnyOperand(token, [&](const TKarteiExprToken& operand) {
               return ExprHasToken(operand, isOfKind);
           });
}

bool ExprHasFieldReference(const TKarteiExprToken& token) {
    return token.TokenType == etFIELD || AnyOperand(token, ExprHasFieldReference);
}

bool ExprHasConstant(const TKarteiExprToken& token) {
    return token.TokenType == etCONST || AnyOperand(token, ExprHasConstant);
}

bool ExprHasNotOperator(const TKarteiExprToken& token) {
    if (token.TokenType == etUNARY) return token.TokenOperator == eoNOT;
    return AnyOperand(token, ExprHasNotOperator);
}

bool ExprHasNonAggregateField(const TKarteiExprToken& token) {
    if (token.TokenType == etFIELD) return true;
    // The search ends at an aggregate: SUM(A) + B gives true because of B, while SUM(A + B) gives
    // false.
    return !IsAggregateOperator(token.TokenOperator) && AnyOperand(token, ExprHasNonAggregateField);
}

bool ExprHasTextSearch(const TKarteiExprToken& token) {
    return IsTextSearchToken(token) || AnyOperand(token, ExprHasTextSearch);
}

bool ExprHasAggregate(const TKarteiExprToken& token) {
    if (token.TokenType == etFUNC && IsAggregateOperator(token.TokenOperator)) return true;
    return token.TokenType != etCOMPARE && AnyOperand(token, ExprHasAggregate);
}

bool IsAggregateOperator(TKarteiExprOperator op) {
    // Relies on the codes from eoSUM (21) to eoSTDDEV (27) being adjacent. eoLIST (109) lies
    // outside this range and needs its own test.
    return (op >= eoSUM && op <= eoSTDDEV) || op == eoLIST;
}

TKarteiExprToken* FindFirstFieldToken(TKarteiExprToken& token) {
    if (token.TokenType == etFIELD) return &token;
    TKarteiExprToken* found = nullptr;
    // The result of AnyOperand isn't needed: the search stops as soon as `found` is set, and if
    // nothing matches, the last call has left it null.
    AnyOperand(token, [&](TKarteiExprToken& operand) {
        found = FindFirstFieldToken(operand);
        return found != nullptr;
    });
    return found;
}

// Unary, binary and compare nodes must have their operands, which are dereferenced without a test.
// Functions and predicates are returned as they are, without a look at their arguments.
const TKarteiExprToken& FindLastPositionedToken(const TKarteiExprToken& token) {
    if (token.TokenType == etUNARY) return FindLastPositionedToken(*token.LeftExpToken);
    if (token.TokenType != etBINARY && token.TokenType != etCOMPARE) return token;
    const TKarteiExprToken& left = FindLastPositionedToken(*token.LeftExpToken);
    const TKarteiExprToken& right = FindLastPositionedToken(*token.RightExpToken);
    return std::pair(left.Line, left.Column) > std::pair(right.Line, right.Column) ? left : right;
}

void ReverseCompareOperator(TKarteiExprToken& token) {
    static const struct {
        TKarteiExprOperator Operator, Reversed;
        const char* Literal;
    } reverse[] = {{eoGT, eoLT, "<"}, {eoLT, eoGT, ">"}, {eoGE, eoLE, "<="}, {eoLE, eoGE, ">="}};
    // Operators that aren't in the table, such as = and <>, mean the same in both directions and
    // stay as they are.
    for (const auto& [op, reversed, literal] : reverse) {
        if (token.TokenOperator != op) continue;
        token.TokenOperator = reversed;
        token.TokenLiteral = literal;
        // Without this return, the next row would undo the change: > becomes < in the first row,
        // and the second row turns < into > again.
        return;
    }
}

void SwapOperands(TKarteiExprToken& token) {
    std::swap(token.LeftExpToken, token.RightExpToken);
}

void ReverseCompareToken(TKarteiExprToken& token) {
    ReverseCompareOperator(token);
    SwapOperands(token);
}

// Both nodes must have a parent and be its left or right child. Nodes in an argument list can't be
// exchanged, because `place` takes whatever isn't the left child for the right one.
void ExchangeSubTrees(TKarteiExprToken& a, TKarteiExprToken& b) {
    const auto place = [](TKarteiExprToken& token) -> TKarteiExprTokenPtr& {
        TKarteiExprToken& upper = *token.UpperExpToken;
        return upper.LeftExpToken.get() == &token ? upper.LeftExpToken : upper.RightExpToken;
    };
    // Both slots are found before either changes. Swapping the owning pointers moves the whole
    // subtrees without copying a node.
    std::swap(place(a), place(b));
}

void AddAndToken(TKarteiExprTokenPtr& tree, TKarteiExprTokenPtr condition) {
    if (!tree) {
        tree = std::move(condition);
        return;
    }
    // Repeated calls nest to the left: adding A, B and C gives (A AND B) AND C. The new node has
    // no source position, and UpperExpToken isn't set here for it or its operands.
    auto token = std::make_unique<TKarteiExprToken>();
    token->TokenLiteral = "AND";
    token->TokenType = etBINARY;
    token->TokenOperator = eoAND;
    token->SetBooleanType();
    token->LeftExpToken = std::move(tree);
    token->RightExpToken = std::move(condition);
    tree = std::move(token);
}

TKarteiExprTokenPtr CopyExprTokens(const TKarteiExprToken* token) {
    if (!token) return nullptr;
    auto copy = std::make_unique<TKarteiExprToken>();
    copy->Copy(*token);
    copy->Line = token->Line;
    copy->Column = token->Column;
    copy->LeftExpToken = CopyExprTokens(token->LeftExpToken.get());
    copy->RightExpToken = CopyExprTokens(token->RightExpToken.get());
    for (const auto& argument : token->ArgumentExpTokens) {
        // A null argument is copied as a null entry, so the later arguments keep their index.
        copy->ArgumentExpTokens.push_back(CopyExprTokens(argument.get()));
    }
    return copy;
}

// Null equals only null. The order of operands counts, so A + B differs from B + A.
bool CompareExprTokens(const TKarteiExprToken* a, const TKarteiExprToken* b) {
    if (!a || !b) return a == b;
    const auto same = [](const TKarteiExprTokenPtr& x, const TKarteiExprTokenPtr& y) {
        return CompareExprTokens(x.get(), y.get());
    };
    // This form of std::equal also returns false if the two lists differ in length.
    return same(a->LeftExpToken, b->LeftExpToken) && same(a->RightExpToken, b->RightExpToken) &&
           std::equal(a->ArgumentExpTokens.begin(), a->ArgumentExpTokens.end(),
                      b->ArgumentExpTokens.begin(), b->ArgumentExpTokens.end(), same) &&
           a->Compare(*b);
}

namespace {

// Joins the arguments from index `first` on. The text is empty if there are none.
std::string ArgumentsText(const TKarteiExprToken& token, std::size_t first, const char* separator) {
    std::string text;
    for (std::size_t i = first; i < token.ArgumentExpTokens.size(); ++i) {
        if (i > first) text += separator;
        text += ExprTokensToText(token.ArgumentExpTokens[i].get());
    }
    return text;
}

std::string PredicateText(const TKarteiExprToken& token) {
    const std::string start =
        ExprTokensToText(token.GetArgumentExpToken(0)) + " " + token.TokenLiteral;
    // Argument 0 is already in `start`, so the lists begin at index 1, as in "A IN (1 , 2)" or "A
    // BETWEEN 1 AND 5".
    switch (token.TokenOperator) {
    case eoIN:
    case eoNOTIN:
        return start + " (" + ArgumentsText(token, 1, " , ") + ")";
    case eoBETWEEN:
    case eoNOTBETWEEN:
        return start + " " + ArgumentsText(token, 1, " AND ");
    default:
        return start + " " + ArgumentsText(token, 1, " ");
    }
}

// Returns the word that distinguishes functions with the same name: TRIM(LEADING …), TRIM(BOTH …).
const char* ArgumentKeywordOf(TKarteiExprOperator op) {
    TKarteiExprOperator first = eoNOTDEFINED;
    const auto words = ExprFirstArgumentKeywords(op, first);
    // The operators of a group have adjacent codes in the order of their words. If the group
    // starts at eoTRIMLEADING (42), eoTRIMBOTH (44) takes the word at index 2.
    return words.empty() ? nullptr : words[static_cast<std::size_t>(op - first)];
}

std::string FunctionText(const TKarteiExprToken& token) {
    std::string text = token.TokenLiteral + "(";
    if (token.TokenOperator == eoCAST) {
        text += ExprTokensToText(token.GetArgumentExpToken(0)) + "," +
                FieldTypeText(token.DataType, token.SubType, token.DataSize(), token.DataDecimals);
        return text + ")";
    }
    if (const char* word = ArgumentKeywordOf(token.TokenOperator)) {
        text += word;
        // The words of the TRIM group are followed by a space. For operators with higher codes,
        // such as eoEXTRACTYEAR (51), a word is separated like an argument, with a comma.
        text += token.TokenOperator <= eoTRIMBOTH ? " " : ",";
    }
    return text + ArgumentsText(token, 0, ",") + ")";
}

} // namespace

std::string ExprTokensToText(const TKarteiExprToken* token) {
    if (!token) return "";
    switch (token->TokenType) {
    case etUNARY: // the literal of + or - includes its operand
        if (token->TokenOperator == eoMINUS || token->TokenOperator == eoPLUS) break;
        return token->TokenLiteral + " " + ExprTokensToText(token->LeftExpToken.get());
    case etBINARY:
    case etCOMPARE:
        return ExprTokensToText(token->LeftExpToken.get()) + " " + token->TokenLiteral + " " +
               ExprTokensToText(token->RightExpToken.get());
    case etEXTBINARY:
        return PredicateText(*token);
    case etFUNC:
        return FunctionText(*token);
    default:
        break;
    }
    return token->TokenLiteral;
}

} // namespace kartei
