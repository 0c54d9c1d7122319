/*
 * Turns message bodies into framed bytes and back, and packs logins. Encoding compresses the body,
 * puts the header before it, pads with zeros and encrypts; decoding undoes this in reverse. Both
 * peers need the same key and the same value of Encrypted to understand each other. Comparing the
 * signature is a separate step, AcceptsSignature(), which DecodeMessage() doesn't take.
 */
#include "engine/remote/protocol/Codec.h"

#include "engine/session/EngineManager.h"
#include "engine/support/errors/EngineError.h"
#include "engine/support/text/TextRoutines.h"

namespace kartei {

namespace {

#pragma pack(push, 1)
struct THeader {
    TMD5Digest Signature;
    std::int32_t TotalSize;
    // The compression level of this body, plus ten times the session's level if the two levels
    // differ.
    std::uint8_t Compression;
    std::uint16_t Code;
    std::int32_t BodySize;
};
#pragma pack(pop)
static_assert(sizeof(THeader) == MessageHeaderSize);

// The signature and total size, 20 bytes, stay unencrypted, so the length can be read before
// decrypting.
const std::size_t PlainSize = offsetof(THeader, Compression);
const int CipherBlockSize = 8;
const int MaxLevel = 9;
const std::size_t MaxPlainBodySize = 16;
const std::size_t MaxQuickBodySize = 1024;
const std::size_t MaxCredentialLength = 255;

} // namespace

TKarteiCodec::TKarteiCodec(const TKarteiEngineManager& engine,
                           const std::string& encryptionPassword)
    : FEngine(engine),
      FSignature(engine.SignatureDigest()),
      FKey(encryptionPassword, engine.CreateCipher) {}

int TKarteiCodec::CompressionLevelFor(std::size_t bodySize) const {
    // An older peer, or one whose version is still 0, gets the session's level for bodies of
    // whatever size. Otherwise, at level 6, up to 16 bytes go uncompressed, 17 to 1024 use level 1
    // and larger bodies level 6.
    if (Compression == 0 || PeerVersion < CompressionBySizeVersion) return Compression;
    if (bodySize <= MaxPlainBodySize) return 0;
    return bodySize <= MaxQuickBodySize ? 1 : Compression;
}

TKarteiBytes TKarteiCodec::EncodeMessage(std::uint16_t code,
                                         std::span<const std::uint8_t> body) const {
    const auto checkSize = [&] {
        if (body.size() > MaxMessageSize - MessageHeaderSize) RaiseError(KARTEI_COMPRESS);
    };
    checkSize();
    const int level = CompressionLevelFor(body.size());
    TKarteiBytes compressed;
    // compressed owns the bytes that body now points to, so it must outlive the copying below.
    if (level > 0) body = compressed = FEngine.Compress(body, level);
    // Compression can make a body larger, hence the second check.
    checkSize();

    // A body of 10 bytes makes 37 with the header, rounded up to 40. MaxMessageSize is a multiple
    // of 8, so rounding can't exceed it.
    TKarteiBytes bytes(RoundUp(MessageHeaderSize + body.size(), CipherBlockSize));
    // At session level 6, Compression is 6 for a body compressed with level 6, 61 with level 1 and
    // 60 for an uncompressed one. DecodeMessage() decompresses if the last digit isn't 0.
    const THeader header = {
        FSignature, static_cast<std::int32_t>(bytes.size()),
        static_cast<std::uint8_t>(level == Compression ? level : level + 10 * Compression), code,
        static_cast<std::int32_t>(body.size())};
    std::memcpy(bytes.data(), &header, sizeof header);
    std::copy(body.begin(), body.end(), bytes.begin() + sizeof header);
    if (Encrypted) FKey.Encrypt(bytes.data() + PlainSize, bytes.size() - PlainSize);
    return bytes;
}

bool TKarteiCodec::AcceptsSignature(const TMD5Digest& signature) const {
    return signature == FSignature || FEngine.AcceptsSignature(signature);
}

TKarteiMessage TKarteiCodec::DecodeMessage(TKarteiBytes bytes, std::size_t maxSize) const {
    THeader header;
    if (bytes.size() < sizeof header) RaiseError(KARTEI_UNCOMPRESS);
    if (Encrypted) FKey.Decrypt(bytes.data() + PlainSize, bytes.size() - PlainSize);
    std::memcpy(&header, bytes.data(), sizeof header);
    bytes.erase(bytes.begin(), bytes.begin() + sizeof header);
    // The rest may be longer than BodySize because of the padding, but not shorter.
    if (header.BodySize < 0 || header.BodySize > std::ssize(bytes)) RaiseError(KARTEI_UNCOMPRESS);
    bytes.resize(header.BodySize);
    if (header.Compression % 10 != 0 && !bytes.empty())
        bytes = FEngine.Decompress(bytes, maxSize - sizeof header);

    const int level = header.Compression > MaxLevel ? header.Compression / 10 : header.Compression;
    return {header.Code, std::min(level, MaxLevel), sizeof header + bytes.size(),
            TKarteiUnpacker(std::move(bytes), PeerVersion)};
}

TKarteiBytes TKarteiCodec::EncodeCredentials(const TKarteiCredentials& credentials) const {
    TKarteiBytes block;
    for (const std::string* whole : {&credentials.UserName, &credentials.Password}) {
        const std::string text = whole->substr(0, MaxCredentialLength);
        block.push_back(static_cast<std::uint8_t>(text.size()));
        block.insert(block.end(), text.begin(), text.end());
    }
    // The 2 is for the length bytes: "bob" and "x" take 3 + 1 + 2 = 6 bytes, padded to 8.
    const std::size_t size = credentials.UserName.size() + credentials.Password.size() + 2;
    block.resize(RoundUp(size, CipherBlockSize));
    FKey.Encrypt(block.data(), block.size());
    return block;
}

TKarteiCredentials TKarteiCodec::DecodeCredentials(TKarteiBytes block) const {
    FKey.Decrypt(block.data(), block.size());
    TKarteiCredentials credentials;
    std::span<const std::uint8_t> rest = block;
    for (std::string* text : {&credentials.UserName, &credentials.Password}) {
        // A text of n bytes needs n + 1 with its length. If they aren't there, both texts are
        // returned empty, even if the name was already read.
        if (rest.empty() || rest[0] >= rest.size()) return {};
        text->assign(rest.begin() + 1, rest.begin() + 1 + rest[0]);
        rest = rest.subspan(1 + rest[0]);
    }
    return credentials;
}

} // namespace kartei
