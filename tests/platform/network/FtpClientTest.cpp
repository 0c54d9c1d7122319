#include "platform/network/FtpClient.h"

#include "platform/files/Files.h"
#include "platform/network/Worker.h"
#include "support/platform/FtpServer.h"

#include <QElapsedTimer>
#include <QTemporaryDir>
#include <gmock/gmock.h>

using testing::Contains;
using testing::Not;

namespace {

class Ftp : public testing::Test {
protected:
    void Run(const std::function<void(TFtpClient&)>& job) {
        TFtpClient ftp(Account, Dir.filePath("Certificates.pem"));
        Client = &ftp;
        TWorker(
            [&] {
                job(ftp);
                ftp.Transfer.Close();
            },
            [&] { ftp.Transfer.Cancel(); })
            .ProcessEventsUntilDone();
    }
    TFtpResult Connect() {
        TFtpResult result{};
        Run([&](TFtpClient& ftp) { result = ftp.Connect(); });
        return result;
    }
    void Trust() { ReplaceFile(Dir.filePath("Certificates.pem"), Server.CertificatePem()); }
    void Answer(const QString& verb, const QByteArray& answer) {
        Server.OnCommand = [=](const QString& command) {
            return command.startsWith(verb) ? answer : QByteArray();
        };
    }
    bool PasswordWasSent() const { return Server.Commands.join(' ').contains("secret"); }

    QTemporaryDir Dir;
    TFtpServer Server;
    TFtpAccount Account{Server.Address(), "/www", "club", "secret"};
    TFtpClient* Client = nullptr;
};

} // namespace

TEST_F(Ftp, FilesGoBothWaysUnchangedOverOneLogin) {
    Trust();
    const QByteArray content = QByteArray("a\r\nb\n\0\xFF", 7).repeated(50000);
    const QString name = "Süd #1;type=a %41?.html";
    for (const bool tls : {false, true}) {
        SCOPED_TRACE(tls);
        Account.UseTLS = tls;
        Server.Commands.clear();
        Server.Files.clear();
        Run([&](TFtpClient& ftp) {
            qint64 progress = 0;
            ftp.Transfer.OnProgress = [&](qint64 done, qint64) { progress = done; };
            EXPECT_EQ(ftp.Connect(), ftpOK);
            EXPECT_TRUE(ftp.UploadFile(name, content));
            EXPECT_EQ(progress, content.size());
            EXPECT_TRUE(ftp.UploadFile("empty.txt", {}));
            EXPECT_TRUE(ftp.DownloadFile(name) == content);
            EXPECT_FALSE(ftp.DownloadFile("missing.txt"));
            ftp.Transfer.OnProgress = {};
        });
        EXPECT_TRUE(Server.Files.value("/www/" + name) == content);
        EXPECT_TRUE(Server.Files.contains("/www/empty.txt"));
        EXPECT_EQ(Server.Commands.count(tls ? "TLS PASS secret" : "PASS secret"), 1);
        EXPECT_THAT(Server.Commands, Contains(tls ? "TLS TYPE I" : "TYPE I"));
        EXPECT_EQ(Server.Commands.contains("TLS PROT P"), tls);
    }
}

TEST_F(Ftp, AcceptsAllSpellingsOfServersAndFolders) {
    Account.Server = "ftp://" + Server.Address() + '/';
    Server.Folders += "/www/2024 Süd";
    for (const char* folder : {"/www/2024 Süd", "www/2024 Süd/", "\\www\\2024 Süd"}) {
        Account.Folder = folder;
        Server.Files.clear();
        Run([](TFtpClient& ftp) {
            EXPECT_TRUE(ftp.UploadFile("a", "1") && ftp.UploadFile("b", "2"));
        });
        EXPECT_EQ(Server.Files.keys(), QStringList({"/www/2024 Süd/a", "/www/2024 Süd/b"}))
            << folder;
    }
    Account.Folder = "/";
    Run([](TFtpClient& ftp) { EXPECT_TRUE(ftp.UploadFile("top", "1")); });
    EXPECT_TRUE(Server.Files.contains("/top"));
}

TEST_F(Ftp, NamesCantSmuggleCommands) {
    Run([](TFtpClient& ftp) { EXPECT_FALSE(ftp.UploadFile("a\r\nDELE index.html", "1")); });
    EXPECT_THAT(Server.Commands, Not(Contains("DELE index.html")));
}

TEST_F(Ftp, AFileIsReplacedWholeOrNotAtAll) {
    Server.Files["/www/list"] = "old";
    const auto put = [this] {
        bool done = false;
        Run([&](TFtpClient& ftp) { done = ftp.UploadFile("list", QByteArray(100000, 'x')); });
        return done;
    };
    Server.BreaksAfter = 1000;
    EXPECT_FALSE(put());
    EXPECT_EQ(Server.Files["/www/list"], "old");

    Server.BreaksAfter = -1;
    for (const char* refused : {"RNTO", "RNFR", "STOR list.tmp", "nothing"}) {
        Server.Files["/www/list"] = "old";
        Answer(refused, "550 No");
        EXPECT_TRUE(put()) << refused;
        EXPECT_EQ(Server.Files["/www/list"].size(), 100000) << refused;
        EXPECT_EQ(Server.Files.keys(), QStringList("/www/list")) << refused;
    }
}

TEST_F(Ftp, FoldersAreCreatedWithTheirParents) {
    for (const char* folder : {"live/2027", "/www/live/Süd"}) {
        Account.Folder = folder;
        Run([](TFtpClient& ftp) { EXPECT_EQ(ftp.ConnectAndEnsureFolder(), ftpOK); });
        EXPECT_EQ(Connect(), ftpOK) << folder;
    }
    EXPECT_TRUE(Server.Folders.contains("/live/2027") && Server.Folders.contains("/www/live/Süd"));
}

TEST_F(Ftp, FailuresAreToldApart) {
    Account.Folder = "/new";
    EXPECT_EQ(Connect(), ftpNoFolder);
    Answer("MKD", "550 Not here");
    Run([](TFtpClient& ftp) { EXPECT_EQ(ftp.ConnectAndEnsureFolder(), ftpNotCreated); });
    Account.Password = "wrong";
    EXPECT_EQ(Connect(), ftpRefused);
    Server.close();
    EXPECT_EQ(Connect(), ftpUnreachable);
    Account.Server = "no server";
    EXPECT_EQ(Connect(), ftpUnreachable);
}

TEST_F(Ftp, SendsNoLoginOverAnInsecureConnection) {
    Account.UseTLS = true;
    EXPECT_EQ(Connect(), ftpUntrusted);

    Trust();
    // The certificate has another name.
    Account.Server = QString("localhost:%1").arg(Server.serverPort());
    EXPECT_EQ(Connect(), ftpUntrusted);

    Account.Server = Server.Address();
    Answer("AUTH", "502 No TLS here");
    EXPECT_EQ(Connect(), ftpNoTLS);
    Answer("AUTH", "334 Go on"); // but no TLS follows
    EXPECT_EQ(Connect(), ftpNoTLS);
    EXPECT_FALSE(PasswordWasSent());
}

TEST_F(Ftp, UsesTLS13OnlyIfTheServerRequiresIt) {
    Trust();
    Account.UseTLS = true;
    QSsl::SslProtocol used{};
    Server.OnCommand = [&](const QString&) {
        const QSslSocket* const socket = Server.findChildren<QSslSocket*>().last();
        if (socket->isEncrypted()) used = socket->sessionProtocol();
        return QByteArray();
    };
    EXPECT_EQ(Connect(), ftpOK);
    EXPECT_EQ(used, QSsl::TlsV1_2);
    Server.Protocol = QSsl::TlsV1_3;
    EXPECT_EQ(Connect(), ftpOK);
    EXPECT_EQ(used, QSsl::TlsV1_3);
}

TEST_F(Ftp, GivesUpASilentServer) {
    Answer("PASS", TFtpServer::NoAnswer);
    EXPECT_EQ(Connect(), ftpUnreachable);
}

TEST_F(Ftp, UploadsOverASlowLine) {
    Server.ConfirmsAfter = std::chrono::seconds(7);
    Run([](TFtpClient& ftp) { EXPECT_TRUE(ftp.UploadFile("list", "1")); });
    EXPECT_EQ(Server.Files.keys(), QStringList("/www/list"));
}

TEST_F(Ftp, CancelEndsTheTransferAndAllLaterOnes) {
    Server.OnStall = [this] { Client->Transfer.Cancel(); };
    Run([](TFtpClient& ftp) {
        EXPECT_FALSE(ftp.UploadFile("big", QByteArray(32 << 20, 'x')));
        EXPECT_TRUE(ftp.Transfer.ErrorText().contains("abort"));
        EXPECT_FALSE(ftp.UploadFile("next", "1"));
    });
    EXPECT_THAT(Server.Commands, Not(Contains("STOR next")));
}

TEST_F(Ftp, CancelDoesntWaitForTheGoodbyeOfASilentServer) {
    Server.OnStall = [this] { Client->Transfer.Cancel(); }; // the server never confirms the file
    Answer("QUIT", TFtpServer::NoAnswer);
    QElapsedTimer timer;
    timer.start();
    Run([](TFtpClient& ftp) { EXPECT_FALSE(ftp.UploadFile("small", "1")); });
    EXPECT_LT(timer.elapsed(), 6000); // the longest silence allowed
}

TEST(Worker, RethrowsTheExceptionOfItsJob) {
    EXPECT_THROW(TWorker([] { throw EError("failed"); }, [] {}).ProcessEventsUntilDone(), EError);
}
