// Connects cursors with expressions: the expressions of computed fields, and the field values that
// an expression needs.
#pragma once

#include "engine/cursor/CursorTypes.h"
#include "engine/support/Compression.h"
#include "engine/support/Types.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace kartei {

class TKarteiExprToken;

// Sets the expressions of the computed fields. The ExpressionTokens of a field is the number of its
// expression, from 1. Call this function before SetFieldMapping. A cursor and its private copy can
// share the expressions.
void SetFieldExpressions(TKarteiCursor& cursor,
                         std::vector<std::shared_ptr<TKarteiExprToken>> expressions);
// Returns null if the field has no expression.
const TKarteiExprToken* FieldExpression(const TKarteiCursor& cursor,
                                        const TKarteiFieldDefinition& field);

// Stores the value of fieldToken's field in the token, as TKarteiEvaluateFieldEvent requires.
// `numbering` says which list of fields the token's FieldNumber refers to.
void SupplyFieldValue(TKarteiCursor& cursor, TKarteiNumbering numbering, const std::uint8_t* record,
                      TKarteiExprToken& fieldToken);

// Returns the whole content of a BLOB field, empty for Null. Doesn't change the record and doesn't
// look for other users' changes, so it can be called during any other operation.
TKarteiBytes ReadBlobContent(TKarteiCursor& cursor, const TKarteiFieldDefinition& field,
                             const std::uint8_t* record);

} // namespace kartei
