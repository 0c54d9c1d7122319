// Between the value of a field and its text in a delimited file. Not for BLOBs.
#pragma once

#include "engine/cursor/CursorTypes.h"
#include "engine/support/Types.h"

#include <optional>

namespace kartei {

// The value has ValueBufferSize bytes. False, or nothing, where there is no such value.
bool TextToFieldValue(std::string_view text, const TKarteiFieldDefinition& field,
                      const TKarteiTextFormat& format, std::uint8_t* value);
std::optional<std::string> FieldValueToText(const std::uint8_t* value,
                                            const TKarteiFieldDefinition& field,
                                            const TKarteiTextFormat& format);

} // namespace kartei
