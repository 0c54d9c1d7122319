#include "courses/import/CourseImports.h"
#include "courses/lists/QVRptBahnVerteilung.h"
#include "courses/rules/Kombis.h"
#include "data/rules/XtraWertung.h"
#include "framework/basics/Wertung.h"
#include "support/reports/ExportList.h"

class VerteilungImport : public CourseImports {
protected:
    // Team 1 runs a course of 3 parts with 2 variants on legs 1 and 3, and a simple one on leg 2,
    // with two extra runners.
    void AddTeam(const QStringList& kombis = {"", "", ""}) {
        AddBahn("Lang", 3, 2);
        AddBahn("Kurz", 0, 5);
        int tbNr = 0;
        for (const char* name : {"k12", "7/Nord", "5", "ABCABCABCA", "ABCABCABCA"}) {
            ++tbNr;
            SetTeil(2, QString("%1A").arg(tbNr), {30 + tbNr}, {{"ImportVar", name}});
        }
        const int team = AddStaffel(AddKat("H21", {1, 2, 1}, {{"Xtra2", true}}), kombis);
        for (const int lNr : {201, 202}) AddLaeufer(team, lNr, kombis[1], QString("X%1").arg(lNr));
    }
    void ClearKombis() {
        for (int idNr = 1; idNr <= WK.Count("TeilnSt"); ++idNr) {
            WK.Set("TeilnSt", idNr, {{"Var", QVariant()}, {"TbNr", QVariant()}});
        }
    }
    // Each finish is earlier than the one before.
    void Finish(int team, const QString& name) {
        TKarteiTable teams = WK.Table("Teiln"), runners = WK.Table("TeilnSt"),
                     cards = WK.Table("Chip"), kats = WK.Table("Kat");
        for (TKarteiTable* table : {&teams, &runners, &cards, &kats}) table->Open();
        ASSERT_TRUE(teams.Locate("IdNr", team));
        ASSERT_TRUE(runners.Locate("StIdNr;Name", QVariantList{team, name}));
        StoreResultAndPromoteBest(teams, runners, cards, kats,
                                  {ziel_ -= Zeit::Minute, Wertung::OK});
    }
    int ziel_ = Zeit::Stunde;

    struct TCase {
        QByteArray Input;
        const char* Reason;
        const char* Kombis = "- - - - -";
    };
    void Check(const std::vector<TCase>& cases, const std::function<void(const QByteArray&)>& run) {
        for (const TCase& c : cases) {
            SCOPED_TRACE(c.Input.toStdString());
            ClearKombis();
            run(c.Input);
            EXPECT_EQ(Reasons().join(", "), c.Reason);
            EXPECT_EQ(Kombis(), c.Kombis);
        }
    }
};

TEST_F(VerteilungImport, AnExportCanBeImportedAgain) {
    AddTeam({"ABA", "#3", "BAB"});
    AddStaffel(1, {"BBB", "#1", "AAA"});
    const QStringList before = Records("TeilnSt");
    for (const bool isKurz : {false, true}) {
        const QString file = CSV({});
        QFile::remove(file);
        auto* list = CreateForm<TQVRptBahnVerteilungForm>(&Main);
        list->show();
        SendMsg(list, TAfterVisibleMsg());
        Settle();
        ExportList(*list, isKurz ? list->miExportBahnVerteilungKurz : list->miExportStandardFormat,
                   TExportTyp::CSV, file);
        FreeForm(list);
        ClearKombis();
        ImportVerteilung(file, {.IsKurzFormat = isKurz});
        EXPECT_EQ(Records("TeilnSt"), before);
        EXPECT_THAT(Protokoll(),
                    IsSupersetOf({"Kombinationen|0|8|0", "Fehlerhafte Bahnverteilung|0||"}));
    }
}

TEST_F(VerteilungImport, NamesTeamsThatRunAForkTwice) {
    AddTeam();
    AddStaffel(1, {"", "", ""});
    ImportVerteilung(CSV("QV0022;\n;1;ABA;#2;BAB\n;2;ABA;#2;ABA"), {.IsKurzFormat = true});
    EXPECT_THAT(Protokoll(), IsSupersetOf({WrongForking + QString("|1||"), QString("     2")}));
}

TEST_F(VerteilungImport, StandardLines) {
    AddTeam();
    const auto run = [&](const QByteArray& input) { // "bib number,leg,runner,combination"
        const QList<QByteArray> f = input.split(',');
        ImportVerteilung(
            CSV("QV0020;\n;" + f[0] + ";;;;;;X;" + f[1] + ';' + f[2] + ";;;;;;;" + f[3]));
    };
    Check({{"1,1,,aba", "", "ABA - - - -"},
           {"1,2,1,2", "", "- #2 - #2 #2"},
           {"1,2,2,#3", "", "- - - #3 #3"},
           {"1,2,4,#3", "Laeufer nicht gefunden"},
           {"1,1,2,ABA", "Fehler Xtra-Laeufer"},
           {"1,4,1,ABA", "Strecke des Laeufers fehlt oder ist falsch"},
           {"2,1,1,ABA", "Startnummer unbekannt"},
           {"1,1,1,/", "Keine Kombination angegeben"},
           {"1,1,1,AB", "Anzahl Teilbahnen dieser Bahn: 3"},
           {"1,1,1,ABC", "Erlaubte Varianten: A - B"},
           {"1,2,1,K12", "Einfach-Modus: Kombination muss eine Zahl sein"},
           {"1,2,1,#6", "Einfach-Modus: Kombination unbekannt"},
           {"1,2,1,#0", "Einfach-Modus: Kombination unbekannt"}},
          run);
    WK.Set("Kat", 1, {{"BahnNr1", QVariant()}, {"BahnNr3", 9}});
    Check({{"1,1,1,ABA", "Keine Bahn definiert fuer diese Strecke"},
           {"1,3,1,ABA", "Bahn nicht gefunden"}},
          run);
    EXPECT_THAT(Protokoll(), IsSupersetOf({"     H21/1", "     1/1 1/2 1/3"}));
}

// A variant's number may change when the courses are imported again. So the import accepts a number
// only if this variant has the controls that the file lists.
TEST_F(VerteilungImport, AFileForFormerCoursesAssignsNoWrongFork) {
    AddTeam();
    SetTeil(2, "1A", {31, 31}); // controls punched twice in a row count once
    const QByteArray other = "Diese Nummer hat andere Posten als die Zeile";
    Check({{"2;1;;;;;;;#1;1,500;;S;31;Z;", "", "- #1 - #1 #1"},
           {"2;1;;;;;;;#2;1,500;;S;31;Z;", other},
           {"2;1;;;;;;;#2;1,500;;;;;", "", "- #2 - #2 #2"},
           {"1;1;;;;;;;ABA;1,500;;S;31;Z;", "", "ABA - - - -"}},
          [&](const QByteArray& line) { ImportVerteilung(CSV("QV0020;\n;1;;;;;;X;" + line)); });
}

// Until an extra runner gets a forking of his own, he has the forking of the leg's regular runner.
TEST_F(VerteilungImport, ExtraRunnersCanHaveTheirOwnCombination) {
    const struct {
        QByteArrayList Lines; // "runner,combination" of leg 2
        const char* Kombis;
    } cases[]{
        {{"1,1", "2,2", "3,3"}, "- #1 - #2 #3"}, {{"3,3", "2,2", "1,1"}, "- #1 - #2 #3"},
        {{"1,1", "3,3"}, "- #1 - #1 #3"},        {{"3,3", "1,1"}, "- #1 - #1 #3"},
        {{"2,2", "1,1"}, "- #1 - #2 #1"},
    };
    AddTeam();
    const auto import = [&](const QByteArrayList& lines) {
        QByteArray file = "QV0020;\n";
        for (const QByteArray& line : lines) {
            const QByteArrayList f = line.split(',');
            file += ";1;;;;;;X;2;" + f[0] + ";;;;;;;" + f[1] + '\n';
        }
        ImportVerteilung(CSV(file));
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Lines.join(' ').toStdString());
        ClearKombis();
        import(c.Lines);
        EXPECT_EQ(Kombis(), c.Kombis);
        import({"1,4"});
        EXPECT_EQ(Kombis(), QString(c.Kombis).replace("#1", "#4"));
    }
}

TEST_F(VerteilungImport, ShortLinesWithImportedNames) {
    AddTeam();
    Check({{";1;aba;K12;BAB", "", "ABA #1 BAB #1 #1"},
           {";1;ABA;;BAB", "Keine Kombination angegeben"},
           {";1;ABA;#1;BAB", "#1: Einfach-Modus: Kombination unbekannt", "ABA - - - -"},
           {";1;ABA;ABCABCABCA;BAB", "ABCABCABCA: Einfach-Modus: Kombination unbekannt",
            "ABA - - - -"},
           {";1;ABA;ABCABCABCAB;BAB", "ABCABCABCAB: Einfach-Modus: Kombination unbekannt",
            "ABA - - - -"}},
          [&](const QByteArray& line) {
              ImportVerteilung(CSV("QV0022;\n" + line), {true, true});
          });
}

TEST_F(VerteilungImport, TeamsThatHoldSecondCardsAreIgnored) {
    AddStaffel(AddKat("Reserve", {0}, {{"KatNr", ReserveKatNr}}), {""});
    AddStaffel(AddKat("H21", {AddBahn("Lang", 1, 1)}), {""});
    WK.Set("Teiln", 2, {{"StartNr", 1}});
    ImportVerteilung(CSV("QV0022;\n;1;A"), {.IsKurzFormat = true});
    EXPECT_EQ(Kombis(), "- A");
}

TEST_F(VerteilungImport, BothFormsOfVersion2) {
    AddTeam();
    const auto first = [](const QByteArray& leg, const QByteArray& content) {
        return "<TeamCourseCombination><StartNumber>1</StartNumber><CourseAssignment><Leg>" + leg +
               "</Leg>" + content + "</CourseAssignment></TeamCourseCombination>";
    };
    const auto id = [](const QByteArray& text) {
        return "<CourseVariationId>" + text + "</CourseVariationId>";
    };
    Check({{first("1", id("9") + "<CourseVariationName>bab</CourseVariationName>"), "",
            "BAB - - - -"},
           {first("2", "<TeamOrder>2</TeamOrder>" + id("7")), "", "- - - #2 #2"},
           {first("2", id("5")), "", "- #3 - #3 #3"},
           {first("2", id("6")), "Einfach-Modus: Kombination unbekannt"},
           {first("2", {}), "Keine Kombination angegeben"},
           {"<TeamCombination><StartNo>1</StartNo><Leg><LegNo>2</LegNo>" + id("5") +
                "<Name>NORD</Name></Leg></TeamCombination>",
            "", "- #2 - #2 #2"}},
          [&](const QByteArray& teams) {
              ImportVerteilung(XML("<CourseData>" + teams + "</CourseData>"));
          });
}

TEST_F(VerteilungImport, ReadsOnlyTheFirstRaceOfVersion3) {
    AddTeam();
    const auto team = [](const QByteArray& leg, const QByteArray& name, const QByteArray& family) {
        return "<TeamCourseAssignment><BibNumber>1</BibNumber><TeamMemberCourseAssignment><Leg>" +
               leg + "</Leg><CourseName>" + name + "</CourseName><CourseFamily>" + family +
               "</CourseFamily></TeamMemberCourseAssignment></TeamCourseAssignment>";
    };
    // The short layout applies only to CSV.
    ImportVerteilung(RaceXML(team("1", "Lang-aba", "Lang") + team("2", "K12", "K12") +
                             "</RaceCourseData><RaceCourseData>" + team("3", "BAB", "Lang")),
                     {.IsKurzFormat = true});
    EXPECT_EQ(Kombis(), "ABA #1 - #1 #1");
    EXPECT_TRUE(Protokoll().join('|').contains("Nur der erste wurde importiert."));
}

TEST_F(VerteilungImport, TheCourseInVersion3MustBeThatOfTheLeg) {
    AddTeam();
    AddBahn("Mittel", 0, 1);
    const auto leg = [](const QByteArray& nr, const QByteArray& content) {
        return "<TeamCourseAssignment><BibNumber>1</BibNumber><TeamMemberCourseAssignment><Leg>" +
               nr + "</Leg>" + content + "</TeamMemberCourseAssignment></TeamCourseAssignment>";
    };
    const QByteArray family = "</CourseName><CourseFamily>";
    Check(
        {{leg("2", "<CourseName>Mittel K12" + family + "Mittel</CourseFamily>"),
          "Diese Strecke hat die Bahn: Kurz"},
         {leg("1", "<CourseName>KURZ ABA" + family + "KURZ</CourseFamily>"),
          "Diese Strecke hat die Bahn: Lang"},
         {leg("2", "<CourseName>Kurz K12" + family + "kurz</CourseFamily>"),
          "Einfach-Modus: Kombination unbekannt"},
         {leg("2", "<CourseName>Alt K12" + family + "Alt</CourseFamily>"), "", "- #1 - #1 #1"},
         {leg("2", "<CourseName>Kurz K12</CourseName>"), "", "- #1 - #1 #1"},
         {leg("1", "<CourseName>Lang-ABA</CourseName>"), "", "ABA - - - -"},
         {leg("2", "<CourseName>Mittel K12</CourseName>"), "Einfach-Modus: Kombination unbekannt"}},
        [&](const QByteArray& teams) { ImportVerteilung(RaceXML(teams)); });
}

// IOF XML numbers the runners of a leg (LegOrder). A vacant place has no number: if the regular
// runner is missing, the first extra runner has number 1.
TEST_F(VerteilungImport, LegOrdersOfIOFXMLSkipVacantRunners) {
    AddTeam();
    AddLaeufer(1, 203, "", "X203");
    const struct {
        int Empty; // the vacant runner's record
        QByteArray Orders;
        const char* Kombis;
    } cases[]{
        {0, "1=k12 2=5 3=Nord", "- #1 - #3 #2 #1"},
        {2, "1=k12 2=5 3=Nord", "- - - #1 #3 #2"},
        {2, "2=k12 3=5 4=Nord", "- - - #1 #3 #2"}, // like the program's own start lists
        {4, "3=Nord 1=k12 2=5", "- #1 - - #3 #2"},
        {0, "1=k12 2=5 3=Nord 4=k12 5=5", "- #1 - #3 #2 #1 #3"}, // more combinations than runners
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Orders.toStdString());
        ClearKombis();
        for (const int runner : {2, 4}) {
            const QString name = runner == c.Empty ? "N.N." : QString("L%1").arg(runner);
            WK.Set("TeilnSt", runner, {{"Name", name}});
        }
        QByteArray members;
        for (const QByteArray& order : c.Orders.split(' ')) {
            members += "<TeamMemberCourseAssignment><Leg>2</Leg><LegOrder>" + order.left(1) +
                       "</LegOrder><CourseName>" + order.mid(2) +
                       "</CourseName></TeamMemberCourseAssignment>";
        }
        ImportVerteilung(RaceXML("<TeamCourseAssignment><BibNumber>1</BibNumber>" + members +
                                 "</TeamCourseAssignment>"));
        EXPECT_EQ(Kombis(), c.Kombis);
    }
}

// After a finish, an extra runner may take the place of the leg's regular runner, who then becomes
// the last extra runner. The import must still find each of them.
TEST_F(VerteilungImport, ImportsAssignTheSameForksAfterAFinish) {
    AddTeam();
    const auto addTeam = [&](const QMap<int, QString>& names) {
        const int team = AddStaffel(1, {""});
        for (const auto& [lNr, name] : names.asKeyValueRange()) AddLaeufer(team, lNr, "", name);
        return team;
    };
    const int imported = addTeam({{2, "N.N."}, {201, "Abt"}, {202, "Bär"}, {203, "Cho"}});
    const int typed = addTeam({{2, "Abt"}, {201, "Bär"}, {202, "Cho"}});
    const auto import = [&](const QByteArrayList& kombis, int first = 1) {
        QByteArray teams;
        for (const int team : {imported, typed}) {
            if (first > 1 && team == typed) continue;
            teams +=
                "<TeamCourseAssignment><BibNumber>" + QByteArray::number(team) + "</BibNumber>";
            for (int order = first; const QByteArray& kombi : kombis) {
                teams += "<TeamMemberCourseAssignment><Leg>2</Leg><LegOrder>" +
                         QByteArray::number(order++) + "</LegOrder><CourseName>" + kombi +
                         "</CourseName></TeamMemberCourseAssignment>";
            }
            teams += "</TeamCourseAssignment>";
        }
        ImportVerteilung(RaceXML(teams));
    };
    const auto forks = [&](int team) { // the forks in all records of a runner
        std::set<QString> texts;
        for (const QString& runner : Records("TeilnSt", {"StIdNr", "LNr", "Name", "Var", "TbNr"})) {
            const QStringList values = runner.split('|');
            if (values[0].toInt() != team || values[1] == "1" || values[2] == "N.N.") continue;
            texts.insert(values[2] + values[4]);
        }
        return QStringList(texts.begin(), texts.end()).join(' ');
    };
    const auto importOwn = [&] { // a file exported before
        QByteArray lines;
        for (const int team : {imported, typed}) {
            for (int order = team == typed ? 1 : 2; const char* kombi : {"#1", "#3", "#2"}) {
                lines += ';' + QByteArray::number(team) + ";;;;;;X;2;" +
                         QByteArray::number(order++) + ";;;;;;;" + kombi + '\n';
            }
        }
        ImportVerteilung(CSV("QV0020;\n" + lines));
    };
    import({"k12", "5", "Nord"});
    for (const int team : {imported, typed}) EXPECT_EQ(forks(team), "Abt1 Bär3 Cho2");
    for (const QString name : {"Bär", "Cho", "Abt"}) {
        for (const int team : {imported, typed}) {
            Finish(team, name);
            for (const int first : {2, 1}) import({"k12", "5", "Nord", "k12"}, first);
            EXPECT_EQ(forks(team), "Abt1 Bär3 Cho2") << name.toStdString();
            importOwn();
            EXPECT_EQ(forks(team), "Abt1 Bär3 Cho2") << name.toStdString();
        }
    }
    import({"k12", "5", "5"});
    EXPECT_THAT(Reasons(), Contains("Auf dieser Strecke ist schon ein Chip gelesen"));
    for (const int team : {imported, typed}) EXPECT_EQ(forks(team), "Abt1 Bär3 Cho2");
    ImportVerteilung(CSV("QV0020;\n;2;;;;;;X;2;3;;;;;;;#2")); // the second extra runner
    EXPECT_EQ(forks(imported), "Abt1 Bär2 Cho2");
}

TEST_F(VerteilungImport, ReadsTheExamplesOfTheIOF) {
    const QString examples =
        qEnvironmentVariable("QV_OUTSIDE") + "/iof/3.0/examples/CourseData_Relay_";
    if (!QFileInfo::exists(examples + "Step2.xml")) GTEST_SKIP() << "QV_OUTSIDE has no examples";
    for (const char* name : {"Men Open", "Women Open"}) {
        const int team = AddStaffel(AddKat(name, {0, 0, 0}, {{"Xtra2", true}}), {"", "", ""});
        for (const int lNr : {201, 202}) AddLaeufer(team, lNr, "");
    }
    ImportBahnen(examples + "Step2.xml", iaNeu);
    EXPECT_EQ(Stored("Bahnen", "BahnNr;Bez;ZielStr"), "9001 Open long 150, 9002 Open short 150");
    EXPECT_EQ(Teile(9001), "1A 31 32 100, 2A 31 33 100");
    EXPECT_EQ(Teile(9002), "1A 31 100");
    EXPECT_EQ(KatBahnen(), "Men Open 9001 9002 9001, Women Open 9001 9002 9001");

    ImportVerteilung(examples + "Step4.xml");
    EXPECT_EQ(Kombis(), "#1 #1 #2 #1 #1 #2 #1 #1 #1 #1");
    EXPECT_THAT(Protokoll(), Contains("Kombinationen|0|10|0"));
}

TEST_F(VerteilungImport, DialogAcceptsOnlyFilesOfTheChosenLayout) {
    TImportHandler stored = Settings(VerteilungCode, CSV("QV0022;\n"));
    stored.WriteToIni();
    const TFormPtr dialog(CreateForm<TQVBahnVerteilungImportForm>(&Main, IniName(VerteilungCode)));
    InNextDialog([&](TZNForm*) {
        EXPECT_FALSE(dialog->fld_UseImportiert->isEnabled());
        AnswerNextBox("OK");
        Click(dialog->btn_OK);
        EXPECT_THAT(ShownBoxes().last(), Says("Falsches Format der Import-Datei"));
        Click(dialog->fld_KurzFormat);
        Click(dialog->fld_UseImportiert);
        Click(dialog->btn_OK);
    });
    ASSERT_EQ(dialog->ShowModal(), mrOk);
    TVerteilungImportOptions layout;
    layout.Read(IniName(VerteilungCode));
    EXPECT_TRUE(layout.IsKurzFormat && layout.UseImportiert);
    stored.ReadFromIni();
    EXPECT_EQ(stored.CSVLabel, "QV0022");
}
