#include "entries/import/RoundTrip.h"
#include "entries/import/clubs/QVRptImportClubs.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;

class ClubImport : public RoundTripTest {
protected:
    void Import(const QString& file, int action = iaAddUpdate, const QString& ident = "ClubNr") {
        TImportHandler settings = Settings(7030001, file, "QV0004");
        settings.ImportAction = action;
        settings.ImportIdentField = ident;
        Run<TQVRptImportClubsForm>(settings);
    }
    QString Lines(const QByteArray& lines) const { return CSV("QV0004;\n" + lines); }
    QStringList Clubs() const { return Records("Club", {"ClubNr", "Abk", "Ort"}); }
    QStringList Adressen() const {
        return Records("Adress", {"Name", "Vorname", "Ort", "Tel"}).mid(2);
    }
};

TEST_F(ClubImport, IdentificationByNumberKeepsClubNamesUnique) {
    const QByteArray longName = ";9;;Orientierungslaufgruppe Oberes Reusstal\n";
    Import(Lines(";1;;Altdorf\n;2;;BERN\n;3;OLV;Cham;SUI;;;7\n;4;OLV;Cham\n;5;SC;\n;;;Zug\n" +
                 longName + longName));
    EXPECT_THAT(Clubs(), ElementsAre("1||Altdorf", "2||BERN", "3|OLV|Cham", "4|OLV|IMP4 Cham",
                                     "5|SC|IMP5", "6||Zug", "9||Orientierungslaufgruppe Oberes"));
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Vereine|4|4|0", "Vereine: Bezeichnung geaendert|2||",
                                           "     5 IMP5, SC", "     2 Bern -> 2 BERN"}));
}

TEST_F(ClubImport, TeamsGetTheNewNumberOfTheirClub) {
    Import(Lines(";7;OLG;altdorf\n;1;;Zug\n;3;;Bern\n;2;;Thun\n"), iaAddUpdate, "OrtAbk");
    EXPECT_THAT(Clubs(), ElementsAre("1||Zug", "2||Bern", "3||Cham", "7|OLG|altdorf", "8||Thun"));
    EXPECT_THAT(Records("Teiln", {"ClubNr"}), ElementsAre("7", "7", "2"));
    EXPECT_EQ(WK.Value("Club", 7, "SGAnz1"), 3);
    EXPECT_THAT(Reasons(), ElementsAre("Club-Nr. schon vorhanden"));

    Import(Lines(";8;;Chur\n"), iaUpdate, "OrtAbk");
    EXPECT_THAT(Reasons(), ElementsAre("Verein unbekannt"));
}

// No new club could get a higher number.
TEST_F(ClubImport, TheHighestPossibleNumberIsNotUsed) {
    WK.Add("Club", {{"ClubNr", INT_MAX}, {"Ort", "Biel"}});
    Import(Lines(";2147483647;;Chur\n;2147483647;;Davos\n"), iaAddUpdate, "OrtAbk");
    EXPECT_THAT(Clubs(), IsSupersetOf({"4||Chur", "5||Davos", "2147483647||Biel"}));
    EXPECT_THAT(Reasons(), ElementsAre("Club-Nr. geaendert", "Club-Nr. geaendert"));
}

TEST_F(ClubImport, RecreatingDeletesOnlyClubsWithoutTeams) {
    WK.Add("Club", {{"ClubNr", 0}, {"Ort", "Vakant"}});
    WK.Set("Club", 3, {{"AdressIdNr1", WK.Add("Adress", {{"Name", "Cham"}})}});
    const QStringList adressen = Records("Adress", {"Name"});
    Import(Lines(";0;;Vakant\n;2;;Biel\n;4;;Davos\n"), iaNeu);
    EXPECT_TRUE(ShownBoxes().join("").contains("1 Verein"));
    EXPECT_THAT(Clubs(), ElementsAre("0||Vakant", "1|OLG|Altdorf", "2||Biel", "4||Davos"));
    EXPECT_EQ(Records("Adress", {"Name"}), adressen.mid(0, adressen.size() - 1));
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Vereine: Geloescht|1||", "     3 Cham",
                                           "Vereine: Umbenannt|1||", "     2 Bern -> 2 Biel"}));
}

// Only the street is new. Contact, phone and other data mustn't change.
TEST_F(ClubImport, AnXMLListChangesOnlyTheDataItContains) {
    WK.Set("Adress", 1, {{"Tel", "041"}, {"EMail", "a@b.ch"}, {"Vorname", "Eva"}});
    WK.Set("Club", 1, {{"Nat", "SUI"}, {"Text1", "Zelt"}});
    const QStringList before =
        Records("Club") + Records("Adress", {"Name", "Vorname", "Tel", "EMail"});
    const QByteArray street = "<Address><Street>Gasse 2</Street></Address>";
    const QByteArray contact =
        "<Role><Person><Name><Family>Büro</Family><Given>Eva</Given></Name></Person></Role>";
    for (const QByteArray name : {"Altdorf", "OLG Altdorf"}) {
        for (const QByteArray& more : {street, street + contact, contact}) {
            Import(XML("<OrganisationList iofVersion='3.0'><Organisation><Id>1</Id><Name>" + name +
                       "</Name>" + more + "</Organisation></OrganisationList>"));
            EXPECT_EQ(Records("Club") + Records("Adress", {"Name", "Vorname", "Tel", "EMail"}),
                      before)
                << more.constData();
            EXPECT_EQ(WK.Value("Adress", 1, "Strasse"), "Gasse 2");
        }
    }
}

TEST_F(ClubImport, AnotherSourcesNumberDoesNotIdentifyAClub) {
    const QString file =
        XML("<OrganisationList iofVersion='3.0'><Organisation><Id>1</Id><Name>Davos"
            "</Name></Organisation><Organisation><Name>Bern</Name></Organisation>"
            "</OrganisationList>");
    for (int i = 0; i < 2; ++i) {
        Import(file);
        EXPECT_THAT(Clubs(), ElementsAre("1|OLG|Altdorf", "2||Bern", "3||Cham", "4||Davos"));
        EXPECT_THAT(Records("Teiln", {"ClubNr"}), ElementsAre("1", "1", "2"));
    }
}

TEST_F(ClubImport, AddressesAreChangedCreatedOrKept) {
    const QByteArray club = ";1;OLG;Altdorf;;;;;;;;", none = ";;;;;;;;;;";
    Import(Lines(club + "Neu" + none + none + "Dritte\n" + club + '\n'));
    EXPECT_THAT(Records("Adress", {"Name", "Ort"}), ElementsAre("Neu|", "Roth|Zug", "Dritte|"));
    EXPECT_EQ(Records("Club", {"AdressIdNr1", "AdressIdNr2", "AdressIdNr3"})[0], "1||3");
    EXPECT_THAT(Protokoll(), Contains("Vereins-Adressen|1|1|0"));
}

// The file has the contact's surname and first name in one XML element, in any order.
TEST_F(ClubImport, AContactKeepsSurnameAndFirstNameInAnyOrder) {
    WK.Set("Adress", 1, {{"Name", "Tannhöfer"}, {"Vorname", "Greta"}});
    for (const QByteArray name : {"Tannhöfer Greta", "Greta Tannhöfer"}) {
        Import(XML("<OrganisationList iofVersion='3.0'><Organisation><Id>1</Id><Name>OLG Altdorf"
                   "</Name><Address><CareOf>" +
                   name + "</CareOf><Street>" + name +
                   "</Street></Address></Organisation>"
                   "</OrganisationList>"));
        EXPECT_EQ(Records("Adress", {"Name", "Vorname", "Strasse"})[0],
                  "Tannhöfer|Greta|" + QString(name));
    }
}

TEST_F(ClubImport, ReadsIOF3) {
    const auto role = [](const QByteArray& name) {
        return "<Role><Person><Name><Family>" + name + "</Family></Name></Person></Role>";
    };
    Import(XML(R"(<OrganisationList iofVersion="3.0"><Organisation><Id>10</Id><Name>A;B "C"</Name>
        <ShortName>AB</ShortName><ParentOrganisationId>4</ParentOrganisationId><Country code="FIN"/>
        <Address><City>Turku</City></Address><Contact type="PhoneNumber">1</Contact>)" +
               role("Zwei") + role("Drei") + role("Vier") + R"(</Organisation>
        <Organisation><Id>11</Id><MediaName>Medien</MediaName><Country code="other"/></Organisation>
        </OrganisationList>)"));
    EXPECT_THAT(Records("Club", {"ClubNr", "Ort", "Nat", "Region"}).mid(3),
                ElementsAre("10|A;B \"C\"|FIN|4", "11|Medien||"));
    EXPECT_THAT(Adressen(), ElementsAre("||Turku|1", "Zwei|||", "Drei|||"));
}

TEST_F(ClubImport, ReadsIOF2) {
    const auto contact = [](const QByteArray& name) {
        return "<Contact><Person><PersonName><Family>" + name +
               "</Family><Given>A</Given><Given>B</Given></PersonName></Person></Contact>";
    };
    Import(XML(R"(<ClubList><Club><ClubId>10</ClubId><Name>Lang</Name><ShortName>L</ShortName>
        <CountryId value="DEN"/><Tele phoneNumber="1"/>)" +
               contact("Zwei") + contact("Drei") + contact("Vier") + "</Club></ClubList>"));
    EXPECT_EQ(Records("Club", {"ClubNr", "Ort", "Nat"}).last(), "10|Lang|DEN");
    EXPECT_THAT(Adressen(), ElementsAre("|||1", "Zwei|A B||", "Drei|A B||"));
}

TEST_F(ClubImport, WrongDocumentsDeleteNothing) {
    for (const char* document :
         {"<EntryList iofVersion='3.0'/>", "<OrganisationList iofVersion='2'/>",
          "<OrganisationList><Organisation><Id>1</Id></Organisation></OrganisationList>"}) {
        Import(XML(document), iaNeu);
        EXPECT_EQ(WK.Count("Club"), 3) << document;
    }
}

TEST_F(ClubImport, ReadsTheExamplesOfTheStandard) {
    const QString iof = qEnvironmentVariable("QV_OUTSIDE") + "/iof/";
    if (!QFile::exists(iof)) GTEST_SKIP() << "needs the examples in QV_OUTSIDE";
    Import(iof + "2.0.3/ClubList_example.xml", iaNeu);
    EXPECT_THAT(Clubs(), Contains("3390||Orienteringsklubben Pan, Århus"));
    Import(iof + "3.0/examples/OrganisationList.xml", iaNeu);
    EXPECT_THAT(Clubs(), IsSupersetOf({"1|OLG|Altdorf", "2||Bern", "3||Super Fast Orienteers"}));
    EXPECT_THAT(Reasons(), ElementsAre());
}
