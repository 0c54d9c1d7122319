// Encodes messages into bytes and decodes them. Requests and replies have the same format:
//     signature 16 | total size 4 | compression 1 | code 2 | body size 4 | body | zeros
//
// The total size is a multiple of 8. Everything after it is encrypted, except the last four bytes.
#pragma once

#include "engine/remote/protocol/Items.h"
#include "engine/session/Password.h"

namespace kartei {

class TKarteiEngineManager;

inline constexpr std::size_t MessageHeaderSize = 27;
inline constexpr std::size_t MaxMessageSize = INT32_MAX / 8 * 8;
inline constexpr std::size_t MaxStrangerMessageSize = 65536; // before the login

struct TKarteiMessage {
    std::uint16_t Code = 0; // the request, or the result of a reply: 0 or an engine error
    int Compression = 0;    // level of the sender's session
    std::size_t Size = 0;   // bytes with the header, uncompressed
    TKarteiUnpacker Body = {};
};

struct TKarteiCredentials {
    std::string UserName;
    std::string Password;
};

class TKarteiCodec {
public:
    TKarteiCodec(const TKarteiEngineManager& engine, const std::string& encryptionPassword);

    bool Encrypted = false;
    int Compression = 0;            // level 0 to 9; small bodies use a lower one
    TKarteiVersion PeerVersion = 0; // 0 until it is known

    TKarteiBytes EncodeMessage(std::uint16_t code, std::span<const std::uint8_t> body) const;
    bool AcceptsSignature(const TMD5Digest& signature) const;
    // Throws KARTEI_UNCOMPRESS if the body doesn't match the header, or is too large when
    // uncompressed.
    TKarteiMessage DecodeMessage(TKarteiBytes bytes, std::size_t maxSize = MaxMessageSize) const;

    // The user name and password of a login are always encrypted. If the peers' encryption
    // passwords differ, decoding returns garbage or empty texts.
    TKarteiBytes EncodeCredentials(const TKarteiCredentials& credentials) const;
    TKarteiCredentials DecodeCredentials(TKarteiBytes block) const;

private:
    int CompressionLevelFor(std::size_t bodySize) const;

    const TKarteiEngineManager& FEngine;
    const TMD5Digest FSignature;
    const TKarteiPassword FKey;
};

} // namespace kartei
