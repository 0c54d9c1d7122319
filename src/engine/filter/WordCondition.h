// A TEXTSEARCH for constant words, answered by the full-text index.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/expression/ExprToken.h"

#include <optional>

namespace kartei {

// While this object is used, the cursor must have read access (ReadAccess()).
class TKarteiWordCondition {
public:
    // Returns std::nullopt if the index can't answer the condition. The condition must outlive the
    // result.
    static std::optional<TKarteiWordCondition> Make(TKarteiCursor& cursor,
                                                    const TKarteiExprToken& condition);
    TKarteiSparseBitmap FindRecords() const;

private:
    TKarteiWordCondition(TKarteiCursor& cursor, int fieldNum, std::string_view words)
        : FCursor(cursor), FFieldNum(fieldNum), FWords(words) {}

    TKarteiCursor& FCursor;
    int FFieldNum;
    std::string_view FWords;
};

} // namespace kartei
