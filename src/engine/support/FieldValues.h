// What depends on a field's type: its size, index keys, name in SQL, and valid values.
#pragma once

#include "engine/support/Types.h"

#include <string>
#include <string_view>

namespace kartei {

// Derive DataSize and DataDecimals from the declared type, length and decimals.
void ComputeDataSize(TKarteiFieldDefinition& field);
void ComputeDataDecimals(TKarteiFieldDefinition& field);

int MaxDataSize(int dataType, int subType); // room for any value of the type
int KeyDataSize(const TKarteiFieldDefinition& field);

// Writes a value's index key of KeyDataSize() bytes to dest + 1. The caller writes the null flag to
// dest[0]. All keys except those of texts can be compared byte by byte.
void BuildKeyValue(const TKarteiFieldDefinition& field, const void* source, void* dest,
                   bool caseInsensitive, int locale);

// Write a number so that the keys' bytes sort as the numbers do, negative ones first.
void EncodeInt16Key(std::int16_t value, void* dest);
void EncodeWordKey(std::uint16_t value, void* dest);
void EncodeInt32Key(std::int32_t value, void* dest);
void EncodeInt64Key(std::int64_t value, void* dest);
void EncodeDoubleKey(double value, void* dest);

// Returns the type in SQL, or an empty text if it is unknown. A text's size includes its
// terminator: 21 gives "VARCHAR(20)".
std::string FieldTypeText(int dataType, int subType, int size, int decimals);

// Returns whether the text is valid as a default, minimum or maximum for the type.
bool IsValidValueText(std::string_view text, int dataType);

} // namespace kartei
