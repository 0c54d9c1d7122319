// Tests an update from the menu command until the updater starts. A script stands in for the
// updater.
#include "framework/config/CertificateFile.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "shell/update/ZNWebUpdate.h"
#include "shell/update/ZNWebUpdateDlg.h"
#include "support/app/Program.h"
#include "support/platform/HttpServer.h"

#include <gmock/gmock.h>

namespace {

// Returns a setup file with the version information of a Windows program.
QByteArray SetupFile(int version) {
    // The version is a single byte after 100,000 bytes of filling and a fixed block, so versions
    // 13 and 11 differ in one byte. The signatures below fit exactly these bytes: after any change
    // here they must be created again. The length 6 is given because the text would otherwise end
    // at its first zero.
    return QByteArray("setup").repeated(20'000) + QByteArray::fromHex("4f0000000000bd04effe") +
           QByteArray("\0\0\0\0\0\0", 6) + char(version) + QByteArray(5, '\0');
}
// Signatures of versions 13 and 11, created as in docs/updates.md.
constexpr char PublicKey[] = "MCowBQYDK2VwAyEAri/oTFQ8BVXprHAlYqvKmPSvcLZDuBWW3b4Dr75q3jY=";
constexpr char Signature[] = "/L6wKpWTnQ0u2UFCrGgpJ/0g3uAcjm0Jk7CLDVZDnDqU"
                             "jo+1d4NFif1ptOppd6quz3mxSaWTT8MBDD9leTTSAw==";
constexpr char FormerSignature[] = "9NMzyxC3cPK+BZuht0OEAo80QG5bnpe0ZyC9xNdYc9qa"
                                   "cFGy5AxW/jY+G8QHcqJ1UuJam10qbZZpVXMOYYFMBg==";

// The three addresses are written in different ways: complete, relative and starting with a slash.
// Dates are day.month.year, and the one of the setup lies far in the future. Section help1 is for
// German and help2 for English, which has no date and no handbook.
constexpr char Info[] = "[setup]\ndate=1.1.2099\nversion=13\nsize=9 MB\n"
                        "url=https://www.maker.example/files/setup.exe\n"
                        "[help1]\ndate=2.3.2024\nchm=files/de.html\npdf=/files/de.pdf\n"
                        "[help2]\ndate=\nchm=files/en.html\n";
// The values are used as row numbers in the update window, so they must follow its order.
enum TRow { SetupRow, HelpRow, HandbookRow };

// Server plays the update site, and a script in the folder Program plays the updater. A test
// changes what is offered, runs Download and then reads with Handed what the updater was given.
class Update : public ProgramTest {
protected:
    Update() {
        WindowsDetail::Modals::Instance().IsPatient = true; // downloads may take long
        WebUpdate() = {Server.Address(), ".example", PublicKey};
        Server.UseTLS = true;
        ReplaceFile(GetCertificateFile(), Server.CertificatePem());
        OfferInfo(Info);
        Offer("/files/setup.exe", SetupFile(13));
        Offer("/files/setup.exe.sig", QByteArray::fromBase64(Signature));
        Offer("/files/de.html", "help");
        Offer("/files/de.pdf", "book");
        UpdaterEndsWith(0);
    }
    ~Update() override { WebUpdate() = before_; }

    // Hides the method of the base class, so that each test here looks for the updater in the
    // temporary folder instead of a real installation.
    void Start(TLanguage language = German) {
        ProgramTest::Start(language);
        AppCfg().AppInstallVerz = WithSlash(Program.path());
    }
    void Offer(const char* path, const QByteArray& content) {
        Server.Replies[path] = THttpServer::Reply(200, content);
    }
    void OfferInfo(const QByteArray& info) { Offer("/lizenzen/qv12update.znwu", info); }
    void UpdaterEndsWith(int code) {
        const QString updater = Program.filePath("ZNUpdater.exe");
        // The script copies the file named by its first argument to ZNUpdater.exe.ini, next to
        // itself, and ends with the given code. The copy is needed because the program deletes the
        // original afterwards.
        ReplaceFile(updater, "#!/bin/sh\ncp \"$1\" \"$0.ini\"\nexit " + QByteArray::number(code));
        QFile::setPermissions(updater, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }

    // In the next update window, clicks these rows' boxes, downloads, and confirms the given number
    // of messages.
    void WillDownload(const std::vector<TRow>& clicks, int boxes) {
        // Removes the copy of an earlier run. An empty text from Handed then shows that the
        // updater wasn't given the value or wasn't started.
        QFile::remove(Program.filePath("ZNUpdater.exe.ini"));
        // Captures copies, since the window opens after this method has returned. A click toggles
        // a row's box, so clicking a chosen row leaves it out.
        InNextDialog([=](TZNForm* dialog) {
            auto* form = dynamic_cast<TZNWebUpdateForm*>(dialog);
            ASSERT_TRUE(form);
            TZNGridView& view = *form->tvWU;
            EXPECT_EQ(view.RowCount(), 3);
            for (const TRow row : clicks)
                ClickAt(&view, view.CellRect(view.RecordAt(row), view.Column("Sel")).center());
            Picture(form, "Update");
            // The answers are set up before the click on OK, which starts the download and shows
            // the boxes.
            for (int i = 0; i < boxes; ++i) AnswerNextBox("OK");
            Click(form->btn_OK);
        });
    }
    QString Download(const std::vector<TRow>& clicks, int boxes) { // returns the last box's text
        WillDownload(clicks, boxes);
        Choose("miHilfeUpdate");
        return ShownBoxes().last();
    }
    QString Handed(const char* section, const char* key) const {
        return IniFile(Program.filePath("ZNUpdater.exe.ini")).ReadString(section, key);
    }
    static QString Saved(const char* name) {
        return WithSlash(AppCfg().GetAppSettingsSubVerz("Backup")) + name;
    }

    QTemporaryDir Program;
    THttpServer Server;

private:
    // Initialised before the constructor's body replaces the global settings. The destructor puts
    // them back, so that later tests don't use this server or key.
    const TWebUpdate before_ = WebUpdate();
};

} // namespace

TEST_F(Update, NewerFilesArePassedToTheUpdater) {
    Start();
    Download({}, 0);
    EXPECT_EQ(Handed("Setup", "File"), Saved("setup.exe"));
    EXPECT_EQ(Handed("CHM", "0"), Saved("de.html"));
    EXPECT_EQ(Handed("PDF", "0"), Saved("de.pdf"));
    EXPECT_EQ(Handed("PDFName", "0"), "Quarvelle PDF-Handbuch Deutsch");
    EXPECT_EQ(Handed("Dest", "App"), AppCfg().AppInstallVerz);
    // The saved file gets the date from the update information, 2.3.2024, and not that of the
    // download.
    EXPECT_EQ(QFileInfo(Saved("de.html")).lastModified().date(), QDate(2024, 3, 2));
    EXPECT_FALSE(QFile::exists(Saved("ZNUpdater.ini")) || QFile::exists(GetUpdateInfoFileName()));

    // The installed help is now newer than the offered one and isn't chosen. The click leaves out
    // the setup, so just the handbook remains.
    ReplaceFile(Program.filePath("de.html"), "installed today");
    EXPECT_EQ(Download({SetupRow}, 1), "Fertig!");
    EXPECT_EQ(Handed("Setup", "File") + Handed("CHM", "0"), "");
    EXPECT_EQ(Handed("PDF", "0"), Saved("de.pdf"));
}

TEST_F(Update, ASetupThatIsOlderOrHasNoValidSignatureIsDeleted) {
    Start();
    const QString unsignedFile = "Die Datei hat keine gültige Signatur und wurde gelöscht:\n";
    // Runs a whole download. The setup must be deleted and not passed on, while the help file
    // still is.
    const auto expectRefusal = [&](int boxes, const QString& why) {
        EXPECT_EQ(Download({}, boxes), why + Saved("setup.exe"));
        EXPECT_FALSE(QFile::exists(Saved("setup.exe")));
        EXPECT_EQ(Handed("Setup", "File"), "");
        EXPECT_EQ(Handed("CHM", "0"), Saved("de.html"));
    };
    // One byte too few, one too many, and another version, all with the signature of version 13.
    for (const QByteArray& other :
         {SetupFile(13).chopped(1), SetupFile(13) + '\0', SetupFile(11)}) {
        Offer("/files/setup.exe", other);
        expectRefusal(1, unsignedFile);
    }
    // Version 11 is still offered from the last pass and now has its own valid signature, so it is
    // refused for its age alone.
    Offer("/files/setup.exe.sig", QByteArray::fromBase64(FormerSignature));
    expectRefusal(1, "Die Datei ist älter als dieses Programm und wurde gelöscht:\n");
    // Version 13 with the signature of version 11.
    Offer("/files/setup.exe", SetupFile(13));
    expectRefusal(1, unsignedFile);
    Offer("/files/setup.exe.sig", QByteArray::fromBase64(Signature));
    // File and signature fit again, but without a key nothing can be checked, and the setup is
    // refused.
    WebUpdate().PublicKey.clear();
    expectRefusal(1, unsignedFile);
    WebUpdate().PublicKey = PublicKey;
    Server.Replies.remove("/files/setup.exe.sig");
    expectRefusal(2, unsignedFile);
}

TEST_F(Update, UnsafeFilesAreNotDownloaded) {
    Start();
    // A parent folder, a path with a Windows separator and a program in place of the help file.
    // None may even be requested, so just two requests arrive.
    for (const char* name : {"..", "..\\de.html", "unsigned.exe"}) {
        OfferInfo(QByteArray(Info).replace("de.html", name));
        Server.Requests.clear();
        EXPECT_EQ(Download({SetupRow}, 1),
                  QString("Datei konnte nicht heruntergeladen werden: files/") + name);
        EXPECT_EQ(Server.Requests.size(), 2u); // the update information and the handbook
        EXPECT_EQ(Handed("CHM", "0"), "");
    }
}

TEST_F(Update, FailuresAreReportedAndNotCalledASuccess) {
    Start();
    UpdaterEndsWith(1);
    EXPECT_TRUE(Download({SetupRow}, 1).startsWith("Kein Schreibzugriff auf den Installations"));
    UpdaterEndsWith(7);
    EXPECT_EQ(Download({SetupRow}, 1), "Allgemeiner Fehler, Code: 7");
    // The other two rows are left out, so the failed setup was the only file and the updater must
    // not start.
    Server.Replies.remove("/files/setup.exe");
    Download({HelpRow, HandbookRow}, 2);
    EXPECT_EQ(Handed("Dest", "App"), "");
}

TEST_F(Update, AnotherLanguageOffersItsHelpFile) {
    Start(English);
    // The answers are queued in the order in which the windows appear: the choice of language, a
    // box, the update window and its last box.
    InNextDialog([](TZNForm* languages) { Press(languages, "Up", "Enter"); });
    AnswerNextBox("OK");
    WillDownload({SetupRow, HelpRow, HandbookRow}, 1);
    Choose("miCfgLanguage");
    EXPECT_THAT(ShownBoxes(), testing::Contains("Fertig!"));
    EXPECT_EQ(Handed("CHM", "0"), Saved("de.html"));
    EXPECT_EQ(Handed("PDF", "0"), "");
}
