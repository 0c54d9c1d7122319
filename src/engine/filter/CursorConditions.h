// Conditions as filters of a cursor: read, rated, and answered by its indexes where they can be.
#pragma once

#include "engine/cursor/Filter.h"
#include "engine/expression/Evaluation.h"

namespace kartei {

// The new filter's handle; it isn't active yet. KARTEI_INVALIDFILTER tells where the text is wrong.
int AddFilter(TKarteiCursor& cursor, std::string_view filterExpr,
              const TKarteiFilterOptions& options = {});
// The tree is a prepared one, see PrepareFilterTokens.
int AddFilter(TKarteiCursor& cursor, TKarteiExprTokenPtr filterTokens,
              const TKarteiFilterOptions& options = {});
// Rates a prepared condition.
TKarteiOptimizeLevel GetExpressionOptimizeLevel(TKarteiCursor& cursor, TKarteiExprToken& condition,
                                                bool calculateCosts);
// Activates a condition that has values from outside, such as those of a joined record. They are
// asked anew; forceReset says that the last ones don't count.
void ResetFilter(TKarteiCursor& cursor, int filterHandle, const std::uint8_t* record,
                 const TKarteiEvaluateFieldEvent& onField, int localeID, bool forceReset);

} // namespace kartei
