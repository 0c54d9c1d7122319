// Expressions as bytes, in which form PCs and database servers exchange filters, parameters and
// computed columns.
//
// Data sources, sub-selects and positions in the source text don't travel.
#pragma once

#include "engine/expression/ExprToken.h"

#include <cstdint>
#include <span>
#include <vector>

namespace kartei {

// How peers number the kinds of nodes. Up to engine version 4.05 it was another way.
enum class TKarteiExprNumbering { Current, Legacy };

std::vector<std::uint8_t> PackExprTokens(const TKarteiExprToken* token, // null packs to nothing
                                         TKarteiExprNumbering numbering = {});

// Gives null for an empty buffer. Raises KARTEI_REMOTEINVREQUEST for anything that isn't a whole
// expression: what is returned has all operands that its evaluation needs.
TKarteiExprTokenPtr UnpackExprTokens(std::span<const std::uint8_t> buffer,
                                     TKarteiExprNumbering numbering = {});

} // namespace kartei
