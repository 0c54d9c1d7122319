// Tests "Publizieren" with its dialog, and the upload that may follow an output.
#include "framework/config/CertificateFile.h"
#include "reports/publish/WebOutputs.h"
#include "reports/upload/BackgroundUploads.h"
#include "reports/upload/ZNWebUploadBox.h"
#include "support/framework/Eventually.h"

namespace {

class Publish : public WebOutputs {};

class Upload : public WebOutputs {
protected:
    Upload() {
        Report().PublishToWeb = true;
        Report().HTMLSeitentrennen = true; // two files with the style sheet
    }
    // `answers` are for the message boxes after the two dialogs.
    void Run(const QStringList& answers = {}) {
        Report().PublishHost = Host;
        In<TZNPublishForm>();
        In<TZNWebServerDefForm>();
        for (const QString& answer : answers) AnswerNextBox(answer);
        Click(window->miPublish);
    }
    QString Uploaded() const { return Server.Files.keys().join(' '); }
    void Refuse(const QString& refused) {
        Server.OnCommand = [refused](const QString& command) -> QByteArray {
            return !refused.isEmpty() && command.startsWith(refused) ? "550 No" : "";
        };
    }
    TZNWebUploadBox* Box() const { return Find<TZNWebUploadBox>("ZNWebUploadBox"); }
};

} // namespace

TEST_F(Publish, WritesTheSelectedFormatAndRemembersIt) {
    In<TZNPublishForm>([&](TZNPublishForm& dialog) {
        Type(dialog.fld_Dateiname, Out / "");
        EXPECT_EQ(Refusal(dialog), "Geben Sie bitte einen Dateinamen an!");
        Type(dialog.fld_Dateiname, Out / "Neu.htm");
    });
    Click(window->miPublish);
    EXPECT_TRUE(window->LastPublishOK);
    EXPECT_TRUE(Out.Text("Neu.htm.html").contains("<nobr>D21</nobr>"));

    In<TZNPublishForm>([](TZNPublishForm& dialog) {
        Click(dialog.fld_ColorEven);
        Click(dialog.fld_HTMLExportUTF8);
    });
    Click(window->miPublish);

    In<TZNPublishForm>([](TZNPublishForm& dialog) {
        Click(dialog.rb_Txt);
        EXPECT_FALSE(dialog.fld_SeitenTrennen->isEnabled());
        Click(dialog.fld_InsertTabs);
    });
    Click(window->miPublish);
    EXPECT_TRUE(Out.Bytes("Liste.txt").contains("\tD21 "));

    Reopen();
    EXPECT_EQ(Report().PublishTyp, TPublishTyp::TXT);
    EXPECT_TRUE(Report().TxtInsertTabs);
    EXPECT_EQ(Report().HTMLFileName, Out / "Neu.htm.html");
    EXPECT_FALSE(Report().HTMLColorEven || Report().HTMLExportUTF8);
}

// Without the time of its creation, an old list would look current.
TEST_F(Publish, TheHeaderShowsWhenTheListWasCreated) {
    Report().PublishTyp = TPublishTyp::TXT;
    In<TZNPublishForm>([&](TZNPublishForm&) { Report().ListDatum = "damals"; });
    Click(window->miPublish);
    EXPECT_TRUE(Out.Bytes("Liste.txt").contains("damals"));
    In<TZNPublishForm>();
    Click(window->miPublish);
    EXPECT_FALSE(Out.Bytes("Liste.txt").contains("damals"));
}

TEST_F(Publish, ATypedNameIsKeptWhenTheFormatChanges) {
    In<TZNPublishForm>([&](TZNPublishForm& dialog) {
        Click(dialog.rb_Txt);
        EXPECT_EQ(dialog.fld_Dateiname->Dateiname(), Out / "Liste.txt");
        Type(dialog.fld_Dateiname, "Morgen");
        Click(dialog.rb_HTML);
        EXPECT_EQ(dialog.fld_Dateiname->Dateiname(), Out / "Morgen.html");
        Click(dialog.rb_Txt);
    });
    Click(window->miPublish);
    EXPECT_EQ(Out.Names(), "Morgen.txt");
}

TEST_F(Publish, AReportWithoutHTMLIsPublishedAsText) {
    Report().AllowHTML = false;
    In<TZNPublishForm>([](TZNPublishForm& dialog) { EXPECT_FALSE(dialog.rb_HTML->isEnabled()); });
    Click(window->miPublish);
    EXPECT_EQ(Out.Names(), "Liste.txt");
}

TEST_F(Publish, CancelWritesNothingAndDisablesTheUpload) {
    Report().PublishToWeb = true;
    AnswerNextBox("Esc");
    Click(window->miPublish);
    EXPECT_EQ(Out.Names(), "");
    EXPECT_FALSE(window->LastPublishOK);
    EXPECT_FALSE(Report().PublishToWeb);
}

TEST_F(Publish, AsksBeforeReplacingAStyleSheet) {
    Report().HTMLSeitentrennen = true;
    Out.Put("Liste.css", "mine");
    In<TZNPublishForm>([](TZNPublishForm& dialog) {
        AnswerNextBox("Nein");
        Click(dialog.btn_OK);
        dialog.Close();
    });
    Click(window->miPublish);
    EXPECT_THAT(ShownBoxes().join("").toStdString(), testing::HasSubstr("Liste.css"));
    EXPECT_EQ(Out.Names(), "Liste.css");
}

TEST_F(Publish, PagesForEMailsAreSelfContainedAndNotUploaded) {
    Report().PublishToWeb = true;
    Report().PublishTyp = TPublishTyp::TXT;
    Report().WriteHeader({}, 1);
    In<TZNPublishForm>([&](TZNPublishForm& dialog) {
        EXPECT_FALSE(dialog.rb_Txt->isVisible() || dialog.fld_SeitenTrennen->isEnabled());
        Type(dialog.fld_Dateiname, (Out / "x").leftJustified(90, 'x'));
        EXPECT_EQ(Refusal(dialog), "Ordner-/Dateiname zu lang");
        Type(dialog.fld_Dateiname, Out / "Liste");
    });
    WriteEMailHTMLIfConfirmed(*window);
    EXPECT_TRUE(window->LastPublishOK);
    EXPECT_EQ(Out.Names(), "Liste.html Liste_0001.html");
    EXPECT_TRUE(Out.Text("Liste_0001.html").contains("<style"));
    EXPECT_FALSE(Report().HTMLCSSinSeiten);
}

// --- Uploads ---

TEST_F(Upload, AsksForTheServerAndRemembersIt) {
    ReplaceFile(GetCertificateFile(), Server.CertificatePem());
    In<TZNPublishForm>();
    In<TZNWebServerDefForm>([&](TZNWebServerDefForm& dialog) {
        EXPECT_EQ(dialog.fld_UploadFiles->count(), 2);
        EXPECT_TRUE(Refusal(dialog).startsWith("Eingabe fehlt"));
        Type(dialog.fld_ServerName, Server.Address());
        Press(&dialog, "Tab", "/www", "Tab", "Tab", "club", "Tab", "secret");
    });
    Click(window->miPublish);
    EXPECT_EQ(Uploaded(), "/www/Liste.css /www/Liste.html");
    EXPECT_EQ(Server.Files["/www/Liste.html"], Out.Bytes("Liste.html"));
    EXPECT_TRUE(Server.Commands.contains("TLS STOR Liste.html.tmp"));

    // The export has no server yet.
    Report().ExportToWeb = true;
    In<TZNExportForm>();
    In<TZNWebServerDefForm>();
    Click(window->miExport);
    EXPECT_TRUE(Server.Commands.contains("TLS STOR Liste.csv.tmp"));

    Reopen();
    Host.UseSSL = true;
    EXPECT_EQ(Report().PublishHost, Host);
}

TEST_F(Upload, UsesALoginOnlyForItsServer) {
    TAppCfg& cfg = AppCfg();
    cfg.LastWebservername = "ftp.club.example";
    cfg.LastWebUsername = "club";
    cfg.LastWebPassword = "secret";
    TWebServer host{.Servername = "elsewhere.example"}; // from a copied layout
    const auto dialog = CreateForm<TZNWebServerDefForm>(window, host, QStringList{"Liste.html"});
    const TFormPtr owned(dialog);
    dialog->show();
    const auto login = [&] {
        return dialog->fld_UserName->text() + '/' + dialog->fld_Password->text();
    };
    EXPECT_EQ(login(), "/");
    Type(dialog->fld_ServerName, "ftp.club.example");
    EXPECT_EQ(login(), "club/secret");
    Type(dialog->fld_UserName, "other");
    Type(dialog->fld_ServerName, "ftp.club.example.elsewhere");
    EXPECT_EQ(login(), "other/");
}

TEST_F(Upload, AMissingFolderIsCreatedOnlyAfterAQuestion) {
    Host.HostDirname = "/neu";
    Run({"Nein"});
    EXPECT_EQ(LastBox(), "Soll das Zielverzeichnis jetzt angelegt werden?");
    EXPECT_FALSE(Server.Folders.contains("/neu"));

    Refuse("MKD");
    Run({"Ja", "Enter"});
    EXPECT_EQ(LastBox(), "Ziel-Verzeichnis konnte nicht angelegt werden");

    Refuse({});
    Run({"Ja"});
    EXPECT_EQ(Uploaded(), "/neu/Liste.css /neu/Liste.html");
}

TEST_F(Upload, ReportsWhyThereIsNoConnection) {
    Host.Password = "wrong";
    Run({"Enter"});
    EXPECT_EQ(LastBox(), "Zugang zum Web-Server verweigert");
    Host.UseSSL = true;
    Run({"Enter"});
    EXPECT_EQ(LastBox(), UntrustedServerText());
    Server.close();
    Run({"Enter"});
    EXPECT_EQ(LastBox(), "Web-Server nicht gefunden");
    EXPECT_TRUE(window->LastPublishOK); // the files are written
}

TEST_F(Upload, CanContinueAfterAFailedFile) {
    Refuse("STOR Liste.html");
    Run({"Nein"});
    EXPECT_EQ(Uploaded(), "");
    Run({"Ja"});
    EXPECT_EQ(Uploaded(), "/www/Liste.css");
}

TEST_F(Upload, CanBeCancelledDuringATransfer) {
    const std::vector<std::function<void()>> ways{
        [&] {
            Picture(Box(), "ZNWebUploadBox");
            EXPECT_EQ(Box()->pb_Status->StatusText(), "1/2");
            AnswerNextBox("Enter");
            Click(Box()->btn_Cancel);
            EXPECT_EQ(LastBox(), "Hochladen wurde abgebrochen");
        },
        [&] { Box()->Close(); },
        [&] {
            FreeForm(Box());
            Settle();
        },
    };
    for (const auto& way : ways) {
        Server.Commands.clear();
        Server.OnStall = way;
        Run();
        Settle();
        EXPECT_TRUE(Server.Commands.contains("STOR Liste.html.tmp"));
        EXPECT_FALSE(Server.Commands.contains("STOR Liste.css"));
    }
}

// The user may have opened a drop-down list in another window. A message box would close it.
TEST_F(Upload, AnAutomaticReportAsksOnceAndThenUsesTheStatusLine) {
    window->IsAutoReport = true;
    Run();
    QComboBox classes;
    classes.addItem("D21");
    classes.show();
    classes.showPopup();
    const auto round = [&] {
        Server.Files.clear();
        window->miPublish->Click(); // as the timer does
        const QString busy = window->stf_Geaendert->Caption();
        EXPECT_EQ(busy, "Hochladen läuft ...");
        EXPECT_TRUE(Eventually([&] { return window->stf_Geaendert->Caption() != busy; }));
        EXPECT_TRUE(classes.view()->isVisible());
        return window->stf_Geaendert->Caption().section(": ", 1);
    };
    Refuse("STOR Liste.html");
    EXPECT_EQ(round(), "Datei konnte nicht übertragen werden: " + Out / "Liste.html");
    EXPECT_EQ(Uploaded(), "/www/Liste.css");
    Refuse("CWD /www");
    EXPECT_EQ(round(), "Ziel-Verzeichnis nicht gefunden");
    Refuse({});
    EXPECT_EQ(round(), "OK");
    EXPECT_GT(window->stf_Geaendert->width(), window->stf_Geaendert->CaptionWidth());
    EXPECT_EQ(Uploaded(), "/www/Liste.css /www/Liste.html");
}

// Only the first run can ask the user. In later runs, perhaps nobody is there to answer.
TEST_F(Upload, StartingAnAutomaticReportAsksAboutAMissingFolder) {
    window->IsAutoReport = true;
    Host.HostDirname = "/neu";
    const TOutcome outcome = RunUnattended(std::chrono::milliseconds(0), [&] { Run({"Ja"}); });
    EXPECT_EQ(outcome.Error, "");
    EXPECT_EQ(LastBox(), "Soll das Zielverzeichnis jetzt angelegt werden?");
    EXPECT_EQ(Uploaded(), "/neu/Liste.css /neu/Liste.html");
}

TEST_F(Upload, AFailureIsShownUntilTheNextRunOfAnAutomaticReport) {
    Out.Put("a.pdf", "a");
    Out.Put("b.html", "b");
    TBackgroundUploads& uploads = TBackgroundUploads::EnsureFor(*window);
    const auto round = [&] {
        Server.Files.clear();
        for (const char* name : {"a.pdf", "b.html"}) uploads.Add(Host, {Out / name});
        EXPECT_TRUE(Eventually([&] {
            return Server.Files.contains("/www/b.html") &&
                   window->stf_Geaendert->Caption().contains(": ");
        }));
        return window->stf_Geaendert->Caption().section(": ", 1);
    };
    Refuse("STOR a.pdf");
    EXPECT_EQ(round(), "Datei konnte nicht übertragen werden: " + Out / "a.pdf");
    Refuse({});
    EXPECT_EQ(round(), "OK");
}

TEST_F(Upload, AnAutomaticReportGivesUpIfTheServerIsUnavailable) {
    Out.Put("a.html", "a");
    Out.Put("b.html", "b");
    Server.BreaksAfter = 1;
    Server.OnCommand = [this](const QString& command) {
        if (command.startsWith("STOR")) Server.close();
        return QByteArray();
    };
    TBackgroundUploads::EnsureFor(*window).Add(Host, {Out / "a.html", Out / "b.html"});
    ASSERT_TRUE(Eventually([&] { return window->stf_Geaendert->Caption().contains(": "); }));
    EXPECT_EQ(window->stf_Geaendert->Caption().section(": ", 1), "Web-Server nicht gefunden");
}

TEST_F(Upload, TheDialogAlsoDownloads) {
    Server.Files["/www/a.txt"] = "new";
    Out.Put("a.txt", "old");
    Out.Put("b.txt", "old");
    const TFormPtr box(
        CreateForm<TZNWebUploadBox>(window, Host, false, QStringList{Out / "b.txt", "a.txt"}));
    EXPECT_TRUE(box->SetDownloadVerz(Out / ""));
    box->Show();
    AnswerNextBox("Ja");
    box->DownloadAll();
    EXPECT_EQ(Out.Bytes("a.txt") + Out.Bytes("b.txt"), "newold");
}
