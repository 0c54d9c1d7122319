/*
 * Tests the views for clubs and classes in the archive's window. Each fixture stores a few
 * records, opens the window and goes to its view; the tests then type into the table or into the
 * panel beside it, with F8 moving between the two. The records are numbered in the order in which
 * they are added, and the tests rely on these numbers. Most checks read the stored tables, since a
 * refused input must leave no trace there.
 */
#include "ArchiveWindow.h"

namespace {

class Clubs : public ArchiveWindow {
protected:
    Clubs() {
        archiv.AddClub("Vakant", {}, {{"ClubNr", 0}});
        // The club is added before the runner who needs its number, so Altdorf gets 1 and Bern 2.
        // Altdorf is in use and Bern is not, which decides whether a club may be renumbered or
        // deleted.
        archiv.AddRunner("Abt", "Kim", {{"ClubNr", archiv.AddClub("Altdorf", "OLG")}});
        archiv.AddClub("Bern");
        Open();
        Press(window, "Ctrl+Tab");
    }
};

TEST_F(Clubs, InvalidClubsAreNotSaved) {
    ExpectRefused("ArClub", "ClubNr;Ort",
                  {{1, "Ort", "Del", "Eingabe fehlt"},
                   {1, "ClubNr", "2", "Club-Nr. schon vorhanden"},
                   {1, "ClubNr", "9", "Verein wird noch verwendet"},
                   {2, "Ort", "OLG Altdorf", "Verein schon vorhanden"},
                   {0, "ClubNr", "9", "Nummer des Vakant-Vereins"}});
    FocusOn("ClubNr", 2);
    Type("ClubNr", "9", "Enter"); // an unused club
    Press(window, "Ins", "Tab", "Altdorf", "Tab", "TV", "Enter", "Esc");
    // TV Altdorf is accepted, because the abbreviation differs. Its number is one more than the
    // highest, 9.
    EXPECT_EQ(archiv.Stored("ArClub", "ClubNr;Ort"), "0 Vakant, 1 Altdorf, 9 Bern, 10 Altdorf");
}

TEST_F(Clubs, AddressesAreStoredAndDeletedWithTheClub) {
    const auto links = [&] { return archiv.Stored("ArClub", "Ort;AdressIdNr1;AdressIdNr2"); };
    EXPECT_EQ(Shown("Ort"), "Altdorf");
    Press(window, "Ins", "Tab", "Bern", "F8", "Eva");
    TypeIn("fld_ClubAdresse2Name", "Moser", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Verein schon vorhanden"));
    // The addresses are stored only together with a valid club. Otherwise, each refused attempt
    // would leave two that belong to nobody.
    EXPECT_EQ(archiv.Count("ArAdress"), 0);
    Type("Ort", "Cham", "Enter", "Esc");
    EXPECT_THAT(links(), Has("Cham 1 2"));

    // Emptying the last field of an address deletes it and clears the link. The two spaces in
    // "Cham  2" enclose the empty first link.
    Press(window, "F8", "Del", "Enter");
    EXPECT_THAT(links(), Has("Cham  2"));
    EXPECT_EQ(archiv.Stored("ArAdress", "Name"), "Moser");
    Delete();
    EXPECT_EQ(archiv.Count("ArAdress"), 0);

    FocusOn("ClubNr", 1);
    // The first answer confirms the deletion, the second closes the message that refuses it.
    Delete({"Ja", "Enter"});
    EXPECT_EQ(ShownBoxes().last(), "Verein wird noch verwendet");
    EXPECT_EQ(archiv.Stored("ArClub", "Ort"), "Vakant, Altdorf, Bern");
}

TEST_F(Clubs, StatusLineStillShowsTheKeysAfterSaving) {
    Type("Ort", "Cham", "Enter");
    EXPECT_THAT(archiv.Stored("ArClub", "Ort"), Has("Cham"));
    EXPECT_EQ(window->stf_Hint->Caption(), "<F8>: Tabelle<->Details");
}

class Classes : public ArchiveWindow {
protected:
    Classes() {
        // H21 gets number 1 and the type Elite, D21 number 2 and no type. Abt runs in D21, so that
        // class is in use, and it has the focus when a test starts.
        archiv.AddKat("H21", {{"KatTyp1", archiv.Add("ArKatTyp", {{"Name", "Elite"}})}});
        archiv.AddRunner("Abt", "Kim", {{"KatNr", archiv.AddKat("D21", {{"Maennlich", false}})}});
        Open();
        GoTo(Form::vwKat);
    }
    QString Types() const { return archiv.Stored("ArKatTyp", "Name"); }
};

TEST_F(Classes, InvalidClassesAreNotSaved) {
    ExpectRefused("ArKat", "KatNr;KatKurz;Startgeld",
                  {{1, "KatLang", "Del", "Eingabe fehlt"},
                   {1, "Startgeld", "Del", "Eingabe fehlt"},
                   {1, "KatNr", "2", "Kategoriennummer schon vorhanden"},
                   {1, "KatKurz", "d21", "Kurzbezeichnung schon vorhanden"},
                   {2, "KatNr", "9", "Kategorie wird noch verwendet"}});
    Delete({"Ja", "Enter"});
    EXPECT_EQ(ShownBoxes().last(), "Kategorie wird noch verwendet");

    // A fee of 0 needs a confirmation. "Nein" leaves 20 stored but keeps the 0 in the field, so
    // that Enter asks again and "Ja" saves it.
    AnswerNextBox("Nein");
    Type("Startgeld", "0", "Enter");
    EXPECT_EQ(archiv.Value("ArKat", 2, "Startgeld").toDouble(), 20);
    AnswerNextBox("Ja");
    Press(window, "Enter");
    EXPECT_EQ(archiv.Value("ArKat", 2, "Startgeld").toDouble(), 0);

    FocusOn("KatNr", 1);
    Type("KatNr", "9", "Enter"); // an unused class
    Delete();
    EXPECT_EQ(archiv.Stored("ArKat", "KatKurz"), "D21");
}

TEST_F(Classes, NewClassCopiesTheFocusedOneAndRunnersShowNewNames) {
    // The copy of D21 has the same short name and cannot be saved as it is. With D35 typed, the
    // long name and the sex still come from D21.
    Press(window, "Ins", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Kurzbezeichnung schon vorhanden"));
    Press(window, "D35", "Enter", "Esc");
    EXPECT_THAT(archiv.Stored("ArKat", "KatNr;KatKurz;KatLang"), Has("3 D35 D21"));
    EXPECT_EQ(archiv.Value("ArKat", 3, "Maennlich"), false);

    FocusOn("KatNr", 2);
    Type("KatKurz", "DE", "Enter");
    // The runner stores only the number of his class, so his row must show the new name without
    // being changed.
    GoTo(Form::vwTeiln);
    EXPECT_EQ(Shown("KatNr"), "DE");
}

TEST_F(Classes, TypesAreCreatedAndRenamed) {
    Press(window, "F8", "Jugend", "Enter"); // D21 has no type yet
    EXPECT_EQ(Shown("KatTyp1"), "Jugend");
    // H21 has a type, and typing in the panel renames this type: Elite becomes Offen and keeps
    // number 1.
    Press(window, "Up", "F8", "Del", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Eingabe fehlt"));
    Press(window, "Offen", "Enter");
    EXPECT_EQ(Types(), "Offen, Jugend");

    Click(FindPart(window, "btn_NeuerKatTyp"));
    // Esc gives up the new type, and the panel shows the type of the class again.
    Press(window, "Senioren", "F8", "Esc");
    EXPECT_EQ(Edit("fld_KatTypName")->text(), "Offen");
    Click(FindPart(window, "btn_NeuerKatTyp"));
    Press(window, "Senioren", "Enter");
    EXPECT_EQ(Types(), "Offen, Jugend, Senioren");
    // H21 now has the new type 3, and D21 still has 2.
    EXPECT_EQ(archiv.Stored("ArKat", "KatTyp1"), "3, 2");

    // If the user types a new type, and then chooses another type in the row, the class gets the
    // type chosen in the row.
    Click(FindPart(window, "btn_NeuerKatTyp"));
    Press(window, "Kinder");
    Type("KatTyp1", "Jugend", "Enter");
    EXPECT_EQ(archiv.Stored("ArKat", "KatTyp1"), "2, 2");
    // H21 has type 2 by now. The panel renames it to U18, and the row then chooses type 1. Both
    // are saved, so D21, which keeps type 2, is U18 as well.
    TypeIn("fld_KatTypName", "U18");
    Type("KatTyp1", "Offen", "Enter");
    EXPECT_EQ(archiv.Stored("ArKat", "KatTyp1"), "1, 2");
    EXPECT_EQ(Types(), "Offen, U18, Senioren");
}

TEST_F(ArchiveWindow, TypingInThePanelOfAnEmptyListCreatesARecord) {
    Open();
    Press(window, "F8", "Weg 2");
    Type("Name", "Abt", "Enter", "Esc");
    EXPECT_EQ(archiv.Stored("ArAdress", "Name;Strasse"), "Abt Weg 2");
    // The record is a complete runner with the usual defaults, not just an address.
    EXPECT_EQ(archiv.Value("ArTeiln", 1, "Maennlich"), true);
}

} // namespace
