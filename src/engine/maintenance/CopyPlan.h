// What a copy of a table gets of the fields that a cursor shows, and of the indexes.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

struct TKarteiCopyPlan {
    std::vector<TKarteiFieldDefinition> SourceFields; // one for each of the copy's
    TKarteiTableDefinition Definition;
};

// Without hidden fields and the indexes that need them. Computed fields become plain ones.
TKarteiCopyPlan PlanCopy(const TKarteiCursor& cursor, bool copyIndexes);

} // namespace kartei
