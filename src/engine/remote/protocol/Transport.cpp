#include "engine/remote/protocol/Transport.h"

namespace kartei {

namespace {

const std::size_t PieceSize = 65536;

template <class TMove>
std::size_t ZeroOnSocketError(TMove move) {
    try {
        return move();
    } catch (const EKarteiSocketException&) {
        return 0;
    }
}

bool ReceiveUntilSize(std::size_t size, TKarteiBytes& bytes, bool isInBody,
                      TKarteiSocketWrapper& socket, const TKarteiReceiveRules& rules) {
    for (std::size_t done = bytes.size(); done < size;) {
        while (!socket.WaitForData(rules.Timeout)) {
            if (!rules.KeepWaiting || !rules.KeepWaiting(isInBody)) return false;
        }
        bytes.resize(std::min(size, done + PieceSize));
        const std::size_t count = ZeroOnSocketError([&] {
            return socket.ReceiveBuffer(bytes.data() + done, static_cast<int>(bytes.size() - done));
        });
        if (count == 0) return false;
        done += count;
        if (isInBody && rules.OnTransfer) rules.OnTransfer(done, size);
    }
    return true;
}

} // namespace

bool SendMessageBytes(TKarteiSocketWrapper& socket, std::span<const std::uint8_t> message,
                      const TKarteiTransferEvent& onTransfer) {
    if (onTransfer) onTransfer(0, 0);
    for (std::size_t done = 0; done < message.size();) {
        const auto wanted = static_cast<int>(std::min(message.size() - done, PieceSize));
        const std::size_t count =
            ZeroOnSocketError([&] { return socket.SendBuffer(message.data() + done, wanted); });
        if (count == 0) return false;
        done += count;
        if (onTransfer) onTransfer(done, message.size());
    }
    return true;
}

std::optional<TKarteiBytes> ReceiveMessageBytes(TKarteiSocketWrapper& socket,
                                                const TKarteiCodec& codec,
                                                const TKarteiReceiveRules& rules) {
    if (rules.OnTransfer) rules.OnTransfer(0, 0);
    TKarteiBytes bytes;
    TMD5Digest signature;
    if (!ReceiveUntilSize(sizeof signature, bytes, false, socket, rules)) return std::nullopt;
    std::memcpy(&signature, bytes.data(), sizeof signature);
    if (!codec.AcceptsSignature(signature)) return std::nullopt;

    std::uint32_t size = 0; // unsigned, so that a negative size exceeds the limit
    if (!ReceiveUntilSize(sizeof signature + sizeof size, bytes, false, socket, rules))
        return std::nullopt;
    std::memcpy(&size, bytes.data() + sizeof signature, sizeof size);
    if (size < MessageHeaderSize || size > rules.MaxSize) return std::nullopt;

    if (!ReceiveUntilSize(size, bytes, true, socket, rules)) return std::nullopt;
    return bytes;
}

} // namespace kartei
