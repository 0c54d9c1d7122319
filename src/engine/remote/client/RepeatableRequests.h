// The requests that a client may repeat after a lost reply. They change no data, locks or positions
// on the server.
#pragma once

#include <cstdint>
#include <set>

namespace kartei {

// Returns the codes of the requests that may be sent again if their reply is lost. Add codes only
// before the first connection is made.
std::set<std::uint16_t>& RepeatableRequests();

} // namespace kartei
