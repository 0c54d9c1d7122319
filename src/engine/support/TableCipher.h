// The cipher of encrypted tables, keyed with the digest of a password.
#pragma once

#include "base/Digest.h"

#include <cstddef>
#include <functional>
#include <memory>

namespace kartei {

// Both functions work in place, independently of earlier calls. The last (size mod 8) bytes stay as
// they are. Only one thread at a time may use a cipher.
class TKarteiCipher {
public:
    virtual ~TKarteiCipher() = default;
    virtual void Encrypt(void* buffer, std::size_t size) = 0;
    virtual void Decrypt(void* buffer, std::size_t size) = 0;
};

// Applications can replace Blowfish by their own cipher.
using TKarteiCipherMaker = std::function<std::unique_ptr<TKarteiCipher>(const TMD5Digest& key)>;
std::unique_ptr<TKarteiCipher> MakeBlowfishCipher(const TMD5Digest& key);

} // namespace kartei
