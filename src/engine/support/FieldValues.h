// What the type of a field says about its values: their size, their form in index keys, the word
// for the type, and whether a text is one of them.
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

// Writes the key form of a value to dest + 1: KeyDataSize bytes that compare, byte by byte, as the
// values do (texts compare by locale instead). dest[0], the null flag, is the caller's.
void BuildKeyValue(const TKarteiFieldDefinition& field, const void* source, void* dest,
                   bool caseInsensitive, int locale);

// Big-endian, so that numbers sort by their bytes.
void EncodeInt16Key(std::int16_t value, void* dest);
void EncodeWordKey(std::uint16_t value, void* dest);
void EncodeInt32Key(std::int32_t value, void* dest);
void EncodeInt64Key(std::int64_t value, void* dest);
void EncodeDoubleKey(double value, void* dest);

// "VARCHAR(20)" for a DataSize of 21; empty for an unknown type.
std::string FieldTypeText(int dataType, int subType, int size, int decimals);

// Whether a default, minimum or maximum text fits the type.
bool IsValidValueText(std::string_view text, int dataType);

} // namespace kartei
