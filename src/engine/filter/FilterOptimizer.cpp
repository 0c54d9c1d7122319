/*
 * Rates how far indexes can answer a condition and puts the cheapest parts of an AND first. The
 * rating descends through AND, OR and NOT to the single conditions, and each token gets its level,
 * expected record count and cost from those below it. Costs are bytes to be read, so keys and
 * records can be compared. RewriteExpression sorts by these ratings and therefore needs
 * RateExpression to have run before it; when it reports a change, the ratings of the AND tokens
 * are out of date.
 */
#include "engine/filter/FilterOptimizer.h"

#include "engine/expression/ExprTree.h"
#include "engine/filter/KeyCondition.h"
#include "engine/filter/WordCondition.h"

#include <algorithm>
#include <numeric>
#include <tuple>
#include <utility>

namespace kartei {

namespace {

bool IsJunction(const TKarteiExprToken& token, TKarteiExprOperator op) {
    return token.TokenType == etBINARY && token.TokenOperator == op;
}

class TRating {
public:
    TRating(TKarteiCursor& cursor, bool calculateCosts)
        : FCursor(cursor), FCalculateCosts(calculateCosts) {}

    void Rate(TKarteiExprToken& token, bool isBelowAnd) const;

private:
    void RateAnd(TKarteiExprToken& token) const;
    void RateOr(TKarteiExprToken& token) const;
    void RateNot(TKarteiExprToken& token) const;
    void RateByIndex(TKarteiExprToken& token) const;
    void RateByWords(TKarteiExprToken& token) const;

    // Widens the count before multiplying, so that large tables don't overflow an int.
    std::int64_t CostOfRecords(int count) const {
        return std::int64_t(count) * FCursor.PhysicalRecordSize();
    }
    // For 1000 keys of 20 bytes this gives 20000 + 8000 = 28000 without compression and 20000 +
    // 6000 = 26000 with it.
    std::int64_t CostOfKeys(int indexPos, int count) const {
        const TKarteiIndexDefinition& index = FCursor.GetIndexDefinition(indexPos);
        const std::int64_t keys = std::int64_t(count) * index.KeySize;
        // Adds the free space in the index pages. Compressed pages have less of it.
        return keys + keys * (index.KeyCompressionType == icNone ? 4 : 3) / 10;
    }
    void GiveUpIndexIfReadingIsCheaper(TKarteiExprToken& token,
                                       const TKarteiExprToken& cheaper) const;

    TKarteiCursor& FCursor;
    const bool FCalculateCosts;
};

void TRating::Rate(TKarteiExprToken& token, bool isBelowAnd) const {
    // Starts from the worst case, reading the whole table. The functions called below overwrite it
    // only where an index helps, so their early returns leave a valid rating.
    token.OptimizeLevel = olNone;
    token.OptimizeNumber = -1;
    token.OptimizeCount = FCalculateCosts ? FCursor.PhysicalRecordsUsed() : 0;
    token.OptimizeCost = CostOfRecords(token.OptimizeCount);
    // Below an AND, a condition without columns doesn't count as answered by an index. This causes
    // no reading of records, because the filter evaluates such a condition once before it looks at
    // the level.
    if (!ExprHasFieldReference(token))
        token.OptimizeLevel = isBelowAnd ? olNone : olFull;
    else if (IsJunction(token, eoAND))
        RateAnd(token);
    else if (IsJunction(token, eoOR))
        RateOr(token);
    else if (token.TokenType == etUNARY && token.TokenOperator == eoNOT)
        RateNot(token);
    else
        RateByIndex(token);
}

void TRating::RateAnd(TKarteiExprToken& token) const {
    TKarteiExprToken& left = *token.LeftExpToken;
    TKarteiExprToken& right = *token.RightExpToken;
    Rate(left, true);
    Rate(right, true);
    if (FCalculateCosts) {
        const bool isSame = left.OptimizeCost == right.OptimizeCost;
        // Say the left side finds 10 records of 100 bytes at a cost of 300, and the right index
        // costs 5000. Reading the 10 records costs only 1000, so the right side gives up its index
        // and the AND costs 1300. With equal costs neither side gives up, and the cost is counted
        // once.
        if (left.OptimizeCost < right.OptimizeCost)
            GiveUpIndexIfReadingIsCheaper(right, left);
        else if (!isSame)
            GiveUpIndexIfReadingIsCheaper(left, right);
        token.OptimizeCount = std::min(left.OptimizeCount, right.OptimizeCount);
        token.OptimizeCost = left.OptimizeCost + (isSame ? 0 : right.OptimizeCost);
    }
    // Must come after the comparison of costs, which may have lowered one side to olNone.
    token.OptimizeLevel = EvaluateAndOptimizeLevels(left.OptimizeLevel, right.OptimizeLevel);
}

// Gives up the index of `token` if reading the records that `cheaper` finds costs less.
void TRating::GiveUpIndexIfReadingIsCheaper(TKarteiExprToken& token,
                                            const TKarteiExprToken& cheaper) const {
    const std::int64_t cost = CostOfRecords(cheaper.OptimizeCount);
    // At equal cost the index is kept. An operand that had no index anyway also gets the lower
    // cost, since only the records found by the other side need to be read for it.
    if (cost >= token.OptimizeCost) return;
    token.OptimizeLevel = olNone;
    token.OptimizeCount = cheaper.OptimizeCount;
    token.OptimizeCost = cost;
}

void TRating::RateOr(TKarteiExprToken& token) const {
    TKarteiExprToken& left = *token.LeftExpToken;
    TKarteiExprToken& right = *token.RightExpToken;
    Rate(left, false);
    Rate(right, false);
    token.OptimizeLevel = EvaluateOrOptimizeLevels(left.OptimizeLevel, right.OptimizeLevel);
    // The rating for reading the whole table, set by Rate, stays in force here.
    if (token.OptimizeLevel == olNone) return;
    // Records that match both sides are counted twice, so the sum is an upper estimate.
    token.OptimizeCount = left.OptimizeCount + right.OptimizeCount;
    token.OptimizeCost = left.OptimizeCost + right.OptimizeCost;
}

void TRating::RateNot(TKarteiExprToken& token) const {
    TKarteiExprToken& operand = *token.LeftExpToken;
    Rate(operand, false);
    if (operand.OptimizeLevel == olNone) return;
    token.OptimizeLevel = olPartial;
    token.OptimizeCount = operand.OptimizeCount;
    // The records found by the operand are charged as read, on top of the cost of finding them.
    token.OptimizeCost = operand.OptimizeCost + CostOfRecords(operand.OptimizeCount);
}

void TRating::RateByIndex(TKarteiExprToken& token) const {
    auto condition = TKarteiKeyCondition::Make(FCursor, token);
    if (!condition) return RateByWords(token);
    // An inequality that compares only the start of a value is rated as partial, and reading the
    // records concerned is added to its cost.
    const bool excludesStart =
        token.TokenType == etCOMPARE && token.TokenOperator == eoNE && token.PartialLength > 0;
    token.OptimizeLevel = excludesStart ? olPartial : olFull;
    token.OptimizeNumber = condition->IndexPos();
    if (!FCalculateCosts) return;
    token.OptimizeCount = condition->EstimateRecordCount();
    token.OptimizeCost = CostOfKeys(condition->IndexPos(), token.OptimizeCount);
    if (excludesStart) token.OptimizeCost += CostOfRecords(token.OptimizeCount);
}

// Counts records by finding them, since the full-text index has no statistics.
void TRating::RateByWords(TKarteiExprToken& token) const {
    const auto condition = TKarteiWordCondition::Make(FCursor, token);
    if (!condition) return;
    token.OptimizeLevel = olFull;
    if (!FCalculateCosts) return;
    const TKarteiSparseBitmap found = condition->FindRecords();
    // Rate has set the count to the size of the table, so counting must start again from 0.
    token.OptimizeCount = 0;
    for (int number = 0; found.NextBitSet(number);) token.OptimizeCount++;
    token.OptimizeCost = CostOfKeys(TextIndexPos, token.OptimizeCount);
}

// Keeps the order in which the conditions are tested.
void CollectAndedConditions(TKarteiExprTokenPtr& token, std::vector<TKarteiExprTokenPtr*>& places) {
    // An OR or NOT is collected as one condition, whatever it contains. What is collected is the
    // address of each owning pointer, so the AND tokens themselves stay where they are.
    if (!IsJunction(*token, eoAND)) return places.push_back(&token);
    CollectAndedConditions(token->LeftExpToken, places);
    CollectAndedConditions(token->RightExpToken, places);
}

} // namespace

TKarteiOptimizeLevel RateExpression(TKarteiCursor& cursor, TKarteiExprToken& condition,
                                    bool calculateCosts) {
    TRating(cursor, calculateCosts).Rate(condition, false);
    return condition.OptimizeLevel;
}

bool RewriteExpression(TKarteiExprTokenPtr& tree, bool useCosts) {
    std::vector<TKarteiExprTokenPtr*> places;
    CollectAndedConditions(tree, places);
    std::vector<TKarteiExprTokenPtr> conditions;
    // Until the last loop refills them, the places in the tree are null, and nothing may walk the
    // tree.
    for (TKarteiExprTokenPtr* place : places) conditions.push_back(std::move(*place));

    const auto rank = [&](const TKarteiExprToken& token) {
        const bool isAnswered = token.OptimizeLevel != olNone;
        // Tuples compare from left to right and false sorts before true, so answered conditions
        // come first, then lower costs, then higher levels. Unanswered ones all rank equal.
        return std::tuple(!isAnswered, isAnswered && useCosts ? token.OptimizeCost : 0,
                          -token.OptimizeLevel);
    };
    std::vector<std::size_t> order(places.size());
    std::iota(order.begin(), order.end(), 0);
    // A stable sort leaves conditions of equal rank in their given order. With A unanswered, B at
    // cost 300 and C at cost 50, the order becomes 2, 1, 0, which gives C, B, A.
    std::stable_sort(order.begin(), order.end(), [&](std::size_t a, std::size_t b) {
        return rank(*conditions[a]) < rank(*conditions[b]);
    });
    for (std::size_t i = 0; i < places.size(); i++) *places[i] = std::move(conditions[order[i]]);
    // The indexes are still ascending only if nothing has moved. A single condition thus always
    // gives false.
    return !std::is_sorted(order.begin(), order.end());
}

} // namespace kartei
