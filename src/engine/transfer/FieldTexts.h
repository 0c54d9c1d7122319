// Converts field values to their texts in a delimited file, and back. Not for BLOBs.
#pragma once

#include "engine/cursor/CursorTypes.h"
#include "engine/support/Types.h"

#include <optional>

namespace kartei {

// `value` has ValueBufferSize bytes. Return false or std::nullopt if the text or value can't be
// converted.
bool TextToFieldValue(std::string_view text, const TKarteiFieldDefinition& field,
                      const TKarteiTextFormat& format, std::uint8_t* value);
std::optional<std::string> FieldValueToText(const std::uint8_t* value,
                                            const TKarteiFieldDefinition& field,
                                            const TKarteiTextFormat& format);

} // namespace kartei
