// How values get from expressions into the columns of a record, and columns into expressions.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/expression/ExprToken.h"

#include <cstdint>
#include <string_view>

namespace kartei {

void TakeFieldType(TKarteiExprToken& token, const TKarteiFieldDefinition& field);
// A column of this number, with the field's name and type.
TKarteiExprTokenPtr NewColumnToken(const TKarteiFieldDefinition& field, int fieldNumber);

bool IsTextValue(const TKarteiExprToken& value); // a string or a memo
// What a BLOB gets of the value: a text without its closing zero, nothing of NULL.
std::string_view BlobContentOf(const TKarteiExprToken& value);

// Converts the value to the type of the stored field; false when it has none of that type. Equal
// values become equal bytes. A BLOB stays open until the record is written, or until FreeAllBlobs.
[[nodiscard]] bool PutColumnValue(TKarteiCursor& cursor, int fieldNum, std::uint8_t* record,
                                  const TKarteiExprToken& value, int localeID);

} // namespace kartei
