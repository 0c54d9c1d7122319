// The password of encrypted tables, and the key that is made of it.
#pragma once

#include "engine/support/TableCipher.h"

#include <cstddef>
#include <memory>
#include <string>

namespace kartei {

class TKarteiPassword {
public:
    TKarteiPassword(std::string text, const TKarteiCipherMaker& createCipher);

    const std::string& Text() const { return FText; }

    // Returns the value in an encrypted table's header by which the table recognises its password.
    TMD5Digest VerificationDigest() const;
    bool Fits(const TMD5Digest& checkValue) const;

    void Encrypt(void* buffer, std::size_t size) const { FCipher->Encrypt(buffer, size); }
    void Decrypt(void* buffer, std::size_t size) const { FCipher->Decrypt(buffer, size); }

private:
    const std::string FText;
    TMD5Digest FDigest; // the key
    std::unique_ptr<TKarteiCipher> FCipher;
};

using TKarteiPasswordPtr = std::shared_ptr<const TKarteiPassword>;

} // namespace kartei
