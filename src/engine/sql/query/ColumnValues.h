// Converts between the values of expressions and the columns of records.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/expression/ExprToken.h"

#include <cstdint>
#include <string_view>

namespace kartei {

void CopyFieldType(TKarteiExprToken& token, const TKarteiFieldDefinition& field);
// Returns a column token with the given number and the field's name and type.
TKarteiExprTokenPtr NewColumnToken(const TKarteiFieldDefinition& field, int fieldNumber);

bool IsTextValue(const TKarteiExprToken& value); // a string or a memo
// Returns the value as a BLOB's content: a text without its closing zero, nothing for NULL.
std::string_view ValueAsBlobContent(const TKarteiExprToken& value);

// Converts the value to the field's type and writes it to the record. Returns false if that is
// impossible. Equal values become equal bytes. A BLOB stays open until the record is written or
// FreeAllBlobs() is called.
[[nodiscard]] bool PutColumnValue(TKarteiCursor& cursor, int fieldNum, std::uint8_t* record,
                                  const TKarteiExprToken& value, int localeID);

} // namespace kartei
