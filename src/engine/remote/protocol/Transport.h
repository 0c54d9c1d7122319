// Moves the bytes of whole messages over a socket, for both sides. What a handler raises passes
// through, and leaves the connection in the middle of a message.
#pragma once

#include "engine/remote/protocol/Codec.h"
#include "engine/remote/sockets/SocketWrapper.h"

#include <functional>
#include <optional>

namespace kartei {

// Called with (0, 0) at first, and after each piece of at most 64 KB.
using TKarteiTransferEvent = std::function<void(std::size_t bytesDone, std::size_t totalSize)>;

// False when it didn't go out completely.
bool SendMessageBytes(TKarteiSocketWrapper& socket, std::span<const std::uint8_t> message,
                      const TKarteiTransferEvent& onTransfer = {});

struct TKarteiReceiveRules {
    std::uint32_t Timeout; // milliseconds without a byte
    std::size_t MaxSize;
    // Asked after each such time; isInBody once the size has arrived. Without it the wait ends.
    std::function<bool(bool isInBody)> KeepWaiting = {};
    TKarteiTransferEvent OnTransfer = {};
};

// Nothing when the connection ends, the wait does, or signature or size are wrong: the connection
// is of no further use then. Memory is taken for the bytes that arrive, not for those announced.
std::optional<TKarteiBytes> ReceiveMessageBytes(TKarteiSocketWrapper& socket,
                                                const TKarteiCodec& codec,
                                                const TKarteiReceiveRules& rules);

} // namespace kartei
