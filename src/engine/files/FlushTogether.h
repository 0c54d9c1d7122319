#pragma once

#include "engine/files/EngineFile.h"

#include <functional>
#include <vector>

namespace kartei {

// Flush several files in parallel: a slow disk needs 20 ms for a flush, however many run at the
// same time. Wait for all flushes, even if one fails.
void FlushTogether(const std::vector<std::function<void()>>& flushes);
void FlushTogether(const std::vector<TKarteiEngineFile*>& files);

} // namespace kartei
