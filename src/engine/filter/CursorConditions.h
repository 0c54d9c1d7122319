// Adds conditions to a cursor as filters, which use the cursor's indexes as far as possible.
#pragma once

#include "engine/cursor/Filter.h"
#include "engine/expression/Evaluation.h"

namespace kartei {

// Adds an inactive filter and returns its handle. Throws KARTEI_INVALIDFILTER with an error's
// position.
int AddFilter(TKarteiCursor& cursor, std::string_view filterExpr,
              const TKarteiFilterOptions& options = {});
// filterTokens must come from PrepareFilterTokens.
int AddFilter(TKarteiCursor& cursor, TKarteiExprTokenPtr filterTokens,
              const TKarteiFilterOptions& options = {});
// Returns how far indexes can answer a prepared condition.
TKarteiOptimizeLevel GetExpressionOptimizeLevel(TKarteiCursor& cursor, TKarteiExprToken& condition,
                                                bool calculateCosts);
// Activates a filter that uses values from outside its table, such as those of a joined record.
// onField reads these values. If the filter is already active, evaluates it again only if the
// values have changed or forceReset is set.
void ResetFilter(TKarteiCursor& cursor, int filterHandle, const std::uint8_t* record,
                 const TKarteiEvaluateFieldEvent& onField, int localeID, bool forceReset);

} // namespace kartei
