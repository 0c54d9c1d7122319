#include "courses/Courses.h"
#include "courses/lists/QVRptBahnBahnen.h"
#include "courses/lists/QVRptBahnKategorien.h"
#include "courses/lists/QVRptBahnPosten.h"
#include "courses/rules/PostenZeilen.h"

namespace {

TEST(PostenZeilen, FinishIsNeverAloneOnALineAndLinesAreFilled) {
    const struct {
        const char* Entries;
        int Columns, Indent;
        const char* Lines;
    } cases[]{
        {"S 1 Z", 0, 0, ""},
        {"S 1 Z", 1, 0, "S/1/Z"},
        {"S 1 2 3 Z", 5, 0, "S 1 2 3 Z"},
        {"S 1 2 3 4 Z", 5, 0, "S 1 2 3/4 Z"},
        {"S 1 2 3 4 5 Z", 5, 0, "S 1 2 3 4/5 Z"},
        {"S 1 Z", 2, 0, "S/1 Z"},
        {"S 1 Z", 0, 1, ""},
        {"S 1 Z", 1, 1, "S/1/Z"},
        {"S 1 2 Z", 2, 1, "S 1/ 2/ Z"},
        {"S 1 2 3 4 5 6 7 8 9 10 Z", 5, 1, "S 1 2 3 4/ 5 6 7 8/ 9 10 Z"},
        {"S 1 2 3 4 5 6 7 8 Z", 5, 1, "S 1 2 3 4/ 5 6 7/ 8 Z"},
    };
    for (const auto& c : cases) {
        QStringList lines;
        for (const QStringList& line :
             WrapPosten(QString(c.Entries).split(' '), c.Columns, c.Indent)) {
            lines += line.join(' ');
        }
        EXPECT_EQ(lines.join('/'), c.Lines) << c.Entries << " in " << c.Columns;
    }
}

class BahnLists : public CoursesTest {
protected:
    BahnLists() {
        AddPosten({1}, 1);
        AddPosten({31, 32, 33, 50});
        wk.Set("Bahnen", AddBahn("Lang", 2, 2), {{"StartCodeNr", 1}, {"ZielStr", 0}});
        SetTeil(1, "1A", {31, 33}, {{"BahnHm", 20}});
        SetTeil(1, "1B", {32, 33}, {{"BahnHm", 0}});
        SetTeil(1, "2A", {31});
        AddBahn("Kurz; \"leicht\"", 0, 2);
        SetTeil(2, "2A", {33}, {{"ImportVar", "K12"}});

        const int h21 = AddKat("H21", {1, 2, 1}, {{"KatLang", "Offen"}, {"Xtra3", true}});
        const int team = AddStaffel(h21, {"AA", "#2", "BB"});
        AddLaeufer(team, 301, "BB", "N.N."); // a vacant place
        AddLaeufer(team, 302, "BB");
        AddStaffel(AddKat("D21", {1, 1}, {{"KatLang", "Offen"}}), {"AB", ""});
        AddKat("Jug", {1, 0}, {{"KatLang", "Ältere"}});
    }
    static QString Marked(QString line) {
        return line.replace("<", MLText("S_Startcourse"))
            .replace(">", MLText("Z_Finishcourse"))
            .replace("km", MLText("km_Kilometer"))
            .replace("Hm", MLText("Hm_Climbmeter"));
    }
};

TEST_F(BahnLists, CoursesShowTheirParts) {
    Open<TQVRptBahnBahnenForm>();
    EXPECT_THAT(Lines(),
                ElementsAre("1|Lang|2|2|4", Marked("1A|1,500 km 20 Hm|<|31|33"),
                            Marked("1B|1,500 km 0 Hm|<|32|33"), Marked("2A|1,500 km|31|>"),
                            Marked("2B|>"), "2|Kurz; \"leicht\"|X|2|1|2", Marked("#1|<|>"),
                            Marked("#2|K12|1,500 km|<|33|>"), "Anzahl Bahnen gesamt: 2/2"));
}

TEST_F(BahnLists, CoursesAreExported) {
    Open<TQVRptBahnBahnenForm>();
    const auto rest = [](int codes) { return QString(64 - codes, ';') + "\r\n"; };
    EXPECT_TRUE(list->GetCSVHeader().startsWith("QV0015;Bahnnummer;Bahn;Start;Ziel;"));
    EXPECT_EQ(Record(1), ";1;\"Lang\";1;0;0;2;2;\r\n"
                         "\"H21|1\";\"H21|3\";\"D21|\";\"Jug|1\";\r\n"
                         "1;1;A;\"\";\"1,500\";20;31;33;" +
                             rest(2) + "1;1;B;\"\";\"1,500\";0;32;33;" + rest(2) +
                             "1;2;A;\"\";\"1,500\";;31;" + rest(1) + "1;2;B;\"\";\"\";;" + rest(0) +
                             "//***");
    EXPECT_EQ(Record(2), ";2;\"Kurz; \"\"leicht\"\"\";;;X;2;1;\r\n\"H21|2\";\r\n2;1;A;\"\";\"\";;" +
                             rest(0) + "2;2;A;\"K12\";\"1,500\";;33;" + rest(1) + "//***");
    EXPECT_EQ(Record(3), "???");
}

TEST_F(BahnLists, CountsOfClassesAddUpToThoseOfTheCourse) {
    auto* window = Open<TQVRptBahnBahnenTzForm>();
    EXPECT_THAT(Lines(), ElementsAre("1|Lang|2|5", "Ältere|0|0", "Offen|1|3", "Offen|1|2",
                                     "2|Kurz; \"leicht\"|1|1", "Offen|1|1", Says("Anzahl")));
    Click(window->fld_MitKat);
    Press(window, "F5");
    EXPECT_THAT(Lines(), ElementsAre("1|Lang|2|5", Says("2|Kurz"), Says("Anzahl")));
}

TEST_F(BahnLists, ClassesShowTheCoursesOfTheirLegs) {
    Open<TQVRptBahnKategorienForm>();
    EXPECT_THAT(Lines(), ElementsAre("1|H21|Offen", "1|1|Lang|2",
                                     "2|2|Kurz; \"leicht\"|" + MLText("QV_SimpleMode"),
                                     "3|1|Lang|2", "2|D21|Offen", "1|1|Lang|2", "2|1|Lang|2",
                                     "3|Jug|Ältere", "1|1|Lang|2", "2"));
}

TEST_F(BahnLists, ControlsAreListedWithoutStarts) {
    Open<TQVRptBahnPostenForm>();
    EXPECT_THAT(Lines(),
                ElementsAre("31|P31", "32|P32", "33|P33", "50|P50", "Anzahl Posten gesamt: 4/4"));
    Open<TQVRptBahnPostenKatForm>();
    EXPECT_THAT(Lines(), ElementsAre("31|P31", "1|Lang", "Ältere|Offen", "32|P32", "1|Lang",
                                     "Ältere|Offen", "33|P33", "1|Lang", "Ältere|Offen",
                                     Says("2|Kurz"), "Offen", "50|P50", Says("Anzahl")));
}

TEST_F(BahnLists, VisitsOfASelectedControlCountAllCourses) {
    Open<TQVRptBahnPostenTzForm>();
    EXPECT_THAT(Lines(), ElementsAre("31|P31|3|2", "32|P32|2|2", "33|P33|5|1", "50|P50|0|0",
                                     Says("Anzahl")));
    Click(list->btn_Alles);
    ClickCell(*list->tvReportAuswahl, 2, "CodeNr");
    Press(list, "F5");
    EXPECT_THAT(Lines(), ElementsAre("33|P33|5|1", "Anzahl Posten gesamt: 1/4"));
}

} // namespace
