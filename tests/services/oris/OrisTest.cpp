#include "services/oris/OLOrisCfg.h"
#include "services/oris/OLOrisClubAssign.h"
#include "services/oris/OLOrisWKAssign.h"
#include "services/oris/OMXMLEventlist.h"
#include "services/oris/OrisDownloads.h"
#include "support/archive/Archive.h"
#include "support/imports/Reader.h"
#include "support/services/AssignRows.h"
#include "support/services/ServiceTest.h"

using Dialogs::Marked;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

QByteArray Event(const QByteArray& id, const QByteArray& name, const QByteArray& date,
                 const QByteArray& sport = "2") {
    return "<Event_" + id + "><ID>" + id + "</ID><Name>" + name + "</Name><Date>" + date +
           "</Date><Org1><ID>205</ID><Name>Brno</Name></Org1><Sport><ID>" + sport +
           "</ID><NameCZ>OB</NameCZ></Sport><Discipline><ID>5</ID><NameCZ>Štafety</NameCZ>"
           "</Discipline></Event_" +
           id + '>';
}

QByteArray EventList(const QByteArray& events) {
    return "<ORIS><Method>getEventList</Method><Format>xml</Format><Status>OK</Status><Data>" +
           events + "</Data></ORIS>";
}

using OrisReader = ReaderTest;

class Oris : public ServiceTest {
protected:
    using TCfg = TOLOrisCfgForm;
    static constexpr auto AllEventsPath = "/api/?format=xml&method=getEventList&all=1";

    Oris() {
        Server.Answer("/ExportIOF30?agenda=clubs&officialonly=false",
                      IOFList("OrganisationList",
                              Organisation(7, "Praha", "PGP") + Organisation(205, "Brno", "ABM") +
                                  Organisation(8, "Wien") + Organisation(9, "Linz", "0001"),
                              "ORIS"));
    }

    static void AnyDay(TCfg* form) {
        TypeInto(form, "fld_AnfDatum", "");
        TypeInto(form, "fld_EndeDatum", "");
    }
    static void FindEvent(TCfg* form, const std::function<void(TOLOrisWKAssignForm*)>& use) {
        Dialogs::Use<TOLOrisWKAssignForm>(use);
        Click(FindPart(form, "btn_Oris"));
    }
    QStringList Stored() const {
        return Records("OrisCfg",
                       {"IdNr", "WKBez", "SportIdNr", "OrisOrganisationId", "OrisClubShort"});
    }

    TOMWKDaten Link{WK.Verz()};
};

} // namespace

TEST(OrisTexts, DatesAndCodes) {
    EXPECT_EQ(OrisStrToDate(" 2024-3-5 "), QDate(2024, 3, 5));
    for (const char* text : {"2024-03", "abc", "2024-13-01", "2024-x-1", ""}) {
        EXPECT_FALSE(OrisStrToDate(text).isValid()) << text;
    }
    for (const char* code : {"ABM", "zz", ":1", "Žam"}) EXPECT_TRUE(IsCsosCode(code)) << code;
    for (const char* code : {"", "123", "9AB"}) EXPECT_FALSE(IsCsosCode(code)) << code;
}

TEST_F(OrisReader, Events) {
    const auto lines = [&](const QByteArray& document) {
        TXMLImportOrisEvents reader(folder.path());
        return Scan(reader, document);
    };
    const QByteArray list = EventList(Event("1", "A; B", "2024-05-01") +
                                      Event("2", "C", "").replace("Event_", "event_"));
    EXPECT_THAT(lines(list), ElementsAre("1;\"A; B\";2024-05-01;;Štafety;OB;2;"));
    EXPECT_THAT(lines(EventList("")), IsEmpty());
    for (const char* part : {"ORIS", "getEventList", "xml", "OK"}) {
        EXPECT_THAT(lines(QByteArray(list).replace(part, "other")), ElementsAre(Refused)) << part;
    }
}

TEST_F(Oris, LinksAnEventAfterSelectingTheClub) {
    Server.Answer(AllEventsPath + QByteArray("&club=205"),
                  EventList(Event("2", "B", "2024-05-02") + Event("3", "C; D", "2024-05-03", "x") +
                            Event("1", "A", "2024-05-01")));
    InDialog<TCfg>([this](TCfg* form) {
        Click(FindPart(form, "btn_Oris"));
        EXPECT_EQ(Marked(form), "Eingabe fehlt");
        EXPECT_TRUE(Server.Requests.empty());
        Dialogs::Use<TOLOrisClubAssignForm>([](auto* list) {
            EXPECT_THAT(Rows(list), ElementsAre("205|Brno|ABM", "7|Praha|PGP"));
            auto& column = list->tvListe->Column("Ort");
            const int width = column.Width();
            column.SetWidth(width / 2);
            Click(list->miView);
            EXPECT_EQ(column.Width(), width);
            Click(list->btn_OK);
        });
        Click(FindPart(form, "btn_OrisClub"));
    });
    EXPECT_THAT(Stored(), ElementsAre("||0|205|ABM")); // even after Cancel

    Link.CreateOrReplaceCfgDB(); // as in a new competition
    InDialog<TCfg>([](TCfg* form) {
        EXPECT_EQ(form->fld_OrisClub->text(), "Brno");
        AnyDay(form);
        FindEvent(form, [](auto* list) {
            EXPECT_THAT(Rows(list),
                        ElementsAre("1|A|01.05.2024|Štafety|OB", "2|B|02.05.2024|Štafety|OB",
                                    "3|C; D|03.05.2024|Štafety|OB"));
            Click(list->btn_OK);
        });
        Click(form->btn_OK);
    });
    EXPECT_THAT(Stored(), ElementsAre("3|C; D|1|205|ABM"));
}

TEST_F(Oris, AnEventWithoutADateCannotBeLinked) {
    Server.Answer(AllEventsPath, EventList(Event("1", "A", "soon")));
    InDialog<TCfg>([this](TCfg* form) {
        AnyDay(form);
        Click(form->fld_ShowAll);
        FindEvent(form, [](auto* list) { Click(list->btn_OK); });
        EXPECT_EQ(TextOf(form, "fld_OrisNzDatum"), "");
        Click(form->btn_OK);
        EXPECT_EQ(Marked(form), "Bitte ordnen Sie den richtigen Wettkampf aus ORIS zu!");

        Server.Answer(AllEventsPath, "<ORIS><Status>Invalid method</Status></ORIS>");
        ShownBoxes();
        AnswerNextBox("OK");
        Click(FindPart(form, "btn_Oris"));
        EXPECT_THAT(ShownBoxes(), ElementsAre("Fehlerhafte oder falsche XML-Datei"));
        EXPECT_EQ(TextOf(form, "fld_OrisWKBez"), "A");
    });
    EXPECT_FALSE(Link.IsLinked());
}

TEST_F(Oris, ForeignersAreCountedAndSkipped) {
    const Archive archiv(WK);
    ASSERT_TRUE(
        (Download<TOLOrisDownloadArchivClubsForm, TOLRptOrisDownloadArchivClubsForm>(83240001)));
    EXPECT_EQ(archiv.Stored("ArClub", "ClubNr;Ort"), "7 Praha, 205 Brno");
    EXPECT_THAT(Protokoll(), Contains("Auslaendische Vereine (nicht importiert)|2||"));

    Server.Answer("/ExportIOF30?agenda=registration&sport=-1",
                  IOFList("CompetitorList",
                          Competitor("12345", "Huber") + Competitor("ABM7301", "Novak"), "ORIS"));
    ASSERT_TRUE(
        (Download<TOLOrisDownloadArchivTeilnForm, TOLRptOrisDownloadArchivTeilnForm>(83250001)));
    EXPECT_EQ(archiv.Stored("ArTeiln", "DBIdNr;Name"), "ABM7301 Novak");
    EXPECT_THAT(Protokoll(), Contains("Auslaendische Vereine (nicht importiert)|1||"));
    EXPECT_THAT(Reasons(), ElementsAre("Club-Nr. geaendert"));

    // A list with foreigners only must not empty the archive.
    Server.Answer("/ExportIOF30?agenda=clubs&officialonly=false",
                  IOFList("OrganisationList", Organisation(9, "Linz", "0001"), "ORIS"));
    Server.Answer("/ExportIOF30?agenda=registration&sport=-1",
                  IOFList("CompetitorList", Competitor("12345", "Huber"), "ORIS"));
    ASSERT_TRUE(
        (Download<TOLOrisDownloadArchivClubsForm, TOLRptOrisDownloadArchivClubsForm>(83240001)));
    ASSERT_TRUE(
        (Download<TOLOrisDownloadArchivTeilnForm, TOLRptOrisDownloadArchivTeilnForm>(83250001)));
    EXPECT_EQ(archiv.Stored("ArClub", "ClubNr;Ort"), "7 Praha, 205 Brno, 90001 Altdorf");
    EXPECT_EQ(archiv.Stored("ArTeiln", "DBIdNr;Name"), "ABM7301 Novak");
}
