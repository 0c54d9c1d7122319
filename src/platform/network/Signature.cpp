#include "platform/network/Signature.h"

#include <QCryptographicHash>

#include <gcrypt.h>

#include <memory>

namespace {

struct TRelease {
    void operator()(gcry_sexp_t expression) const { gcry_sexp_release(expression); }
};
using TExpression = std::unique_ptr<gcry_sexp, TRelease>;

template <class... TValues>
TExpression BuildSExpression(const char* form, TValues... values) {
    gcry_sexp_t result = nullptr;
    return TExpression(gcry_sexp_build(&result, nullptr, form, values...) ? nullptr : result);
}

} // namespace

bool IsSignedBy(const QString& publicKey, const QByteArray& content, const QByteArray& signature) {
    static const QByteArray ed25519 = QByteArray::fromHex("302a300506032b6570032100");
    constexpr int half = 32;
    const QByteArray encoded = QByteArray::fromBase64(publicKey.toLatin1());
    if (!encoded.startsWith(ed25519) || encoded.size() != ed25519.size() + half) return false;
    if (signature.size() != 2 * half) return false;

    gcry_check_version(nullptr); // initializes the library
    const TExpression key =
        BuildSExpression("(public-key (ecc (curve Ed25519) (flags eddsa) (q %b)))", half,
                         encoded.constData() + ed25519.size());
    const TExpression signedBy =
        BuildSExpression("(sig-val (eddsa (r %b) (s %b)))", half, signature.constData(), half,
                         signature.constData() + half);
    const QByteArray digest = QCryptographicHash::hash(content, QCryptographicHash::Sha512);
    const TExpression data = BuildSExpression("(data (flags eddsa) (hash-algo sha512) (value %b))",
                                              static_cast<int>(digest.size()), digest.constData());
    return key && signedBy && data && !gcry_pk_verify(signedBy.get(), data.get(), key.get());
}
