// A recursive mutex. Use it through std::lock_guard or std::unique_lock.
#pragma once

#include <mutex>

namespace kartei {

using TKarteiCriticalSection = std::recursive_mutex;

} // namespace kartei
