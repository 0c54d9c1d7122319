// A section that one thread at a time may be in. The thread that is in may enter again, and leaves
// as often. Use it through std::lock_guard or std::unique_lock.
#pragma once

#include <mutex>

namespace kartei {

using TKarteiCriticalSection = std::recursive_mutex;

} // namespace kartei
