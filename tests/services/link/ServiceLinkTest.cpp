// The common part of all links, tested with Eventor and ORIS.
#include "base/Abort.h"
#include "data/backup/BackupFile.h"
#include "data/backup/OLWKSichern.h"
#include "data/competition/WKFolders.h"
#include "services/eventor/EMWKDaten.h"
#include "services/olevents/olEventsWKDaten.h"
#include "services/oresults/OResultsWKDaten.h"
#include "services/oris/OMWKDaten.h"
#include "support/services/ServiceTest.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

class Link : public ServiceTest {
protected:
    // Creates a table of an earlier version, which had fewer fields.
    void MakeOldTable(const QString& name, const QString& version) {
        CreateOrReplaceLayoutTable(WK.Verz(), name,
                                   {{{"IdNr", ftInteger},
                                     {"WKDBVersion", ftString, 10},
                                     {"WKBez", ftString, 60},
                                     {"RaceIdNr1", ftInteger}},
                                    {}});
        TKarteiTable table = WK.Table(name);
        table.Open();
        table.Append();
        const QVariantList values{4711, version, "Pokal", 12};
        for (int i = 0; i < values.size(); ++i) table.Fields(i).SetValue(values[i]);
        table.Post();
    }
    QStringList LogFiles() const {
        return QDir(GetLogVerzName(WK.Verz())).entryList({"Ev_*"}, QDir::Files);
    }
};

} // namespace

TEST_F(Link, HasDefaultsAndWritesNothingWithoutATable) {
    TEMWKDaten link(WK.Verz());
    EXPECT_FALSE(link.IsLinked());
    EXPECT_EQ(link.EvInstallId, eviSWE);
    EXPECT_EQ(link.EvNullZeit, Zeit::Keine);
    link.EvIdNr = 5;
    link.WriteCfgOrRestoreDefaults();
    EXPECT_FALSE(link.HasCfgTable());
    EXPECT_EQ(link.EvIdNr, -1);
}

TEST_F(Link, NewTablesAreReadAsTheyWereWritten) {
    TOMWKDaten(WK.Verz()).CreateOrReplaceCfgDB();
    EXPECT_THAT(Records("OrisCfg"), ElementsAre("|V120AA||||||360000001|3|||||||||"));
    TEMWKDaten link(WK.Verz());
    link.CreateOrReplaceCfgDB();
    EXPECT_THAT(Records("EventorCfg"), ElementsAre("|V120AA|1||||360000001|3|||false||||||"));

    static_cast<TEventorEvent&>(link) = {
        7, "Pokal", "Staffel", {2024, 5, 1}, 0, {1, 2, -1, -1, -1, 6}};
    link.EvInstallId = eviAUS;
    link.UseTestEventor = true;
    link.WriteCfgOrRestoreDefaults();
    const TEMWKDaten again(WK.Verz());
    EXPECT_TRUE(again.IsLinked() && again.IsTestServer());
    EXPECT_EQ(again.EvInstallId, eviAUS);
    EXPECT_EQ(again.EvNzDatum, QDate(2024, 5, 1));
    EXPECT_EQ(again.EvNullZeit, 0);
    EXPECT_EQ(again.EvOrganisationId, -1);
    EXPECT_THAT(again.EvRaceIdNr, ElementsAre(1, 2, -1, -1, -1, 6));

    WK.Set("EventorCfg", 7, {{"EvInstallId", 9}});
    EXPECT_EQ(TEMWKDaten(WK.Verz()).EvInstallId, eviSWE);
}

TEST_F(Link, BackupsDetectWhetherTheyContainAKey) {
    TOResWKDaten results(WK.Verz());
    EXPECT_FALSE(HasServiceKey(WK.Verz()));
    results.CreateOrReplaceCfgDB(); // as opening the settings does
    EXPECT_FALSE(HasServiceKey(WK.Verz()));
    results.OResWKApiKey = "key";
    results.WriteCfgOrRestoreDefaults();
    EXPECT_TRUE(HasServiceKey(WK.Verz()));

    results.CreateOrReplaceCfgDB();
    TolEvWKDaten events(WK.Verz());
    events.CreateOrReplaceCfgDB();
    events.olEvWKToken = "token";
    events.WriteCfgOrRestoreDefaults();
    EXPECT_TRUE(HasServiceKey(WK.Verz()));

    const TFormPtr dialog(CreateForm<TOLWKSichernForm>(&Main));
    dialog->show();
    Picture(dialog.get(), "Sichern");
    EXPECT_TRUE(dialog->lbl_Schluessel->isVisible());
}

TEST_F(Link, TheEventIsKeptWhenTheVersionChanges) {
    const struct {
        const char* Table;
        const char* Version;
        int Fields;
    } rows[]{
        {"EventorCfg", "V110AA", 17}, {"EventorCfg", "V110AD", 4}, {"EventorCfg", "V100", 4},
        {"OrisCfg", "V110AD", 18},    {"OrisCfg", "V110AB", 4},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(std::string(row.Table) + row.Version);
        MakeOldTable(row.Table, row.Version);
        ReplaceFile(WK.Verz() + "/Kat.IBK", "left over");
        if (row.Table[0] == 'E') {
            const TEMWKDaten link(WK.Verz());
            EXPECT_EQ(link.EvWKBez, "Pokal");
            EXPECT_THAT(link.EvRaceIdNr, ElementsAre(12, -1, -1, -1, -1, -1));
        } else {
            EXPECT_EQ(TOMWKDaten(WK.Verz()).OrisIdNr, 4711);
        }
        EXPECT_THAT(Records(row.Table, {"IdNr", "WKDBVersion", "WKBez"}),
                    ElementsAre("4711|V120AA|Pokal"));
        EXPECT_EQ(Records(row.Table).at(0).count('|') + 1, row.Fields);
        EXPECT_FALSE(QFile::exists(WK.Verz() + "/Kat.IBK"));
    }
}

TEST_F(Link, AFailedConversionWritesNothing) {
    MakeOldTable("EventorCfg", "V110AA");
    TKarteiTable other = WK.Table("EventorCfg");
    other.Open();
    AnswerNextBox("OK");
    EXPECT_THROW(TEMWKDaten{WK.Verz()}, EAbort);
    EXPECT_THAT(Records("EventorCfg"), ElementsAre("4711|V110AA|Pokal|12"));
    AnswerNextBox("OK");
    EXPECT_THROW(EMWKDatenOrAbort(), EAbort);
}

TEST_F(Link, ChangesOfAnotherPCAreKept) {
    TOMWKDaten(WK.Verz()).CreateOrReplaceCfgDB();
    TOMWKDaten here(WK.Verz()), there(WK.Verz());
    there.OrisIdNr = 9;
    there.WriteCfgOrRestoreDefaults();
    here.WriteCfgOrRestoreDefaults();
    EXPECT_THAT(Records("OrisCfg", {"IdNr"}), ElementsAre("9"));
}

TEST_F(Link, AllRequestsHaveTheRightPathsAndLogins) {
    AppCfg().EvUsername[eviSWE] = "kim";
    AppCfg().EvPassword[eviSWE] = "geheim";
    TEMWKDaten ev(WK.Verz());
    ev.EvIdNr = 12345;
    ev.EvOrganisationId = 45;
    TOMWKDaten oris(WK.Verz());
    oris.OrisIdNr = 4711;
    oris.OrisOrganisationId = 205;
    oris.OrisSportIdNr = 2;
    const TDateRange march{{2024, 3, 1}, {2024, 3, 31}}, until{{}, march.To};
    const QByteArray entries =
        "/api/export/entries?eventId=12345&includeContactDetails=true&version=3.0";
    const QByteArray events = "/api/?format=xml&method=getEventList&all=1";
    const std::pair<std::function<QString()>, QByteArray> rows[]{
        {[&] { return ev.EvGetAuth(); }, "/api/authenticatePerson"},
        {[&] { return ev.EvGetClubs(); }, "/api/export/organisations?version=3.0"},
        {[&] { return ev.EvGetEventList({}); }, "/api/events?organisationIds=45"},
        {[&] { return ev.EvGetEventList(until); },
         "/api/events?toDate=2024-03-31&organisationIds=45"},
        {[&] { return ev.EvGetEventList(march); },
         "/api/events?fromDate=2024-03-01&toDate=2024-03-31&organisationIds=45"},
        {[&] { return ev.DownloadToFile(dkKat); }, "/api/export/classes?eventId=12345&version=3.0"},
        {[&] { return ev.DownloadToFile(dkMld); }, entries},
        {[&] { return ev.DownloadToFile(dkStrecken); }, entries},
        {[&] { return ev.DownloadToFile(dkArchivClubs); }, "/api/export/clubs?version=3.0"},
        {[&] { return ev.DownloadToFile(dkArchivTeiln); },
         "/api/export/cachedcompetitors?organisationIds=1&zip=false&version=3.0"},
        {[&] { return oris.OrisGetEventList({}, true); }, events},
        {[&] { return oris.OrisGetEventList(march, false); },
         events + "&datefrom=2024-03-01&dateto=2024-03-31&club=205"},
        {[&] { return oris.DownloadToFile(dkKat); }, "/ExportIOF30?agenda=classes&comp=4711"},
        {[&] { return oris.DownloadToFile(dkMld); }, "/ExportIOF30?agenda=entries&comp=4711"},
        {[&] { return oris.DownloadToFile(dkStrecken); }, "/ExportIOF30?agenda=entries&comp=4711"},
        {[&] { return oris.DownloadToFile(dkArchivClubs); },
         "/ExportIOF30?agenda=clubs&officialonly=false"},
        {[&] { return oris.DownloadToFile(dkArchivTeiln); },
         "/ExportIOF30?agenda=registration&sport=2"},
    };
    for (const auto& [request, path] : rows) {
        SCOPED_TRACE(path.toStdString());
        const bool isEventor = path.startsWith("/api/") && !path.startsWith(events);
        Server.Replies.clear();
        Server.Answer(path, "reply");
        const QString file = request();
        EXPECT_EQ(ReadWholeFile(file), "reply");
        EXPECT_TRUE(file.startsWith(GetLogVerzName(WK.Verz()) + (isEventor ? "Ev_" : "Oris_")));
        EXPECT_TRUE(file.endsWith("_Down.xml"));
        EXPECT_EQ(Server.RequestLine(), "GET " + path);
        EXPECT_EQ(Server.HostKey, isEventor ? "Eventor_Sverige" : "ORIS");
        EXPECT_EQ(Server.Header("Username"), isEventor ? "kim" : "");
        EXPECT_EQ(Server.Header("Password"), isEventor ? "geheim" : "");
        EXPECT_TRUE(Server.Header("User-Agent").startsWith("Tessarivandel QV12"));
    }

    ev.EvInstallId = eviIOF;
    ev.UseTestEventor = true;
    Server.Answer("/api/authenticatePerson", "reply");
    ev.EvGetAuth();
    EXPECT_EQ(Server.HostKey, "TestEventor_IOF");
    EXPECT_EQ(Server.Header("Password"), "");
}

TEST_F(Link, ServicesHaveTheirOfficialHosts) {
    SetServiceHostsForTests({});
    EXPECT_EQ(GetServiceHost("Eventor_Sverige"), "eventor.orientering.se");
    EXPECT_EQ(GetServiceHost("ORIS"), "oris.ceskyorientak.cz");
    EXPECT_EQ(GetServiceHost("TestEventor_IOF"), "");
}

TEST_F(Link, EachFailureShowsOneMessageAndLeavesNoReply) {
    const TEMWKDaten link(WK.Verz());
    const auto message = [&] {
        AnswerNextBox("OK");
        EXPECT_THROW(link.EvGetAuth(), EAbort);
        return ShownBoxes().join('#').toStdString();
    };
    const std::string noConnection = "Verbindung zu Eventor konnte nicht hergestellt werden.";
    Server.Answer("/api/authenticatePerson", "no", 403);
    EXPECT_EQ(message(),
              "Benutzer/Passwort auf Eventor unbekannt oder unzureichende Zugriffsrechte");
    Server.Answer("/api/authenticatePerson", "no", 500);
    EXPECT_THAT(message(), testing::EndsWith("500: HTTP Interner Server-Fehler"));
    Server.close();
    EXPECT_THAT(message(), StartsWith(noConnection));
    SetServiceHostsForTests([](const QString&) { return QString(); });
    EXPECT_EQ(message(), noConnection);
    EXPECT_THAT(LogFiles().filter("_Down.xml"), IsEmpty());
}

TEST_F(Link, LogFilesOfTheSameMomentHaveDifferentNames) {
    const TEMWKDaten link(WK.Verz());
    for (int i = 0; i < 20; ++i) link.CreateFileInLogVerz("_Up.xml");
    EXPECT_EQ(LogFiles().size(), 20);
}

TEST_F(Link, AClosedOwnerIsReplacedByTheMainWindow) {
    TEMWKDaten link(WK.Verz());
    auto owner = std::make_unique<QWidget>();
    owner->show();
    link.SetOwner(owner.get());
    EXPECT_EQ(link.Owner(), owner.get());
    owner->close();
    EXPECT_EQ(link.Owner(), MainForm());
    owner.reset();
    EXPECT_EQ(link.Owner(), MainForm());
}
