// Makes the bytes of a message from a code and a body, and back. Requests and replies have the same
// form, so client and server each have one codec for a connection:
//
//     signature 16 | total size 4 | compression 1 | code 2 | body size 4 | body | zeros
//
// The total size is a multiple of 8. What follows it is enciphered, but for the last four bytes.
#pragma once

#include "engine/remote/protocol/Items.h"
#include "engine/session/Password.h"

namespace kartei {

class TKarteiEngineManager;

inline constexpr std::size_t MessageHeaderSize = 27;
inline constexpr std::size_t MaxMessageSize = INT32_MAX / 8 * 8;
inline constexpr std::size_t MaxStrangerMessageSize = 65536; // before the login

struct TKarteiMessage {
    std::uint16_t Code = 0; // of a request, or the result of a reply: 0 or an engine error
    int Compression = 0;    // the level of the sender's session
    std::size_t Size = 0;   // with the header, unpacked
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
    int Compression = 0;            // 0 to 9; small bodies get less
    TKarteiVersion PeerVersion = 0; // 0 until it is known

    TKarteiBytes Seal(std::uint16_t code, std::span<const std::uint8_t> body) const;
    bool AcceptsSignature(const TMD5Digest& signature) const;
    // KARTEI_UNCOMPRESS when the body isn't what the header says, or would unpack beyond maxSize.
    TKarteiMessage Open(TKarteiBytes bytes, std::size_t maxSize = MaxMessageSize) const;

    // The block of a login, which is enciphered also on a plain connection. One that was made with
    // another password gives rubbish or nothing.
    TKarteiBytes SealCredentials(const TKarteiCredentials& credentials) const;
    TKarteiCredentials OpenCredentials(TKarteiBytes block) const;

private:
    int LevelFor(std::size_t bodySize) const;

    const TKarteiEngineManager& FEngine;
    const TMD5Digest FSignature;
    const TKarteiPassword FKey;
};

} // namespace kartei
