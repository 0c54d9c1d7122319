// The certificate authorities that a secure connection trusts. "./windows test" starts two servers
// with self-signed certificates, and passes their ports and certificates.

#include "platform/network/HttpClient.h"
#include "platform/network/Worker.h"

#include <QFile>
#include <gmock/gmock.h>

#include <windows.h>

#include <wincrypt.h>

using testing::HasSubstr;

namespace {

// Windows trusts the certificate while the object exists.
class TTrusted {
public:
    explicit TTrusted(const QByteArray& certificate) {
        CertAddEncodedCertificateToStore(
            store_, X509_ASN_ENCODING, reinterpret_cast<const BYTE*>(certificate.constData()),
            static_cast<DWORD>(certificate.size()), CERT_STORE_ADD_ALWAYS, &entry_);
        CertControlStore(store_, 0, CERT_STORE_CTRL_COMMIT, nullptr);
    }
    ~TTrusted() {
        if (entry_) CertDeleteCertificateFromStore(entry_);
        CertCloseStore(store_, 0);
    }

private:
    const HCERTSTORE store_ = CertOpenSystemStoreW(0, L"ROOT");
    PCCERT_CONTEXT entry_ = nullptr;
};

struct TServer {
    explicit TServer(const char* name) : told(qEnvironmentVariable(name).split(' ')) {}

    // Returns the reply's status, or libcurl's error text.
    std::string Get(const QString& host, const QString& certificateFile) const {
        THttpClient client({.CertificateFile = certificateFile});
        bool isSent = false;
        TWorker(
            [&] { isSent = client.Send({.Url = "https://" + host + ':' + told[0] + "/reply"}); },
            [&] { client.Transfer.Cancel(); })
            .ProcessEventsUntilDone();
        return isSent ? std::to_string(client.Transfer.ResponseCode())
                      : client.ErrorText().toStdString();
    }
    QString CertificateFile() const { return told.value(1); }
    QByteArray Certificate() const {
        QFile file(CertificateFile());
        if (!file.open(QIODevice::ReadOnly)) return {};
        const QByteArray pem = file.readAll();
        const qsizetype start = pem.indexOf('\n') + 1;
        return QByteArray::fromBase64(pem.mid(start, pem.indexOf("-----END") - start));
    }

    const QStringList told;
};

} // namespace

TEST(Authorities, CertificatesInTheFileAndInWindowsAreTrusted) {
    const TServer known("QV_TLS_A"), unknown("QV_TLS_B");
    if (unknown.CertificateFile().isEmpty()) GTEST_SKIP() << "no servers";
    const TTrusted trusted(known.Certificate()); // must be created before the first connection
    const QString file = unknown.CertificateFile();

    EXPECT_EQ(known.Get("localhost", {}), "200");
    EXPECT_EQ(known.Get("localhost", file), "200");
    EXPECT_EQ(unknown.Get("localhost", file), "200");
    EXPECT_THAT(unknown.Get("localhost", {}), HasSubstr("UNTRUSTED_ROOT"));
    EXPECT_THAT(unknown.Get("localhost", known.CertificateFile()), HasSubstr("UNTRUSTED_ROOT"));
    // The certificate of `known` is also valid for the IP address, that of `unknown` only for
    // "localhost".
    EXPECT_EQ(known.Get("127.0.0.1", {}), "200");
    EXPECT_THAT(unknown.Get("127.0.0.1", file), HasSubstr("match"));
}
