// Whom a secure connection trusts. "./windows test" starts the server, whose certificate is its own
// authority, and names port and file.

#include "platform/HttpClient.h"
#include "platform/Worker.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <windows.h>

#include <wincrypt.h>

namespace {

// Windows trusts it as long as this lives.
class TTrusted {
public:
    explicit TTrusted(const QByteArray& certificate) {
        CertAddEncodedCertificateToStore(
            store_, X509_ASN_ENCODING, reinterpret_cast<const BYTE*>(certificate.constData()),
            static_cast<DWORD>(certificate.size()), CERT_STORE_ADD_ALWAYS, &entry_);
    }
    ~TTrusted() {
        if (entry_) CertDeleteCertificateFromStore(entry_);
        CertCloseStore(store_, 0);
    }

private:
    const HCERTSTORE store_ = CertOpenSystemStoreW(0, L"ROOT");
    PCCERT_CONTEXT entry_ = nullptr;
};

class Authorities : public testing::Test {
protected:
    void SetUp() override {
        if (Port.isEmpty()) GTEST_SKIP() << "no server";
    }

    // The reply's status, or what the library says.
    std::string Get(const QString& host, const QString& certificateFile) const {
        THttpClient client({.CertificateFile = certificateFile});
        bool isSent = false;
        TWorker([&] { isSent = client.Send({.Url = "https://" + host + ':' + Port}); },
                [&] { client.Transfer.Cancel(); })
            .Await();
        return isSent ? std::to_string(client.Transfer.ResponseCode()) : client.ErrorText().toStdString();
    }

    const QString Port = qEnvironmentVariable("QV_TLS_PORT");
    const QString File = qEnvironmentVariable("QV_TLS_CERTIFICATE");
};

} // namespace

TEST_F(Authorities, ThoseOfTheFileAddToThoseOfWindows) {
    EXPECT_NE(Get("localhost", {}), "200");
    EXPECT_EQ(Get("localhost", File), "200");
    EXPECT_NE(Get("127.0.0.1", File), "200"); // another name than the certificate's

    // One that has nothing to do with the server.
    const QTemporaryDir folder;
    const QString others = folder.filePath("Certificates.pem");
    QFile::copy(qEnvironmentVariable("QV_TLS_OTHERS"), others);
    EXPECT_NE(Get("localhost", others), "200");
    QFile file(File);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray pem = file.readAll();
    const qsizetype start = pem.indexOf('\n') + 1;
    const TTrusted trusted(QByteArray::fromBase64(pem.mid(start, pem.indexOf("-----END") - start)));
    EXPECT_EQ(Get("localhost", {}), "200");
    EXPECT_EQ(Get("localhost", others), "200");
}
