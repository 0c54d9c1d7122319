// The requests that a client may send again if the connection was lost before the reply came. They
// change no data, locks or positions on the server.
#pragma once

#include <cstdint>
#include <set>

namespace kartei {

// Not thread-safe: requests may be added only before the first connection is made.
std::set<std::uint16_t>& RepeatableRequests();

} // namespace kartei
