#include "courses/import/CourseImports.h"
#include "courses/lists/BahnExport.h"
#include "courses/rules/BahnChanges.h"
#include "framework/formats/RptFontStyle.h"

class BahnImport : public CourseImports {
protected:
    // Courses 1 and 2 are both in use.
    void AddCourses() {
        AddPosten({31, 32, 33});
        AddBahn("Lang", 1, 2);
        SetTeil(1, "1A", {31, 33}, {{"BahnHm", 40}});
        SetTeil(1, "1B", {32, 33}, {{"BahnKm", 2.125}});
        AddBahn("Kurz; \"leicht\"", 0, 2);
        SetTeil(2, "2A", {33}, {{"ImportVar", "K12"}});
        WK.Set("Bahnen", 1, {{"StartCodeNr", 2}, {"ZielStr", 150}});
        AddStaffel(AddKat("H21", {1, 2, 1}), {"A", "#2", "B"});
        AddKat("D21", {2, 2});
    }
    QString Bahnen() { return Stored("Bahnen", "BahnNr;Bez"); }
    void DeleteAllFirst() { options.ImportPostenNeu = options.DeleteBahnVerteilung = true; }
};

// --- The program's own layout ---

TEST_F(BahnImport, AnExportCanBeImportedAgain) {
    AddCourses();
    const auto stored = [&] {
        return Records("Bahnen") + Records("Kat") + Records("PosBes", {"CodeNr"}) +
               Records("BahnTeil", {"BahnNr", "TbNr", "Var", "ImportVar", "BahnKm", "BahnHm",
                                    "CodeNr1", "CodeNr2", "CodeNr3"});
    };
    const QStringList before = stored();
    QString text = GetBahnCSVHeader() + "\r\n";
    {
        TKarteiTable bahnen = WK.Table("Bahnen"), teile = WK.Table("BahnTeil"),
                     kat = WK.Table("Kat");
        for (TKarteiTable* table : {&bahnen, &teile, &kat}) table->Open();
        for (const int bahnNr : {1, 2})
            text += GetBahnCSVRecord(bahnNr, bahnen, teile, kat) + "\r\n";
    }
    AddKat("Alt", {AddBahn("Alt", 1, 1)});
    AddPosten({99});
    WK.Add("PosReserv", {{"CodeNr", 33}, {"ReserveCodeNr", 133}});
    WK.Add("SpKat", {{"KatNr", 1}, {"CodeNr", 31}});
    WK.Add("SpKat", {{"KatNr", 0}, {"CodeNr", 32}});

    DeleteAllFirst();
    ImportBahnen(CSV(text.toUtf8()), iaNeu);
    EXPECT_THAT(stored(), IsSupersetOf(before));
    EXPECT_EQ(stored().size(), before.size() + 1); // the class that has lost its course
    EXPECT_EQ(Kombis(), "- - -");
    EXPECT_EQ(WK.Count("PosReserv"), 1); // control 33 was imported again
    EXPECT_EQ(Stored("SpKat", "CodeNr"), "31, 32");
    EXPECT_EQ(Stored("PosBes", "CodeNr;PBes"), "31 P31, 32 P32, 33 Importiert");
    EXPECT_THAT(Protokoll(),
                IsSupersetOf({"Anzahl Import-Zeilen: 2", "Bahnen|2|0|0", "Teilbahnen|0|4|0",
                              "Postens|1|4|0", "Zuordnung zu Kategorien||5|0", "     Alt/1",
                              "1 Lang; QV_NormalMode; 2; 1|Bahn neu eingefuegt"}));
    EXPECT_THAT(Protokoll(), Not(Contains(Says("Fehlerhafte Bahnverteilung"))));
}

TEST_F(BahnImport, FindsOrAddsACourseAsTheOptionsSay) {
    const QString same = "1 Lang, 2 Kurz";
    const struct {
        int Action;
        const char *Ident, *Line, *Reason;
        QString Bahnen;
    } cases[]{
        {iaAdd, "BahnNr", ";;Neu;;;0;1;1", "Bahn neu eingefuegt", same + ", 9001 Neu"},
        {iaAdd, "Bez", ";1;Neu;;;0;1;1", "Bahn-Nr. schon vorhanden", same},
        {iaAdd, "BahnNr", ";3;lang;;;0;1;1", "Bezeichnung schon vorhanden", same},
        {iaUpdate, "BahnNr", ";1;LANG;;;0;1;1", "Bahn geaendert", "1 LANG, 2 Kurz"},
        {iaUpdate, "BahnNr", ";1;Kurz;;;0;1;1", "Bezeichnung schon vorhanden", same},
        {iaUpdate, "BahnNr", ";;Lang;;;0;1;1", "Bahnnummer fehlt", same},
        {iaUpdate, "BahnNr", ";3;Lang;;;0;1;1", "Bahn nicht gefunden", same},
        {iaUpdate, "Bez", ";7;lang;;;0;1;1", "Bahn geaendert", "1 lang, 2 Kurz"},
        {iaAddUpdate, "BahnNr", ";3;Neu;;;x;11;1", "Bahn neu eingefuegt", same + ", 3 Neu"},
        {iaAddUpdate, "BahnNr", ";;Lang;;;0;1;1", "Bezeichnung schon vorhanden", same},
        {iaAddUpdate, "Bez", ";;Lang;;;0;1;1", "Bahn geaendert", same},
        {iaAddUpdate, "Bez", ";2;Lang;;;0;1;1", "Bahn-Nr. schon vorhanden", same},
        {iaAdd, "", ";3;Neu;;;0;;1", "+++ Nicht importiert: Bahnangaben unvollstaendig", same},
        {iaAdd, "", ";3;Neu;;;X;1;2", "+++ Nicht importiert: Teilbahn/Variante unzulaessig", same},
        {iaAdd, "", ";3;Neu;;;0;11;1", "+++ Nicht importiert: Teilbahn/Variante unzulaessig", same},
        {iaAdd, "", ";3;;;;0;1;1", "Bahnbezeichnung fehlt", same},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Line);
        WK.Table("Bahnen").EmptyTable();
        for (const char* bez : {"Lang", "Kurz"}) AddBahn(bez, 1, 1);
        ImportBahnen(BahnCSV(c.Line + QByteArray("\n\n//***\n\n")), c.Action, c.Ident);
        EXPECT_THAT(Reasons(), ElementsAre(c.Reason));
        EXPECT_EQ(Bahnen(), c.Bahnen);
    }
}

TEST_F(BahnImport, PartsAndClassesGetANewCourseNumber) {
    AddCourses();
    ImportBahnen(BahnCSV(";7;Lang;;;0;2;1\n\n7;1;b;;1.5;;32\n//***\n;1;Neu;;;0;2;1\n\n//***\n"),
                 iaAddUpdate, "Bez");
    EXPECT_EQ(Teile(7), "1A 31 33, 1B 32");
    EXPECT_EQ(Teile(1), "1A, 1B");
    EXPECT_EQ(KatBahnen(), "H21 7 2 7, D21 2 2");
}

TEST_F(BahnImport, PartsAreImportedEvenIfTheCourseKeepsItsNumber) {
    AddCourses();
    ImportBahnen(BahnCSV(";7;Lang;;;0;2;1\n\n7;1;A;;;;33\n//***\n"), iaUpdate, "Bez");
    EXPECT_EQ(Teile(1), "1A 33, 1B 32 33");
}

TEST_F(BahnImport, RejectsInvalidClassesAndPartsButImportsTheRest) {
    AddKat("H21", {0, 0, 0});
    AddKat("D21", {0, 0});
    ImportBahnen(BahnCSV(";1;Lang;;;0;2;1\n"
                         "h21|2;D21|5;Keine;D21;H21|0;H21|3\n"
                         ";1;A;;\"1,25\";10;31;32\n"
                         "1;1;B;;;;40;abc;41\n"
                         "1;1;B;;;;0\n"
                         "2;1;B;;;;42\n"
                         "1;1;C;;;;43\n"
                         "//***\n"
                         ";1;Doppelt;;;0;1;1\nH21\n1;1;A;;;;44\n"),
                 iaAdd);
    EXPECT_THAT(Reasons(), ElementsAre("Bahn neu eingefuegt", "Anzahl Strecken dieser Kategorie: 2",
                                       "Kategorien konnten nicht auf die Bahn zugeordnet werden",
                                       "Code-Nr. unzulaessig: abc", "Code-Nr. unzulaessig: 0",
                                       "+++ Nicht importiert: Bahnnummer falsch",
                                       "+++ Nicht importiert: Teilbahn/Variante unbekannt",
                                       "Bahn-Nr. schon vorhanden"));
    EXPECT_EQ(KatBahnen(), "H21  1, D21 1 1");
    EXPECT_EQ(Teile(1), "1A 31 32, 1B");
    EXPECT_EQ(Stored("BahnTeil", "BahnKm;BahnHm"), "1.25 10, ");
    EXPECT_EQ(Stored("PosBes", "CodeNr;PBes"), "31 Importiert, 32 Importiert");
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Bahnen|1|0|1", "Teilbahnen|0|1|5"}));
}

TEST_F(BahnImport, NamesControlsThatDontFitIntoAPart) {
    QByteArray codes;
    for (int codeNr = 31; codeNr <= 96; ++codeNr) codes += ';' + QByteArray::number(codeNr);
    ImportBahnen(BahnCSV(";1;Lang;;;0;1;1\n\n1;1;A;;;" + codes + "\n//***\n"));
    EXPECT_THAT(Reasons(), ElementsAre("Bahn neu eingefuegt",
                                       "Hoechstens 64 Posten. Nicht geprueft werden: 95 96"));
    EXPECT_TRUE(Teile(1).endsWith(" 93 94"));
}

TEST_F(BahnImport, WarnsAboutLostCoursesAndWrongForking) {
    AddCourses();
    AddStaffel(AddKat("H45", {9, 0, 1}), {"A", "A", "AB"});
    AddStaffel(AddKat("Reserve", {0}, {{"KatNr", ReserveKatNr}}), {""});
    WK.Table("PosBes").EmptyTable();
    ImportBahnen(BahnCSV(";1;Lang;;;0;1;1\n\n1;1;A;;;;31\n//***\n"));
    const QStringList all = Protokoll();
    EXPECT_THAT(
        all.mid(all.indexOf("Warnungen") + 1, 12),
        ElementsAre("Bahnen, die durch diesen Import verloren gingen|1||", "     9",
                    "Posten, die durch diesen Import verloren gingen|1||", "     33",
                    "Laeufer, die jetzt andere Posten haben als zuvor: Karten vergleichen|3||",
                    "     Lang A: 1/1", "     Lang AB: 2/3", "     Lang B: 1/3",
                    "Fehlende Bahnzuordnungen|1||", "     H45/2", "Fehlerhafte Bahnverteilung|1||",
                    "     2/2"));
}

TEST_F(BahnImport, WarnsAboutPartsWithoutControlsAndRequiresAnotherCheckOfCards) {
    AddCourses();
    const auto warnings = [&] {
        const QStringList all = Protokoll();
        return all.mid(all.indexOf("Warnungen"));
    };
    const QString cards = RptMark::Bold + QString(ChipsAlreadyReadText);
    const QString parts = "Teilbahnen ohne Posten, die jemand laeuft|";
    const QByteArray line = ";1;Lang;;;0;2;1\n\n1;1;A;;;;31\n1;1;B;;;;";
    ImportBahnen(BahnCSV(line + "32\n//***\n"));
    EXPECT_THAT(warnings(), Not(Contains(Says(parts))));
    EXPECT_THAT(warnings(), Not(Contains(cards)));

    WK.Add("Chip", {{"IdNr", 1}});
    ImportBahnen(BahnCSV(line + ";\n//***\n"));
    EXPECT_THAT(warnings(), IsSupersetOf({parts + "1||", QString("     1 Lang 1B")}));
    EXPECT_EQ(warnings().last(), cards);
    // Parts without controls aren't reported if the whole course has none.
    SetTeil(1, "1A", {});
    ImportVerteilung(CSV("QV0022;\n;1;A;#2;B"), {.IsKurzFormat = true});
    EXPECT_THAT(warnings(), Not(Contains(Says(parts))));
    EXPECT_EQ(warnings().last(), cards);
}

// The last file lacks variant B. The import names this variant, because its runners still have the
// old controls.
TEST_F(BahnImport, NamesCombinationsMissingInTheFile) {
    const auto file = [this](const char* second) {
        QByteArray courses;
        for (const char* name : {"A", second}) {
            courses += QByteArray("<Course><Name>Kurz ") + name +
                       "</Name><CourseFamily>Kurz</CourseFamily>"
                       "<CourseControl type=\"Control\"><Control>" +
                       QByteArray::number(31 + *name) +
                       "</Control></CourseControl>"
                       "</Course>";
        }
        return RaceXML(courses);
    };
    ImportBahnen(file("B"));
    AddStaffel(AddKat("H21", {9001, 9001}), {"#1", "#2"});
    ImportBahnen(file("B"));
    EXPECT_FALSE(Protokoll().join('|').contains("nicht mehr haben"));
    ImportBahnen(file("C"));
    EXPECT_TRUE(Protokoll().join('|').contains("Kurz #2 B: "));
}

// Classes run the old controls until the new course is assigned.
TEST_F(BahnImport, NamesAnOldCourseKeptBesideItsRenamedSuccessor) {
    const auto import = [this](const QByteArray& family) {
        ImportBahnen(RaceXML("<Course><Name>" + family + " A</Name><CourseFamily>" + family +
                             "</CourseFamily><CourseControl type=\"Control\"><Control>31</Control>"
                             "</CourseControl></Course>"));
        return Protokoll().join('|').contains("weil Staffeln sie laufen|1|||     9001 Mix");
    };
    EXPECT_FALSE(import("Mix"));
    AddStaffel(AddKat("H21", {9001}), {"#1"});
    EXPECT_FALSE(import("Mix"));
    EXPECT_TRUE(import("Mixed"));
    EXPECT_FALSE(import("Mixed")); // known from the last import
}

TEST_F(BahnImport, AnInvalidFileChangesNothing) {
    AddCourses();
    WK.Add("SpKat", {{"KatNr", 1}, {"CodeNr", 31}});
    const QStringList before = Everything();
    DeleteAllFirst();
    const QByteArray course = "<Course><Name>A</Name><CourseFamily>F</CourseFamily></Course>";
    const std::function<QString()> files[]{
        [&] { return CSV("QV0020;\n;1;2\n"); },
        [&] { return CSV("QV0015;Bahnnummer\nKategorien\nBahnnummer\n"); },
        [&] { return BahnCSV("1,Lang,0,2,1\n\n//***\n"); },
        [&] { return CSV("Liebe Bahnleger\n"); },
        [&] { return CSV(";;999.1;1.0;10;S1;0.1;31\n"); },
        [&] { return XML(R"(<EntryList iofVersion="3.0"/>)"); },
        [&] { return XML(R"(<CourseData iofVersion="2.0.3"><Course/></CourseData>)"); },
        [&] { return XML(R"(<CourseData iofVersion="3.0"><RaceCourseData>)" + course); },
        [&] { return XML("<CourseData><Course><CourseName>A</CourseName></Course></CourseData>"); },
        [&] { return RaceXML("<Course><Length>900</Length></Course>"); },
    };
    for (const auto& make : files) {
        const QString file = make();
        SCOPED_TRACE(Content(file).toStdString());
        ImportBahnen(file, iaNeu);
        EXPECT_EQ(Everything(), before);
        EXPECT_THAT(Protokoll(), Contains(Says("*** ")));
        EXPECT_THAT(Protokoll(), Not(Contains("Warnungen")));
    }
}

TEST_F(BahnImport, NothingIsDeletedIfTheFileConflictsWithOldCourses) {
    AddCourses();
    const QStringList before = Everything();
    DeleteAllFirst();
    const struct {
        QByteArray Content;
        const char* Reason;
    } cases[]{
        {"QV0015;\n\n\n;1;Neu;;;0;1;1\n\n1;1;A;;;;40\n//***\n", "Bahn-Nr. schon vorhanden"},
        {"QV0015;\n\n\n;3;Lang;;;0;1;1\n\n3;1;A;;;;40\n//***\n", "Bezeichnung schon vorhanden"},
        {";;1.1;1.0;10;S1;0.1;40\n", "Bahn muss im Einfach-Modus definiert sein"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Reason);
        ImportBahnen(CSV(c.Content), iaAdd);
        EXPECT_THAT(Reasons(), ElementsAre(c.Reason));
        EXPECT_EQ(Everything(), before);
    }
    ImportBahnen(CSV(cases[2].Content), iaNeu);
    EXPECT_EQ(Bahnen(), "9001 H21 OCAD Bahn");
    EXPECT_EQ(Kombis(), "#1 - -"); // only the old combinations are deleted
}

// --- IOF XML ---

TEST_F(BahnImport, ReadsSectionsAndVariationsOfVersion2) {
    AddKat("H21", {0, 0});
    AddKat("D21", {0, 0});
    const auto control = [](const QByteArray& code, const QByteArray& length) {
        return "<CourseControl><ControlCode>" + code + "</ControlCode><LegLength>" + length +
               "</LegLength></CourseControl>";
    };
    const auto branch = [](const QByteArray& id, const QByteArray& controls) {
        return "<CourseBranch><CourseBranchId>" + id + "</CourseBranchId>" + controls +
               "</CourseBranch>";
    };
    ImportBahnen(
        XML("<CourseData><Control><ControlCode>99</ControlCode></Control>"
            "<Course><CourseName>Lang; neu</CourseName><CourseId>0</CourseId>"
            "<ClassShortName>H21</ClassShortName>"
            "<CourseVariation><CourseVariationId>0</CourseVariationId></CourseVariation>"
            "<CourseSectionList><StartPointCode>S2</StartPointCode>"
            "<CourseSection><CourseSectionId>1</CourseSectionId>" +
            branch("A", control("31", "300") + control("32", "1.200")) +
            branch("B", control("33", "x")) +
            "</CourseSection><CourseSection><CourseSectionId>2</CourseSectionId>" +
            branch("A", control("34", "50") + control("F1", "20")) +
            "</CourseSection><DistanceToFinish>120</DistanceToFinish></CourseSectionList></Course>"
            "<Course><CourseName>Kurz</CourseName><CourseId>K</CourseId>"
            "<Class><ClassShortName>D21</ClassShortName><Leg>2</Leg></Class>"
            "<CourseVariation><CourseVariationId>4</CourseVariationId><Name>AB</Name>"
            "<CourseLength>800</CourseLength><CourseClimb>15</CourseClimb>" +
            control("35", "1") +
            "</CourseVariation><CourseVariation><CourseVariationId>5</CourseVariationId>"
            "<CourseLength>12500</CourseLength>" +
            control("36", "1") + "</CourseVariation></Course></CourseData>"));
    EXPECT_THAT(Records("Bahnen", {"BahnNr", "Bez", "StartCodeNr", "ZielStr", "SimpleModus",
                                   "AnzTb", "AnzVar"}),
                ElementsAre("1|Lang; neu|2|120|false|2|2", "9001|Kurz|||true|1|2"));
    EXPECT_EQ(Teile(1), "1A 31 32, 1B 33, 2A 34, 2B 34");
    EXPECT_EQ(Teile(9001), "1A 35, 2A 36");
    EXPECT_THAT(Records("BahnTeil", {"ImportVar", "BahnKm", "BahnHm"}),
                ElementsAre("|1.5|", "||", "|0.07|", "|0.07|", "AB|0.8|15", "5|12.5|15"));
    EXPECT_EQ(KatBahnen(), "H21 1 1, D21  9001");
    EXPECT_THAT(Protokoll(), Contains("Automatisch erzeugte Bahnnummern (ab 9001)|1||"));
}

static QByteArray Course(const QByteArray& name, const QByteArray& family,
                         const QByteArray& content) {
    return "<Course><Name>" + name + "</Name><CourseFamily>" + family + "</CourseFamily>" +
           content + "</Course>";
}

static QByteArray Control(const QByteArray& code) {
    return "<CourseControl><Control>" + code + "</Control></CourseControl>";
}

TEST_F(BahnImport, CreatesACourseForEachFamilyOfVersion3) {
    AddBahn("Normal", 1, 2);
    AddKat("H21", {0, 0, 0});
    AddKat("D21", {0, 0});
    const QByteArray alternative =
        "<CourseControl><Control>32</Control><Control>132</Control></CourseControl>";
    const QByteArray race =
        "<Control><Id>31</Id><PunchingUnitId>31</PunchingUnitId><PunchingUnitId>131</"
        "PunchingUnitId></Control>"
        "<Control><Id>77</Id><PunchingUnitId>177</PunchingUnitId></Control>" +
        Course("Lang-2", "Lang",
               "<Length>1770.4</Length><Climb>45.0</Climb>"
               R"(<CourseControl type="Start"><Control>S3</Control></CourseControl>)"
               R"(<CourseControl randomOrder="true"><Control>40</Control></CourseControl>)"
               R"(<CourseControl type="CrossingPoint"><Control>50</Control></CourseControl>)" +
                   Control("31") + Control("40A") + alternative) +
        Course("Lang_3", "Lang",
               alternative +
                   R"(<CourseControl type="Finish"><LegLength>150</LegLength></CourseControl>)") +
        Course("A", "Normal", {}) + Course("", "", {}) +
        "<ClassCourseAssignment><ClassName>h21</ClassName><AllowedOnLeg>2</AllowedOnLeg>"
        "<AllowedOnLeg>4</AllowedOnLeg><CourseFamily>lang</CourseFamily></ClassCourseAssignment>"
        "<ClassCourseAssignment><ClassId>1</ClassId><ClassName>D21</ClassName>"
        "<CourseFamily>Lang</CourseFamily></ClassCourseAssignment>"
        "</RaceCourseData><RaceCourseData>" +
        Course("A", "Zweiter Lauf", {});
    ImportBahnen(RaceXML(race));
    EXPECT_THAT(Reasons(),
                ElementsAre("Bahn neu eingefuegt", "Bahn muss im Einfach-Modus definiert sein",
                            "Bahnbezeichnung fehlt", "Code-Nr. unbekannt"));
    EXPECT_EQ(Stored("Bahnen", "BahnNr;Bez;AnzVar;ZielStr"), "1 Normal 2, 9001 Lang 2 150");
    EXPECT_EQ(Teile(9001), "1A 31 32 40, 2A 32");
    EXPECT_EQ(Stored("BahnTeil", "ImportVar;BahnKm;BahnHm"), ", , 2 1.77 45, 3");
    EXPECT_EQ(KatBahnen(), "H21  9001, D21 9001 9001");
    EXPECT_EQ(Stored("PosReserv", "CodeNr;ReserveCodeNr"), "31 131, 32 132");

    const QStringList before = Everything();
    ImportBahnen(RaceXML(race), iaUpdate);
    EXPECT_EQ(Everything(), before);
    EXPECT_THAT(Protokoll(), Contains("Ersatzposten|0|2|1"));
    EXPECT_TRUE(Protokoll().join('|').contains("Nur der erste wurde importiert."));
    EXPECT_TRUE(Protokoll().join('|').contains("nicht geprueft werden|1|||     40A"));
}

// "#2" should be map 2, but programs sort courses as texts.
TEST_F(BahnImport, NumberedVariantsAreStoredByMapNumber) {
    const auto file = [&](std::initializer_list<const char*> names) {
        QByteArray courses;
        for (const QByteArray name : names) {
            courses += Course("Dam " + name, "Dam", Control(QByteArray::number(30 + name.toInt())));
        }
        return RaceXML(courses);
    };
    ImportBahnen(file({"1", "10", "2", "3"}));
    EXPECT_EQ(Stored("BahnTeil", "TbNr;ImportVar;CodeNr1"), "1 1 31, 2 2 32, 3 3 33, 4 10 40");
    ImportBahnen(file({"1", "10", "11", "2", "3", "4"})); // runners keep their variants
    EXPECT_EQ(Stored("BahnTeil", "TbNr;ImportVar;CodeNr1"),
              "1 1 31, 2 2 32, 3 3 33, 4 10 40, 5 4 34, 6 11 41");
}

TEST_F(BahnImport, ATypedCourseWithoutForksIsUpdated) {
    SetTeil(AddBahn("Kurz", 1, 1), "1A", {31, 32});
    ImportBahnen(RaceXML(Course("Kurz", {}, Control("31") + Control("33"))));
    EXPECT_EQ(Teile(1), "1A 31 33");
    ImportBahnen(RaceXML(Course("Kurz-A", "Kurz", Control("31") + Control("33")) +
                         Course("Kurz-B", "Kurz", Control("34") + Control("35"))));
    EXPECT_EQ(Teile(1), "1A 31 33, 2A 34 35");
    EXPECT_THAT(Reasons(), IsEmpty());
}

TEST_F(BahnImport, AddingCoursesOfVersion3KeepsExistingOnesOfTheSameName) {
    AddCourses();
    AddBahn("Einfach", 0, 1);
    SetTeil(3, "1A", {31}, {{"ImportVar", "A"}});
    AddKat("H45", {3});
    const auto assign = [](const QByteArray& kat, const QByteArray& family) {
        return "<ClassCourseAssignment><ClassName>" + kat + "</ClassName><CourseFamily>" + family +
               "</CourseFamily></ClassCourseAssignment>";
    };
    ImportBahnen(RaceXML(Course("Einfach-A", "Einfach", Control("50")) +
                         Course("Lang-A", "Lang", Control("50")) +
                         Course("Neu-A", "Neu", Control("32")) +
                         Course("Neu-B", "Neu", Control("33")) + assign("D21", "Einfach") +
                         assign("H45", "Neu")),
                 iaAdd);
    EXPECT_THAT(Reasons(), ElementsAre("Bezeichnung schon vorhanden", "Bezeichnung schon vorhanden",
                                       "Bahn neu eingefuegt", "Bahn wurde nicht importiert"));
    EXPECT_EQ(Teile(3) + "; " + Teile(9001), "1A 31; 1A 32, 2A 33");
    EXPECT_EQ(KatBahnen(), "H21 1 2 1, D21 2 2, H45 9001");
    EXPECT_EQ(Stored("PosBes", "CodeNr"), "31, 32, 33");
}

TEST_F(BahnImport, LongNamesCutToTheSameTextDoNotOverwriteEachOther) {
    const QByteArray family(30, 'F');
    const QString file = RaceXML(Course("ABCABCABCABA", family + '1', Control("31")) +
                                 Course("ABCABCABCABB", family + '1', Control("32")) +
                                 Course("ABCABCABCABA", family + '2', Control("33")));
    for (int run = 0; run < 2; ++run) {
        ImportBahnen(file);
        EXPECT_EQ(Teile(9001), "1A 31, 2A 32");
        EXPECT_THAT(Reasons(), Contains("Bezeichnung schon vorhanden"));
    }
}

// --- What stays ---

class FinishedRace : public BahnImport {
protected:
    FinishedRace() {
        AddCourses();
        WK.Add("PosReserv", {{"CodeNr", 31}, {"ReserveCodeNr", 131}});
        WK.Add("SpKat", {{"KatNr", 1}, {"CodeNr", 45}});
        AddPosten({45, 99});
    }
    // Imports with the dialog's defaults, changed by `choose`.
    void Import(const QString& file, const std::function<void(TQVBahnImportForm&)>& choose = {}) {
        const TFormPtr dialog(CreateForm<TQVBahnImportForm>(&Main, IniName(BahnCode)));
        InNextDialog([&](TZNForm*) {
            Click(file.endsWith(".xml") ? dialog->rb_XML : dialog->rb_CSV);
            Click(dialog->fld_Dateiname);
            Press(dialog.get(), "Ctrl+A", file);
            if (choose) choose(*dialog.get());
            Click(dialog->btn_OK);
        });
        ASSERT_EQ(dialog->ShowModal(), mrOk);
        TImportHandler settings(IniName(BahnCode));
        settings.ReadFromIni();
        Run<TQVRptBahnImportForm>(settings);
    }
};

TEST_F(FinishedRace, LosesNothingIfCoursesAreAdded) {
    const QStringList before = Everything();
    const QString file = RaceXML("<Course><Name>Kinder</Name>" + Control("33") +
                                 "</Course><Course><Name>Familien</Name>" + Control("50") +
                                 "</Course><ClassCourseAssignment><ClassName>D21</ClassName>"
                                 "<AllowedOnLeg>2</AllowedOnLeg><CourseName>Kinder</CourseName>"
                                 "</ClassCourseAssignment>");
    for (int run = 0; run < 2; ++run) {
        Import(file);
        EXPECT_EQ(Bahnen(), "1 Lang, 2 Kurz; \"leicht\", 9001 Kinder, 9002 Familien");
        EXPECT_EQ(Teile(9001) + Teile(9002), "1A 331A 50");
        EXPECT_EQ(KatBahnen(), "H21 1 2 1, D21 2 9001");
        QStringList missing = before;
        for (const QString& record : Everything()) missing.removeOne(record);
        EXPECT_EQ(missing.size(), 1); // class D21 with its new course
    }
}

// If a file has forks as separate courses, the last one mustn't apply to everybody.
TEST_F(FinishedRace, ALegKeepsTheFirstCourseThatTheFileAssigns) {
    const auto assign = [](const QByteArray& course) {
        return "<ClassCourseAssignment><ClassName>D21</ClassName><AllowedOnLeg>2</AllowedOnLeg>"
               "<CourseName>" +
               course + "</CourseName></ClassCourseAssignment>";
    };
    Import(RaceXML("<Course><Name>Kinder</Name>" + Control("33") +
                   "</Course><Course><Name>Familien</Name>" + Control("50") + "</Course>" +
                   assign("Kinder") + assign("Familien")));
    EXPECT_EQ(KatBahnen(), "H21 1 2 1, D21 2 9001");
    EXPECT_THAT(Reasons(),
                testing::Contains("Die Datei hat schon eine andere Bahn fuer die Strecke"));
}

TEST_F(FinishedRace, KeepsValuesMissingInAnXMLFile) {
    const QString file = XML("<CourseData><Course><CourseName>Lang</CourseName>"
                             "<CourseId>6</CourseId><CourseSectionList><CourseSection>"
                             "<CourseSectionId>1</CourseSectionId>"
                             "<CourseBranch><CourseBranchId>A</CourseBranchId></CourseBranch>"
                             "<CourseBranch><CourseBranchId>B</CourseBranchId></CourseBranch>"
                             "</CourseSection></CourseSectionList></Course></CourseData>");
    const QStringList before = Everything();
    Import(file);
    EXPECT_EQ(Everything(), before);
}

TEST_F(FinishedRace, DeletesOnlyUnusedCoursesAndControls) {
    AddKat("Leer", {AddBahn("Alt", 1, 1)});
    const auto choose = [](const std::vector<const char*>& buttons) {
        return [=](TQVBahnImportForm& dialog) {
            for (const char* button : buttons) Click(FindPart(&dialog, button));
        };
    };
    const QString file = BahnCSV(";7;Neu;;;0;1;1\n\n7;1;A;;;;60\n//***\n");
    Import(file, choose({"rb_BahnNeu", "rb_PostenNeu"}));
    EXPECT_EQ(Bahnen(), "1 Lang, 2 Kurz; \"leicht\", 7 Neu");
    EXPECT_EQ(KatBahnen(), "H21 1 2 1, D21 2 2, Leer");
    EXPECT_EQ(Kombis(), "A #2 B");
    EXPECT_EQ(Stored("PosBes", "CodeNr"), "31, 32, 33, 45, 60");

    EXPECT_THAT(ShownBoxes().last().toStdString(), HasSubstr("1 Bahn, 1 Posten"));
    EXPECT_THAT(Protokoll(), IsSupersetOf({"     3 Alt", "     2 Kurz; \"leicht\""}));

    Import(file, choose({"rb_BahnNeu", "rb_PostenNeu", "fld_DeleteBahnverteilung"}));
    EXPECT_EQ(Bahnen(), "7 Neu");
    EXPECT_EQ(KatBahnen(), "H21, D21, Leer");
    EXPECT_EQ(Kombis(), "- - -");
    EXPECT_EQ(Stored("PosBes", "CodeNr"), "45, 60");
    EXPECT_EQ(WK.Count("PosReserv"), 0);
    EXPECT_EQ(WK.Count("SpKat"), 1);
}

// --- The text export ---

TEST_F(BahnImport, ATextFileCreatesCoursesAndCombinations) {
    const int h21 = AddKat("H21", {0, 0}, {{"Xtra2", true}});
    AddStaffel(h21, {"", ""});
    AddLaeufer(AddStaffel(h21, {"", ""}), 201, "");
    AddStaffel(AddKat("D21", {AddBahn("Normal", 1, 2), AddBahn("Einfach", 0, 1)}), {"", ""});
    AddStaffel(AddKat("H45", {0}), {""});
    ImportBahnen(CSV("H21;x;1.1;4.250;120;S1;0.300;31;0.100;X1;0.400;32;0.150;F1\n"
                     ";;1.2;4.1;100;S1;0.300;33;0.150;F1\n"
                     ";;2.1;4.1;100;S1;0.300;33;0.150;F1;;\n"
                     ";;2.2;4.3;120;S1;0.300;031;0.400;32;0.150;F1\n"
                     ";;3.1;1;1;S1;0.300;31\n"
                     ";;3.2;1;1;S1;0.300;31\n"
                     ";;4.1;1;1;S2;0.300;31;0.200;34\n"
                     ";;4;1;1;S1\n;;9.1;1;1;S1\n;;4.2;1;1;S1\n"));
    EXPECT_THAT(Reasons(),
                ElementsAre("Bahn neu eingefuegt", "Bahn muss im Einfach-Modus definiert sein",
                            "Bahn neu eingefuegt", "Formatfehler Startnr/Strecke",
                            "Startnummer unbekannt", "Laeufer nicht gefunden"));
    EXPECT_THAT(Records("Bahnen", {"BahnNr", "Bez", "StartCodeNr", "ZielStr", "AnzVar"}),
                ElementsAre("1|Normal|||2", "2|Einfach|||2", "9001|H21 OCAD Bahn|1|150|2",
                            "9002|H45 OCAD Bahn|2||1"));
    EXPECT_EQ(Teile(9001), "1A 31 32, 2A 33");
    EXPECT_EQ(Teile(9002), "1A 31 34");
    EXPECT_EQ(KatBahnen(), "H21 9001 9001, D21 1 2, H45 9002");
    EXPECT_EQ(Kombis(), "#1 #2 #2 #1 #1 - #2 #1");
    EXPECT_THAT(Protokoll(),
                IsSupersetOf({"Anzahl Import-Zeilen: 10", "Bahnen|2|4|4", "Teilbahnen|4|2|0",
                              "Startnummern: Bahnen zugeordnet||6|2",
                              "Fehlerhafte Bahnverteilung|1||", "     3/1"}));
}

// --- The dialog ---

TEST_F(BahnImport, DialogRemembersFilesButNotTheChoiceToDelete) {
    const QString text = XML("text"), csv = CSV("QV0015;\n");
    TImportHandler stored = Settings(BahnCode, csv);
    stored.WriteToIni();
    const TFormPtr dialog(CreateForm<TQVBahnImportForm>(&Main, IniName(BahnCode)));
    InNextDialog([&](TZNForm*) {
        EXPECT_TRUE(dialog->rb_XML->isChecked());
        EXPECT_FALSE(FindPart(dialog.get(), "rb_IdentBahnBez")->isEnabled());
        Click(dialog->rb_CSV);
        EXPECT_EQ(dialog->fld_Dateiname->Dateiname(), csv);
        Click(FindPart(dialog.get(), "rb_IdentBahnBez"));
        Click(dialog->rb_OCADTxt);
        Click(dialog->fld_Dateiname);
        Press(dialog.get(), "Ctrl+A", text);
        EXPECT_FALSE(dialog->fld_DeleteBahnverteilung->isEnabled());
        for (const char* name : {"rb_BahnNeu", "fld_DeleteBahnverteilung"}) {
            Click(FindPart(dialog.get(), name));
        }
        Click(dialog->btn_OK);
    });
    ASSERT_EQ(dialog->ShowModal(), mrOk);

    stored.ReadFromIni();
    options.Read(IniName(BahnCode));
    EXPECT_EQ(stored.CSVFilename, csv);
    EXPECT_EQ(stored.ImportAction, iaNeu);
    EXPECT_EQ(stored.ImportIdentField, "Bez");
    EXPECT_EQ(options.BahnImportFormat, TBahnImportOptions::OCADTxt);
    EXPECT_EQ(options.OCADTxtFilename, text);
    EXPECT_FALSE(options.ImportPostenNeu);
    EXPECT_THAT(stored.ImportOptions,
                ElementsAre("OCAD Export-Datei (Text)", "Bahnen: Loeschen und neu erzeugen",
                            "Postens: Vorhandene benutzen",
                            "Staffeln Bahnverteilung loeschen: Ja"));

    const TFormPtr next(CreateForm<TQVBahnImportForm>(&Main, IniName(BahnCode)));
    EXPECT_TRUE(FindPart<QRadioButton>(next.get(), "rb_BahnAddUpdate")->isChecked());
    EXPECT_TRUE(FindPart<QRadioButton>(next.get(), "rb_IdentBahnBez")->isChecked());
    EXPECT_FALSE(next->fld_DeleteBahnverteilung->isChecked());
}
