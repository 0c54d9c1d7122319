// A record that passes several values, with a field for each: the arguments of a registered
// function, or the parameters of an SQL statement.
//
// A field has a flag (0: NULL), followed by the value. Long texts and BLOBs are in Blobs.
#pragma once

#include "engine/expression/ExprToken.h"

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

namespace kartei {

struct TKarteiParamRecord {
    std::vector<TKarteiFieldDefinition> Fields;
    std::vector<std::uint8_t> Data;
    TKarteiParamBlobs Blobs;

    // Appends a field with the token's type and value. A text without a fixed length loses trailing
    // blanks, and is NULL if nothing is left. Throws KARTEI_RECTOOBIG if the record is full.
    void Add(std::string_view name, const TKarteiExprToken& value);
    // Copies the type and value of the field at `index` (from 0) to the token. Throws
    // KARTEI_OUTOFRANGE if the field is outside Data or Blobs.
    void Get(std::size_t index, TKarteiExprToken& value) const;
};

} // namespace kartei
