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

// Call this before SetFieldMapping(). In the definition of a computed field, ExpressionTokens must
// be the position of its expression in `expressions`, from 1. A cursor and its private copy can
// share the expressions.
void SetFieldExpressions(TKarteiCursor& cursor,
                         std::vector<std::shared_ptr<TKarteiExprToken>> expressions);
// Returns null if the field has no expression.
const TKarteiExprToken* FieldExpression(const TKarteiCursor& cursor,
                                        const TKarteiFieldDefinition& field);

// Reads the field that fieldToken names, and stores the field's value in fieldToken. `numbering`
// tells whether the token's FieldNumber is a position among the table's stored fields or among the
// cursor's fields.
void ReadFieldIntoToken(TKarteiCursor& cursor, TKarteiNumbering numbering,
                        const std::uint8_t* record, TKarteiExprToken& fieldToken);

// Returns the whole content of a BLOB field, empty for Null. May be called during any other
// operation: it neither changes the record nor looks for other users' changes.
TKarteiBytes ReadBlobContent(TKarteiCursor& cursor, const TKarteiFieldDefinition& field,
                             const std::uint8_t* record);

} // namespace kartei
