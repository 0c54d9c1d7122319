// Tests downloads from their dialogs to the tables.
#include "entries/import/QVRptMldImport.h"
#include "framework/formats/RptFontStyle.h"
#include "services/eventor/EMWKDaten.h"
#include "services/eventor/EventorDownloads.h"
#include "support/archive/Archive.h"
#include "support/services/ServiceTest.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;

namespace {

constexpr auto ClassesPath = "/api/export/classes?eventId=7&version=3.0";
constexpr auto EntriesPath = "/api/export/entries?eventId=7&includeContactDetails=true&version=3.0";
const QString FeeReminder =
    RptMark::Bold + QString("     WICHTIG! Ueberpruefen Sie die Startgelder!");

class EventorDownload : public ServiceTest {
protected:
    EventorDownload() {
        Link.CreateOrReplaceCfgDB();
        Link.EvIdNr = 7;
        Link.EvWKBez = "Pokal";
        Link.WriteCfgOrRestoreDefaults();
        WK.Add("Kat", {{"KatKurz", "H21"}, {"AnzL", 3}});
    }

    bool Classes(const TUse& choose = {}) {
        return Download<TOLEventorDownloadKatForm, TQVRptEventorDownloadKatForm>(83020001, choose);
    }
    bool Entries(const TUse& choose = {}) {
        return Download<TQVEventorDownloadMldForm, TQVRptEventorDownloadMldForm>(83030001, choose);
    }
    bool Names(const TUse& choose = {}) {
        return Download<TQVEventorDownloadStreckenForm, TQVRptEventorDownloadStreckenForm>(83080001,
                                                                                           choose);
    }
    static bool IsChecked(QWidget* form, const char* name) {
        return FindPart<QAbstractButton>(form, name)->isChecked();
    }
    QString EntryIds() const { return Records("Teiln", {"EntryIdNr"}).join(' '); }

    TEMWKDaten Link{WK.Verz()};
};

} // namespace

TEST_F(EventorDownload, ClassesKeepDataUnknownToTheService) {
    const int alt = WK.Add("Kat", {{"KatKurz", "Alt"}, {"AnzL", 2}});
    WK.Add("Teiln", {{"KatNr", alt}, {"StartNr", 1}});
    for (const int katNr : {1, alt}) {
        WK.Set("Kat", katNr, {{"StartZ1", 3600}, {"Startgeld", 12.5}, {"BahnNr1", 3}});
    }
    const QStringList before = Records("Kat");
    Server.Answer(ClassesPath, ClassList({"H21", "D21"}));
    ASSERT_TRUE(Classes());
    EXPECT_THAT(Records("Kat"), ElementsAre(before[0], before[1], testing::_));
    EXPECT_THAT(Records("Kat", {"KatNr", "KatKurz"}), ElementsAre("1|H21", "2|Alt", "3|D21"));
    const QStringList after = Records("Kat");
    ASSERT_TRUE(Classes());
    EXPECT_EQ(Records("Kat"), after);
}

TEST_F(EventorDownload, ClassesAreReportedWithTheirEvent) {
    Server.Answer(ClassesPath, ClassList({"H21", "D21"}));
    ASSERT_TRUE(Classes([](TZNForm* form) { EXPECT_EQ(TextOf(form, "fld_EvWKBez"), "Pokal"); }));
    EXPECT_THAT(Records("Kat", {"KatNr", "KatKurz"}), ElementsAre("1|H21", "2|D21"));
    EXPECT_THAT(Protokoll(), IsSupersetOf<QString>({"Server: Eventor", "Wettkampf Eventor: 7 Pokal",
                                                    "Kategorien|1|1|0", FeeReminder}));
    EXPECT_EQ(TextOf(window, "fld_EvIdNr"), "7");
}

TEST_F(EventorDownload, AFailureShowsOneMessageAndChangesNoTable) {
    const QString none = "Es sind keine Kategorien auf Eventor definiert fuer diesen Wettkampf.";
    const QString refused = "HTTP Abfrage konnte nicht ausgefuehrt werden\n";
    const struct {
        QByteArray Reply;
        int Status;
        QString Message;
    } rows[]{
        {ClassList({}), 200, none},
        {"<html>Wartung</html>", 200, "Fehlerhafte oder falsche XML-Datei"},
        {"\xEF\xBB\xBF<Class>\xFC</Class>", 200, "Fehlerhafte oder falsche XML-Datei"},
        {"no", 403, refused + "403: HTTP Unzureichende Benutzerrechte fuer die Abfrage"},
        {"no", 404, refused + "404: HTTP Abfrage unbekannt"},
    };
    for (const auto& row : rows) {
        Server.Answer(ClassesPath, row.Reply, row.Status);
        EXPECT_FALSE(Classes([](TZNForm*) {
            ShownBoxes();
            AnswerNextBox("OK");
        }));
        EXPECT_THAT(ShownBoxes(), ElementsAre(row.Message));
    }
    // This file is incomplete, which only the import notices.
    Server.Answer(ClassesPath, ClassList({"H21", "D21"}).chopped(20));
    EXPECT_TRUE(Classes());
    EXPECT_THAT(Protokoll(), Contains("*** Fehlerhafte oder falsche XML-Datei"));
    EXPECT_THAT(Records("Kat", {"KatKurz"}), ElementsAre("H21"));
}

TEST_F(EventorDownload, DownloadsEntriesOfSelectedDays) {
    QString entries = TeamEntry(99);
    for (int day = 2; day <= 6; ++day) {
        entries += TeamEntry(day, QString("2024-03-0%1T23:59:00").arg(day));
    }
    Server.Answer(EntriesPath, IOFList("EntryList", entries));
    const struct {
        const char *From, *To, *Teams, *Option;
    } rows[]{
        {"03.03.2024", "05.03.2024", "99 3 4 5", "m_Von 03.03.2024 m_bis 05.03.2024"},
        {"05.03.2024", "", "99 5 6", "m_Von 05.03.2024 m_bis Alle"},
        {"", "03.03.2024", "99 2 3", "m_Von Alle m_bis 03.03.2024"},
        {"", "", "99 2 3 4 5 6", "m_Von Alle m_bis Alle"},
    };
    QString lastFrom;
    for (const auto& row : rows) {
        ASSERT_TRUE(Entries([&](TZNForm* form) {
            EXPECT_EQ(TextOf(form, "fld_AnfDatum"), std::exchange(lastFrom, row.From));
            Click(FindPart(form, "rb_TeilnNeu"));
            TypeInto(form, "fld_AnfDatum", row.From);
            TypeInto(form, "fld_EndeDatum", row.To);
        }));
        EXPECT_EQ(EntryIds(), row.Teams);
        EXPECT_THAT(Protokoll(), IsSupersetOf<QString>({"Teilnehmer identifizieren mit: Melde Id",
                                                        QString("Welche Meldungen?  ") + row.Option,
                                                        FeeReminder}));
    }
}

TEST_F(EventorDownload, DaysWithoutEntriesDeleteNothing) {
    Server.Answer(EntriesPath, IOFList("EntryList", TeamEntry(1, "2024-03-01T10:00:00")));
    ASSERT_TRUE(Entries());
    ASSERT_TRUE(Entries([](TZNForm* form) {
        Click(FindPart(form, "rb_TeilnNeu"));
        TypeInto(form, "fld_AnfDatum", "02.03.2024");
    }));
    EXPECT_EQ(EntryIds(), "1");
}

// The list may be downloaded or read from a file.
TEST_F(EventorDownload, ChangesMadeAtTheDeskAreKept) {
    const QByteArray list = IOFList("EntryList", TeamEntry(1, {}, "Moser"));
    Server.Answer(EntriesPath, list);
    ASSERT_TRUE(Entries());
    WK.Set("TeilnSt", 1, {{"Name", "Neu"}, {"Vorname", "Nina"}, {"ChipNr", 888}});
    const QStringList before = Records("TeilnSt");
    TImportHandler settings = Settings(TQVRptMldImportForm::Command, XML(list));
    settings.ImportAction = iaAddUpdate;
    settings.ImportIdentField = "EntryIdNr";
    Run<TQVRptMldImportForm>(settings);
    EXPECT_EQ(Records("TeilnSt"), before);
    ASSERT_TRUE(Entries());
    EXPECT_EQ(Records("TeilnSt"), before);
}

TEST_F(EventorDownload, NamesAreStoredInExistingTeams) {
    Server.Answer(EntriesPath, IOFList("EntryList", TeamEntry(1)));
    ASSERT_TRUE(Entries());
    Server.Answer(EntriesPath, IOFList("EntryList", TeamEntry(1, {}, "Moser") + TeamEntry(2)));
    ASSERT_TRUE(Names([](TZNForm* form) { EXPECT_TRUE(IsChecked(form, "rb_IdentEntryIdNr")); }));
    EXPECT_EQ(EntryIds(), "1");
    EXPECT_EQ(Records("TeilnSt", {"Name"}).at(0), "Moser");

    // Only the dialog for names remembers how teams are identified. The dialog for entries doesn't.
    const auto byStartNr = [](TZNForm* form) { Click(FindPart(form, "rb_IdentStartNr")); };
    Names(byStartNr);
    Names([](TZNForm* form) { EXPECT_TRUE(IsChecked(form, "rb_IdentStartNr")); });
    Entries(byStartNr);
    Entries([](TZNForm* form) { EXPECT_TRUE(IsChecked(form, "rb_IdentEntryIdNr")); });
}

// The service doesn't know rented cards, payments and fees.
TEST_F(EventorDownload, TheNextEntriesKeepRentedCardsPaymentsAndFees) {
    const QString entry =
        TeamEntry(1).replace("<Leg>1</Leg>", "<Leg>1</Leg><ControlCard>5</ControlCard>");
    Server.Answer(EntriesPath, IOFList("EntryList", entry));
    ASSERT_TRUE(Entries());
    EXPECT_EQ(Records("TeilnSt", {"ChipNr"}).at(0), "5");

    WK.Set("TeilnSt", 1, {{"ChipNr", 900}, {"MietChip", true}, {"Jgg", 1990}});
    WK.Set("Teiln", 1, {{"Bezahlt", true}, {"IstStartgeld", 33.0}, {"StartNr", 7}});
    WK.Set("Club", 7, {{"SG1", 20.0}, {"Region", "Uri"}});
    const auto stored = [&] { return Records("TeilnSt") + Records("Teiln") + Records("Club"); };
    const QStringList before = stored();
    ASSERT_TRUE(Entries());
    EXPECT_EQ(stored(), before);
    ASSERT_TRUE(Names());
    EXPECT_EQ(stored(), before);
}

TEST_F(EventorDownload, ClubsAndRunnersAreAddedToTheArchiveOrReplaceIt) {
    const Archive archiv(WK);
    archiv.AddRunner("Alt", {},
                     {{"ClubNr", archiv.AddClub("Alt")}, {"KatNr", archiv.AddKat("H21")}});
    Server.Answer(
        "/api/export/clubs?version=3.0",
        IOFList("OrganisationList", Organisation(7, "Altdorf") + Organisation(200000, "Bern")));
    Server.Answer("/api/export/cachedcompetitors?organisationIds=1&zip=false&version=3.0",
                  IOFList("CompetitorList", Competitor("11", "Åberg") + Competitor("12", "Moser")));
    const auto clubs = [&](const TUse& choose = {}) {
        return Download<TOLEventorDownloadArchivClubsForm, TOLRptEventorDownloadArchivClubsForm>(
            83040001, choose);
    };
    const auto runners = [&](const TUse& choose = {}) {
        return Download<TOLEventorDownloadArchivTeilnForm, TOLRptEventorDownloadArchivTeilnForm>(
            83050001, choose);
    };
    for (int run = 0; run < 2; ++run) {
        ASSERT_TRUE(clubs());
        ASSERT_TRUE(runners());
        EXPECT_EQ(archiv.Stored("ArClub", "ClubNr;Ort"), "1 Alt, 7 Altdorf, 200000 Bern");
        EXPECT_EQ(archiv.Stored("ArTeiln", "DBIdNr;Name;ClubNr;KatNr"),
                  " Alt 1 1, 11 Åberg 7 , 12 Moser 7 ");
    }
    EXPECT_EQ(TextOf(window, "fld_ArchivBez"), "Archiv  [" + archiv.Verz + ']');
    EXPECT_THAT(Protokoll(), Contains("Server: Eventor"));

    ShownBoxes();
    ASSERT_TRUE(runners([](TZNForm* form) { Click(FindPart(form, "rb_TeilnNeu")); }));
    EXPECT_THAT(ShownBoxes().join('|').toStdString(), testing::HasSubstr("3 Teilnehmer"));
    ASSERT_TRUE(clubs([](TZNForm* form) { Click(FindPart(form, "rb_ClubNeu")); }));
    EXPECT_EQ(archiv.Stored("ArClub", "ClubNr;Ort"), "7 Altdorf, 200000 Bern");
    EXPECT_EQ(archiv.Stored("ArTeiln", "Name"), "Åberg, Moser");
    EXPECT_EQ(archiv.Count("ArKat"), 1);
}
