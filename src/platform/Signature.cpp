/*
 * Checks an Ed25519 signature over a content with OpenSSL, where the public key comes as Base64 of
 * its DER form and a failure at any step gives false.
 */
#include "platform/Signature.h"

#include <openssl/evp.h>
#include <openssl/x509.h>

#include <memory>

static const unsigned char* Bytes(const QByteArray& bytes) {
    return reinterpret_cast<const unsigned char*>(bytes.constData());
}

bool IsSignedBy(const QString& publicKey, const QByteArray& content, const QByteArray& signature) {
    const QByteArray encoded = QByteArray::fromBase64(publicKey.toLatin1());
    // d2i_PUBKEY moves this pointer past what it has read, so it must be a variable of its own.
    const unsigned char* next = Bytes(encoded);
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
        d2i_PUBKEY(nullptr, &next, encoded.size()), EVP_PKEY_free);
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> check(EVP_MD_CTX_new(),
                                                                        EVP_MD_CTX_free);
    // The type is compared because d2i_PUBKEY reads other kinds of key too. Ed25519 has its hash
    // built in, hence no digest is named. Failures can be 0 or negative, so only 1 counts.
    return key && check && EVP_PKEY_get_id(key.get()) == EVP_PKEY_ED25519 &&
           EVP_DigestVerifyInit(check.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
           EVP_DigestVerify(check.get(), Bytes(signature), signature.size(), Bytes(content),
                            content.size()) == 1;
}
