// A filter that is a condition on the columns of the cursor's table.
//
// What indexes can answer is read from their keys; the rest is evaluated record by record, and only
// for the records that are still in question.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/expression/Evaluation.h"

namespace kartei {

class TKarteiExpressionFilter final : public TKarteiFilter {
public:
    // The tree is a prepared one, see PrepareFilterTokens. The caller has read access.
    TKarteiExpressionFilter(TKarteiCursor& cursor, TKarteiExprTokenPtr filterTokens,
                            const TKarteiFilterOptions& options);

    const TKarteiExprToken& FilterTokens() const { return *FFilterTokens; } // rated
    bool Rewritten() const { return FRewritten; } // the optimizer has changed the order

    void Update(bool withinBitmap) override;
    void Reset() override;
    bool PassesRecord(const std::uint8_t* record, int recordNumber) override;

    // Asks for the values from outside anew, see ResetFilter. True when one of them
    // has changed.
    bool ResetFilterExpression(const std::uint8_t* record, const TKarteiEvaluateFieldEvent& onField,
                               int localeID, bool forceReset);

private:
    TKarteiSparseBitmap Find(TKarteiExprToken& token, const TKarteiSparseBitmap* within);
    TKarteiSparseBitmap FindAll(const TKarteiSparseBitmap* within);
    TKarteiSparseBitmap FindByBoth(TKarteiExprToken& token, const TKarteiSparseBitmap* within);
    TKarteiSparseBitmap FindByNot(TKarteiExprToken& token, const TKarteiSparseBitmap* within);
    TKarteiSparseBitmap FindByRecords(TKarteiExprToken& token, const TKarteiSparseBitmap* within);
    bool Holds(TKarteiExprToken& token, const std::uint8_t* record);

    TKarteiCursor& FCursor;
    TKarteiExprTokenPtr FFilterTokens;
    const TKarteiEvaluateFieldEvent FOnField;
    bool FRewritten = false;
    int FTableStamp = 0; // of the table when the sets that the nodes keep were built
};

} // namespace kartei
