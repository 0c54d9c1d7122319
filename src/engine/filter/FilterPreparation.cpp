/*
 * Builds a new tree from the root down: Prepare() picks a method by the node's type, and that
 * method hands the parts back to Prepare() or PrepareOrFold(). The latter reports through
 * cutDifference whether a constant changed to fit the type it is compared with. The caller must
 * then correct the operator, split a BETWEEN or drop an IN constant, or the condition would select
 * other records. FindColumnTest() in KeyCondition.cpp looks for the resulting shapes: a column, or
 * a case function of it, against constants.
 */
#include "engine/filter/FilterPreparation.h"

#include "engine/expression/ExprTree.h"

#include <algorithm>
#include <utility>

namespace kartei {

std::optional<std::string> TrailingWildcardPrefix(std::string_view text, char wildcard,
                                                  char escape) {
    std::string prefix;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (escape && text[i] == escape && i + 1 < text.size()) {
            ++i;
        } else if (text[i] == wildcard) {
            // Accepts several wildcards at the end, as in "Sm**". A text like "S*m" can't be
            // compared by its start alone.
            if (text.find_first_not_of(wildcard, i) != std::string_view::npos) return {};
            return prefix;
        }
        prefix += text[i];
    }
    return {};
}

namespace {

// The comparison can ignore letter case and use the bare column only if both sides apply the same
// function. Needs the tokens as given, since computing a constant removes its function.
bool IsSameCaseFunction(const TKarteiExprToken& field, const TKarteiExprToken& other) {
    return IsCaseFunctionOfField(field) && IsCaseFunctionToken(other) &&
           field.TokenOperator == other.TokenOperator;
}

bool IsTextConstant(const TKarteiExprToken& token) {
    return token.TokenType == etCONST && token.DataType == dtString && !token.IsNull;
}

// Doesn't copy the child nodes.
TKarteiExprTokenPtr CopyNode(const TKarteiExprToken& token) {
    auto copy = std::make_unique<TKarteiExprToken>();
    copy->Copy(token);
    copy->Line = token.Line;
    copy->Column = token.Column;
    return copy;
}

TKarteiExprTokenPtr TrueConstant() {
    auto constant = std::make_unique<TKarteiExprToken>();
    constant->TokenLiteral = "TRUE";
    constant->TokenType = etCONST;
    constant->SetBooleanType();
    // Booleans take 16 bits, as in ReadKeyValue().
    constant->Value.Put<std::uint16_t>(1);
    return constant;
}

// Changes the node to TRUE = TRUE or TRUE <> TRUE.
void MakeFixedCondition(TKarteiExprToken& node, bool value) {
    node.TokenType = etBINARY;
    node.TokenOperator = value ? eoEQ : eoNE;
    node.CaseInsensitive = false;
    node.LeftExpToken = TrueConstant();
    node.RightExpToken = TrueConstant();
    // The node may have been an IN whose tested value is still in this list.
    node.ArgumentExpTokens.clear();
}

// Every text matches an empty start.
void ConvertToPrefixComparison(TKarteiExprToken& node, const std::string& start) {
    // The operator is read before MakeFixedCondition() overwrites it: Name = "*" becomes TRUE =
    // TRUE, and Name <> "*" becomes TRUE <> TRUE.
    if (start.empty()) return MakeFixedCondition(node, node.TokenOperator == eoEQ);
    node.PartialLength = static_cast<int>(start.size());
    node.RightExpToken->SetText(start);
}

// If the constant was cut to the column's type, corrects the operator: Nr < 2.5 becomes Nr <= 2.
void AdjustOperatorAfterCut(TKarteiExprToken& node, int cutDifference) {
    if (cutDifference == 0) return;
    // The stored value lies on one side of the number, and the operator must put it there. If 2.5
    // is stored as 2, the difference is 1, and both < and <= must include 2. If it were stored as
    // 3, the difference would be -1, and both must exclude 3.
    switch (node.TokenOperator) {
    case eoEQ:
    case eoNE:
        // No column value equals the number, so = can't hold and <> does.
        return MakeFixedCondition(node, node.TokenOperator == eoNE);
    case eoLT:
    case eoLE:
        node.TokenOperator = cutDifference > 0 ? eoLE : eoLT;
        return;
    default:
        // The mirror image for > and >=: with 2 stored for 2.5, both become > 2; with 3 stored,
        // both become >= 3.
        node.TokenOperator = cutDifference > 0 ? eoGT : eoGE;
        return;
    }
}

TKarteiExprTokenPtr NewCondition(const char* literal, TKarteiExprTokenType type,
                                 TKarteiExprOperator op, TKarteiExprTokenPtr left,
                                 TKarteiExprTokenPtr right) {
    auto node = std::make_unique<TKarteiExprToken>();
    node->TokenLiteral = literal;
    node->TokenType = type;
    node->TokenOperator = op;
    node->SetBooleanType();
    node->LeftExpToken = std::move(left);
    node->RightExpToken = std::move(right);
    return node;
}

// Replaces BETWEEN by x >= a AND x <= b after its constants were cut to the column's type. Corrects
// the operators: x >= 2.5 becomes x > 2.
TKarteiExprTokenPtr SplitBetweenAfterCut(TKarteiExprTokenPtr between, int lowDifference,
                                         int highDifference) {
    auto& arguments = between->ArgumentExpTokens;
    // Both comparisons need the tested value, so one gets a copy. It must be made before the
    // original is moved away below.
    TKarteiExprTokenPtr copy = CopyExprTokens(arguments[0].get());
    TKarteiExprTokenPtr low =
        NewCondition(">=", etBINARY, eoGE, std::move(copy), std::move(arguments[1]));
    TKarteiExprTokenPtr high =
        NewCondition("<=", etBINARY, eoLE, std::move(arguments[0]), std::move(arguments[2]));
    // Each end is corrected on its own: x BETWEEN 2.5 AND 7.5, stored as 2 and 7, becomes x > 2
    // AND x <= 7. An end with difference 0 keeps its operator.
    AdjustOperatorAfterCut(*low, lowDifference);
    AdjustOperatorAfterCut(*high, highDifference);
    TKarteiExprTokenPtr both =
        NewCondition("AND", etBINARY, eoAND, std::move(low), std::move(high));
    return between->TokenOperator == eoBETWEEN
               ? std::move(both)
               : NewCondition("NOT", etUNARY, eoNOT, std::move(both), nullptr);
}

class TPreparation {
public:
    TPreparation(int localeID, bool caseInsensitive, bool noPartialMatch,
                 const TKarteiEvaluateFieldEvent& onField)
        : FLocaleID(localeID),
          FCaseInsensitive(caseInsensitive),
          FNoPartialMatch(noPartialMatch),
          FOnField(onField) {}

    TKarteiExprTokenPtr Prepare(TKarteiExprToken& token) const;

private:
    TKarteiExprTokenPtr PrepareOrFold(TKarteiExprToken& token) const;
    TKarteiExprTokenPtr PrepareOrFold(TKarteiExprToken& token, const TKarteiExprToken& typeToken,
                                      int& cutDifference) const;
    TKarteiExprTokenPtr PrepareComparison(TKarteiExprToken& token) const;
    TKarteiExprTokenPtr PreparePredicate(TKarteiExprToken& token) const;
    TKarteiExprTokenPtr PrepareLike(TKarteiExprToken& token) const;
    TKarteiExprTokenPtr PrepareInOrBetween(TKarteiExprToken& token) const;
    TKarteiExprTokenPtr PrepareFunction(TKarteiExprToken& token) const;

    const int FLocaleID;
    const bool FCaseInsensitive;
    const bool FNoPartialMatch;
    // A reference, not a copy: the callback must exist as long as this object.
    const TKarteiEvaluateFieldEvent& FOnField;
};

// Moves no child nodes out of `token`, since the caller keeps that tree.
TKarteiExprTokenPtr TPreparation::Prepare(TKarteiExprToken& token) const {
    TKarteiExprTokenPtr node;
    switch (token.TokenType) {
    case etUNARY:
        // A part such as -5 is computed as a whole. Otherwise the operand contains the column, so
        // Prepare() is enough for it.
        if (!ExprHasFieldReference(token)) return PrepareOrFold(token);
        node = CopyNode(token);
        node->LeftExpToken = Prepare(*token.LeftExpToken);
        return node;
    case etBINARY:
        if (token.TokenOperator >= eoEQ && token.TokenOperator <= eoLE) {
            return PrepareComparison(token);
        }
        node = CopyNode(token);
        // Operators such as AND have no side that sets the type for the other, so each side is
        // computed in its own type.
        node->LeftExpToken = PrepareOrFold(*token.LeftExpToken);
        node->RightExpToken = PrepareOrFold(*token.RightExpToken);
        return node;
    case etEXTBINARY:
        return PreparePredicate(token);
    case etFUNC:
        return PrepareFunction(token);
    default: // also tokens that are prepared already
        return CopyExprTokens(&token);
    }
}

TKarteiExprTokenPtr TPreparation::PrepareOrFold(TKarteiExprToken& token) const {
    int cutDifference = 0;
    return PrepareOrFold(token, token, cutDifference);
}

// Computes an expression without columns, and prepares any other. `cutDifference` gets the result
// of ConvertConstantToFieldType.
TKarteiExprTokenPtr TPreparation::PrepareOrFold(TKarteiExprToken& token,
                                                const TKarteiExprToken& typeToken,
                                                int& cutDifference) const {
    // Also set if nothing is computed, so that callers can read it in either case.
    cutDifference = 0;
    if (ExprHasFieldReference(token)) return Prepare(token);
    // Passes no record, which is possible only because the expression has no column.
    return EvaluateConstantToken(typeToken, token, nullptr, FLocaleID, FOnField, &cutDifference);
}

TKarteiExprTokenPtr TPreparation::PrepareComparison(TKarteiExprToken& token) const {
    TKarteiExprToken& left = *token.LeftExpToken;
    TKarteiExprToken& right = *token.RightExpToken;
    TKarteiExprTokenPtr node = CopyNode(token);
    // Looks at the given sides, because the right one may become a constant below and lose its
    // function.
    node->CaseInsensitive = IsSameCaseFunction(left, right);
    node->LeftExpToken = Prepare(left);
    int cutDifference = 0;
    // Only the right side is converted, and the sides aren't swapped: 5 = Nr stays as it is, and
    // FindColumnTest() finds no column in it.
    node->RightExpToken = PrepareOrFold(right, left, cutDifference);
    // Must come before the wildcard test. If this makes a fixed condition, its right side is no
    // longer a text and the node is returned as it is.
    AdjustOperatorAfterCut(*node, cutDifference);

    const bool isEquality = node->TokenOperator == eoEQ || node->TokenOperator == eoNE;
    if (!isEquality || !IsTextConstant(*node->RightExpToken)) return node;
    const auto start = TrailingWildcardPrefix(node->RightExpToken->Value.Text(), '*', 0);
    // An etCOMPARE node carries the case option and the number of characters to compare; 0 means
    // the whole text.
    if (FCaseInsensitive || start) {
        node->TokenType = etCOMPARE;
        node->CaseInsensitive = FCaseInsensitive;
        node->PartialLength = 0;
    }
    // With FNoPartialMatch, the * stays in the constant and PartialLength stays 0.
    if (start && !FNoPartialMatch) ConvertToPrefixComparison(*node, *start);
    return node;
}

TKarteiExprTokenPtr TPreparation::PreparePredicate(TKarteiExprToken& token) const {
    switch (token.TokenOperator) {
    case eoLIKE:
    case eoNOTLIKE:
        return PrepareLike(token);
    case eoIN:
    case eoNOTIN:
    case eoBETWEEN:
    case eoNOTBETWEEN:
        return PrepareInOrBetween(token);
    default: {
        TKarteiExprTokenPtr node = CopyNode(token);
        for (const auto& argument : token.ArgumentExpTokens) {
            node->ArgumentExpTokens.push_back(Prepare(*argument));
        }
        return node;
    }
    }
}

TKarteiExprTokenPtr TPreparation::PrepareLike(TKarteiExprToken& token) const {
    const auto& arguments = token.ArgumentExpTokens;
    TKarteiExprTokenPtr node = CopyNode(token);
    node->CaseInsensitive = IsSameCaseFunction(*arguments[0], *arguments[1]);
    TKarteiExprTokenPtr value = Prepare(*arguments[0]);
    int cutDifference = 0;
    TKarteiExprTokenPtr pattern = PrepareOrFold(*arguments[1], *arguments[0], cutDifference);
    TKarteiExprTokenPtr escape = arguments.size() > 2 ? Prepare(*arguments[2]) : nullptr;

    if (IsTextConstant(*pattern)) {
        const std::string_view text = pattern->Value.Text();
        const auto start = TrailingWildcardPrefix(text, '%', escape ? escape->Value.Data()[0] : 0);
        // In LIKE, _ stands for any one character, which a comparison of the start can't express.
        // Even an escaped _ keeps the LIKE, since the search sees the text with its escape
        // characters.
        if (start && text.find('_') == std::string_view::npos) {
            node->TokenType = etCOMPARE;
            node->TokenOperator = token.TokenOperator == eoLIKE ? eoEQ : eoNE;
            // Both sides must be in place before ConvertToPrefixComparison(), which writes to
            // RightExpToken. Name LIKE "Sm%" becomes = "Sm" with PartialLength 2.
            node->LeftExpToken = std::move(value);
            node->RightExpToken = std::move(pattern);
            ConvertToPrefixComparison(*node, *start);
            return node;
        }
    }
    node->ArgumentExpTokens.push_back(std::move(value));
    node->ArgumentExpTokens.push_back(std::move(pattern));
    if (escape) node->ArgumentExpTokens.push_back(std::move(escape));
    return node;
}

TKarteiExprTokenPtr TPreparation::PrepareInOrBetween(TKarteiExprToken& token) const {
    const auto& given = token.ArgumentExpTokens;
    TKarteiExprTokenPtr node = CopyNode(token);
    // A single constant without the column's function is enough to keep letter case significant
    // for the whole list.
    node->CaseInsensitive = std::all_of(given.begin() + 1, given.end(), [&](const auto& other) {
        return IsSameCaseFunction(*given[0], *other);
    });
    auto& arguments = node->ArgumentExpTokens;
    arguments.push_back(Prepare(*given[0]));
    // Entry 0 belongs to the tested value and stays 0, so that `differences` and `arguments` share
    // their indexes.
    std::vector<int> differences = {0};
    for (std::size_t i = 1; i < given.size(); ++i) {
        differences.push_back(0);
        arguments.push_back(PrepareOrFold(*given[i], *given[0], differences[i]));
    }

    const bool isBetween = token.TokenOperator == eoBETWEEN || token.TokenOperator == eoNOTBETWEEN;
    if (std::all_of(differences.begin(), differences.end(), [](int d) { return d == 0; })) {
        return node;
    }
    // BETWEEN includes both ends, so it can't express x > 2.
    if (isBetween) return SplitBetweenAfterCut(std::move(node), differences[1], differences[2]);
    // Removes constants that no value of the column's type can equal.
    for (std::size_t i = arguments.size(); i-- > 1;) {
        if (differences[i]) arguments.erase(arguments.begin() + static_cast<std::ptrdiff_t>(i));
    }
    // Only the tested value is left: Nr IN (2.5) can't hold, and NOT IN does.
    if (arguments.size() == 1) MakeFixedCondition(*node, token.TokenOperator == eoNOTIN);
    return node;
}

TKarteiExprTokenPtr TPreparation::PrepareFunction(TKarteiExprToken& token) const {
    // The function itself stays. One without columns is computed as a whole only if it is reached
    // through PrepareOrFold().
    TKarteiExprTokenPtr node = CopyNode(token);
    for (const auto& argument : token.ArgumentExpTokens) {
        // Doesn't pass the WHEN and THEN lists of a CASE to PrepareOrFold(), which would turn a
        // list of constants into one constant.
        const bool isList =
            argument->TokenOperator == eoCASEOPTION || argument->TokenOperator == eoCASERESULT;
        node->ArgumentExpTokens.push_back(isList ? Prepare(*argument) : PrepareOrFold(*argument));
    }
    return node;
}

} // namespace

TKarteiExprTokenPtr PrepareFilterTokens(TKarteiExprToken& token, int localeID, bool caseInsensitive,
                                        bool noPartialMatch,
                                        const TKarteiEvaluateFieldEvent& onField) {
    return TPreparation(localeID, caseInsensitive, noPartialMatch, onField).Prepare(token);
}

} // namespace kartei
