// Defines when a session locks a record that the user edits.
#pragma once

#include <cstdint>

namespace kartei {

enum TKarteiLockProtocol : std::uint8_t {
    lpPessimistic = 0, // a record is locked when its editing begins
    lpOptimistic = 1   // a record is locked only while it is written
};

} // namespace kartei
