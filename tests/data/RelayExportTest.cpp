#include "data/export/QVExportCSV.h"
#include "data/export/QVExportXMLV3.h"
#include "data/export/QVLabels.h"
#include "framework/basics/DatasetTexts.h"
#include "platform/files/Files.h"
#include "support/data/Exports.h"
#include "support/data/RelayTables.h"
#include "tables/memory/MemTable.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::IsSupersetOf;

namespace {

// A team with two legs and an extra runner on leg 1. Leg 2 has no course, and its runner hasn't
// finished.
class RelayExport : public testing::Test {
protected:
    RelayExport() {
        Wk.Set("Kat", 1,
               {{"KatLang", "Herren"}, {"BahnNr1", 3}, {"Xtra1", true}, {"StartgeldXtra", 10}});
        Wk.Add("BahnTeil", {{"BahnNr", 3},
                            {"TbNr", 1},
                            {"Var", "B"},
                            {"BahnKm", 4.2496},
                            {"BahnHm", 120},
                            {"CodeNr1", 31},
                            {"CodeNr2", 32}});
        Wk.Add("Club", {{"Ort", "Altdorf"}, {"Abk", "OLG"}, {"Nat", "SUI"}});
        Team = Wk.AddTeam("H21", "1", {"Müller", "Größe"});
        Wk.Set("Teiln", Team,
               {{"StartNr", 101},
                {"ClubNr", 1},
                {"Ziel1", 30 * Zeit::Minute + 550},
                {"Start2", 30 * Zeit::Minute + 550},
                {"IstStartgeld", 35.5}});
        Wk.Set("TeilnSt", 1,
               {{"Vorname", "Anna"},
                {"Jgg", 1985},
                {"Maennlich", false},
                {"ChipNr", 4711},
                {"Var", "B"}});
        Wk.Add("TeilnSt", {{"StIdNr", Team},
                           {"LNr", 101},
                           {"Xtra", true},
                           {"Name", "Zweit"},
                           {"Ziel", 31 * Zeit::Minute},
                           {"Var", "B"}});
        Tables = std::make_unique<RelayTables>(Wk);
    }

    QString XML(TXMLListe liste, TWKZeitFormat format = SSMMSS, int platz = 0) {
        return LoadExportXMLTeiln(liste, Wk.Daten(), Team, format, Tables->DBs, platz);
    }
    QString XMLV3(TXMLListe liste, TWKZeitFormat format = SSMMSS,
                  const TXMLRunnerResults& laeufe = {}) {
        return LoadExportXMLV3Teiln(liste, Wk.Daten(), Team, format, Tables->DBs, laeufe);
    }

    const ExportSettings Settings;
    const Competition Wk = Competition::With("H21 2 legs");
    int Team = 0;
    std::unique_ptr<RelayTables> Tables;
};

// Returns the beginning of a text, as long as the expected one.
QString Begin(QString piece, const QString& expected) {
    return piece.replace("\r\n", "\n").left(expected.size());
}

QStringList Lines(const QString& piece) {
    return piece.split("\r\n");
}

} // namespace

// --- CSV ---

TEST_F(RelayExport, CSVHasTheTeamAndItsRunners) {
    const QString line = LoadExportCSVTeiln(Team, SSMMSS, Tables->DBs);
    EXPECT_EQ(line, "101;;\"1\";;0;0:00;;0;;;;\"\";"
                    "1;\"OLG\";\"Altdorf\";\"SUI\";\"\";\"\";"
                    "1;\"H21\";\"Herren\";2;;;;\"\";\"\";\"\";\"35,50\";0;"
                    "0;1;1;\"Müller\";\"Anna\";1985;F;0:00;30:05;30:05;0;4711;0;\"\";\"\";"
                    "X;1;2;\"Zweit\";\"\";;M;0:00;31:00;31:00;0;;0;\"\";\"\";"
                    "0;2;1;\"Größe\";\"\";;M;30:05;;;0;;0;\"\";\"\";");
    EXPECT_EQ(ReadColumns(LoadExportCSVLabelTeiln()).size(), 30 + 20 * 15);
    EXPECT_EQ(LoadExportCSVTeiln(99, SSMMSS, Tables->DBs), "???");
}

TEST_F(RelayExport, CSVHasPlacesAndTimesInSpreadsheetFormat) {
    AppCfg().ExcelFormat = true;
    const QStringList columns = ReadColumns(LoadExportCSVTeiln(Team, SSMMSS, Tables->DBs, 4));
    EXPECT_EQ(columns[8], "4");
    EXPECT_EQ(columns[39], "0:30:05"); // leg time of the first runner
    EXPECT_TRUE(AppCfg().ExcelFormat);
}

// Tenths follow a comma, which is also the delimiter here.
TEST_F(RelayExport, DecimalCommasDoNotSplitCSVColumns) {
    AppCfg().CSVDelimiter = 2;
    AppCfg().CSVStringDelimiter = 2;
    const QStringList columns = ReadColumns(LoadExportCSVTeiln(Team, SSMMSSZ, Tables->DBs));
    EXPECT_EQ(columns.size(), 30 + 3 * 15);
    EXPECT_EQ(columns[39], "30:05,5");
}

TEST_F(RelayExport, ATeamWithoutItsClassIsExported) {
    Wk.Set("Teiln", Team, {{"KatNr", 77}});
    const QStringList columns = ReadColumns(LoadExportCSVTeiln(Team, SSMMSS, Tables->DBs));
    EXPECT_EQ(columns.mid(18, 4), QStringList({"77", "???", "???", ""}));
    EXPECT_EQ(columns[5], ""); // no start without a class
    EXPECT_EQ(columns.size(), 30 + 3 * 15);
}

TEST_F(RelayExport, ClassesAndCoursesHaveTheirColumnHeads) {
    const QStringList kat = LoadExportCSVLabelKat().split(';');
    EXPECT_EQ(kat.size(), 4 + 10 + 5);
    EXPECT_EQ(kat[4], "Xtra1");
    const QStringList bahn = Lines(LoadExportCSVLabelBahn());
    EXPECT_EQ(bahn.size(), 3);
    EXPECT_EQ(bahn[0], "Bahnnummer;Bahn;Start;Ziel;QV_SimpleMode;Varianten;Teile");
    EXPECT_TRUE(bahn[2].endsWith(";Posten64;"));
}

// --- IOF XML 2.0.3 ---

TEST_F(RelayExport, ResultsAsXML) {
    const QString expected = R"(<TeamResult>
<TeamName>OLG Altdorf 1</TeamName>
<StartNumber>101</StartNumber>
<StartTime>
<Clock>0:00</Clock>
</StartTime>
<FinishTime>
<Clock></Clock>
</FinishTime>
<Time></Time>
<ResultPosition>4</ResultPosition>
<TeamStatus value="Inactive"/>
<PersonResult>
<Person sex="F">
<PersonName>
<Family>Müller</Family>
<Given>Anna</Given>
</PersonName>
<PersonId></PersonId>
<BirthDate>
<Date>1985</Date>
</BirthDate>
</Person>
<Result>
<CCard>
<CCardId>4711</CCardId>
<PunchingUnitType value="Daze"/>
</CCard>
<StartTime>
<Clock>10:00:00</Clock>
</StartTime>
<FinishTime>
<Clock>10:30:05</Clock>
</FinishTime>
<Time>30:05</Time>
<CompetitorStatus value="OK"/>
<TeamSequence>1</TeamSequence>
<TeamOrder>1</TeamOrder>
<CourseLength>4250</CourseLength>
</Result>
</PersonResult>)";
    const QString xml = XML(xlResult, MMMSS, 4); // times of day show hours in any format
    EXPECT_EQ(Begin(xml, expected), expected);

    const QStringList elements = ReadXML(xml);
    EXPECT_EQ(elements.filter("TeamOrder"),
              QStringList({"TeamOrder 1", "TeamOrder 2", "TeamOrder 1"}));
    EXPECT_EQ(elements.filter("CompetitorStatus").last(), "CompetitorStatus value=Inactive");
    EXPECT_EQ(elements.filter("CourseLength").size(), 2); // leg 2 has no course
}

TEST_F(RelayExport, TeamStatusAsXML) {
    const std::pair<int, const char*> words[]{{1, "DidNotStart"}, {2, "DidNotFinish"},
                                              {3, "MisPunch"},    {4, "Disqualified"},
                                              {5, "OverTime"},    {7, "7"}};
    for (const auto& [nc, word] : words) {
        Wk.Set("Teiln", Team, {{"NCKen1", nc}});
        EXPECT_THAT(ReadXML(XML(xlResult)), Contains(QString("TeamStatus value=") + word));
    }
}

TEST_F(RelayExport, StartsAndEntriesAsXML) {
    const QStringList starts = ReadXML(XML(xlStart, MMM));
    EXPECT_EQ(starts[0], "TeamStart");
    EXPECT_EQ(starts.filter("Clock"), QStringList({"Clock 10:00", "Clock 10:00", "Clock 10:30"}));

    Wk.Add("Adress", {{"Ort", "Bürglen"}, {"EMail", "a&b@example.org"}});
    Wk.Set("TeilnSt", 1, {{"AdressIdNr", 1}});
    const QStringList entries = ReadXML(XML(xlEntry));
    EXPECT_THAT(entries, IsSupersetOf({"Address street= city=Bürglen zipCode=",
                                       "Tele phoneNumber= faxNumber= mobilePhoneNumber= "
                                       "mailAddress=a&b@example.org",
                                       "EntryClass sequence=1", "ClassShortName H21"}));
    EXPECT_EQ(entries.last(), "Date " + QDate::currentDate().toString("dd.MM.yyyy"));
}

// --- IOF XML 3.0 ---

TEST_F(RelayExport, ResultsAsXML3) {
    const QString expected = R"(<TeamResult>
<Name>OLG Altdorf 1</Name>
<Organisation>
<Id>1</Id>
<Name>OLG Altdorf</Name>
<ShortName>OLG Altdorf</ShortName>
<Country code="SUI">SUI</Country>
</Organisation>
<BibNumber>101</BibNumber>
<TeamMemberResult>
<Person sex="F">
<Name>
<Family>Müller</Family>
<Given>Anna</Given>
</Name>
<BirthDate>1985-01-01</BirthDate>
</Person>
<Result>
<Leg>1</Leg>
<LegOrder>1</LegOrder>
<StartTime>2024-05-12T10:00:00.000</StartTime>
<FinishTime>2024-05-12T10:30:05.500</FinishTime>
<Time>1805.5</Time>
<Position type="Leg">2</Position>
<Status>OK</Status>
<OverallResult>
<Time>1805.5</Time>
<TimeBehind>60.0</TimeBehind>
<Position>3</Position>
<Status>OK</Status>
</OverallResult>
<Course>
<Id>3</Id>
<Name>B</Name>
<Length>4250</Length>
<Climb>120</Climb>
<NumberOfControls>2</NumberOfControls>
</Course>
<SplitTime/>
<ControlCard>4711</ControlCard>
</Result>
</TeamMemberResult>)";
    const TErgWert gesamt{{30 * Zeit::Minute + 550, 0}, 3, Zeit::Minute};
    const QString xml = XMLV3(xlResult, SSMMSSZ, {{1, {2, gesamt, "<SplitTime/>\r\n"}}});
    EXPECT_EQ(Begin(xml, expected), expected);

    const QStringList elements = ReadXML(xml);
    EXPECT_EQ(elements.filter("LegOrder"), QStringList({"LegOrder 1", "LegOrder 2", "LegOrder 1"}));
    EXPECT_EQ(elements.filter("Position"), QStringList({"Position type=Leg 2", "Position 3"}));
    EXPECT_EQ(elements.filter("FinishTime").size(), 2); // leg 2 has no finish
    EXPECT_EQ(elements.filter("Amount"), QStringList({"Amount 35.50", "Amount 10.00"}));
}

TEST_F(RelayExport, StartsAndEntriesAsXML3) {
    const QStringList starts = ReadXML(XMLV3(xlStart));
    EXPECT_EQ(starts.filter("StartTime"), // the class's start time
              QStringList(3, "StartTime 2024-05-12T10:00:00.000"));
    EXPECT_EQ(starts.filter("Amount"), QStringList({"Amount 35.50", "Amount 10.00"}));

    Wk.Set("Teiln", Team, {{"EntryIdNr", 8}});
    Wk.Set("Club", 1, {{"AdressIdNr1", Wk.Add("Adress", {{"Ort", "Bürglen"}})}});
    const QStringList entries = ReadXML(XMLV3(xlEntry));
    EXPECT_EQ(entries[1], "Id 8");
    EXPECT_THAT(entries, IsSupersetOf({"Class sex=B", "Name H21"}));
    EXPECT_EQ(entries.filter("Amount"), QStringList("Amount 35.50"));
    // Only organisers need the clubs' addresses.
    EXPECT_EQ(entries.filter("City"), QStringList("City Bürglen"));
    EXPECT_EQ(ReadXML(XMLV3(xlStart)).filter("City"), QStringList());
    EXPECT_EQ(ReadXML(XMLV3(xlResult)).filter("City"), QStringList());
}

TEST_F(RelayExport, XML3RunnerWhoHasNotFinishedIsInactive) {
    EXPECT_EQ(
        Lines(XMLV3(xlResult)).filter("<Status>"),
        QStringList({"<Status>OK</Status>", "<Status>OK</Status>", "<Status>Inactive</Status>"}));
}

// Start, finish and run time must be consistent, whatever format the list has.
TEST_F(RelayExport, XML3TimesHaveAtLeastSeconds) {
    Wk.Set("Teiln", Team, {{"NCKen2", 1}});
    EXPECT_THAT(Lines(XMLV3(xlResult, MMM)),
                IsSupersetOf({"<FinishTime>2024-05-12T10:30:05.000</FinishTime>",
                              "<Time>1805</Time>", "<Status>DidNotStart</Status>"}));
    EXPECT_THAT(Lines(XMLV3(xlResult, MMMSSZ)), Contains("<Time>1805.5</Time>"));
}

TEST_F(RelayExport, RacesMayLastPastMidnight) {
    Wk.Daten().NullZeit = 23 * Zeit::Stunde + 45 * Zeit::Minute;
    EXPECT_THAT(Lines(XMLV3(xlResult)),
                Contains("<FinishTime>2024-05-13T00:15:05.000</FinishTime>"));
}

TEST_F(RelayExport, InvalidYearsOfBirthAreOmitted) {
    for (const int jgg : {0, 85, 2101}) {
        Wk.Set("TeilnSt", 1, {{"Jgg", jgg}});
        EXPECT_EQ(ReadXML(XMLV3(xlEntry)).filter("BirthDate"), QStringList()) << jgg;
    }
}

TEST_F(RelayExport, OneRunnerAsXML3) {
    const TXMLRunnerResult lauf{.Platz = 5, .Gesamt = {}, .SplitTimes = "<SplitTime/>\r\n"};
    const QString xml = LoadExportXMLV3TeilnSt(Wk.Daten(), 3, SSMMSS, Tables->DBs, lauf);
    EXPECT_THAT(Lines(xml), IsSupersetOf({"<Family>Zweit</Family>", "<LegOrder>1</LegOrder>",
                                          "<Position type=\"Leg\">5</Position>",
                                          "<Time>1860</Time>", "<SplitTime/>"}));
    EXPECT_TRUE(xml.endsWith("</TeamResult>"));
    EXPECT_EQ(LoadExportXMLV3TeilnSt(Wk.Daten(), 99, SSMMSS, Tables->DBs, {}), "");
}

TEST_F(RelayExport, ClassesAndCoursesAsXML3) {
    Wk.Set("Kat", 1, {{"Startgeld", 30}});
    EXPECT_EQ(
        Lines(LoadExportXMLV3KatExt(Wk.Daten(), 1, Tables->Kat)),
        QStringList({"<Class>", "<Id>1</Id>", "<Name>Herren</Name>", "<ShortName>H21</ShortName>",
                     "<Leg maxNumberOfCompetitors=\"9\"/>", "<Leg/>", "<TeamFee>",
                     "<Name>Default</Name>", "<Amount>30.00</Amount>", "</TeamFee>", "<Fee>",
                     "<Name>Xtra</Name>", "<Amount>10.00</Amount>", "</Fee>", "<RaceClass>",
                     "<FirstStart>2024-05-12T10:00:00.000</FirstStart>", "</RaceClass>",
                     "</Class>"}));
    Wk.Add("Bahnen", {{"Bez", "A < B"}});
    TKarteiTable bahnen = Wk.Table("Bahnen");
    bahnen.Open();
    EXPECT_EQ(ReadXML(LoadExportXMLV3BahnAsKat(1, bahnen)),
              QStringList({"Class", "Id 1", "Name A < B"}));
}

// --- Names ---

namespace {

// Collects the texts that an import reads from a document.
class Texts : public TXMLImport {
public:
    using TXMLImport::TXMLImport;
    void DoContent(const QString& text) override { All << text; }
    QStringList All;
};

} // namespace

TEST_F(RelayExport, NamesAreReadAsTheyWereWritten) {
    const QString name = "Größe <\"A\" & 'B'>; C";
    const QString firstName = "\"Bo\", & Söhne";
    Wk.Set("TeilnSt", 1, {{"Name", name}, {"Vorname", firstName}, {"IOFIdNr", "<&>"}});
    const QStringList columns = ReadColumns(LoadExportCSVTeiln(Team, SSMMSS, Tables->DBs));
    EXPECT_EQ(columns.mid(33, 2), QStringList({name, firstName}));

    const TTempFolder folder;
    const QString file = QString::fromStdString(folder / "entries.xml");
    const QString documents[]{XMLPrologIOF2("EntryList", true) + XML(xlEntry),
                              XMLPrologIOF3("EntryList", true, "") + XMLV3(xlEntry)};
    for (const QString& document : documents) {
        ReplaceFile(file, (document + XMLRootEndTag("EntryList")).toUtf8());
        Texts texts(QString::fromStdString(folder / ""));
        TZNXmlScanner scanner;
        scanner.LoadFromFile(file);
        scanner.Execute(texts);
        EXPECT_FALSE(scanner.Stopped());
        EXPECT_THAT(texts.All, IsSupersetOf({name, firstName}));
    }
}

// --- Labels ---

namespace {

class Label : public ILabelFields, public ILabelFieldDefs {
public:
    void WriteFeld(const QString& text, int feldId, int index) override {
        Fields[{feldId, index}] = text;
    }
    void InsertFeldDef(const QString& feldname, int feldId) override { Offered[feldId] = feldname; }
    QString operator[](int feldId) const { return Fields.value({feldId, 0}); }

    QMap<std::pair<int, int>, QString> Fields;
    QMap<int, QString> Offered;
};

} // namespace

TEST_F(RelayExport, TeamsOnLabels) {
    AppCfg().ExcelFormat = true;
    Wk.Set("Teiln", Team, {{"StrafZeit", 2 * Zeit::Minute}});
    const TWKZeit anzeige = TWKZeit().Init(Zeit::Keine, SSMM, 10 * Zeit::Stunde, true);
    Label label;
    ASSERT_TRUE(LoadLabelTeiln(label, Team, anzeige, Tables->DBs));
    EXPECT_EQ(label[82], "OLG Altdorf 1");
    EXPECT_EQ(label[4], "10:00");
    EXPECT_EQ(label[154], "");
    EXPECT_EQ(label[155], "+2"); // counts from 1
    EXPECT_TRUE(AppCfg().ExcelFormat);
    EXPECT_FALSE(LoadLabelTeiln(label, 99, anzeige, Tables->DBs));
}

// If a course has no forks, its runners need no stored forking.
TEST_F(RelayExport, RunnersHaveUnforkedCoursesWithoutDistribution) {
    Wk.Set("BahnTeil", 1, {{"Var", "A"}});
    Wk.Set("TeilnSt", 1, {{"Var", ""}});
    EXPECT_THAT(ReadXML(XML(xlStart)), Contains("CourseLength 4250"));
    EXPECT_THAT(ReadXML(XMLV3(xlStart)), IsSupersetOf({"Name A", "Length 4250"}));
    Label label;
    LoadLabelTeilnSt(label, 1, 0, 0, false, Tables->DBs);
    EXPECT_EQ(label[31], "A");
}

TEST_F(RelayExport, LabelsShowTheDataOfARunner) {
    Wk.Add("BahnTeil",
           {{"BahnNr", 3}, {"TbNr", 2}, {"Var", "A"}, {"ImportVar", "lang"}, {"BahnKm", 5}});
    Wk.Set("TeilnSt", 3, {{"Var", "A"}, {"TbNr", 2}, {"ChipNrBck", 12}});
    Label label;
    ASSERT_TRUE(LoadLabelTeilnSt(label, 3, -1, nlNameComma, true, Tables->DBs));
    EXPECT_EQ(label[1], "+ Zweit");
    EXPECT_EQ(label[30], "*1");
    EXPECT_EQ(label[31], "#2 lang");
    EXPECT_EQ(label[198], "12");
    ASSERT_TRUE(LoadLabelTeilnSt(label, 1, 2, nlNameFirst, true, Tables->DBs));
    EXPECT_EQ(label.Fields.value({1, 2}), "Müller Anna");
    EXPECT_FALSE(LoadLabelTeilnSt(label, 99, 0, 0, false, Tables->DBs));
}

TEST_F(RelayExport, AllLabelFieldsAreFilled) {
    Label label;
    DefineTeilnLabelFields(label);
    DefineTeilnStLabelFields(label);
    LoadLabelTeiln(label, Team, {}, Tables->DBs);
    LoadLabelTeilnSt(label, 1, 0, 0, false, Tables->DBs);
    for (const int feldId : label.Offered.keys()) {
        EXPECT_TRUE(label.Fields.contains({feldId, 0})) << label.Offered[feldId].toStdString();
    }
}
