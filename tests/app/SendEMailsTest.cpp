// Saves a list as one file for each club, and mails these files to the clubs. A test server
// receives the mails.
#include "framework/config/QVAppCfg.h"
#include "framework/dialogs/BaseDlg.h"
#include "platform/files/Files.h"
#include "reports/mail/OLRptSendEMails.h"
#include "support/app/Program.h"
#include "support/platform/SmtpServer.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

// The constructor sets up contacts and the mail settings, OpenMails writes the files and opens the
// mail window, Send mails them, and Received turns what the server got into one comparable text.
// Tests change Entry, AsLabels or the data before OpenMails.
class SendEMails : public ProgramTest {
protected:
    // Kim is the contact of two clubs, Altdorf and Cham.
    SendEMails() {
        const int kim = Contact("kim@example.org"), toni = Contact("toni@example.org");
        // The contacts are spread over the three address fields, so each field is used. The second
        // contact of club 1 has an empty address and must not lead to a mail.
        Wk.Set("Club", 1, {{"AdressIdNr1", kim}, {"AdressIdNr2", Contact("")}});
        Wk.Set("Club", 2, {{"AdressIdNr2", toni}});
        Wk.Set("Club", 3, {{"AdressIdNr3", kim}});
        TAppCfg& cfg = AppCfg();
        cfg.LastSMTPAbsender = "ol@example.org";
        cfg.LastSMTPServername = "127.0.0.1";
        cfg.LastSMTPPort = Server.serverPort();
        cfg.LastSMTPUsername = "club";
        cfg.LastSMTPPassword = "secret";
        cfg.LastSMTPUseSSL = false;
    }
    int Contact(const QString& address) {
        return Wk.Add("Adress", {{"Name", "Meier"}, {"Vorname", "Kim"}, {"EMail", address}});
    }

    // beforeWriting runs when the list is open but its files aren't written yet. Call this method
    // inside ASSERT_NO_FATAL_FAILURE, since its own ASSERTs end just the helper and would leave
    // Mails null.
    void OpenMails(const std::function<void()>& beforeWriting = {}) {
        Start();
        List = Open<TBaseReportForm>(Entry);
        ASSERT_TRUE(List);
        if (beforeWriting) beforeWriting();
        List->ReportWriter.PdfFileName = List->LabelLayout.PdfFileName = Dir.filePath("Liste.pdf");
        Click(List->miSendEMails);
        // Must come before the click that opens the dialog, because the click may not return until
        // the dialog is closed.
        InNextDialog([](TZNForm* dialog) { Click(static_cast<TBaseDlgForm*>(dialog)->btn_OK); });
        Click(AsLabels ? List->miSendEMailsLabelsPDF : List->miSendEMailsPDF);
        FillInMails();
    }
    void FillInMails() {
        // Takes the last open form as the mail window. If it is another form, the cast gives null
        // and the next line stops.
        Mails = dynamic_cast<TOLRptSendEMailsForm*>(Main->FindOpenForms().back().data());
        ASSERT_TRUE(Mails);
        Click(Mails->fld_EMailBetreff);
        Press(Mails, "Startliste", "Tab", "Hallo");
    }
    QString Send() { // returns the last box's text
        AnswerNextBox("OK");
        Click(Mails->btn_Senden);
        return ShownBoxes().last();
    }
    std::string Log() const {
        QString log;
        for (const TReportZeile& zeile : Mails->ReportWriter.ZeilenListe)
            log += zeile.Zeilentext + '\n';
        return log.toStdString();
    }
    // Returns each mail's recipient and the clubs in its attachment: "kim@example.org Altdorf".
    QString Received() const {
        // Converts each attachment to text and looks for the club names. A text with "OLG Bern"
        // adds " Bern" to the recipient, and a file with two clubs would add both, so mixed-up
        // files show in the result.
        QStringList mails;
        for (const auto& mail : Server.Mails) {
            ReplaceFile(Dir.filePath("got"), mail.Attachment());
            QProcess reader;
            reader.start("pdftotext", {Dir.filePath("got"), "-"});
            // Waits without a time limit, so that readAll gets the complete text.
            reader.waitForFinished(-1);
            const QString text = reader.readAll();
            mails += mail.To;
            for (const char* club : {" Altdorf", " Bern", " Cham"}) {
                if (text.contains(QString("OLG") + club)) mails.last() += club;
            }
        }
        return mails.join(", ");
    }

    QString Entry = "miRptStlClubs";
    bool AsLabels = false;
    QTemporaryDir Dir;
    TSmtpServer Server;
    TBaseReportForm* List = nullptr;
    TOLRptSendEMailsForm* Mails = nullptr;
};

class OtherLists : public SendEMails,
                   public testing::WithParamInterface<std::tuple<std::string, bool>> {};

} // namespace

TEST_P(OtherLists, AreSentToTheirClubs) {
    Entry = QString::fromStdString(std::get<0>(GetParam()));
    AsLabels = std::get<1>(GetParam());
    ASSERT_NO_FATAL_FAILURE(OpenMails());
    Send();
    EXPECT_EQ(Received(), "kim@example.org Altdorf, toni@example.org Bern, kim@example.org Cham");
}

// The list miMldRptStartgeldClubs appears twice, since it can be saved as a list and as labels.
INSTANTIATE_TEST_SUITE_P(SendEMails, OtherLists,
                         testing::Values(std::tuple("miMldRptMeldungenClubs", false),
                                         std::tuple("miMldRptStartgeldClubs", false),
                                         std::tuple("miMldRptStartgeldClubs", true),
                                         std::tuple("miRptErgClubsOffz", false)));

TEST_F(SendEMails, AClubWithoutAFileGetsNoMail) {
    ASSERT_NO_FATAL_FAILURE(OpenMails());
    TUploadFiles& files = List->ReportWriter.UploadFiles;
    // The files are in the order Altdorf, Bern, Cham, so this removes Bern's. The mail window is
    // then opened by a message instead of the menu, which would write all files again.
    files.erase(files.begin() + 1);
    Mails->Close();
    SendMsg(Main, TSendMailsMsg(4090202, List));
    FillInMails();
    EXPECT_EQ(Send(), "Nicht versandte E-Mails: 1");
    EXPECT_EQ(Received(), "kim@example.org Altdorf, kim@example.org Cham");
    EXPECT_THAT(Log(), HasSubstr("Keine Datei für diesen Verein"));
}

TEST_F(SendEMails, EachAddressGetsItsOwnClubsFile) {
    ASSERT_NO_FATAL_FAILURE(OpenMails());
    Picture(Mails, "MailsBefore");
    EXPECT_TRUE(Send().startsWith("Vergessen Sie nicht"));
    Picture(Mails, "MailsSent");
    EXPECT_EQ(Received(), "kim@example.org Altdorf, toni@example.org Bern, kim@example.org Cham");
    // All three mails go through one connection.
    EXPECT_EQ(Server.Connections, 1);
    EXPECT_EQ(List->ReportWriter.EMailBetreff, "Startliste");
    EXPECT_FALSE(ReadWholeFile(AppCfg().GetIniDateiName()).contains("secret"));
}

TEST_F(SendEMails, WindowStartsAtTheFirstAddressAndCannotBeMinimised) {
    ASSERT_NO_FATAL_FAILURE(OpenMails());
    EXPECT_EQ(Mails->tvReportAuswahl->FocusedRecord(), Mails->tvReportAuswahl->RecordAt(0));
    EXPECT_FALSE(Mails->btn_MinForm->isVisible());
}

TEST_F(SendEMails, AnUnknownClubDoesNotShiftFilesToOtherClubs) {
    // The club gets another number after the list was opened. Its file then belongs to no known
    // club, and Cham must still get its own file rather than Bern's.
    ASSERT_NO_FATAL_FAILURE(OpenMails([&] { Wk.Set("Club", 2, {{"ClubNr", 77}}); }));
    // The mail window must be able to send after its list has been closed.
    List->Close();
    Settle();
    Send();
    EXPECT_EQ(Received(), "kim@example.org Altdorf, kim@example.org Cham");
}

TEST_F(SendEMails, UnsentMailsAreCounted) {
    Server.Unknown = "toni@example.org";
    ASSERT_NO_FATAL_FAILURE(OpenMails());
    EXPECT_EQ(Send(), "Nicht versandte E-Mails: 1");
    EXPECT_EQ(Received(), "kim@example.org Altdorf, kim@example.org Cham");
    EXPECT_THAT(Log(), HasSubstr("550 who\n*** E-Mail konnte nicht versandt werden"));

    // Received reads all mails the server holds, so they are cleared before each further round.
    Server.Mails.clear();
    Server.Unknown.clear();
    // The clubs that got their mail are no longer selected, so this round sends just the one that
    // failed.
    EXPECT_TRUE(Send().startsWith("Vergessen Sie nicht"));
    EXPECT_EQ(Received(), "toni@example.org Bern"); // the others already have their mail

    Server.Mails.clear();
    Server.Unknown = "toni@example.org";
    Click(Mails->btn_Alles);
    QFile rewritten(List->ReportWriter.UploadFiles.front().FileName);
    ASSERT_TRUE(rewritten.open(QIODevice::ReadWrite));
    // The first file, Altdorf's, now has a later time than when it was written, and such a file
    // isn't sent. With toni refused as well, two of three mails fail and Cham's remains.
    rewritten.setFileTime(QDateTime::currentDateTime().addSecs(60), QFile::FileModificationTime);
    EXPECT_EQ(Send(), "Nicht versandte E-Mails: 2");
    EXPECT_EQ(Received(), "kim@example.org Cham");
}

TEST_F(SendEMails, OnePersonGetsAClubsListOnceAndAClubWithoutAddressIsNamed) {
    // This address differs from Kim's first one just in a capital letter and a trailing space. It
    // counts as the same, so Altdorf's list arrives once.
    Wk.Set("Club", 1, {{"AdressIdNr3", Contact("Kim@example.org ")}});
    Wk.Set("Club", 2, {{"AdressIdNr2", 0}});
    ASSERT_NO_FATAL_FAILURE(OpenMails());
    EXPECT_THAT(Send().toStdString(), HasSubstr("Vereine ohne E-Mail-Adresse: 1"));
    EXPECT_EQ(Received(), "kim@example.org Altdorf, kim@example.org Cham");
    EXPECT_THAT(Log(), HasSubstr("Verein ohne E-Mail-Adresse: OLG Bern"));
}

TEST_F(SendEMails, CancelStopsAfterTheCurrentMail) {
    ASSERT_NO_FATAL_FAILURE(OpenMails());
    // The first recipient is accepted, as no mail has arrived yet. At the second, one mail is
    // there, so the click on Cancel is posted, to run after this callback returns, and the
    // recipient isn't accepted.
    Server.AnswersRecipient = [&] {
        if (Server.Mails.empty()) return true;
        PostCall(Mails, [&] { Click(Mails->btn_Cancel); });
        return false;
    };
    EXPECT_EQ(Send(), "E-Mails verschicken wurde abgebrochen");
    EXPECT_EQ(Server.Mails.size(), 1u);
    // Of three clubs one has its mail. The other two stay selected and can be sent later.
    EXPECT_EQ(Mails->tvReportAuswahl->SelectedCount(), 2);
    EXPECT_THAT(Log(), testing::EndsWith("*** E-Mails verschicken wurde abgebrochen\n"));
    EXPECT_TRUE(Mails->btn_Senden->isEnabled());
}

TEST_F(SendEMails, NothingIsSentWithoutASenderOrTheRequiredEncryption) {
    AppCfg().LastSMTPAbsender = "ol";
    AppCfg().LastSMTPUseSSL = true;
    ASSERT_NO_FATAL_FAILURE(OpenMails());
    Click(Mails->btn_Senden);
    EXPECT_EQ(Server.Connections, 0);
    Press(Mails, "End", "@example.org"); // into the field with the error mark
    EXPECT_EQ(Send(), "Der Server bietet nicht, was 'Sichere Verbindung (SSL/TLS)' verlangt.");
    EXPECT_EQ(Server.Logins, 0);
}

TEST(MailFiles, PagesAreZipped) {
    const QTemporaryDir dir;
    const QString page = dir.filePath("Liste_1.html");
    ReplaceFile(page, "<p>");
    TMailMessage message;
    AttachPdfOrNewZip(message, {1, page, QFileInfo(page).lastModified()});
    EXPECT_EQ(message.AttachmentName, "Liste_1.zip");
    // A zip file starts with "PK" and holds the names of its files uncompressed, so both can be
    // found without unpacking.
    EXPECT_TRUE(message.Attachment.startsWith("PK") && message.Attachment.contains("Liste_1.html"));
}
