// The fields and indexes that a copy of a table gets.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

struct TKarteiCopyPlan {
    std::vector<TKarteiFieldDefinition> SourceFields; // one for each field of the copy
    TKarteiTableDefinition Definition;
};

// Leaves out hidden fields and the indexes that need them. Computed fields become ordinary ones.
TKarteiCopyPlan PlanCopy(const TKarteiCursor& cursor, bool copyIndexes);

} // namespace kartei
