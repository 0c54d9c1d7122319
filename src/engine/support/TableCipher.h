// The cipher of encrypted tables, keyed with the digest of a password.
#pragma once

#include "base/Digest.h"

#include <cstddef>
#include <functional>
#include <memory>

namespace kartei {

// Both work in place. Every buffer is a chain of its own; its last (size mod 8) bytes stay as they
// are. One thread at a time.
class TKarteiCipher {
public:
    virtual ~TKarteiCipher() = default;
    virtual void Encrypt(void* buffer, std::size_t size) = 0;
    virtual void Decrypt(void* buffer, std::size_t size) = 0;
};

// An application may put its own in place of Blowfish.
using TKarteiCipherMaker = std::function<std::unique_ptr<TKarteiCipher>(const TMD5Digest& key)>;
std::unique_ptr<TKarteiCipher> MakeBlowfishCipher(const TMD5Digest& key);

} // namespace kartei
