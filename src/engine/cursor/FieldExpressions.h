// Where cursors and expressions meet: the expressions of computed fields, and the field values that
// an expression asks for.
#pragma once

#include "engine/cursor/CursorTypes.h"
#include "engine/support/Compression.h"
#include "engine/support/Types.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace kartei {

class TKarteiExprToken;

// ExpressionTokens of a computed field counts them from 1. Set before SetFieldMapping. A cursor's
// private copy can share them.
void SetFieldExpressions(TKarteiCursor& cursor,
                         std::vector<std::shared_ptr<TKarteiExprToken>> expressions);
// Null for a field that has none.
const TKarteiExprToken* FieldExpression(const TKarteiCursor& cursor,
                                        const TKarteiFieldDefinition& field);

// Puts the column's value into the token, as TKarteiEvaluateFieldEvent wants it. Columns are found
// by their numbers; those that were looked up in the table are fnStored.
void SupplyFieldValue(TKarteiCursor& cursor, TKarteiNumbering numbering, const std::uint8_t* record,
                      TKarteiExprToken& fieldToken);

// The whole content of a BLOB field; empty for Null. The record stays as it is, and the cursor
// doesn't look for other users' changes: it can be asked in the middle of everything.
TKarteiBytes ReadBlobContent(TKarteiCursor& cursor, const TKarteiFieldDefinition& field,
                             const std::uint8_t* record);

} // namespace kartei
