// Which requests a client may send again when the connection was lost before the reply came: only
// what changes neither data, nor locks, nor a position on the server.
#pragma once

#include <cstdint>
#include <set>

namespace kartei {

// It has no lock: whoever adds more does so before any connection is made.
std::set<std::uint16_t>& RepeatableRequests();

} // namespace kartei
