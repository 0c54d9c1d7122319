// The bodies of the requests that begin a connection and its session.
#pragma once

#include "engine/remote/protocol/Items.h"

namespace kartei {

// When a client connects, it sends its engine version and then this.
struct TKarteiClientIdentity {
    bool Encrypted = false;  // whether all later messages are encrypted
    std::string Process;     // name of the computer and number of the process
    std::int32_t Thread = 0; // client's thread that connected

    static auto Items(auto& self) { return ItemsOf(self.Encrypted, self.Process, self.Thread); }
};

struct TKarteiSessionParams {
    bool ForceBufferFlush = false;
    bool StrictChangeDetection = false;
    std::uint8_t LockRetries = 0;
    std::uint16_t LockWait = 0;
    std::uint8_t LockProtocol = 0;
    std::uint16_t Progress = 0;

    bool operator==(const TKarteiSessionParams&) const = default;
    static auto Items(auto& self) {
        return ItemsOf(self.ForceBufferFlush, self.StrictChangeDetection, self.LockRetries,
                       self.LockWait, self.LockProtocol, self.Progress);
    }
};

} // namespace kartei
