// A filter that is a condition on the columns of the cursor's table.
//
// Indexes answer as much of the condition as they can. The rest is evaluated for each record that
// the indexes haven't decided.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/expression/Evaluation.h"

namespace kartei {

class TKarteiExpressionFilter final : public TKarteiFilter {
public:
    // filterTokens must come from PrepareFilterTokens. The caller needs read access.
    TKarteiExpressionFilter(TKarteiCursor& cursor, TKarteiExprTokenPtr filterTokens,
                            const TKarteiFilterOptions& options);

    const TKarteiExprToken& FilterTokens() const { return *FFilterTokens; }
    bool Rewritten() const { return FRewritten; } // the optimizer has changed the order

    void Update(bool withinBitmap) override;
    void Reset() override;
    bool PassesRecord(const std::uint8_t* record, int recordNumber) override;

    // Updates the values in the filter that don't come from its table, such as those of a joined
    // record (see ResetFilter). Returns whether any has changed.
    bool ResetFilterExpression(const std::uint8_t* record, const TKarteiEvaluateFieldEvent& onField,
                               int localeID, bool forceReset);

private:
    TKarteiSparseBitmap Find(TKarteiExprToken& token, const TKarteiSparseBitmap* within);
    TKarteiSparseBitmap AllRecords(const TKarteiSparseBitmap* within);
    TKarteiSparseBitmap FindByAnd(TKarteiExprToken& token, const TKarteiSparseBitmap* within);
    TKarteiSparseBitmap FindByNot(TKarteiExprToken& token, const TKarteiSparseBitmap* within);
    TKarteiSparseBitmap FindByReadingRecords(TKarteiExprToken& token,
                                             const TKarteiSparseBitmap* within);
    bool Holds(TKarteiExprToken& token, const std::uint8_t* record);

    TKarteiCursor& FCursor;
    TKarteiExprTokenPtr FFilterTokens;
    const TKarteiEvaluateFieldEvent FOnField;
    bool FRewritten = false;
    int FTableStamp = 0; // the table's stamp when the sets of the nodes were built
};

} // namespace kartei
