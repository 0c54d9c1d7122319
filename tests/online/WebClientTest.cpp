#include "framework/config/CertificateFile.h"
#include "online/web/QVSpMonOnlineClientIP.h"
#include "platform/files/Files.h"
#include "support/engine/FileCalls.h"
#include "support/online/MonitorWindow.h"
#include "support/platform/HttpServer.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

QByteArray Ok(const QByteArray& body) {
    return THttpServer::Reply(200, body);
}

// The competition is on 2024-05-12 with the zero time 10:00. The service still has its punches.
// Code 21 is the finish.
class WebClient : public MonitorWindowTest {
protected:
    WebClient() {
        qputenv("no_proxy", "127.0.0.1");
        ReplaceFile(GetCertificateFile(), TTestServer::CertificatePem());
        Wk.Add("SpKat", {{"KatNr", -1}, {"PNr", 9}, {"CodeNr", 21}});
        Service.OnRequest = [this] {
            const QByteArray path = Service.Requests.back().Head.split(' ').value(1);
            Paths += path;
            Service.Replies[path] = Answer(path);
        };
        for (const char* section : {"ROC_1", "SICenter_1", "Daze_1"}) {
            Store(section, {{"StartDate", "2024-05-12"}, {"StartTime", "10:00:00"}});
        }
        OpenClient();
    }
    ~WebClient() override { QFile::remove(GetCertificateFile()); }

    void OpenClient() {
        Client = OpenSendingTo<TQVSpMonOnlineClientIPForm>("006130001", Receiver.Port);
    }
    static void Type(QLineEdit* edit, const QString& text) {
        edit->setFocus();
        Press(edit, "Ctrl+A", "Del", text);
    }
    void Choose(TServiceGroup* group) {
        Client->fld_IPName->setFocus();
        while (!group->isVisible()) Press(Client, "Down");
        Service.UseTLS = group != Client->gb_ROC;
        Type(group->fld_ServerURL, Service.Address());
        if (group->fld_Id) Type(group->fld_Id, "123");
    }
    void Start() {
        if (!Client->gb_Daze->isVisible()) AnswerNextBox("Ja"); // an unusual host
        Click(Client->btn_StartWeb);
    }
    void Stop() {
        ASSERT_TRUE(Eventually([&] { return Client->btn_StopWeb->isEnabled(); }));
        Client->btn_StopWeb->click();
    }
    // Runs one cycle and returns the status line.
    QString OneCycle() {
        Start();
        EXPECT_TRUE(Eventually([&] { return Client->btn_StopWeb->isEnabled(); }));
        const QString status = Client->stf_Hint->Caption();
        Stop();
        return status;
    }
    void Store(const char* section, const std::map<const char*, QString>& values) const {
        IniFile ini(Wk.Verz() + "/SpClientIP.ini");
        for (const auto& [key, value] : values) ini.WriteString(section, key, value);
        ini.Save();
    }
    QString Stored(const char* section, const char* key) const {
        return IniFile(Wk.Verz() + "/SpClientIP.ini").ReadString(section, key);
    }

    THttpServer Service;
    std::function<QByteArray(const QByteArray& path)> Answer = [](auto&) { return Ok(""); };
    QByteArrayList Paths;
    TQVSpMonOnlineClientIPForm* Client = nullptr;
};

TEST_F(WebClient, RequestsPunchesAtItsIntervalAndContinuesAfterARestart) {
    Answer = [](const QByteArray& path) {
        return path.contains("lastId=0&")   ? Ok("\xEF\xBB\xBF"
                                                   "1;31;11;2024-05-12 10:05:00\n\xFF;x\n")
               : path.contains("lastId=1&") ? Ok("\xFF;x\n2;21;12;2024-05-12 10:30:00\n")
                                            : Ok("");
    };
    Choose(Client->gb_ROC);
    Type(Client->fld_AutoInterval, "0:01");
    Start();
    // Stored immediately, in case of a crash.
    EXPECT_EQ(IniFile(Client->GetReportIniDateiName())
                  .ReadInteger("QVSpMonOnlineClientIPForm_OnlineWeb", "AutoInterval", 0),
              Zeit::Sekunde);
    EXPECT_THAT(SentPunches(2), ElementsAre("11 31:0 10:05:00", "12 21:9 10:30:00"));
    EXPECT_FALSE(Client->fld_IPName->isEnabled());
    Picture(Client, "WebClient");
    Stop();
    EXPECT_EQ(Paths.first(),
              "/getpunches.php?unitId=123&lastId=0&date=2024-05-12&time=10%3A00%3A00");
    EXPECT_THAT(QDir(Wk.Daten().GetAktLogVerz()).entryList({"*.csv"}), IsEmpty());
    Close(Client);

    OpenClient();
    EXPECT_EQ(OneCycle(), "Keine Stempel eingefuegt");
    EXPECT_EQ(Paths.last(),
              "/getpunches.php?unitId=123&lastId=2&date=2024-05-12&time=10%3A00%3A00");
    EXPECT_TRUE(Counts(Client, "2/0"));
}

TEST_F(WebClient, ALastIdFromAnotherCompetitionHidesNoPunches) {
    const QDateTime now = QDateTime::currentDateTime();
    const QString today = now.toString("yyyy-MM-dd");
    const auto line = [](int id, const QDateTime& time) {
        return QString("%1;31;%2;%3\n")
            .arg(id)
            .arg(10 + id)
            .arg(time.toString("yyyy-MM-dd HH:mm:ss"));
    };
    Store("ROC_1", {{"StartDate", "2023-05-14"}, {"LAstId", "4711"}});
    Close(Client);
    OpenClient();
    Answer = [&](auto&) {
        QString text = line(1, now.addDays(-7)) + line(2, now);
        if (Paths.size() > 1) text += line(3, now.addDays(-30)); // a clock with a wrong date
        return Ok(text.toUtf8());
    };
    Choose(Client->gb_ROC);
    Type(Client->fld_AutoInterval, "0:01");
    Start();
    EXPECT_EQ(SentPunches(2).replaceInStrings(QRegularExpression(" [\\d:]+$"), ""),
              (QStringList{"12 31:0", "13 31:0"}));
    Stop();
    EXPECT_THAT(Paths.first().toStdString(), HasSubstr("lastId=0&date=" + today.toStdString()));
    const std::string lines = NewLines(Client).join('\n').toStdString();
    EXPECT_THAT(lines, HasSubstr("Stempel von einem anderen Tag zaehlen nicht: 31"));
    EXPECT_THAT(lines, HasSubstr("Die Uhr dieses Postens hat ein falsches Datum: 31"));
}

// The zero time is in yesterday's last minute, so that the race is always running.
TEST_F(WebClient, ARacePastMidnightKeepsItsPunches) {
    const QDateTime now = QDateTime::currentDateTime();
    const QString yesterday = now.addDays(-1).toString("yyyy-MM-dd");
    Close(Client);
    Wk.Daten().NzDatum = now.addDays(-1).date().startOfDay();
    Wk.Daten().NullZeit = Zeit::Tag - Zeit::Minute;
    Wk.Daten().WriteWKCfg(0); // read when the window opens
    for (const char* section : {"ROC_1", "Daze_1"})
        Store(section, {{"StartDate", yesterday}, {"StartTime", "23:59:00"}, {"LAstId", "1"}});
    Store("Daze_1", {{"UnitId_1", "A1"}});
    OpenClient();
    Answer = [&](const QByteArray& path) {
        const QString date = now.toString("yyyy-MM-dd"), time = now.toString("HH:mm:ss");
        if (!path.contains("A1")) return Ok(("2;31;12;" + date + ' ' + time).toUtf8());
        return Ok(
            QString(R"({"Incidents":[{"TransponderNumber":13,"PostCode":31,"MessageType":)"
                    R"("TagPassMessage","ServerTimeStamp":"%1T%2","IncidentTimeStamp":"%2.5"}]})")
                .arg(date, time)
                .toUtf8());
    };
    for (TServiceGroup* group : {Client->gb_ROC, Client->gb_Daze}) {
        Choose(group);
        EXPECT_TRUE(group->fld_ThisDayOnly->isChecked());
        EXPECT_EQ(OneCycle(), "Anzahl eingefuegte Stempel: 1");
    }
    EXPECT_EQ(Stored("ROC_1", "LastId"), "2"); // so that it isn't read again
}

TEST_F(WebClient, AfterAFailureTheSamePunchesAreRequestedAgain) {
    Choose(Client->gb_SIC);
    Type(Client->gb_SIC->fld_ApiKey, "secret");
    Answer = [](auto&) { return THttpServer::Reply(403, "no"); };
    EXPECT_THAT(OneCycle().toStdString(), HasSubstr("403: HTTP Unzureichende Benutzerrechte"));
    EXPECT_THAT(Service.Requests[0].Head.toStdString(), HasSubstr("apikey: secret\r\n"));

    Answer = [](auto&) { return QByteArray(); }; // no answer
    const auto usual = std::exchange(Client->RequestTimeout, std::chrono::seconds(2));
    EXPECT_THAT(OneCycle().toStdString(),
                HasSubstr("Verbindung zu SportIdent Center konnte nicht"));
    Client->RequestTimeout = usual;
    EXPECT_EQ(NewLines(Client).size(), 2);

    Answer = [](auto&) { return Ok("id,code\n5,31,11,1715508300500,x\n6,31,?,1715508300500,x\n"); };
    {
        const TFileCalls disk([](const TFileCall& call) {
            return call.FileName.starts_with("PunchLog") ? TFileCalls::Fail : TFileCalls::Pass;
        });
        EXPECT_THAT(OneCycle().toStdString(), HasSubstr("Nicht gespeichert"));
    }
    EXPECT_EQ(Stored("SICenter_1", "LastId"), "0");
    EXPECT_THAT(NextLines(Client, 1),
                testing::Contains("*** Zeitformat fehlerhaft 6,31,?,1715508300500,x"));

    EXPECT_EQ(OneCycle(), "Anzahl eingefuegte Stempel: 1");
    EXPECT_THAT(SentPunches(1), ElementsAre("11 31:0 10:05:00"));
    EXPECT_EQ(Paths.last(), "/api/rest/v1/public/events/123/punches?afterId=0");
    EXPECT_EQ(Stored("SICenter_1", "LastId"), "5");
    EXPECT_EQ(Client->gb_SIC->fld_LastId->text(), "5");
}

TEST_F(WebClient, AnEmptyAndAFailingDazeUnitDoNotAffectAnother) {
    const auto incidents = [](int card, const char* time) {
        return Ok(QString(R"({"Incidents":[{"TransponderNumber":%1,"PostCode":31,"MessageType":)"
                          R"("TagPassMessage","ServerTimeStamp":"2024-05-12T%2",)"
                          R"("IncidentTimeStamp":"%2.5"}]})")
                      .arg(card)
                      .arg(time)
                      .toUtf8());
    };
    QByteArray second = THttpServer::Reply(500, "down");
    Answer = [&](const QByteArray& path) {
        return path.contains("/A1?")   ? Ok("")
               : path.contains("/B2?") ? second
                                       : incidents(3, "10:05:00");
    };
    Choose(Client->gb_Daze);
    TDazeUnitList* const units = Client->gb_Daze->fld_DazeUnits;
    for (const char* id : {"A1", "B2", "C3", "D4"}) {
        ClickAt(units->viewport(), {5, units->viewport()->height() - 2}, Qt::RightButton);
        Press(Client, id);
        Picture(Client, "WebClientDaze");
        Click(units->miNewDazeUnitId);
    }
    ClickAt(units->viewport(), units->visualItemRect(units->item(3)).center(), Qt::RightButton);
    Click(units->miDeleteDazeUnitId);
    Type(Client->fld_AutoInterval, "0:01");
    Start();
    EXPECT_THAT(SentPunches(1), ElementsAre("3 31:0 10:05:00"));
    EXPECT_TRUE(Eventually([&] { return Paths.size() > 6; }));
    EXPECT_EQ(Paths[4], "/v1/incidents/B2?MinDate=2024-05-12%2010%3A00%3A00");
    EXPECT_THAT(NewLines(Client).value(0).toStdString(), testing::EndsWith("Server-Fehler (B2)"));

    second = incidents(2, "10:02:00");
    EXPECT_THAT(SentPunches(1), ElementsAre("2 31:0 10:02:00")); // without the third unit's
    EXPECT_TRUE(Eventually([&] { return Stored("Daze_1", "StartTime") == "10:05:00"; }));
    Stop();
    EXPECT_TRUE(Counts(Client, "2/0"));
}

TEST_F(WebClient, DoesNotStartWithInvalidSettings) {
    const auto refusal = [&] {
        Click(Client->btn_StartWeb);
        return Client->focusWidget()->objectName() + ": " + Mark(Client);
    };
    EXPECT_EQ(refusal(), "fld_ROCCompetitionId: Eingabe fehlt");
    Choose(Client->gb_SIC);
    EXPECT_EQ(Client->windowTitle(), "Online-Monitor Client Web - SportIdent Center");
    EXPECT_EQ(refusal(), "fld_SICApiKey: Eingabe fehlt");
    Type(Client->gb_SIC->fld_ApiKey, "secret");
    Type(Client->gb_SIC->fld_Request, "/punches");
    EXPECT_EQ(refusal(), "fld_SICRequest: Abfrage Formatfehler");
    Click(Client->gb_SIC->fld_Request->RightButton());
    AnswerNextBox("Nein");
    Click(Client->btn_StartWeb);
    Choose(Client->gb_Daze);
    EXPECT_EQ(refusal(), "fld_DazeUnits: Eingabe fehlt");
    Type(Client->fld_AutoInterval, "0:00");
    EXPECT_EQ(refusal(), "fld_AutoInterval: Eingabe fehlt");
    EXPECT_THAT(Paths, IsEmpty());
    EXPECT_EQ(Stored("ROC_1", "URL"), ""); // nothing was stored
}

TEST_F(WebClient, CanBeClosedWhileTheServiceIsSilent) {
    Choose(Client->gb_ROC);
    Answer = [](auto&) { return QByteArray(); };
    Start();
    ASSERT_TRUE(Eventually([&] { return !Paths.isEmpty(); }));
    EXPECT_FALSE(Client->btn_StopWeb->isEnabled());
    AnswerNextBox("Ja");
    EXPECT_TRUE(Client->Close());
}

TEST_F(WebClient, CanBeClosedIfARequestStartsDuringTheQuestion) {
    Choose(Client->gb_ROC);
    Type(Client->fld_AutoInterval, "0:01");
    Start();
    ASSERT_TRUE(Eventually([&] { return Client->btn_StopWeb->isEnabled(); }));
    InNextDialog([&](TZNForm* box) {
        WindowsDetail::Modals::Instance().IsPatient = true;
        Answer = [box](auto&) {
            box->SetModalResult(mrYes);
            return QByteArray();
        };
    });
    const QPointer<QWidget> window = Client;
    EXPECT_TRUE(Client->Close());
    Settle();
    EXPECT_TRUE(window.isNull());
}

} // namespace
