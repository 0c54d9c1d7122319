#include "data/competition/LogVerzWKs.h"
#include "engine/session/LockManager.h"
#include "platform/files/IniFile.h"
#include "services/oresults/QVRptOResultsUploadPunches.h"
#include "support/online/FreePort.h"
#include "support/online/Peer.h"
#include "support/services/UploadTest.h"

#include <QJsonDocument>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;
using testing::UnorderedElementsAre;

static constexpr auto Path = "/punches/external";
static constexpr int FivePastTen = 605 * Zeit::Minute;

TEST(PunchJson, HasItsKeysInOrder) {
    EXPECT_EQ(
        PunchJson("a\"%2", {"PC", 2, 31, 500123, -1, FivePastTen}, SSMMSS, {{2024, 6, 1}, {10, 5}}),
        R"({"api_key":"a\"%2","records":[{"code":31,"card":500123,)"
        R"("time":"2024-06-01T10:05:00.000","punch_type":2}]})");
}

TEST(PunchJson, TimeAndType) {
    const struct {
        int opTyp, CodeZeit;
        QTime Arrival;
        const char* Sent;
    } cases[]{
        {0, FivePastTen + 59, {10, 5}, R"(06-01T10:05:00.000","punch_type":0)"},
        {9, FivePastTen + 59, {10, 5}, R"(06-01T10:05:00.500","punch_type":9)"},
        {255, FivePastTen, {10, 5}, R"(06-01T10:05:00.000","punch_type":9)"},
        {0, Zeit::Keine, {23, 0}, "06-01T00:00:00.000"},
        {0, Zeit::Tag - Zeit::Sekunde, {0, 0, 1}, "05-31T23:59:59.000"},
        {0, FivePastTen, {9, 0}, "06-01T10:05:00.000"},  // the station's clock is fast
        {0, FivePastTen, {23, 0}, "06-01T10:05:00.000"}, // sent again in the evening
    };
    for (const auto& c : cases) {
        const TOnlineStempelRec punch{.opTyp = c.opTyp, .CodeZeit = c.CodeZeit};
        EXPECT_THAT(PunchJson("", punch, SSMMSSZ, {{2024, 6, 1}, c.Arrival}).toStdString(),
                    HasSubstr(c.Sent));
    }
}

class Punches : public UploadTest {
protected:
    Punches() {
        WK.Set("TeilnSt", RaceRunner(WK, "Bern2"), {{"ChipNr", 22}});
        Server.Answer(Path, "");
        IniFile ini(IniName(83560001));
        ini.WriteInteger("Receiver", "Port", Port);
        ini.Save();
        form = Show<TQVRptOResultsUploadPunchesForm>();
    }

    static QByteArray Record(int chipNr) {
        return TOnlineStempelRecExt{"PC", 0, 31, chipNr, 2, 2, FivePastTen}.ToBytes();
    }
    // Waits for `count` lines and returns these columns of all lines.
    QStringList Lines(int count, const QList<int>& felder) const {
        const TZNReportWriter& report = form->ReportWriter;
        const auto isPunch = [](const TReportZeile& zeile) { return zeile.zTyp == ztListe + 1; };
        Eventually([&] { return std::ranges::count_if(report.ZeilenListe, isPunch) >= count; });
        QStringList lines;
        for (const TReportZeile& zeile : report.ZeilenListe) {
            if (!isPunch(zeile)) continue;
            QStringList texts;
            for (const int feld : felder)
                texts += report.GetRptColumnText(1, zeile.Zeilentext, feld);
            lines += texts.join("|").replace("| ", "|");
        }
        return lines;
    }
    std::vector<int> SentCards() const {
        std::vector<int> cards;
        for (const auto& request : Server.Requests) {
            cards.push_back(QJsonDocument::fromJson(request.Body)["records"][0]["card"].toInt());
        }
        return cards;
    }

    const int Port = FreePort();
    TQVRptOResultsUploadPunchesForm* form;
};

TEST_F(Punches, EachRecordIsSentAndLogged) {
    WK.Add("TeilnSt", {{"StIdNr", 999}, {"LNr", 1}, {"ChipNr", 24}});
    QByteArray longName = Record(23);
    longName.replace(0, 21, '\xFF' + QByteArray(20, 'N'));
    TTestPeer peer(Port);
    peer.Write(Record(22) + longName + Record(24));
    EXPECT_THAT(Lines(3, {Feld::ChipNr, Feld::Stempel, Feld::Posten, Feld::Name, Feld::Staffel,
                          Feld::KatKurz, Feld::LNr, Feld::Text}),
                UnorderedElementsAre("22|10:05:00|31|Bern2|Bern|H21|2|",
                                     "23|10:05:00|31|Chip nicht gefunden||||",
                                     "24|10:05:00|31||???|||"));
    EXPECT_EQ(Lines(3, {Feld::Lesezeit}).filter(QRegularExpression("^N{20} ")).size(), 1);
    EXPECT_THAT(SentCards(), UnorderedElementsAre(22, 23, 24));
    EXPECT_THAT(Body(), StartsWith(R"({"api_key":"key-7",)"));
    EXPECT_EQ(Server.Header("Content-Type"), "application/json;charset=UTF-8");
    EXPECT_THAT(LogFiles("*"), ElementsAre(LogVerzWKsFile));
}

TEST_F(Punches, AnIncompleteRecordClosesOnlyItsConnection) {
    TTestPeer broken(Port), sound(Port);
    broken.Write(Record(21).left(18));
    EXPECT_TRUE(Eventually([&] { return !broken.IsConnected(); }));
    sound.Write(Record(22));
    EXPECT_THAT(Lines(1, {Feld::ChipNr}), ElementsAre("22"));
}

TEST_F(Punches, AFailureIsLoggedAndTheNextPunchIsSent) {
    TTestPeer peer(Port);
    int count = 0;
    const auto nextLine = [&] {
        peer.Write(Record(22));
        ++count;
        return Lines(count, {Feld::Text}).value(count - 1, "no line");
    };
    Server.Answer(Path, "", 403);
    EXPECT_EQ(nextLine(), "Der Api-Key ist auf Quendoria nicht bekannt!");
    Server.Answer(Path, "");
    kartei::TKarteiDatabaseLockManager otherPC{GetDefaultEngine().Handle(),
                                               WK.Verz().toStdString() + '/', false, ""};
    otherPC.TransWriteLockDatabase();
    EXPECT_EQ(nextLine(), "");
    otherPC.TransWriteUnlockDatabase();
    EXPECT_EQ(Server.Requests.size(), 2);

    SetServiceHostsForTests([](const QString&) { return QString(); });
    EXPECT_EQ(nextLine(), "HTTP Keine Verbindung");
    EXPECT_EQ(Lines(3, {Feld::Name}).last(), "Bern2");
}

TEST_F(Punches, WaitInOrderWhileTheServiceIsUnavailable) {
    form->Sender.RetryInterval = std::chrono::milliseconds(200);
    Server.Answer(Path, "", 500);
    TTestPeer peer(Port);
    peer.Write(Record(21) + Record(22) + Record(23));
    ASSERT_TRUE(Eventually([&] { return Server.Requests.size() >= 5; }));
    EXPECT_TRUE(form->stf_Hint->Caption().endsWith(" 3"));
    const auto failed = Server.Requests.size();
    Server.Answer(Path, "");
    EXPECT_THAT(Lines(3, {Feld::ChipNr, Feld::Text}), UnorderedElementsAre("21|", "22|", "23|"));
    EXPECT_GE(Server.Requests.size(), failed + 3);
    EXPECT_EQ(form->stf_Hint->Caption(), "");
}

// The service accepts the first punches and then fails, since 500 TLS connections would take
// minutes.
TEST_F(Punches, FiveHundredPunchesWaitTheirTurn) {
    constexpr int Count = 500, AtOnce = TPunchSender::MaxAtOnce, Taken = 4 * AtOnce;
    Server.HoldsReplies = true;
    QByteArray records;
    for (int i = 0; i < Count; ++i) records += Record(1000 + i);
    TTestPeer(Port).Write(records);

    for (int sent = AtOnce; sent <= Taken; sent += AtOnce) {
        ASSERT_TRUE(Eventually([&] { return std::ssize(Server.Requests) >= sent; }));
        ASSERT_EQ(std::ranges::max(SentCards()), 1000 + sent - 1);
        if (sent == AtOnce) { // the window stays responsive
            ASSERT_TRUE(Eventually([&] { return form->stf_Hint->Caption().endsWith("500"); }));
            AnswerNextBox("Nein");
            Click(form->btn_CloseForm);
            EXPECT_THAT(
                ShownBoxes(),
                ElementsAre("Wollen Sie wirklich das Fenster schliessen?\nNicht gesendet: 500"));
        }
        if (sent == Taken) Server.close();
        Server.SendHeldReplies();
    }
    QStringList lines = Lines(Taken, {Feld::ChipNr, Feld::Text});
    EXPECT_EQ(lines.removeDuplicates(), 0);
    EXPECT_EQ(lines.filter(QRegularExpression(R"(\|$)")).size(), Taken);
    EXPECT_TRUE(form->stf_Hint->Caption().endsWith(QString::number(Count - Taken)));
}

TEST_F(Punches, ThePortIsAvailableAfterACrash) {
    const int port = FreePort();
    TypeInto(form, "fld_Port", QString::number(port));
    Click(form->gb_Listener->btn_Connect);
    EXPECT_EQ(IniFile(IniName(83560001)).ReadInteger("Receiver", "Port", 0), port);
}

TEST_F(Punches, ClosingDiscardsWaitingPunchesAndReleasesThePort) {
    Server.HoldsReplies = true;
    TTestPeer peer(Port);
    peer.Write(Record(22).repeated(20));
    ASSERT_TRUE(Eventually([&] { return !Server.Requests.empty(); }));
    AnswerNextBox("Ja");
    EXPECT_TRUE(form->Close());
    Server.SendHeldReplies();
    Settle();
    EXPECT_FALSE(window);
    ShownBoxes();

    QTcpServer other;
    ASSERT_TRUE(other.listen(QHostAddress::Any, Port));
    AnswerNextBox("Enter");
    form = Show<TQVRptOResultsUploadPunchesForm>();
    EXPECT_THAT(ShownBoxes().join('|').toStdString(),
                StartsWith("Online-Transfer konnte nicht gestartet werden."));
}
