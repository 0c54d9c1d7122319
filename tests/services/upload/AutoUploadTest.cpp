// Automatic uploads, and how the service's replies are shown.
#include "engine/session/LockManager.h"
#include "platform/system/System.h"
#include "services/olevents/olEventsWindows.h"
#include "services/oresults/OResultsUploads.h"
#include "services/upload/LogFiles.h"
#include "support/engine/DiskLimit.h"
#include "support/services/UploadTest.h"

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

class AutoUpload : public UploadTest {
protected:
    AutoUpload() { Server.Answer("/results", ""); }

    TQVRptErgBaseForm& List() const { return dynamic_cast<TQVRptErgBaseForm&>(*window); }
    void Start(const char* interval = "1:00:00") {
        TypeInto(window, "fld_AutoIntervall", interval);
        Click(List().btn_AutoStart);
    }
    void AwaitStepEnd() {
        ASSERT_TRUE(Eventually([&] { return window->miExport->isEnabled(); }));
    }
    void NextStep() {
        Click(window->miExport);
        const QDateTime planned = List().ErgAutoZeit;
        ASSERT_TRUE(Eventually([&] { return List().ErgAutoZeit != planned; }));
    }
    std::string Bar() const {
        return FindPart<TZNProgressbar>(window, "Progressbar")->StatusText().toStdString();
    }
    std::string Status() const { return window->stf_Hint->Caption().toStdString(); }

    // Creates log files numbered from 100.
    void MakeLogFiles(int count, const QString& extension) const {
        QDir().mkpath(GetLogVerzName(WK.Verz()));
        for (int i = 0; i < count; ++i) {
            ReplaceFile(GetLogVerzName(WK.Verz()) + QString("Ev_%1.").arg(100 + i) + extension, "");
        }
    }
};

TEST_F(AutoUpload, RepliesAreShownInAMessageBoxOrInTheStatusLine) {
    const char* const olEvErrors = "{\"error\":\"No class\"}\nother\n{\"error\":\"No bib\"}";
    constexpr int NoHost = 0;
    const struct {
        TPortal Portal;
        int Status;
        const char *Reply, *Box, *Bar, *Reason = "";
    } cases[]{
        {ptolEvents, 201, "", "HTTP Hochladen wurde komplett ausgefuehrt.", " Brandelis OK"},
        {ptolEvents, 403, "", "Das Token ist auf Brandelis nicht bekannt!",
         " Das Token ist auf Brandelis nicht bekannt!"},
        {ptolEvents, 422, olEvErrors, "Fehlermeldungen von Brandelis:\n\n\"No class\"\n\"No bib\"",
         " Brandelis: 422: HTTP Nicht verarbeitbare Entitaet", "\"No class\" \"No bib\""},
        {ptolEvents, 400, "other", "*** Keine Fehlerdetails von Brandelis gefunden.",
         " Brandelis: 400: HTTP Syntaxfehler in der Abfrage"},
        {ptolEvents, NoHost, "", "Verbindung zu Brandelis konnte nicht hergestellt werden.",
         " Brandelis: HTTP Keine Verbindung"},
        {ptOResults, 403, "", "Der Api-Key ist auf Quendoria nicht bekannt!",
         " Der Api-Key ist auf Quendoria nicht bekannt!"},
        {ptOResults, 400, "No class\n\nNo bib", "Fehlermeldungen von Quendoria:\nNo class\nNo bib",
         " Quendoria: 400: HTTP Syntaxfehler in der Abfrage", "No class No bib"},
        {ptOResults, 500, "", "HTTP Abfrage konnte nicht ausgefuehrt werden\n500",
         " Quendoria: 500: HTTP Interner Server-Fehler"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Box);
        const bool isOlEvents = c.Portal == ptolEvents;
        SetServiceHostsForTests(
            [&](const QString&) { return c.Status == NoHost ? QString() : Server.Address(); });
        Server.Answer(isOlEvents ? "/api/iof/v1/races/7/resultlist" : "/results", c.Reply,
                      c.Status);
        isOlEvents ? void(Show<TQVRptolEventsUploadErgForm>())
                   : void(Show<TQVRptOResultsUploadSpErgForm>());
        EXPECT_THAT(Upload(), StartsWith(c.Box));

        Start();
        AwaitStepEnd();
        EXPECT_THAT(Bar(),
                    testing::AllOf(testing::ContainsRegex("^[0-9]+:[0-9][0-9]"), EndsWith(c.Bar)));
        EXPECT_THAT(Status(), HasSubstr(c.Reason));
        EXPECT_THAT(Status(), HasSubstr("Naechste automatische Aktualisierung: "));
        EXPECT_THAT(ShownBoxes(), IsEmpty());
    }
}

TEST_F(AutoUpload, NewDataAreUploadedAutomatically) {
    Show<TQVRptOResultsUploadErgForm>();
    Server.OnRequest = [this] { WK.Set("TeilnSt", 1, {{"Name", "Ersatz"}}); };
    AnswerNextBox("Enter"); // confirms the short interval
    Start("0:00:01");
    ASSERT_TRUE(Eventually([&] { return Server.Requests.size() >= 2; }));
    EXPECT_FALSE(Server.Requests[0].Body.contains("Ersatz"));
    EXPECT_TRUE(Server.Requests[1].Body.contains("Ersatz"));
}

// If a card has no finish punch, the readout sets "Disqu". During the race, this isn't final:
// officials may still type the finish time.
TEST_F(AutoUpload, AMissingFinishIsNotUploadedAsADisqualification) {
    WK.Set("Teiln", RaceTeam(WK, "Bern"), {{"NCKen2", Wertung::Disqu}});
    AddCard(WK, "Bern2");
    Show<TQVRptOResultsUploadErgForm>();
    EXPECT_EQ(Upload(), "HTTP Hochladen wurde komplett ausgefuehrt.");
    EXPECT_THAT(Body(), HasSubstr("Disqualified"));
    Start();
    AwaitStepEnd();
    EXPECT_THAT(Body(), AllOf(HasSubstr("Bern2"), Not(HasSubstr("Disqualified"))));
}

TEST_F(AutoUpload, AFailedStepUploadsNothingAndTheNextOneContinues) {
    Show<TQVRptOResultsUploadErgForm>();
    Start();
    AwaitStepEnd();

    kartei::TKarteiDatabaseLockManager otherPC{GetDefaultEngine().Handle(),
                                               WK.Verz().toStdString() + '/', false, ""};
    otherPC.TransWriteLockDatabase();
    NextStep();
    otherPC.TransWriteUnlockDatabase();
    EXPECT_THAT(Bar(), EndsWith(" Nicht hochgeladen"));
    EXPECT_THAT(Status(), HasSubstr("Zugriffskonflikt"));
    {
        const TDiskLimit full(200);
        NextStep();
    }
    EXPECT_THAT(Status(), HasSubstr("_Up.xml"));
    const quint16 port = Server.serverPort();
    Server.close();
    NextStep();
    EXPECT_THAT(Bar(), EndsWith(" Quendoria: HTTP Keine Verbindung"));
    EXPECT_EQ(Server.Requests.size(), 1);
    EXPECT_EQ(LogFiles("*.html").size(), 1);

    ASSERT_TRUE(Server.listen(QHostAddress::LocalHost, port));
    NextStep();
    EXPECT_THAT(Bar(), EndsWith(" Quendoria OK"));
    EXPECT_THAT(Status(), StartsWith("Naechste"));
    EXPECT_THAT(Body(), HasSubstr("Jona2"));
    EXPECT_THAT(ShownBoxes(), IsEmpty());
}

TEST_F(AutoUpload, WithoutASelectedClassNothingIsUploaded) {
    Show<TQVRptOResultsUploadErgForm>();
    Click(window->btn_Alles);
    Click(window->miRefresh);
    EXPECT_THAT(Upload(), StartsWith("Keine Kategorie ausgewaehlt"));
    Start();
    AwaitStepEnd();
    EXPECT_THAT(Bar(), EndsWith(" Nicht hochgeladen"));
    EXPECT_THAT(Status(), HasSubstr("Keine Kategorie ausgewaehlt"));
    EXPECT_TRUE(Server.Requests.empty());
}

TEST_F(AutoUpload, ClosingBetweenStepsNeedsAnAnswer) {
    Show<TQVRptOResultsUploadErgForm>();
    Start();
    AwaitStepEnd();
    AnswerNextBox("Nein");
    EXPECT_FALSE(window->Close());
    EXPECT_THAT(ShownBoxes(),
                testing::ElementsAre("Wollen Sie wirklich die automatischen Uploads beenden?"));
    NextStep();
    EXPECT_TRUE(List().IsAutoReport);
    AnswerNextBox("Ja");
    EXPECT_TRUE(window->Close());
}

TEST_F(AutoUpload, ClosingWhileTheServiceIsSilentNeedsAnAnswerImmediately) {
    Show<TQVRptOResultsUploadSpErgForm>();
    Server.HoldsReplies = true;
    Start();
    ASSERT_TRUE(Eventually([&] { return !Server.Requests.empty(); }));
    AnswerNextBox("Nein");
    EXPECT_FALSE(window->Close());
    Server.SendHeldReplies();
    AwaitStepEnd();
    EXPECT_THAT(Bar(), EndsWith(" Quendoria OK"));
    EXPECT_THAT(Status(), StartsWith("Naechste"));

    Click(window->miExport);
    ASSERT_TRUE(Eventually([&] { return Server.Requests.size() == 2; }));
    AnswerNextBox("Ja");
    EXPECT_TRUE(window->Close());
    EXPECT_EQ(ShownBoxes(),
              QStringList(2, "Wollen Sie wirklich die automatischen Uploads beenden?"));
}

TEST_F(AutoUpload, TheLastUploadCompletesAfterStopping) {
    Show<TQVRptOResultsUploadErgForm>();
    Server.HoldsReplies = true;
    Start();
    ASSERT_TRUE(Eventually([&] { return !Server.Requests.empty(); }));
    Click(List().btn_AutoStop);
    AnswerNextBox("Nein");
    EXPECT_FALSE(window->Close());
    Server.SendHeldReplies();
    AwaitStepEnd();
    EXPECT_THAT(Bar(), EndsWith(" Quendoria OK"));
    EXPECT_TRUE(List().btn_AutoStart->isEnabled() && !List().btn_AutoStop->isEnabled());

    // If an upload is still running, a new start doesn't wait for it, but uploads the current list.
    for (const std::size_t sent : {2, 3}) {
        Start();
        ASSERT_TRUE(Eventually([&] { return Server.Requests.size() == sent; }));
        Click(List().btn_AutoStop);
    }
}

TEST_F(AutoUpload, WarnsIfLiveResultsWillReplaceTheOfficialOnes) {
    auto* const live = Show<TQVRptOResultsUploadSpErgForm>();
    Start("0:00:30");
    AwaitStepEnd();
    const QPointer<TBaseReportForm> liveWindow = std::exchange(window, nullptr);
    Show<TQVRptolEventsUploadErgForm>(); // another service
    Server.Answer("/api/iof/v1/races/7/resultlist", "");
    EXPECT_EQ(Upload(), "HTTP Hochladen wurde komplett ausgefuehrt.");
    Show<TQVRptOResultsUploadErgForm>();
    Server.Answer("/results", "");
    EXPECT_THAT(Upload(), HasSubstr("komplett ausgefuehrt.\nDie Live-Ergebnisse laufen noch"));
    EXPECT_TRUE(live->IsAutoReport);
    FreeForm(liveWindow);
}

TEST_F(AutoUpload, DeletingOldLogFilesKeepsTheLastOnesByName) {
    const struct {
        bool IsStart;
        int Max, Files, Left;
    } cases[]{{false, 10, 15, 15}, {false, 10, 16, 10}, {true, 10, 11, 10}, {true, 0, 16, 16}};
    for (const auto& c : cases) {
        QDir(GetLogVerzName(WK.Verz())).removeRecursively();
        for (const char* extension : {"xml", "html", "txt"}) MakeLogFiles(c.Files, extension);
        CheckLogFiles(c.IsStart, c.Max);
        EXPECT_EQ(LogFiles("*.xml").size(), c.Left);
        EXPECT_EQ(LogFiles("*.html").value(0), QString("Ev_%1.html").arg(100 + c.Files - c.Left));
        EXPECT_EQ(LogFiles("*.txt").size(), c.Files);
    }
}

TEST_F(AutoUpload, OldLogFilesAreDeletedAtTheStartAndBetweenSteps) {
    MakeLogFiles(3, "xml");
    Show<TQVRptOResultsUploadErgForm>();
    TypeInto(window, "fld_MaxLogDateien", "2");
    Start();
    AwaitStepEnd();
    EXPECT_EQ(LogFiles("*.xml").size(), 3);
    NextStep();
    EXPECT_EQ(LogFiles("*.xml").size(), 4);
    NextStep();
    EXPECT_EQ(LogFiles("*.xml").size(), 3);

    Click(List().btn_AutoStop);
    EXPECT_TRUE(window->Close());
    EXPECT_EQ(TextOf(Show<TQVRptOResultsUploadErgForm>(), "fld_MaxLogDateien"), "2");
}
