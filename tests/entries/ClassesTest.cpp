/*
 * Checks the list of classes in the entry window by pressing keys as a user would. The tests start
 * with the classes H21 and D21, add further data through wk where they need it, and then open the
 * window. They compare the stored tables afterwards, and also the marks, the focus and the message
 * boxes.
 */
#include "support/entries/EntryWindow.h"

namespace {

class Classes : public EntryTest {
protected:
    // H21 gets the number 1 and four legs, D21 the number 2 and three legs.
    Classes() {
        H21 = AddKat("H21", 4, {{"StartgeldXtra", 5.0}});
        D21 = AddKat("D21", 3);
    }
    void OpenClasses() {
        Open();
        GoTo(TQVMldTeilnehmerForm::vwKat);
    }
    QString Kat() { return Stored("Kat", "KatNr;KatKurz;AnzL;Startgeld"); }
    int H21, D21;
};

} // namespace

TEST_F(Classes, ANewClassCopiesThePreviousOne) {
    OpenClasses();
    // Tab passes over the proposed number. The new class has 4 legs like H21, the first row, and
    // not 3 like D21.
    Press(window, "Ins", "Tab", "H45", "Enter", "Esc");
    EXPECT_EQ(Kat(), "1 H21 4 20, 2 D21 3 20, 3 H45 4 20");
    EXPECT_EQ(wk.Value("Kat", 3, "StartZ1"), Zeit::Keine);
    GoTo(TQVMldTeilnehmerForm::vwTeiln);
    Press(window, "Ins");
    Type("KatNr", "H4", "Tab"); // teams can use the new class immediately
    // The beginning "H4" is enough to find H45, which has the number 3.
    EXPECT_EQ(View().FocusedValue("KatNr"), 3);
}

TEST_F(Classes, InvalidClassesAreNotSaved) {
    // Because of this team the number of H21 cannot be changed to 7 below.
    wk.AddTeam("H21", "Altdorf");
    const QString before = Kat();
    struct TCase {
        const char* Column;
        const char* Text;
        const char* Mark;
    };
    const TCase cases[] = {
        {"KatNr", "Del", "Eingabe fehlt"},
        {"KatNr", "2", "Kategoriennummer schon vorhanden"},
        {"KatNr", "7", "Kategorie wird noch verwendet"},
        {"KatKurz", "Del", "Eingabe fehlt"},
        {"KatKurz", "d21", "Kurzbezeichnung schon vorhanden"},
        {"KatLang", "Del", "Eingabe fehlt"},
        {"AnzL", "Del", "Eingabe fehlt"},
        {"AnzL", "0", "Eine Staffel hat 1 bis 10 Laeufer"},
        {"AnzL", "11", "Eine Staffel hat 1 bis 10 Laeufer"},
        {"Startgeld", "Del", "Eingabe fehlt"},
    };
    OpenClasses();
    for (const TCase& c : cases) {
        SCOPED_TRACE(QString("%1 %2").arg(c.Column, c.Text).toStdString());
        // Enter tries to save the row. The Esc below discards the entry, so the next case starts
        // with the stored values.
        Type(c.Column, c.Text, "Enter");
        EXPECT_EQ(Marks(), QStringList(c.Mark));
        EXPECT_EQ(Focused(), c.Column);
        EXPECT_EQ(Kat(), before);
        Press(window, "Esc");
    }
}

TEST_F(Classes, AFeeOfZeroNeedsNoConfirmation) {
    OpenClasses();
    Type("Startgeld", "0", "Enter");
    // 0 counts as a fee, whereas an empty column is refused.
    EXPECT_EQ(wk.Value("Kat", H21, "Startgeld"), 0.0);
    EXPECT_EQ(ShownBoxes(), QStringList());
}

// The reserve class has the highest number.
TEST_F(Classes, ANewClassGetsTheNextNumberBelowTheReserveClass) {
    wk.Add("Kat", {{"KatNr", 11000}, {"KatKurz", "Res"}, {"KatLang", "Res"}, {"AnzL", 1}});
    OpenClasses();
    Press(window, "Ins");
    // The highest number below 11000 is 2, hence 3 and not 11001.
    EXPECT_EQ(View().FocusedValue("KatNr"), 3);
}

// After No nothing changes. After Yes only leg 4 of the class's teams is deleted.
TEST_F(Classes, RemovingALegDeletesItsRunners) {
    wk.Set("Kat", H21, {{"Xtra1", true}, {"Xtra4", true}});
    wk.AddTeam("H21", "Altdorf", {"Meier", "Huber", "Moser", "Vogel"});
    // D21 has three legs, but this team gets a fourth runner, who must stay when leg 4 of H21 is
    // deleted.
    wk.AddTeam("D21", "Bern", {"Meier", "Huber", "Moser", "Vogel"});
    wk.AddTeam("H21", "Cham", {"Meier", "Huber", "Moser", "Vogel"});
    // These are extra runners of the first team, on legs 1 and 4: the leg is the number divided by
    // 100.
    for (const int lNr : {101, 401}) {
        wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", lNr}, {"Xtra", true}});
    }
    const auto runners = [this] { return Stored("TeilnSt", "StIdNr;LNr", "StLNr"); };
    const QString before = runners();
    OpenClasses();
    // The answer is given in advance, as the box opens while the keys are handled.
    AnswerNextBox("Nein");
    Type("AnzL", "3", "Enter");
    EXPECT_EQ(runners(), before);
    EXPECT_EQ(wk.Value("Kat", H21, "AnzL"), 4);
    // After No the change stays in the row unsaved, so Enter alone is enough to save it below.
    EXPECT_TRUE(window->Geaendert());

    AnswerNextBox("Ja");
    Press(window, "Enter");
    EXPECT_EQ(runners(), "1 1, 1 2, 1 3, 1 101, 2 1, 2 2, 2 3, 2 4, 3 1, 3 2, 3 3, 3 101");
    EXPECT_EQ(wk.Value("Kat", H21, "AnzL"), 3);
    EXPECT_EQ(wk.Value("Kat", H21, "Xtra4"), false);
}

TEST_F(Classes, RadioControlsAreRenumberedAndDeletedWithTheClass) {
    for (const int katNr : {H21, D21}) wk.Add("SpKat", {{"KatNr", katNr}, {"CodeNr", 30 + katNr}});
    OpenClasses();
    // No team uses H21 here, so its number may change, and its radio control goes from 1 to 7 with
    // it.
    Type("KatNr", "7", "Enter");
    EXPECT_EQ(Stored("SpKat", "KatNr;CodeNr"), "7 31, 2 32");
    AnswerNextBox("Ja");
    Press(window, "Ctrl+Del");
    EXPECT_EQ(Stored("SpKat", "KatNr;CodeNr"), "2 32");
    EXPECT_EQ(Kat(), "2 D21 3 20");
}

TEST_F(Classes, UsedClassesCannotBeDeleted) {
    wk.AddTeam("H21", "Altdorf");
    OpenClasses();
    // Two boxes follow each other: the question, and then the message that the class is in use.
    AnswerNextBox("Ja");
    AnswerNextBox("Enter");
    Press(window, "Ctrl+Del");
    EXPECT_EQ(ShownBoxes(), QStringList({"Kategorie wirklich loeschen?\n1  H21  H21  4  20,00",
                                         "Kategorie wird noch verwendet"}));
    AnswerNextBox("Ja");
    // D21 has no team and can be deleted.
    Press(window, "Down", "Ctrl+Del");
    EXPECT_EQ(Kat(), "1 H21 4 20");
}
