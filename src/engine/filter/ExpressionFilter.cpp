/*
 * Finds the records that satisfy a condition by walking its token tree and combining sets of
 * record numbers. The constructor rates the tree first, because Find goes by each token's level to
 * choose between an index and reading records. Sets that hold for the whole table are kept in the
 * tokens, so a later Update can reuse them. They are deleted when the table's stamp changes, or
 * when a value from outside the table does. PassesRecord does without the sets and evaluates the
 * tree for one record.
 */
#include "engine/filter/ExpressionFilter.h"

#include "engine/cursor/FieldExpressions.h"
#include "engine/expression/ExprEvaluator.h"
#include "engine/expression/ExprTree.h"
#include "engine/filter/FilterOptimizer.h"
#include "engine/filter/KeyCondition.h"
#include "engine/filter/WordCondition.h"

#include <utility>

namespace kartei {

// The filter owns the tokens but only refers to the cursor, also from within FOnField, so the
// cursor must outlive it.
TKarteiExpressionFilter::TKarteiExpressionFilter(TKarteiCursor& cursor,
                                                 TKarteiExprTokenPtr filterTokens,
                                                 const TKarteiFilterOptions& options)
    : TKarteiFilter(options.UseExisting),
      FCursor(cursor),
      FFilterTokens(std::move(filterTokens)),
      FOnField([&cursor](const std::uint8_t* record, TKarteiExprToken& column) {
          ReadFieldIntoToken(cursor, fnStored, record, column);
      }) {
    OptimizeLevel = RateExpression(cursor, *FFilterTokens, options.CalculateCosts);
    FRewritten = RewriteExpression(FFilterTokens, options.CalculateCosts);
    // Reordering gives AND tokens other operands, so their levels, counts and costs no longer fit
    // and are worked out again.
    if (FRewritten) OptimizeLevel = RateExpression(cursor, *FFilterTokens, options.CalculateCosts);
}

// The set of matching records

void TKarteiExpressionFilter::Update(bool withinBitmap) {
    const int stamp = FCursor.TableManager()->LastDataUpdateStamp();
    // Stores the new stamp and compares the old one in a single step. After a change of data, no
    // set in the tree may be reused.
    if (std::exchange(FTableStamp, stamp) != stamp) Reset();
    TKarteiSparseBitmap found = Find(*FFilterTokens, withinBitmap ? &Bitmap : nullptr);
    // Find may return records outside the given set, for example when a token's stored set covers
    // the whole table, so the result is cut down here.
    if (withinBitmap)
        Bitmap.AndBits(found);
    else
        Bitmap = std::move(found);
}

// Returns the records for which the condition is true. With `within`, the result is valid only for
// records in that set.
TKarteiSparseBitmap TKarteiExpressionFilter::Find(TKarteiExprToken& token,
                                                  const TKarteiSparseBitmap* within) {
    // A stored set ignores `within`. Callers that need the restriction must apply it themselves.
    if (token.Bitmap) return *token.Bitmap;
    // Without columns the result is the same for every record, so one evaluation without a record
    // decides between all records and none.
    if (!ExprHasFieldReference(token)) {
        return Holds(token, nullptr) ? AllRecords(within)
                                     : TKarteiSparseBitmap(FCursor.PhysicalRecordsUsed());
    }
    if (token.OptimizeLevel == olNone) return FindByReadingRecords(token, within);
    switch (token.TokenOperator) {
    case eoAND:
        return FindByAnd(token, within);
    case eoOR: {
        TKarteiSparseBitmap found = Find(*token.LeftExpToken, within);
        found.OrBits(Find(*token.RightExpToken, within));
        return found;
    }
    case eoNOT:
        return FindByNot(token, within);
    default:
        break;
    }
    // An index search covers the whole table whatever `within` says, which is why its result can
    // be stored in the token for later calls.
    if (const auto words = TKarteiWordCondition::Make(FCursor, token)) {
        token.Bitmap = std::make_unique<TKarteiSparseBitmap>(words->FindRecords());
        return *token.Bitmap;
    }
    // If the chosen index has been deleted, the records must be read.
    auto condition = TKarteiKeyCondition::Make(FCursor, token);
    if (!condition) return FindByReadingRecords(token, within);
    token.Bitmap = std::make_unique<TKarteiSparseBitmap>(condition->FindRecords());
    return *token.Bitmap;
}

TKarteiSparseBitmap TKarteiExpressionFilter::AllRecords(const TKarteiSparseBitmap* within) {
    if (within) return *within;
    TKarteiSparseBitmap all(FCursor.PhysicalRecordsUsed());
    // This also sets the bits of deleted records, so they have to be removed afterwards.
    all.SetBits();
    FCursor.DropDeletedRecordBits(all);
    return all;
}

TKarteiSparseBitmap TKarteiExpressionFilter::FindByAnd(TKarteiExprToken& token,
                                                       const TKarteiSparseBitmap* within) {
    // The left result limits the work on the right. If the left side finds 20 of 1000 records and
    // the right side has no index, only those 20 are read. This is why the optimizer moves
    // conditions answered by an index to the front.
    TKarteiSparseBitmap found = Find(*token.LeftExpToken, within);
    if (within) found.AndBits(*within);
    found.AndBits(Find(*token.RightExpToken, &found));
    return found;
}

TKarteiSparseBitmap TKarteiExpressionFilter::FindByNot(TKarteiExprToken& token,
                                                       const TKarteiSparseBitmap* within) {
    TKarteiSparseBitmap others = Find(*token.LeftExpToken, within);
    // The complement also contains deleted records and those outside `within`; the next step
    // removes them. With `within` = {2, 5} and an operand true for 2, the complement holds
    // everything but 2, and {5} remains.
    others.NotBits();
    others.AndBits(AllRecords(within));
    return others;
}

TKarteiSparseBitmap
TKarteiExpressionFilter::FindByReadingRecords(TKarteiExprToken& token,
                                              const TKarteiSparseBitmap* within) {
    TKarteiSparseBitmap found;
    if (within) found = *within;
    FCursor.EvaluateFilterRecords(found, within != nullptr, [&](const std::uint8_t* record, int) {
        return Holds(token, record);
    });
    // Only a result for the whole table is stored. One limited to `within` would lack matches when
    // the token is next asked about a different set.
    if (!within) token.Bitmap = std::make_unique<TKarteiSparseBitmap>(found);
    return found;
}

bool TKarteiExpressionFilter::Holds(TKarteiExprToken& token, const std::uint8_t* record) {
    // The evaluation leaves its result in the token itself, where IsTrue then reads it.
    EvaluateExprTokens(token, record, FCursor.LocaleID(), FOnField);
    return IsTrue(token);
}

bool TKarteiExpressionFilter::PassesRecord(const std::uint8_t* record, int) {
    return Holds(*FFilterTokens, record);
}

// Values from outside the table

static bool UpdateConstant(TKarteiExprToken& constant, const TKarteiExprToken& value) {
    // Two nulls of the same type count as equal, and their values are not compared.
    const bool isSame =
        constant.DataType == value.DataType && constant.IsNull == value.IsNull &&
        (value.IsNull || constant.CompareValue(value.Value.Data(), value.DataSize()));
    if (!isSame) constant.CopyValue(value);
    return !isSame;
}

// Deletes the record sets of `token` and its operands where the result may have changed. Returns
// whether the result of `token` may have changed.
static bool ResetTokenBitmaps(TKarteiExprToken& token, const std::uint8_t* record,
                              const TKarteiEvaluateFieldEvent& onField, int localeID, bool force) {
    bool changed = force;
    // Only constants that stem from a parameter expression are evaluated again. Without onField
    // they keep their values, as in Reset.
    if (token.TokenType == etCONST && token.ParamExpToken && onField) {
        EvaluateExprTokens(*token.ParamExpToken, record, localeID, onField);
        changed |= UpdateConstant(token, *token.ParamExpToken);
    }
    const auto reset = [&](const TKarteiExprTokenPtr& operand) {
        // Each operand is visited even if an earlier one has changed, since its own constants need
        // updating too. It receives `force` and not `changed`: in "A = :x AND B = 3", a new x
        // deletes the sets of the first comparison and of the AND, while the set of "B = 3" is
        // kept.
        if (operand) changed |= ResetTokenBitmaps(*operand, record, onField, localeID, force);
    };
    reset(token.LeftExpToken);
    reset(token.RightExpToken);
    for (const TKarteiExprTokenPtr& argument : token.ArgumentExpTokens) reset(argument);
    if (changed) token.FreeBitmap();
    return changed;
}

void TKarteiExpressionFilter::Reset() {
    ResetTokenBitmaps(*FFilterTokens, nullptr, nullptr, 0, true);
}

bool TKarteiExpressionFilter::ResetFilterExpression(const std::uint8_t* record,
                                                    const TKarteiEvaluateFieldEvent& onField,
                                                    int localeID, bool forceReset) {
    return ResetTokenBitmaps(*FFilterTokens, record, onField, localeID, forceReset);
}

} // namespace kartei
