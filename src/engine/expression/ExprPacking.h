// Converts expressions to bytes and back, so that PCs and database servers can exchange filters,
// parameters and computed columns.
//
// Data sources, sub-selects and positions in the source text are left out.
#pragma once

#include "engine/expression/ExprToken.h"

#include <cstdint>
#include <span>
#include <vector>

namespace kartei {

// How a peer numbers the types of nodes. Engine versions up to 4.05 use Legacy.
enum class TKarteiExprNumbering { Current, Legacy };

std::vector<std::uint8_t> PackExprTokens(const TKarteiExprToken* token, // null packs to nothing
                                         TKarteiExprNumbering numbering = {});

// Returns null for an empty buffer. Throws KARTEI_REMOTEINVREQUEST if the buffer isn't a whole
// expression, or lacks operands that the evaluation needs.
TKarteiExprTokenPtr UnpackExprTokens(std::span<const std::uint8_t> buffer,
                                     TKarteiExprNumbering numbering = {});

} // namespace kartei
