// Reads the values of columns back from index keys.
#pragma once

#include "engine/expression/ExprToken.h"
#include "engine/support/Types.h"

#include <cstdint>

namespace kartei {

// Reverses BuildKeyValue. `key` points to the null flag in front of the value. Texts from an index
// that ignores letter case are in capitals.
void ReadKeyValue(const TKarteiFieldDefinition& field, const std::uint8_t* key,
                  TKarteiExprToken& column);

} // namespace kartei
