/*
 * Uses the MD5 digest of a password as the cipher's key, and that digest encrypted with itself as
 * the check value of a table.
 */
#include "engine/session/Password.h"

namespace kartei {

TKarteiPassword::TKarteiPassword(std::string text, const TKarteiCipherMaker& createCipher)
    : FText(std::move(text)) {
    MD5String(FText, FDigest);
    FCipher = createCipher(FDigest);
}

TMD5Digest TKarteiPassword::VerificationDigest() const {
    TMD5Digest value = FDigest;
    Encrypt(&value, sizeof value);
    return value;
}

// Reverses VerificationDigest(): only the right key decrypts the value to itself.
bool TKarteiPassword::Fits(const TMD5Digest& checkValue) const {
    TMD5Digest digest = checkValue;
    Decrypt(&digest, sizeof digest);
    return digest == FDigest;
}

} // namespace kartei
