#pragma once

#include "engine/files/EngineFile.h"

#include <functional>
#include <vector>

namespace kartei {

// On to the disk itself, side by side: a slow one takes 20 ms for each, whatever else it flushes
// meanwhile. Waits for all of them, also when one fails.
void FlushTogether(const std::vector<std::function<void()>>& flushes);
void FlushTogether(const std::vector<TKarteiEngineFile*>& files);

} // namespace kartei
