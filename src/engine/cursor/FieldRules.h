// What a table's description says about the values of its fields, as texts: the default of a new
// record and the limits of what may be stored.
#pragma once

#include "engine/support/Types.h"

#include <cstdint>
#include <string_view>

namespace kartei {

// The value that field.Default stands for, in ValueBufferSize bytes. CURRENT_DATE and its like give
// the value of this moment. A text that is no value of the type raises EConvertError.
void GetDefaultValue(const TKarteiFieldDefinition& field, std::uint8_t* value);

// -1, 0 or 1. BLOBs and bytes have no order and always give 0.
int CompareWithLimit(const TKarteiFieldDefinition& field, const std::uint8_t* value,
                     std::string_view limit, int localeID);

} // namespace kartei
