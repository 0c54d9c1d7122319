#include "data/rules/ReserveTeiln.h"
#include "entries/import/classes/QVRptImportKategorien.h"
#include "support/imports/ImportRun.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;

// H21 has four legs, an extra runner on leg 2, and one team.
class ClassImport : public ImportTest {
protected:
    ClassImport() {
        WK.Add("Kat", {{"KatKurz", "H21"}, {"AnzL", 4}, {"Xtra2", true}});
        const int team = WK.AddTeam("H21", "1", {"A", "B", "C", "D"});
        WK.Add("TeilnSt", {{"StIdNr", team}, {"LNr", 201}, {"Xtra", true}, {"Name", "E"}});
    }
    void Import(const QString& file, int action = iaAddUpdate, const QString& ident = "KatNr") {
        TImportHandler settings = Settings(7020001, file, "QV0003_V12");
        settings.ImportAction = action;
        settings.ImportIdentField = ident;
        Run<TQVRptImportKategorienForm>(settings);
    }
    QString Lines(const QByteArray& lines) const { return CSV("QV0003_V12;\n" + lines); }
    QString List(const QByteArray& content) const {
        return XML("<ClassList iofVersion='3.0'>" + content + "</ClassList>");
    }
    QStringList Classes() const { return Records("Kat", {"KatNr", "KatKurz", "AnzL"}); }
    QString Runners() const { return Records("TeilnSt", {"LNr"}, "StLNr").join(' '); }
};

TEST_F(ClassImport, StoresFeesTypesAndTexts) {
    const QByteArray legs = ";0;X;0;0;0;0;0;0;0;0;";
    Import(Lines(";2;D21;Damen;2" + legs + "\"12,5\";3.25;x;Neu;\"a;b\"\n;3;;Offen;10" + legs +
                 ";;;NEU\n;4;E;E;1\n;5;F;F;11\n;;G;G;3\n"));
    EXPECT_THAT(Records("Kat", {"KatKurz", "KatLang", "AnzL", "Xtra1", "Xtra2", "Startgeld",
                                "StartgeldXtra", "Startgeld2", "KatTyp1", "KatTx"})
                    .mid(1),
                ElementsAre("D21|Damen|2|false|true|12.5|3.25||1|a;b",
                            "Offen|Offen|10|false|true||||1|", "G|G|3|false|false|||||"));
    EXPECT_THAT(Reasons(), ElementsAre("Maximal 10 Laeufer pro Staffel erlaubt",
                                       "Maximal 10 Laeufer pro Staffel erlaubt"));
    EXPECT_THAT(Protokoll(),
                IsSupersetOf({"Kategorien|3|0|2", "Kategorientypen|1||", "     Neu",
                              "Kategorien: Kurzbezeichnung geaendert|0||",
                              "Kategorien, bei denen die Anzahl Strecken geaendert wurde|0||"}));
}

TEST_F(ClassImport, TeamsGetTheLegsOfTheirClass) {
    for (const int runner : {4, 5}) WK.Set("TeilnSt", runner, {{"Name", "N.N."}});
    WK.AddTeam("H21", "2", {"F", "G", "H", "N.N."});
    Import(Lines(";1;H21;H21;3;X;0\n"));
    EXPECT_EQ(Runners(), "1 2 3 101 1 2 3 101");
    EXPECT_THAT(Protokoll(),
                IsSupersetOf({"Kategorien, bei denen die Anzahl Strecken geaendert wurde|1||",
                              "     H21", "     Anzahl Staffeln, die angepasst wurden|2||"}));
}

TEST_F(ClassImport, RunnersAreNotDeletedIfAListHasFewerLegs) {
    WK.Add("Chip", {{"IdNr", 4}, {"TbNr", 1}});
    Import(Lines(";1;H21;H21;3;X;0\n"));
    EXPECT_EQ(Runners(), "1 2 3 4 101 201");
    EXPECT_THAT(Protokoll(), Contains("     H21: 2 Laeufer (D, E), 1 gelesener Chip"));
}

TEST_F(ClassImport, LegsAreKeptIfTheListDoesNotStateThem) {
    const QByteArray names = "<Name>H21</Name><ShortName>H21</ShortName>";
    for (const int action : {iaAddUpdate, iaNeu}) {
        Import(List("<Class><Id>1</Id>" + names + "</Class><Class><Id>2</Id></Class>"), action);
        EXPECT_THAT(Classes(), ElementsAre("1|H21|4", "2|IMP2|3")) << action;
        EXPECT_EQ(Runners(), "1 2 3 4 201");
    }
    Import(List("<Class><Id>7</Id>" + names + "</Class>"), iaUpdate, "KatKurz");
    EXPECT_THAT(Classes(), ElementsAre("1|H21|4", "2|IMP2|3"));
    EXPECT_EQ(Runners(), "1 2 3 4 201");
    Import(XML("<ClassData><Class numberInTeam='5'><ClassId>1</ClassId></Class></ClassData>"));
    EXPECT_EQ(Runners(), "1 2 3 4 5 201");
}

TEST_F(ClassImport, DataMissingInAnXMLListAreKept) {
    WK.Add("KatTyp", {{"IdNr", 1}, {"Name", "Elite"}});
    WK.Add("Kat", {{"KatKurz", "D21"},
                   {"AnzL", 3},
                   {"Startgeld", 36},
                   {"StartgeldXtra", 6},
                   {"Startgeld2", 45},
                   {"KatTyp1", 1},
                   {"KatTx", "Tx"}});
    WK.Set("Kat", 2, {{"KatLang", "Damen"}});
    const QStringList fields{"KatKurz",    "KatLang", "Startgeld", "StartgeldXtra",
                             "Startgeld2", "KatTyp1", "KatTx"};
    Import(List("<Class><Id>2</Id><Name>Damen</Name></Class>"));
    EXPECT_EQ(Records("Kat", fields).last(), "D21|Damen|36|6|45|1|Tx");
    EXPECT_THAT(Protokoll(), Contains("Kategorien: Kurzbezeichnung geaendert|0||"));
    Import(Lines(";2;;Damen;3;;;;;;;;;;;;;;;;\n")); // an empty CSV field deletes the value
    EXPECT_EQ(Records("Kat", fields).last(), "D21|Damen|||||");
    EXPECT_THAT(Protokoll(),
                IsSupersetOf({"Kategorien: Startgeld geaendert|3||", "     D21: 36,00 -> 0,00"}));
}

TEST_F(ClassImport, AClassKeepsItsUmlautHoweverTheListSpellsIt) {
    WK.Add("Kat", {{"KatKurz", "Schüler"}, {"KatLang", "Jüngste Schüler"}, {"AnzL", 3}});
    for (const char* id : {"2", "7", ""}) {
        for (const char* name : {"Schueler", "Juengste Schueler"}) {
            Import(
                List(QString("<Class><Id>%1</Id><Name>%2</Name></Class>").arg(id, name).toUtf8()));
            EXPECT_THAT(Records("Kat", {"KatKurz", "KatLang"}),
                        ElementsAre("H21|", "Schüler|Jüngste Schüler"))
                << id << name;
        }
    }
}

TEST_F(ClassImport, TeamsAndRadioControlsGetTheNewNumberOfTheirClass) {
    WK.Add("SpKat", {{"KatNr", 1}, {"LNr", 1}, {"CodeNr", 31}});
    Import(Lines(";7;h21;H;4;0;X\n;1;D21;D;2\n"), iaAddUpdate, "KatKurz");
    EXPECT_THAT(Classes(), ElementsAre("1|D21|2", "7|h21|4"));
    EXPECT_THAT(Records("Teiln", {"KatNr"}), ElementsAre("7"));
    EXPECT_THAT(Records("SpKat", {"KatNr"}), ElementsAre("7"));
    EXPECT_EQ(Runners(), "1 2 3 4 201");
}

TEST_F(ClassImport, RecreatingKeepsTheReserveClassAndItsRunners) {
    WK.Add("Kat", {{"KatNr", ReserveKatNr}, {"KatKurz", "Res"}, {"AnzL", 1}});
    WK.AddTeam("Res", "zweite Chips", {"A", "B", "C"});
    Import(Lines(";2;D21;D;3\n;11000;X;X;3\n"), iaNeu);
    EXPECT_THAT(Classes(), ElementsAre("1|H21|4", "2|D21|3", "11000|Res|1"));
    EXPECT_EQ(Runners(), "1 2 3 4 201 1 2 3");
    EXPECT_THAT(Reasons(), ElementsAre("Kategoriennummer schon vorhanden"));
}

TEST_F(ClassImport, RecreatingDeletesOnlyClassesWithoutTeams) {
    WK.Add("Kat", {{"KatNr", 5}, {"KatKurz", "D21"}, {"AnzL", 3}, {"StartZ1", 0}});
    WK.Add("Kat", {{"KatNr", 6}, {"KatKurz", "D35"}, {"AnzL", 3}});
    for (const int katNr : {1, 5, 6}) WK.Add("SpKat", {{"KatNr", katNr}, {"CodeNr", 30 + katNr}});
    Import(Lines(";7;d21;D;3\n"), iaNeu);
    EXPECT_TRUE(ShownBoxes().join("").contains("2 Kategorien, 2 Funkposten"));
    EXPECT_THAT(Classes(), ElementsAre("1|H21|4", "7|d21|3"));
    EXPECT_THAT(Records("SpKat", {"KatNr", "CodeNr"}), ElementsAre("1|31"));
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Kategorien: Geloescht|2||", "     6 D35"}));
}

TEST_F(ClassImport, InvalidFilesChangeNothing) {
    WK.Add("KatTyp", {{"Name", "Elite"}});
    const auto tables = [&] { return Records("Kat") + Records("KatTyp") + Records("TeilnSt"); };
    const QStringList before = tables();
    const auto check = [&](const QString& file, const QString& message) {
        Import(file, iaNeu);
        EXPECT_EQ(tables(), before) << message.toStdString();
        EXPECT_TRUE(Protokoll().join('\n').contains(message)) << message.toStdString();
    };
    check(XML("<ClubList/>"), "Fehlerhafte oder falsche XML-Datei");
    check(XML("<ClassList><Class><Id>2</Id></Class><Cla"), "Fehlerhafte oder falsche XML-Datei");
    check(List("<Class><Leg/></Class>"), "Keine Zeile der Datei");
    check(Lines(";2;Ä;Ö;3\n;3;Ü;\xE4;3\n"), "Bitte konvertieren Sie");
    check(CSV("QV0003_V12;Nr;Kurz;Lang;AnzL\n;2;A;A;3\n;3;B;"),
          "Die Datei endet mitten in einer Zeile");

    Import(Lines(";2;A;A;3\n;3;B;B;3"), iaNeu);
    EXPECT_THAT(Classes(), ElementsAre("1|H21|4", "2|A|3", "3|B|3"));
}

TEST_F(ClassImport, ReadsTheExamplesOfTheStandard) {
    const QString examples = qEnvironmentVariable("QV_OUTSIDE") + "/iof/3.0/examples/";
    if (!QFile::exists(examples)) GTEST_SKIP() << "needs the examples in QV_OUTSIDE";
    Import(examples + "ClassList.xml", iaNeu);
    EXPECT_THAT(
        Records("Kat", {"KatNr", "KatLang", "AnzL", "Xtra1", "Xtra2"}),
        ElementsAre("1||4|false|true", "2|Women Open|3|false|true", "3|Men Open|3|false|true"));
    for (const char* withoutIds : {"ClassList_Relay_Step1.xml", "ClassList_Individual_Step1.xml"}) {
        Import(examples + withoutIds);
        EXPECT_THAT(Reasons(), ElementsAre()) << withoutIds;
    }
}
