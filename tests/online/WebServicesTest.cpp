#include "base/Errors.h"
#include "online/web/IPClientDaze.h"
#include "online/web/IPClientROC.h"
#include "online/web/IPClientSIC.h"
#include "online/web/NoPunchClock.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "support/framework/Print.h"

#include <QTemporaryDir>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

QDateTime At(const QString& time, int day = 18) {
    return ZonelessDateTime(QDate(2024, 5, day), ParseWebTime(time));
}

TWebCfg CfgOf(const TWebService& service, const QStringList& units = {}) {
    TWebCfg cfg{.URL = "host", .Request = service.UsualRequest, .Id = 123, .LastId = 4711};
    cfg.Start = At("9:05:00");
    for (const QString& id : units) cfg.DazeUnits.push_back({id, cfg.Start, cfg.Start});
    return cfg;
}

// Returns code, card, day and time: "31 7 18. 9:07:12".
QStringList Punches(const TWebAnswer& answer) {
    QStringList punches;
    for (const TWebPunch& punch : answer.Punches) {
        punches += QString("%1 %2 ").arg(punch.CodeNr).arg(punch.ChipNr) +
                   punch.Zeit.toString("d. H:mm:ss");
    }
    return punches;
}

TEST(WebServices, Paths) {
    EXPECT_EQ(ROCService.GetPunches(CfgOf(ROCService), 0).Path,
              "/getpunches.php?unitId=123&lastId=4711&date=2024-05-18&time=9%3A05%3A00");
    TWebCfg center = CfgOf(SICService);
    center.Request = "/a/<#EventId>/<#eventid>";
    EXPECT_EQ(SICService.GetPunches(center, 0).Path, "/a/123/123?afterId=4711");
    EXPECT_EQ(DazeService.GetPunches(CfgOf(DazeService, {"A1", "B/2?x"}), 1).Path,
              "/v1/incidents/B%2F2%3Fx?MinDate=2024-05-18%209%3A05%3A00");
}

TEST(WebServices, ROCAnswer) {
    const QString text = "id;code;card;time\r\n"
                         "4700;31;1;2024-05-18 09:06:00\r\n"
                         "4711;31;2;2024-05-18 09:08:00\r\n"
                         "4712;31;3;2024-05-17 09:06:00\r\n"
                         "4713;3x;4;2024-05-18 09:06:00\r\n"
                         "4714;31;5;2024-13-01 10:00:00\r\n"
                         "4715;31;6;2024-05-18 24:00:00\r\n\r\n"
                         "4717;33;8;2024-05-19 00:01:00\r\n"
                         "4716;\"32\"; 7 ;2024-05-18 09:07:12\r\n";
    TWebCfg cfg = CfgOf(ROCService);
    const TWebAnswer answer = ROCService.ReadPunches(text, cfg, 0);
    EXPECT_THAT(Punches(answer), ElementsAre("32 7 18. 9:07:12"));
    EXPECT_EQ(answer.Unreadable.size(), 4);
    EXPECT_EQ(cfg.LastId, 4716);

    // A wrong date or a late punch doesn't hide other punches.
    cfg.ThisDayOnly = false;
    EXPECT_THAT(Punches(ROCService.ReadPunches(text, cfg, 0)), ElementsAre("33 8 19. 0:01:00"));
    EXPECT_THAT(Punches(ROCService.ReadPunches("4718;31;9;2024-05-18 09:06:00", cfg, 0)),
                ElementsAre("31 9 18. 9:06:00"));
    EXPECT_EQ(cfg.LastId, 4718);
    EXPECT_EQ(cfg.Start, At("9:05:00"));
}

TEST(WebServices, SICAnswer) {
    const auto line = [](int id, const QString& card, const QDateTime& time) {
        return QString("%1,31,%2,%3,x\n").arg(id).arg(card).arg(time.toMSecsSinceEpoch() + 500);
    };
    const QString head = "id,code,card,time,mode\n";
    const QString text = head + line(4711, "1", At("9:06:00")) + line(4712, "2", At("9:04:59")) +
                         line(4713, "x", At("9:06:00")) + "4714,31,4,-1500\n4715,31,5,999\n" +
                         "4716,31,6,9223372036854775807\n" + line(4718, "8", At("0:01:00", 19)) +
                         line(4717, "7", At("9:07:12"));
    TWebCfg cfg = CfgOf(SICService);
    const TWebAnswer answer = SICService.ReadPunches(text, cfg, 0);
    EXPECT_THAT(Punches(answer), ElementsAre("31 7 18. 9:07:12"));
    EXPECT_EQ(answer.Unreadable.size(), 3);
    EXPECT_EQ(cfg.LastId, 4717);

    // The punch reaches the service late.
    EXPECT_THAT(Punches(SICService.ReadPunches(head + line(4719, "9", At("9:05:00")), cfg, 0)),
                ElementsAre("31 9 18. 9:05:00"));
    EXPECT_EQ(cfg.Start, At("9:05:00"));
}

TEST(WebServices, AnUnexpectedPageIsRejected) {
    for (const TWebService* service : {&ROCService, &SICService}) {
        TWebCfg cfg = CfgOf(*service);
        for (const char* page : {"\n<html><p>Willkommen, bitte anmelden; danke</p></html>",
                                 R"({"error":"a,b;c"})", "Bitte anmelden"}) {
            EXPECT_THROW(service->ReadPunches(page, cfg, 0), EError) << page;
        }
        EXPECT_THAT(Punches(service->ReadPunches("", cfg, 0)), IsEmpty());
    }
}

// --- Daze ---

QString Incident(const QString& card, const QString& server, const QString& own = "10:04:58.123") {
    return QString(R"({"transponderNumber":%1,"PostCode":31,"MessageType":"tagpassmessage",)"
                   R"("ServerTimeStamp":"2024-05-%2","IncidentTimeStamp":"%3"})")
        .arg(card, server, own);
}

QString Incidents(const QStringList& incidents) {
    return R"({"Incidents":[)" + incidents.join(',') + "]}";
}

TEST(WebServices, DazeAnswer) {
    const QString text =
        Incidents({R"({"MessageType":"StatusMessage"})", "7", Incident("1", "18T09:04:59"),
                   Incident("2", "18T09:05:00"), Incident("3", "18T10:05:00.5"),
                   Incident("4", "18T10:05:00", "10:04:58"), Incident("\"x\"", "18T10:05:00"),
                   Incident("5", "32T10:05:00"), Incident("1234567", "18T10:05:00"),
                   Incident("7", "19T00:00:03")});
    TWebCfg cfg = CfgOf(DazeService, {"A1"});
    const TWebAnswer answer = DazeService.ReadPunches(text, cfg, 0);
    EXPECT_THAT(Punches(answer), ElementsAre("31 2 18. 10:04:58", "31 1234567 18. 10:04:58"));
    EXPECT_THAT(answer.Unreadable,
                ElementsAre("(A1) 2024-05-18T10:05:00.5", "(A1) 10:04:58",
                            "(A1) 0 31 x 10:04:58.123", "(A1) 2024-05-32T10:05:00"));
    DazeAdvanceStart(cfg);
    EXPECT_EQ(cfg.Start, At("10:05:00"));
    EXPECT_THAT(Punches(DazeService.ReadPunches(text, cfg, 0)), IsEmpty());
    for (const char* other : {"[]", "{}", "<html>", R"({"Incidents":[)"}) {
        EXPECT_THROW(DazeService.ReadPunches(other, cfg, 0), EError) << other;
    }
}

TEST(WebServices, ADazePunchKeepsItsDayAtMidnight) {
    const QString text = Incidents({Incident("1", "18T23:59:59", "23:59:58.1"),
                                    Incident("2", "19T00:00:03", "23:59:59.1"),
                                    Incident("3", "19T00:00:04", "00:00:02.1")});
    TWebCfg cfg = CfgOf(DazeService, {"A1"});
    cfg.ThisDayOnly = false;
    EXPECT_THAT(Punches(DazeService.ReadPunches(text, cfg, 0)),
                ElementsAre("31 1 18. 23:59:58", "31 2 18. 23:59:59", "31 3 19. 0:00:02"));
}

TEST(WebServices, DazeUnitsStartFromACommonTime) {
    // Each text stands for a round of requests. It contains the time of the newest punch from unit
    // 1 and from unit 2. "-" means no punch, "!" a failed request.
    const struct {
        QStringList Cycles;
        const char* Start;
    } rows[]{
        {{"- -"}, "9:05:00"},
        {{"10:05 -"}, "10:05:00"},
        {{"10:05 10:03"}, "10:03:00"},
        {{"10:05 10:03", "10:05 10:03"}, "10:05:00"},
        {{"10:05 !"}, "9:05:00"},
        {{"10:05 !", "10:05 10:01"}, "10:01:00"},
        {{"10:05 10:03", "10:09 !"}, "10:03:00"},
        {{"- 10:05"}, "9:05:00"}, // unit 1 may have got one between the two requests
        {{"- 10:05", "- 10:05"}, "10:05:00"},
    };
    for (const auto& row : rows) {
        TWebCfg cfg = CfgOf(DazeService, {"A1", "B2"});
        for (const QString& cycle : row.Cycles) {
            for (int unit = 0; unit < 2; ++unit) {
                const QString newest = cycle.split(' ')[unit];
                const QString text = Incidents({Incident("1", "18T" + newest + ":00")});
                if (newest != "!") DazeService.ReadPunches(newest == "-" ? "" : text, cfg, unit);
            }
            DazeAdvanceStart(cfg);
        }
        EXPECT_EQ(FormatWebTime(cfg.Start.time()), row.Start) << qPrintable(row.Cycles.join(", "));
    }
}

// --- Settings ---

TEST(WebServices, SettingsAreRestoredAndTheKeyIsEncrypted) {
    const QTemporaryDir folder;
    IniFile ini(folder.filePath("SpClientIP.ini"));
    ini.WriteString("SICenter_1", "ApiKey", "ABCD1234"); // not encrypted
    ini.WriteString("SICenter_1", "StartDate", "2000-01-01");
    ini.WriteString("SICenter_1", "StartTime", "0:00:00");
    TWebCfg center = SICService.ReadCfg(ini, At("10:00:00"));
    EXPECT_EQ(center.ApiKey, "ABCD1234");
    EXPECT_EQ(center.Start, At("0:00:00"));
    EXPECT_EQ(center.URL, "center-origin.sportident.com");
    center.LastId = 17;
    SICService.WriteCfg(ini, center);

    DazeService.WriteCfg(ini, CfgOf(DazeService, QStringList(31, "X")));
    EXPECT_EQ(DazeService.ReadCfg(ini, {}).DazeUnits.size(), 31);
    DazeService.WriteCfg(ini, CfgOf(DazeService, {"A1", "B2"}));
    ini.Save();

    EXPECT_FALSE(ReadWholeFile(ini.FileName()).contains("ABCD1234"));
    const IniFile again(ini.FileName());
    EXPECT_EQ(SICService.ReadCfg(again, {}), center);
    EXPECT_EQ(DazeService.ReadCfg(again, {}).DazeUnits, CfgOf(DazeService, {"A1", "B2"}).DazeUnits);
    EXPECT_EQ(again.ReadString("Daze_1", "StartTime"), "9:05:00");
}

TEST(WebServices, SilenceIsReportedEveryQuarterOfAnHour) {
    TNoPunchClock clock;
    QList<int> minutes;
    for (int minute = 0; minute <= 70; minute += 5) {
        if (minute == 45) clock.Clear();
        if (clock.RegisterSilence(At("10:00:00").addSecs(minute * 60))) minutes += minute;
    }
    EXPECT_THAT(minutes, ElementsAre(20, 40, 65));
}

} // namespace
