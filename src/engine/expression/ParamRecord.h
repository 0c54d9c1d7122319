// Values that are handed over together, as a record with a field for each: the arguments of a
// registered function, and the parameters of an SQL statement.
//
// A field is its flag (0: NULL) and behind it the value. Long texts and BLOBs lie in Blobs.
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

    // Appends a field with the token's type and value. Unless its length is fixed, a text loses the
    // blanks behind it and is NULL when nothing is left. KARTEI_RECTOOBIG when the record is full.
    void Add(std::string_view name, const TKarteiExprToken& value);
    // Gives the token the type and value of a field, from 0. KARTEI_OUTOFRANGE when the field lies
    // outside of Data or Blobs.
    void Get(std::size_t index, TKarteiExprToken& value) const;
};

} // namespace kartei
