// The bodies with which a connection and its session begin.
#pragma once

#include "engine/remote/protocol/Items.h"

namespace kartei {

// What a client says about itself, after its version.
struct TKarteiClientIdentity {
    bool Encrypted = false;  // from the next message on
    std::string Process;     // the computer's name and the number of the process
    std::int32_t Thread = 0; // that connected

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
