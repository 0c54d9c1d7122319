// Tests the courses of classes, and the spare controls that stand in for failed ones.
#include "courses/Courses.h"
#include "courses/lists/QVRptBahnPosReserv.h"
#include "courses/windows/QVBahnKategorien.h"
#include "courses/windows/QVBahnPosReserv.h"

namespace {

class KatBahnen : public CoursesTest {
protected:
    KatBahnen() {
        AddBahn("Bahn 1", 2, 3);
        AddBahn("Bahn 2", 2, 2);
        AddBahn("Bahn 3", 0, 2);
    }
    QString Legs() { return Stored("Kat", "BahnNr1;BahnNr2;BahnNr3"); }
};

TEST_F(KatBahnen, CourseOfTheFirstLegIsCopiedToTheOthersIfItFits) {
    AddKat("H21", {0, 0, 99});
    wk.Add("Kat", {{"KatNr", ReserveKatNr}, {"KatKurz", "Res"}, {"AnzL", 1}});
    Open<TQVBahnKategorienForm>();
    const std::pair<const char*, const char*> cases[]{
        {"Bahn 1", "1 H21 H21 Bahn 1 Bahn 1 Bahn 1"},
        {"Bahn 2", "1 H21 H21 Bahn 2 ??? 99"},
        {"Bahn 3", "1 H21 H21 Bahn 3 Bahn 3 ??? 99"},
    };
    for (const auto& [typed, row] : cases) {
        Press(work, typed, "Tab");
        EXPECT_THAT(Rows(View()), ElementsAre(row));
        Press(work, "Esc", "Home");
    }
    Press(work, "Bahn 1", "End", "End");
    EXPECT_EQ(Focused(), "BahnNr3");
    Press(work, "Enter");
    EXPECT_EQ(Legs(), "1 1 1, ");
}

TEST_F(KatBahnen, CorrectingTheFirstLegCorrectsAllLegsWithTheSameCourse) {
    const int single = AddBahn("Ungegabelt", 1, 1);
    AddKat("H21", {0, 0, 0});
    const auto choose = [this](const char* bahn) {
        Open<TQVBahnKategorienForm>();
        Press(work, bahn, "Enter");
        return Legs();
    };
    EXPECT_EQ(choose("Bahn 3"), "3 3 3");
    EXPECT_EQ(choose("Ungegabelt"), QString("%1 %1 %1").arg(single));
    EXPECT_EQ(choose("Bahn 1"), "1 1 1");
    wk.Set("Kat", 1, {{"BahnNr2", 3}, {"BahnNr3", 3}});
    EXPECT_EQ(choose("Ungegabelt"), QString("%1 3 3").arg(single));
}

TEST_F(KatBahnen, AllLegsNeedACourseOrNone) {
    AddKat("H21", {0, 0, 0});
    Open<TQVBahnKategorienForm>();
    Type("BahnNr2", "Bahn 3", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Eingabe fehlt"));
    EXPECT_EQ(Focused(), "BahnNr1");
    Press(work, "Bahn 2", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Eingabe fehlt"));
    EXPECT_EQ(Focused(), "BahnNr3");
    Press(work, "Bahn 2", "Enter");
    EXPECT_EQ(Legs(), "2 3 2");
    for (const char* leg : {"BahnNr1", "BahnNr2", "BahnNr3"}) Type(leg, "Del");
    Press(work, "Enter");
    EXPECT_EQ(Legs(), "");
}

TEST_F(KatBahnen, TooManyVariantsForTheLegsRequireAnAnswer) {
    AddKat("H21", {3, 1, 3});
    Open<TQVBahnKategorienForm>();
    AnswerNextBox("Nein");
    Type("BahnNr3", "Bahn 1", "Enter");
    EXPECT_THAT(ShownBoxes(), ElementsAre("Anzahl Varianten dieser Bahn: 3\n"
                                          "Strecken der Kategorie mit dieser Bahn: 2\n"
                                          "Trotzdem speichern?"));
    EXPECT_THAT(Marks(), ElementsAre("Anzahl Varianten dieser Bahn: 3"));
    EXPECT_EQ(Focused(), "BahnNr2");
    EXPECT_EQ(Legs(), "3 1 3");
    AnswerNextBox("Ja");
    Press(work, "Enter");
    EXPECT_EQ(Legs(), "3 1 1");
}

TEST_F(KatBahnen, UnforkedCourseFitsAllLegs) {
    const int bahn = AddBahn("Ungegabelt", 1, 1);
    AddKat("H21", {bahn, bahn, 0});
    Open<TQVBahnKategorienForm>();
    Type("BahnNr3", "Ungegabelt", "Enter");
    EXPECT_THAT(ShownBoxes(), ElementsAre());
    EXPECT_EQ(wk.Value("Kat", 1, "BahnNr3"), bahn);
}

TEST_F(KatBahnen, ChangingTheCourseWarnsAboutRunnersWithOldMaps) {
    const int bahn = AddBahn("Bahn 4", 0, 2); // differs from "Bahn 3" by one control
    for (const int bahnNr : {3, bahn}) SetTeil(bahnNr, "1A", {31});
    SetTeil(3, "2A", {32});
    SetTeil(bahn, "2A", {33});
    for (const QStringList& kombis : {QStringList{"#1", "#2"}, {"#2", "#1"}}) {
        AddStaffel(wk.Count("Kat") == 0 ? AddKat("H21", {3, 3}) : 1, kombis);
    }
    AddStaffel(AddKat("D21", {3, 3}), {"#1", "#2"});
    Open<TQVBahnKategorienForm>();
    AnswerNextBox("Enter"); // Enter means No
    Press(work, "Bahn 4", "Enter");
    EXPECT_THAT(ShownBoxes(), ElementsAre("Laeufer, deren gedruckte Karte dann nicht mehr gilt: 2\n"
                                          "Bahn 4 #2: 1/2, 2/1\nTrotzdem speichern?"));
    EXPECT_EQ(Legs(), "3 3, 3 3");
    AnswerNextBox("Ja");
    Press(work, "Enter");
    EXPECT_EQ(Legs(), "4 4, 3 3");

    for (int team = 0; team < 110; ++team) AddStaffel(1, {"#1", "#2"});
    AnswerNextBox("Ja");
    Press(work, "Bahn 3", "Enter");
    EXPECT_TRUE(ShownBoxes().last().contains(": 112\nH21, Strecke 1: Bahn 4 -> Bahn 3\n"));
}

TEST_F(KatBahnen, RunnersAreNamedWhileTheirVariantIsMissingInTheCourse) {
    const int lang = AddBahn("Lang", 0, 3);
    AddBahn("Kurz", 0, 2);
    SetTeil(lang, "3A", {31});
    AddStaffel(AddKat("H21", {lang}), {"#3"});
    Open<TQVBahnKategorienForm>();
    AnswerNextBox("Ja");
    Press(work, "Kurz", "Enter");
    EXPECT_THAT(ShownBoxes(), ElementsAre("Laeufer, deren gedruckte Karte dann nicht mehr gilt: 1\n"
                                          "Kurz #3: 1/1\nTrotzdem speichern?"));
    Press(work, "Lang", "Enter");
    EXPECT_THAT(ShownBoxes(), ElementsAre());
    EXPECT_EQ(wk.Value("Kat", 1, "BahnNr1"), lang);
}

// The new file has another name for the course, and its forks in another order.
TEST_F(KatBahnen, AReplacedCourseKeepsTheForksOfTheRunners) {
    const int lang = AddBahn("Lang", 0, 3), neu = AddBahn("Neu", 0, 3);
    const auto set = [this](int bahnNr, const QList<std::pair<const char*, int>>& forks) {
        for (int i = 0; i < forks.size(); ++i) {
            SetTeil(bahnNr, QString::number(i + 1) + 'A', {forks[i].second},
                    {{"ImportVar", forks[i].first}});
        }
    };
    set(lang, {{"AB", 31}, {"BA", 32}, {"CC", 33}});
    set(neu, {{"CC", 43}, {"AB", 31}, {"BA", 32}});
    AddStaffel(AddKat("H21", {lang, lang, lang}), {"#1", "#2", "#3"});
    Open<TQVBahnKategorienForm>();
    for (const char* bahn : {"Neu", "Lang"}) {
        AnswerNextBox("Ja");
        Press(work, bahn, "Enter");
        EXPECT_THAT(ShownBoxes().last().split('\n').value(1).toStdString(),
                    HasSubstr(" #3 CC: 1/3"));
        EXPECT_EQ(Teile(neu), "1A 31, 2A 32, 3A 43");
        EXPECT_EQ(Teile(lang), "1A 31, 2A 32, 3A 33");
    }
}

using Ersatzposten = CoursesTest;

TEST_F(Ersatzposten, AreCheckedAndListedWithWarnings) {
    AddPosten({45, 46, 47, 60});
    Open<TQVBahnPosReservForm>();
    Press(work, "Ins", "44", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Eingabe fehlt"));
    Press(work, "45", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Code-Nr. unbekannt"));
    Type("CodeNr", "45", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Die Codenummern muessen unterschiedlich sein."));
    AnswerNextBox("Enter");
    Type("ReserveCodeNr", "60", "Enter");
    EXPECT_EQ(wk.Count("PosReserv"), 0);
    AnswerNextBox("Ja");
    Press(work, "Enter");
    EXPECT_THAT(ShownBoxes(), testing::Each(Says("Ersatzposten sollten nicht")));

    AnswerNextBox("Enter");
    Press(work, "45", "Tab", "145", "Enter");
    AnswerNextBox("Enter");
    Press(work, "46", "Tab", "145", "Enter");
    Press(work, "47", "Tab", "147", "Enter", "Esc");
    EXPECT_THAT(ShownBoxes(), ElementsAre(Says("Einige Posten"), Says("Einige Posten")));

    Open<TQVRptBahnPosReservForm>();
    EXPECT_THAT(Lines(), ElementsAre(Says("45|60|*** Der Posten hat mehrere"),
                                     "*** Die Ersatz-Codenummer ist im Postennetz definiert.",
                                     Says("45|145|*** Der Posten hat mehrere"),
                                     Says("*** Die Ersatz-Codenummer ist mehreren"),
                                     Says("46|145|*** Die Ersatz-Codenummer ist mehreren"),
                                     "47|147|OK", "Anzahl ausgewaehlte Posten: 4/4"));
}

TEST_F(Ersatzposten, RequireAnotherCheckOfCards) {
    AddPosten({45});
    wk.Add("Chip", {{"ChipNr", 7}});
    Open<TQVBahnPosReservForm>();
    const auto isAsked = [] {
        const QStringList boxes = ShownBoxes();
        return !boxes.isEmpty() && boxes.last().startsWith("Es wurden bereits Chips eingelesen.");
    };
    AnswerNextBox("Enter");
    Press(work, "Ins", "45", "Tab", "145", "Enter", "Esc");
    EXPECT_TRUE(isAsked());
    AnswerNextBox("Enter");
    Type("ReserveCodeNr", "146", "Enter");
    EXPECT_TRUE(isAsked());
    AnswerNextBox("Ja");
    Press(work, "Ctrl+Del"); // no message box follows
    EXPECT_EQ(wk.Count("PosReserv"), 0);
}

} // namespace
