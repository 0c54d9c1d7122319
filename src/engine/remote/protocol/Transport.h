// Sends and receives whole messages over a socket. Exceptions of event handlers are passed on, and
// leave a message incomplete.
#pragma once

#include "engine/remote/protocol/Codec.h"
#include "engine/remote/sockets/SocketWrapper.h"

#include <functional>
#include <optional>

namespace kartei {

// Called with (0, 0) before a transfer, and after each piece of at most 64 KB.
using TKarteiTransferEvent = std::function<void(std::size_t bytesDone, std::size_t totalSize)>;

// Returns false if the message wasn't sent completely.
bool SendMessageBytes(TKarteiSocketWrapper& socket, std::span<const std::uint8_t> message,
                      const TKarteiTransferEvent& onTransfer = {});

struct TKarteiReceiveRules {
    std::uint32_t Timeout; // ms without any data
    std::size_t MaxSize;
    // Called after each timeout; returns whether to go on waiting. Without it, the first timeout
    // ends the wait. isInBody is true once the message's size has arrived.
    std::function<bool(bool isInBody)> KeepWaiting = {};
    TKarteiTransferEvent OnTransfer = {};
};

// Returns std::nullopt if the connection was lost, the wait timed out, or the signature or size is
// wrong. The connection is then unusable. Allocates memory only for bytes that have arrived.
std::optional<TKarteiBytes> ReceiveMessageBytes(TKarteiSocketWrapper& socket,
                                                const TKarteiCodec& codec,
                                                const TKarteiReceiveRules& rules);

} // namespace kartei
