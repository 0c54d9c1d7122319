// A table definition's rules for field values, as texts: the default in a new record, and the
// limits.
#pragma once

#include "engine/support/Types.h"

#include <cstdint>
#include <string_view>

namespace kartei {

// Converts field.Default to a value of ValueBufferSize bytes. CURRENT_DATE and the like are
// evaluated. Throws EConvertError if the text doesn't fit the field's type.
void GetDefaultValue(const TKarteiFieldDefinition& field, std::uint8_t* value);

// Returns -1, 0 or 1. BLOBs and bytes have no order and always give 0.
int CompareWithLimit(const TKarteiFieldDefinition& field, const std::uint8_t* value,
                     std::string_view limit, int localeID);

} // namespace kartei
