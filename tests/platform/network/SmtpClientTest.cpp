#include "platform/network/SmtpClient.h"

#include "platform/files/Files.h"
#include "platform/network/Worker.h"
#include "support/platform/SmtpServer.h"

#include <QRegularExpression>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

class Smtp : public testing::Test {
protected:
    TSmtpResult Run(const std::function<void(TSmtpClient&)>& job = {}) {
        TSmtpClient smtp(Account, Dir.filePath("Certificates.pem"));
        TSmtpResult result{};
        TWorker(
            [&] {
                result = smtp.Connect();
                if (job) job(smtp);
                smtp.Transfer.Close();
            },
            [&] { smtp.Transfer.Cancel(); })
            .ProcessEventsUntilDone();
        return result;
    }
    void Trust() { ReplaceFile(Dir.filePath("Certificates.pem"), Server.CertificatePem()); }

    QTemporaryDir Dir;
    TSmtpServer Server;
    TSmtpAccount Account{"127.0.0.1", Server.serverPort(), "club", "secret", true};
    TMailMessage Mail{{"", "ol@example.org"},
                      {"Kim", "kim@example.org"},
                      "Startliste",
                      "Hallo\n.\nGruss",
                      "Liste.pdf",
                      QByteArray("\r\n.\r\n\0\xFF", 7).repeated(30)};
};

} // namespace

TEST_F(Smtp, ManyMailsGoOverOneSecureConnection) {
    Trust();
    Server.OffersTLS = true;
    Run([&](TSmtpClient& smtp) {
        for (int i = 0; i < 300; ++i) ASSERT_TRUE(smtp.Send(Mail));
    });
    ASSERT_EQ(Server.Mails.size(), 300u);
    EXPECT_TRUE(Server.Mails.back().Attachment() == Mail.Attachment);
    EXPECT_EQ(Server.Connections, 1);
    EXPECT_EQ(Server.Logins, 1);
    EXPECT_EQ(Server.OpenLogins, 0);
}

TEST_F(Smtp, CanUseTLSFromTheFirstByte) {
    Trust();
    Server.TLSAtOnce = Account.TLSAtOnce = true;
    EXPECT_EQ(Run([&](TSmtpClient& smtp) { EXPECT_TRUE(smtp.Send(Mail)); }), smtpOK);
    EXPECT_EQ(Server.OpenLogins, 0);
}

TEST_F(Smtp, SendsNoLoginWithoutTheRequestedEncryption) {
    const auto send = [&](TSmtpClient& smtp) { EXPECT_FALSE(smtp.Send(Mail)); };
    EXPECT_EQ(Run(send), smtpNoTLS);
    Server.OffersTLS = true;
    EXPECT_EQ(Run(send), smtpUntrusted);
    Trust();
    Account.Server = "localhost"; // not the name in the certificate
    EXPECT_EQ(Run(send), smtpUntrusted);
    EXPECT_EQ(Server.Logins, 0);
}

TEST_F(Smtp, DistinguishesAWrongPasswordFromAMissingServer) {
    Account.UseTLS = false;
    Account.Password = "other";
    EXPECT_EQ(Run(), smtpRefused);
    Server.close();
    EXPECT_EQ(Run(), smtpUnreachable);
}

TEST_F(Smtp, GreetsWithANameThatServersAccept) {
    Account.UseTLS = false;
    for (const auto& [pc, greeting] : {std::pair("OL-PC.verein.de", "EHLO OL-PC.verein.de"),
                                       std::pair("Ü-PC_2", "EHLO x-PCx2")}) {
        Account.PCName = pc;
        EXPECT_EQ(Run(), smtpOK);
        EXPECT_EQ(Server.Greeting, greeting);
    }
}

TEST_F(Smtp, ReportsTheReasonOfTheServer) {
    Account.UseTLS = false;
    Server.Unknown = "kim@example.org";
    Run([&](TSmtpClient& smtp) {
        EXPECT_FALSE(smtp.Send(Mail));
        EXPECT_EQ(smtp.Reason(), "550 who");
    });
    Account.Password = "other";
    Run([](TSmtpClient& smtp) { EXPECT_EQ(smtp.Reason(), "535 no"); });
}

TEST_F(Smtp, RefusesCommandsInAddresses) {
    Account.UseTLS = false;
    Run([&](TSmtpClient& smtp) {
        for (const char* address : {"a@b.org>\r\nRCPT TO:<c@d.org", "a@b.org\n", "a@b, c@d", "a"}) {
            Mail.To.Address = address;
            EXPECT_FALSE(smtp.Send(Mail)) << address;
        }
    });
    EXPECT_TRUE(Server.Mails.empty());
}

TEST_F(Smtp, HeadersAreEncodedAndTakeNoLineBreaks) {
    Mail.From = TMailbox::FromText("\"OL Bern\" <ol@example.org>");
    Mail.To.Name = "Kim\r\nBcc: x@example.org";
    Mail.Subject = QString("Grüße\nBcc: y ") + QString("ü").repeated(60);
    Mail.AttachmentName = "Süd.pdf";
    const QString data = Mail.Encoded();
    EXPECT_FALSE(data.contains("Bcc"));
    EXPECT_TRUE(data.contains("From: \"OL Bern\"\r\n <ol@example.org>"));
    EXPECT_TRUE(data.contains("filename*=UTF-8''S%C3%BCd.pdf"));
    QString subject;
    const QString header = data.section("Subject:", 1).section("Message-ID", 0, 0);
    for (const auto& word : QRegularExpression(R"(\?B\?(.*?)\?=)").globalMatch(header))
        subject += QString::fromUtf8(QByteArray::fromBase64(word.captured(1).toLatin1()));
    EXPECT_TRUE(subject == Mail.Subject.simplified());
    for (const QString& line : data.split("\r\n")) EXPECT_LE(line.size(), 78);
}
