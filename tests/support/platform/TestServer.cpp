#include "support/platform/TestServer.h"

#include <QSslKey>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

namespace {

struct TIdentity {
    QByteArray Certificate, Key;
};

template <class T>
std::unique_ptr<T, void (*)(T*)> Owned(T* object, void (*release)(T*)) {
    return {object, release};
}

QByteArray AsPem(const std::function<void(BIO*)>& write) {
    const auto text = Owned(BIO_new(BIO_s_mem()), BIO_free_all);
    write(text.get());
    char* data = nullptr;
    const long size = BIO_get_mem_data(text.get(), &data);
    return {data, size};
}

TIdentity MakeIdentity() {
    constexpr long Day = 24 * 60 * 60;
    const auto key = Owned(EVP_EC_gen("P-256"), EVP_PKEY_free);
    const auto owner = Owned(X509_new(), X509_free);
    X509* const certificate = owner.get();
    X509_set_version(certificate, X509_VERSION_3);
    ASN1_INTEGER_set(X509_get_serialNumber(certificate), 1);
    X509_gmtime_adj(X509_getm_notBefore(certificate), -Day);
    X509_gmtime_adj(X509_getm_notAfter(certificate), Day);
    X509_set_pubkey(certificate, key.get());
    X509_NAME* const name = X509_get_subject_name(certificate);
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC,
                               reinterpret_cast<const unsigned char*>("Test server"), -1, -1, 0);
    X509_set_issuer_name(certificate, name);
    const auto address =
        Owned(X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, "IP:127.0.0.1"),
              X509_EXTENSION_free);
    X509_add_ext(certificate, address.get(), -1);
    X509_sign(certificate, key.get(), EVP_sha256());
    return {AsPem([&](BIO* out) { PEM_write_bio_X509(out, certificate); }), AsPem([&](BIO* out) {
                PEM_write_bio_PrivateKey(out, key.get(), nullptr, nullptr, 0, nullptr, nullptr);
            })};
}

const TIdentity& Identity() {
    static const TIdentity identity = MakeIdentity();
    return identity;
}

} // namespace

TTestServer::TTestServer() {
    if (!listen(QHostAddress::LocalHost)) throw std::runtime_error(errorString().toStdString());
}

QString TTestServer::Address() const {
    return QString("127.0.0.1:%1").arg(serverPort());
}

void TTestServer::incomingConnection(qintptr descriptor) {
    auto* socket = new QSslSocket(this);
    socket->setSocketDescriptor(descriptor);
    OnConnection(socket);
}

QByteArray TTestServer::CertificatePem() {
    return Identity().Certificate;
}

void TTestServer::StartTLS(QSslSocket* socket) const {
    socket->flush();
    socket->setProtocol(Protocol);
    socket->setLocalCertificate(QSslCertificate(Identity().Certificate));
    socket->setPrivateKey(QSslKey(Identity().Key, QSsl::Ec));
    socket->setPeerVerifyMode(QSslSocket::VerifyNone);
    socket->startServerEncryption();
}

void TTestServer::ReadLines(QSslSocket* socket, std::function<void(const QByteArray&)> handler) {
    connect(socket, &QIODevice::readyRead, socket, [socket, handler = std::move(handler)] {
        while (socket->canReadLine()) {
            QByteArray line = socket->readLine();
            line.chop(line.endsWith("\r\n") ? 2 : 1);
            handler(line);
        }
    });
}
