// Runners, fees, panels and merging of classes in the entry window.
#include "data/rules/StaffelTables.h"
#include "entries/window/OLMldStgCfg.h"
#include "platform/system/System.h"
#include "support/engine/FileCalls.h"
#include "support/entries/EntryWindow.h"

namespace {

class LaeuferFenster : public EntryTest {
protected:
    LaeuferFenster() {
        H21 = AddKat("H21", 3);
        Altdorf = AddClub("Altdorf", "OLG");
    }
    int AddStaffel(const Competition::TValues& values = {}) {
        Competition::TValues all{
            {"StartNr", ++startNr_}, {"KatNr", H21}, {"ClubNr", Altdorf}, {"IstStartgeld", 20.0}};
        all.insert(all.end(), values.begin(), values.end());
        const int team = wk.Add("Teiln", all);
        for (int lNr = 1; lNr <= 3; ++lNr) {
            wk.Add("TeilnSt", {{"StIdNr", team}, {"LNr", lNr}, {"Name", "Meier"}});
        }
        return team;
    }

    QString Runners() { return Stored("TeilnSt", "LNr;Name", "StLNr"); }
    void ClickName(int row) {
        TZNGridView& runners = *window->tvTeilnSt;
        ClickAt(&runners, runners.CellRect(runners.RecordAt(row), runners.Column("Name")).center());
    }
    template <class Part = TZNGraphicButton>
    Part* Control(const QString& name) {
        return FindPart<Part>(window, name);
    }
    template <class... Keys>
    void TypeIn(const QString& name, const Keys&... keys) {
        auto* edit = Control<TZNCustomEdit>(name);
        ASSERT_TRUE(edit && edit->isVisible()) << name.toStdString();
        edit->setFocus();
        edit->selectAll();
        Press(edit, keys...);
    }
    static void Choose(TZNForm* dialog, const QString& list, const QString& text) {
        auto* combo = FindPart<TZNCombobox>(dialog, list);
        combo->setCurrentIndex(combo->findText(text));
    }

    // Types into the first runner, which another PC edits until `other` cancels.
    void TypeWhileLocked(TKarteiTable& other) {
        other.Open();
        other.Edit();
        AnswerNextBox("Enter");
        Type(*window->tvTeilnSt, "Name", "H");
    }

    int H21, Altdorf;

private:
    int startNr_ = 0;
};

} // namespace

// Typed digits search for a team if the focused cell can't be edited.
TEST_F(LaeuferFenster, AnUnknownBibNumberChangesNoRunner) {
    for (int team = 0; team < 3; ++team) AddStaffel();
    Open();
    View().Column("StartNr").SetSortOrder(soAscending);
    const QString before = Runners();
    const auto focused = [this] { return View().FocusedValue("StartNr").toInt(); };
    Press(window, "Home", "2", "Home", "3"); // a new search for 3, not for 23
    EXPECT_EQ(focused(), 3);
    Press(window, "Home", "24", "F8", "Huber", "Tab", "Ida", "Enter", "Down", "Moser", "Enter");
    EXPECT_TRUE(Marks().value(0).startsWith("Nicht uebernommen."));
    Press(window, "F8", "Tab", "9", "Enter");
    EXPECT_EQ(Runners(), before);
    EXPECT_EQ(Stored("Teiln", "StartNr"), "1, 2, 3");

    Press(window, "Home", "1", "F8", "Huber", "Enter");
    EXPECT_TRUE(Runners().startsWith("1 Huber")) << Runners().toStdString();
    Press(window, "F8", "Home", "14");
    ClickName(1); // the user checks which team has the focus
    Press(window, "Moser", "Enter");
    EXPECT_TRUE(Runners().startsWith("1 Huber, 2 Moser")) << Runners().toStdString();
}

TEST_F(LaeuferFenster, RunnersTypedAfterAForgottenEnterReplaceNobody) {
    AddStaffel();
    AddStaffel();
    Open();
    Type(*window->tvTeilnSt, "Name", "A");
    Press(window, "F8", "Down", "F8", "B", "Enter", "Down", "C", "Enter", "Down", "D", "Enter");
    EXPECT_FALSE(Runners().contains('B') || Runners().contains('C') || Runners().contains('D'))
        << Runners().toStdString();
    EXPECT_EQ(View().FocusedValue("IdNr"), 1);
}

// The user mistypes the club, cancels and types on.
TEST_F(LaeuferFenster, TypingAfterCancellingANewTeamChangesNoExistingTeam) {
    AddClub("Bern");
    AddStaffel({{"StBez", "1"}});
    const QString before = Runners();
    Open();
    Press(window, "Ins");
    Type("ClubNr", "Bärn", "Esc", "Bern", "Enter", "F8", "Huber", "Tab", "Eva", "Enter", "Down",
         "Moser", "Enter");
    EXPECT_EQ(Stored("Teiln", "ClubNr"), QString::number(Altdorf));
    EXPECT_EQ(Runners(), before);
}

// The user typed the club in the wrong row: he wanted to fill the vacant place in the next one.
TEST_F(LaeuferFenster, MovingATeamWithRunnersToAnotherClubNeedsAnAnswer) {
    const int bern = AddClub("Bern"), team = AddStaffel();
    Open();
    AnswerNextBox("Enter"); // Enter means No
    Type("ClubNr", "Bern", "Enter");
    EXPECT_EQ(ShownBoxes().value(0), "Diese Staffel hat schon: 3 Laeufer (Meier, Meier, Meier)\n"
                                     "Soll sie damit den Verein wechseln?");
    EXPECT_EQ(wk.Value("Teiln", team, "ClubNr"), Altdorf);
    AnswerNextBox("Ja");
    Press(window, "Enter");
    EXPECT_EQ(wk.Value("Teiln", team, "ClubNr"), bern);
    for (int runner = 1; runner <= 3; ++runner) wk.Set("TeilnSt", runner, {{"Name", "N.N."}});
    Type("ClubNr", "Altdorf", "Enter");
    EXPECT_EQ(wk.Value("Teiln", team, "ClubNr"), Altdorf);
}

TEST_F(LaeuferFenster, AnInvalidRunnerChangesNothing) {
    AddStaffel();
    AddStaffel();
    const QString before = Runners();
    Open();
    Type(*window->tvTeilnSt, "Name", "Huber");
    EXPECT_TRUE(window->Geaendert());
    Type(*window->tvTeilnSt, "Jgg", "1899", "Enter");
    EXPECT_EQ(Marks(), QStringList("Jahrgang unzulaessig, bitte im Format JJJJ eingeben"));
    EXPECT_EQ(window->tvTeilnSt->FocusedColumn()->FieldName(), "Jgg");
    EXPECT_EQ(window->tvTeilnSt->FocusedValue("Name"), "Huber");

    // Other teams can't be selected until the runner is saved or cancelled.
    Press(window, "F8", "Down");
    EXPECT_EQ(View().FocusedValue("IdNr"), 1);
    EXPECT_TRUE(Marks().first().startsWith("Bitte Aenderungen Speichern"));
    EXPECT_FALSE(window->close());
    EXPECT_EQ(Runners(), before);

    // If the team is invalid, the runner isn't stored either.
    Press(window, "Enter", "1990");
    Type("KatNr", "Del");
    Press(window, "F8", "Enter");
    EXPECT_EQ(Marks(), QStringList("Eingabe fehlt"));
    EXPECT_EQ(Runners(), before);
    Press(window, "Esc");
    EXPECT_FALSE(window->Geaendert());
    EXPECT_EQ(window->tvTeilnSt->FocusedValue("Name"), "Meier");
    Press(window, "Down");
    EXPECT_EQ(View().FocusedValue("IdNr"), 2);
}

TEST_F(LaeuferFenster, SelectingTheNextRunnerSaves) {
    AddStaffel();
    Open();
    Type(*window->tvTeilnSt, "Name", "Huber", "Down");
    EXPECT_EQ(Runners(), "1 Huber, 2 Meier, 3 Meier");
    EXPECT_FALSE(window->Geaendert());
    EXPECT_EQ(window->tvTeilnSt->FocusedValue("LNr"), 2);
    Press(window, "Moser", "Enter"); // the keys still reach the runners
    EXPECT_EQ(Runners(), "1 Huber, 2 Moser, 3 Meier");
    EXPECT_FALSE(window->Geaendert());

    // Changes of the team are saved with the runner.
    Type("StBez", "Altdorf 1");
    Type(*window->tvTeilnSt, "Name", "Vogel", "Down");
    EXPECT_EQ(Stored("Teiln", "StBez"), "Altdorf 1");
    EXPECT_EQ(Runners(), "1 Huber, 2 Vogel, 3 Meier");
    EXPECT_FALSE(window->Geaendert());
}

// On a leg with extra runners, the one who counts is in the leg's record and in his own.
TEST_F(LaeuferFenster, ARunnerWithTwoRecordsIsChangedInBoth) {
    wk.Set("Kat", H21, {{"Xtra1", true}, {"Xtra3", true}});
    const int team = AddStaffel();
    for (const auto& [lNr, name] : {std::pair(101, "Meier"), {102, "Huber"}, {301, "N.N."}}) {
        wk.Add("TeilnSt", {{"StIdNr", team}, {"LNr", lNr}, {"Xtra", true}, {"Name", name}});
    }
    wk.Set("TeilnSt", 3, {{"Name", "N.N."}});
    Open();
    Type(*window->tvTeilnSt, "Name", "Maier", "Down");
    EXPECT_EQ(Runners(), "1 Maier, 2 Meier, 3 N.N., 101 Maier, 102 Huber, 301 N.N.");
    EXPECT_EQ(window->tvTeilnSt->FocusedValue("LNr"), 101);
    EXPECT_EQ(window->tvTeilnSt->FocusedValue("Name"), "Maier");
    Press(window, "Mayr", "Enter");
    EXPECT_EQ(Runners(), "1 Mayr, 2 Meier, 3 N.N., 101 Mayr, 102 Huber, 301 N.N.");

    // The places 3 and 301 are both vacant. A name typed for place 3 isn't copied to place 301.
    window->tvTeilnSt->FocusRow(4);
    Type(*window->tvTeilnSt, "Name", "Vogel", "Enter");
    EXPECT_EQ(Runners(), "1 Mayr, 2 Meier, 3 Vogel, 101 Mayr, 102 Huber, 301 N.N.");
}

// The new class has no third leg, so no runner follows.
TEST_F(LaeuferFenster, SavesTheRunnerIfTheNewClassHasNoNextLeg) {
    AddKat("D21", 2);
    AddStaffel();
    Open();
    Press(window, "F8", "Down");
    Type("KatNr", "D");
    AnswerNextBox("Enter"); // No: the third runner would be deleted
    Type(*window->tvTeilnSt, "Name", "Huber", "Down");
    EXPECT_EQ(Runners(), "1 Meier, 2 Meier, 3 Meier");
    AnswerNextBox("Ja");
    Press(window, "Enter");
    EXPECT_EQ(Runners(), "1 Meier, 2 Huber");
    EXPECT_EQ(window->tvTeilnSt->RowCount(), 2);
    EXPECT_FALSE(window->Geaendert());
}

TEST_F(LaeuferFenster, DeletingATypedRunnerByChangingTheClassNeedsAnAnswer) {
    AddKat("D21", 2);
    AddStaffel();
    wk.Set("TeilnSt", 3, {{"Name", "N.N."}});
    Open();
    Press(window, "F8", "Down", "Down", "Huber");
    Type("KatNr", "D");
    AnswerNextBox("Nein");
    Press(window, "Enter");
    EXPECT_TRUE(ShownBoxes().join(' ').contains("(Huber)"));
    EXPECT_EQ(Runners(), "1 Meier, 2 Meier, 3 N.N.");
    AnswerNextBox("Ja");
    Press(window, "Enter");
    EXPECT_EQ(Runners(), "1 Meier, 2 Meier");
}

TEST_F(LaeuferFenster, TeamIsUnchangedIfAnotherPCLocksTheRunner) {
    AddStaffel();
    Open();
    TKarteiTable other = wk.Table("TeilnSt");
    TypeWhileLocked(other);
    EXPECT_FALSE(window->Geaendert());
    other.Cancel();
    Type(*window->tvTeilnSt, "Name", "Huber", "Enter");
    EXPECT_EQ(Runners(), "1 Huber, 2 Meier, 3 Meier");
}

// The error mark of the first row covers the second row.
TEST_F(LaeuferFenster, AClickOnAMarkSelectsTheRowBelowIt) {
    AddStaffel();
    Open();
    TKarteiTable other = wk.Table("TeilnSt");
    TypeWhileLocked(other);
    EXPECT_TRUE(Marks().value(0).startsWith("Nicht uebernommen."));
    other.Cancel();
    ClickName(1);
    Press(window, "Huber", "Enter");
    EXPECT_EQ(Runners(), "1 Meier, 2 Huber, 3 Meier");
    EXPECT_EQ(Marks(), QStringList());
}

TEST_F(LaeuferFenster, ButtonsMoveRunners) {
    wk.Set("Kat", H21, {{"Xtra2", true}});
    const int team = AddStaffel();
    wk.Set("TeilnSt", 2, {{"Name", "Huber"}});
    wk.Add("TeilnSt", {{"StIdNr", team}, {"LNr", 201}, {"Xtra", true}, {"Name", "Anna"}});
    Open();
    TZNGridView& runners = *window->tvTeilnSt;
    const auto legs = [&] {
        QStringList texts;
        for (int row = 0; row < runners.RowCount(); ++row) {
            texts += runners.DisplayText(runners.RecordAt(row), runners.Column("LNr"));
        }
        return texts.join(' ');
    };
    EXPECT_EQ(legs(), "1 2 *2 3");
    const int beeps = BeepCount();
    Click(Control("btn_MoveUp"));
    Click(Control("btn_XtraInsert")); // not a leg with extra runners
    EXPECT_EQ(BeepCount(), beeps + 2);
    Click(Control("btn_MoveDown"));
    EXPECT_EQ(Runners(), "1 Huber, 2 Meier, 3 Meier, 201 Anna");
    EXPECT_EQ(runners.FocusedValue("LNr"), 2);

    Press(window, "Down");
    Click(Control("btn_XtraInsert"));
    EXPECT_EQ(legs(), "1 2 *2 *2 3");
    EXPECT_EQ(runners.FocusedValue("LNr"), 202);
    Click(Control("btn_XtraDelete"));
    EXPECT_EQ(runners.FocusedValue("LNr"), 201);
    AnswerNextBox("Ja");
    Click(Control("btn_XtraDelete"));
    EXPECT_EQ(Runners(), "1 Huber, 2 Meier, 3 Meier, 201 N.N.");
}

TEST_F(LaeuferFenster, TwoQuickClicksMoveARunnerTwoLegs) {
    AddStaffel();
    wk.Set("TeilnSt", 1, {{"Name", "Huber"}});
    Open();
    DoubleClick(Control("btn_MoveDown"));
    EXPECT_EQ(Runners(), "1 Meier, 2 Meier, 3 Huber");
}

TEST_F(LaeuferFenster, ChangedCardNumbersAfterAMoveAreReported) {
    AddStaffel();
    for (const int runner : {1, 2}) {
        wk.Set("TeilnSt", runner, {{"Vorname", runner == 1 ? "Ida" : "Eva"}, {"ChipNr", runner}});
    }
    wk.Add("Chip", {{"IdNr", 1}, {"TbNr", 1}, {"ChipNr", 1}});
    wk.Set("Teiln", 1, {{"Ziel1", 360000}});
    Open();
    Click(Control("btn_MoveDown"));
    EXPECT_EQ(Stored("TeilnSt", "Vorname;ChipNr", "StLNr").section(", ", 0, 1), "Eva 1, Ida 2");
    EXPECT_TRUE(window->stf_Hint->Caption().endsWith("Ida Meier hat jetzt den Chip 2."));
    wk.Set("Teiln", 1, {{"Ziel2", 720000}});
    Press(window, "F5");
    Click(Control("btn_MoveUp"));
    EXPECT_TRUE(window->stf_Hint->Caption().endsWith("Die Chips tauscht \"Chips zuordnen\"."));
}

// The first vacant place of the leg may have no map.
TEST_F(LaeuferFenster, ALateExtraRunnerGetsTheSpareMap) {
    wk.Set("Kat", H21, {{"Xtra2", true}});
    const int team = AddStaffel();
    wk.Set("TeilnSt", 2, {{"Name", "N.N."}});
    for (const auto& [lNr, name, var] : {std::tuple(201, "Anna", "A"), {202, "N.N.", "B"}}) {
        wk.Add("TeilnSt",
               {{"StIdNr", team}, {"LNr", lNr}, {"Xtra", true}, {"Name", name}, {"Var", var}});
    }
    Open();
    Press(window, "F8", "Down", "Berta", "Down");
    EXPECT_EQ(Runners(), "1 Meier, 2 N.N., 3 Meier, 201 Anna, 202 Berta");
    EXPECT_EQ(window->tvTeilnSt->FocusedValue("Name"), "Anna");
    Press(window, "Up", "Clara", "Enter"); // no other map is left
    EXPECT_EQ(Stored("TeilnSt", "Name;Var", "StLNr"), "Meier , Clara , Meier , Anna A, Berta B");
}

TEST_F(LaeuferFenster, AddressIsSavedWithItsRunner) {
    AddStaffel();
    Open();
    Click(window->miAdresse);
    TypeIn("fld_AdresseStrasse", "Dorfstr. 1");
    EXPECT_TRUE(window->Geaendert());
    Press(window, "Enter");
    EXPECT_EQ(Stored("Adress", "IdNr;Name;Strasse"), "1 Meier Dorfstr. 1");
    EXPECT_EQ(Stored("TeilnSt", "AdressIdNr", "StLNr"), "1, , ");
    EXPECT_FALSE(window->Geaendert());

    // Another runner of the team has the same address.
    wk.Set("TeilnSt", 2, {{"AdressIdNr", 1}});
    TypeIn("fld_AdresseStrasse", "Del", "Enter");
    EXPECT_EQ(Stored("TeilnSt", "AdressIdNr", "StLNr"), ", 1, ");
    EXPECT_EQ(wk.Count("Adress"), 1);
    Press(window, "F5", "F8", "Down");
    TypeIn("fld_AdresseStrasse", "Del", "Enter");
    EXPECT_EQ(wk.Count("Adress"), 0);
}

TEST_F(LaeuferFenster, ADifferentRunnerDoesNotGetTheAddress) {
    AddStaffel();
    wk.Add("Adress", {{"Name", "Meier"}, {"Strasse", "Dorfstr. 1"}});
    wk.Set("TeilnSt", 1, {{"AdressIdNr", 1}});
    Open();
    Type(*window->tvTeilnSt, "Name", "Meyer", "Enter"); // a correction
    EXPECT_EQ(Stored("TeilnSt", "AdressIdNr", "StLNr"), "1, , ");
    EXPECT_EQ(Stored("Adress", "Name;Strasse"), "Meyer Dorfstr. 1"); // labels use this name
    window->tvTeilnSt->FocusRow(0);
    Type(*window->tvTeilnSt, "Name", "Huber", "Enter");
    EXPECT_EQ(Stored("TeilnSt", "Name;AdressIdNr", "StLNr").section(',', 0, 0), "Huber ");
    EXPECT_EQ(wk.Count("Adress"), 0);
}

// The user corrects a wrong name, or swaps two runners and undoes it.
TEST_F(LaeuferFenster, AReturningRunnerGetsHisIdsAndAddressBack) {
    AddStaffel();
    wk.Add("Adress", {{"Name", "Huber"}, {"Strasse", "Dorfstr. 1"}, {"Fax", "99"}});
    wk.Set("TeilnSt", 1, {{"Name", "Huber"}, {"DBIdNr", "F1"}, {"AdressIdNr", 1}});
    wk.Set("TeilnSt", 2, {{"Name", "Roth"}, {"IOFIdNr", "F2"}});
    wk.Set("TeilnSt", 3, {{"Name", "Rothe"}, {"DBIdNr", "F3"}});
    const QString before = "Huber F1 , Roth  F2, Rothe F3 ";
    const struct {
        const char* What;
        std::vector<std::pair<int, const char*>> Names; // typed names by row
        QString Between;
    } cases[] = {
        {"mistyped", {{0, "Vogel"}}, "Vogel  , Roth  F2, Rothe F3 "},
        {"unknown for a while", {{0, "N.N."}}, "N.N.  , Roth  F2, Rothe F3 "},
        {"exchanged", {{0, "Roth"}, {1, "Huber"}}, "Roth  F2, Huber F1 , Rothe F3 "},
    };
    const QStringList names{"Huber", "Roth", "Rothe"};
    for (const auto& [what, typed, between] : cases) {
        SCOPED_TRACE(what);
        Open();
        const auto type = [&](int row, const QString& name) {
            window->tvTeilnSt->FocusRow(row);
            Type(*window->tvTeilnSt, "Name", name, "Enter");
        };
        for (const auto& [row, name] : typed) type(row, name);
        EXPECT_EQ(Stored("TeilnSt", "Name;DBIdNr;IOFIdNr", "StLNr"), between);
        for (const auto& [row, name] : typed) type(row, names[row]);
        EXPECT_EQ(Stored("TeilnSt", "Name;DBIdNr;IOFIdNr", "StLNr"), before);
        EXPECT_EQ(Stored("Adress", "Name;Strasse;Fax"), "Huber Dorfstr. 1 99");
        EXPECT_FALSE(wk.Value("TeilnSt", 1, "AdressIdNr").isNull());
        Close();
    }
}

// The wrong name is already stored when the user corrects it.
TEST_F(LaeuferFenster, ACorrectedNameKeepsIdsAndAddress) {
    AddStaffel();
    const QString former = "F1 Cham";
    const struct {
        const char* What;
        QStringList Names;
        const char* Vorname;
        QVariant Jgg, ChipNr;
        QString Now;
    } cases[] = {
        {"corrected", {"Lange"}, "", {}, {}, former},
        {"after two wrong tries", {"Lank", "LankLang", "Lang"}, "", {}, {}, former},
        {"married", {"Huber"}, "Eva", 1990, 700, former},
        {"married, maybe", {"Huber"}, "Eva", 1990, {}, " "},
        {"unknown", {"N.N."}, "Eva", 1990, 700, " "},
        {"somebody else", {"Huber"}, "", 1990, 700, " "},
    };
    for (const auto& [what, names, vorname, jgg, chipNr, now] : cases) {
        const int adresse = wk.Add("Adress", {{"Ort", "Cham"}});
        wk.Set("TeilnSt", 1,
               {{"Name", "Lang"},
                {"Vorname", vorname},
                {"Jgg", jgg},
                {"ChipNr", chipNr},
                {"DBIdNr", "F1"},
                {"AdressIdNr", adresse}});
        Open();
        for (const QString& name : names) {
            window->tvTeilnSt->FocusRow(0);
            Type(*window->tvTeilnSt, "Name", name, "Enter");
        }
        EXPECT_EQ(wk.Value("TeilnSt", 1, "Name"), names.last()) << what;
        EXPECT_EQ(wk.Value("TeilnSt", 1, "DBIdNr").toString() + ' ' + Stored("Adress", "Ort"), now)
            << what;
        Close();
        wk.Table("Adress").EmptyTable();
    }
}

TEST_F(LaeuferFenster, ARejectedCardNumberLeavesNoUnsavedChange) {
    for (const char* bez : {"1", "7"}) AddStaffel({{"StBez", bez}});
    wk.Set("TeilnSt", 1, {{"ChipNr", 700}});
    wk.Set("TeilnSt", 4, {{"ChipNr", 701}});
    Open();
    AnswerNextBox("Nein");
    Type(*window->tvTeilnSt, "ChipNr", "701", "Enter");
    EXPECT_FALSE(window->Geaendert());
    EXPECT_EQ(window->tvTeilnSt->FocusedValue("ChipNr"), 700);
    Type(*window->tvTeilnSt, "Maennlich", "Max", "Enter"); // an invalid sex
    EXPECT_TRUE(window->Geaendert());
    Press(window, "Esc", "Esc");
    View().FocusRow(1);
    EXPECT_EQ(View().FocusedRow(), 1);
}

// Huber and Roth swap places. Huber's card is rented.
TEST_F(LaeuferFenster, SwappingRunnersByTypingAsksAboutTheirCards) {
    for (const auto& [name, chipNr, isRented] :
         {std::tuple("Huber", 701, true), {"Roth", 702, false}}) {
        const int runner = wk.Count("TeilnSt") + 1;
        AddStaffel();
        wk.Set("TeilnSt", runner, {{"Name", name}, {"ChipNr", chipNr}, {"MietChip", isRented}});
    }
    Open();
    const auto exchange = [this](const char* first, const char* second, const char* answer) {
        for (const int row : {0, 1}) {
            View().FocusRow(row);
            AnswerNextBox(answer);
            Type(*window->tvTeilnSt, "Name", row == 0 ? first : second, "Enter");
        }
        return Stored("TeilnSt", "Name;ChipNr;MietChip").remove(", Meier  False");
    };
    EXPECT_EQ(exchange("Roth", "Huber", "Ja"), "Roth 702 False, Huber 701 True");
    EXPECT_EQ(exchange("Huber", "Roth", "Nein"), "Huber 702 False, Roth 701 True");
    EXPECT_EQ(ShownBoxes().last(), "Roth hatte bisher den Chip 702. Kommt der Chip mit?");
}

// The user doesn't notice that the last runner wasn't saved, and types the next team.
TEST_F(LaeuferFenster, TypingATeamAfterAnInvalidRunnerChangesNoTeam) {
    AddStaffel();
    const QString before = Stored("Teiln", "StartNr;KatNr;StBez;IstStartgeld");
    Open();
    window->tvTeilnSt->FocusRow(2);
    Type(*window->tvTeilnSt, "Jgg", "90", "Tab", "Tab", "701", "Enter");
    EXPECT_EQ(Marks(), QStringList("Jahrgang unzulaessig, bitte im Format JJJJ eingeben"));
    Press(window, "Ins", "Tab", "Tab", "H21", "Tab", "2", "Tab", "Altdorf", "Enter", "F8");
    for (const char* name : {"Huber", "Roth", "Vogel"}) {
        Press(window, name, "Tab", "Eva", "Tab", "1991", "Tab", "Tab", "801", "Enter");
    }
    EXPECT_EQ(Stored("Teiln", "StartNr;KatNr;StBez;IstStartgeld"), before);
    EXPECT_EQ(wk.Count("TeilnSt"), 3);
    Type(*window->tvTeilnSt, "Jgg", "F2", "1990", "Enter");
    EXPECT_EQ(Stored("TeilnSt", "Name;Jgg;ChipNr").section(", ", 2), "Meier 1990 701");
}

// Users type a letter in the new row before they notice that runners are entered below.
TEST_F(LaeuferFenster, RunnersCanBeTypedAfterALetterInTheNewTeamRow) {
    AddStaffel();
    Open();
    for (const QStringList& keys : {QStringList{"F8"}, {"Esc", "F8"}}) {
        Press(window, "Ins", "M");
        for (const QString& key : keys) Press(window, key);
        Press(window, "Huber", "Enter");
        EXPECT_EQ(Runners(), "1 Huber, 2 Meier, 3 Meier");
        wk.Set("TeilnSt", 1, {{"Name", "Meier"}});
        Press(window, "F8", "F5");
    }
}

TEST_F(LaeuferFenster, TypingContinuesAfterAClickOnAnOption) {
    AddStaffel();
    Open();
    Type(*window->tvTeilnSt, "Name", "Hu");
    Click(window->fld_SetArchivGemietet);
    Press(window, "ber", "Enter");
    EXPECT_EQ(Runners(), "1 Huber, 2 Meier, 3 Meier");
    EXPECT_TRUE(window->fld_SetArchivGemietet->isChecked());
}

TEST_F(LaeuferFenster, ANewRunnerGetsTheIdTypedWithHim) {
    AddStaffel();
    wk.Set("TeilnSt", 1, {{"DBIdNr", "F1"}});
    Open();
    window->tvTeilnSt->Column("DBIdNr").SetVisible(true);
    Type(*window->tvTeilnSt, "Name", "Huber");
    Type(*window->tvTeilnSt, "DBIdNr", "78", "Enter");
    EXPECT_EQ(Stored("TeilnSt", "Name;DBIdNr"), "Huber 78, Meier , Meier ");
}

TEST_F(LaeuferFenster, DataEnteredUnderAMisspeltNameAreKept) {
    AddStaffel();
    wk.Set("TeilnSt", 1, {{"Name", "Roth"}});
    Open();
    Type(*window->tvTeilnSt, "Name", "Rothe", "Enter");
    wk.Set("TeilnSt", 1, {{"DBIdNr", "F1"}, {"AdressIdNr", wk.Add("Adress", {{"Ort", "Cham"}})}});
    ReOpen();
    Type(*window->tvTeilnSt, "Name", "Roth", "Enter");
    EXPECT_EQ(Stored("TeilnSt", "Name;DBIdNr"), "Roth F1, Meier , Meier ");
    EXPECT_EQ(Stored("Adress", "Ort"), "Cham");
}

// The team is invalid, and the name wrong. Both are corrected before saving.
TEST_F(LaeuferFenster, CorrectingAnUnsavedWrongNameKeepsTheIds) {
    AddStaffel();
    wk.Set("TeilnSt", 1, {{"DBIdNr", "F1"}});
    Open();
    Type("KatNr", "Del");
    Type(*window->tvTeilnSt, "Name", "Vogel", "Enter");
    EXPECT_EQ(Marks(), QStringList("Eingabe fehlt"));
    Type("KatNr", "H21");
    Type(*window->tvTeilnSt, "Name", "Meier", "Enter");
    EXPECT_EQ(wk.Value("TeilnSt", 1, "DBIdNr"), "F1");
}

TEST_F(LaeuferFenster, ANewRunnersAddressGetsItsOwnRecord) {
    AddStaffel();
    wk.Add("Adress", {{"Name", "Meier"}, {"Strasse", "Dorfstr. 1"}, {"Tel", "99"}});
    for (const int runner : {1, 2}) wk.Set("TeilnSt", runner, {{"AdressIdNr", 1}});
    Open();
    Click(window->miAdresse);
    window->tvTeilnSt->FocusRow(0);
    Type(*window->tvTeilnSt, "Name", "Huber");
    TypeIn("fld_AdresseStrasse", "Bergweg 2", "Enter");
    EXPECT_EQ(Stored("TeilnSt", "Name;AdressIdNr", "StLNr"), "Huber 2, Meier 1, Meier ");
    EXPECT_EQ(Stored("Adress", "Name;Strasse;Tel"), "Meier Dorfstr. 1 99, Huber Bergweg 2 ");
}

TEST_F(LaeuferFenster, AddressIsNotStoredIfTheRunnerIsInvalid) {
    AddStaffel();
    Open();
    Click(window->miAdresse);
    TypeIn("fld_AdresseStrasse", "Dorfstr. 1");
    {
        const TFileCalls failing([](const TFileCall& call) {
            const bool isRunner =
                call.Kind == TFileCall::Write && call.FileName.starts_with("TeilnSt");
            return isRunner ? TFileCalls::Fail : TFileCalls::Pass;
        });
        AnswerNextBox("OK");
        Press(window, "Enter");
    }
    EXPECT_EQ(wk.Count("Adress"), 0);
    EXPECT_TRUE(window->Geaendert());

    Press(window, "Enter");
    EXPECT_EQ(Stored("Adress", "IdNr;Name;Strasse"), "1 Meier Dorfstr. 1");
    EXPECT_EQ(Stored("TeilnSt", "AdressIdNr", "StLNr"), "1, , ");
}

TEST_F(LaeuferFenster, NewClubIsSavedWithItsTeam) {
    AddStaffel();
    Open();
    Click(window->miNeuerClub);
    EXPECT_EQ(Control<TZNCustomEdit>("fld_ClubOrt")->text(), "Verein 2");
    TypeIn("fld_ClubOrt", "Altdorf");
    TypeIn("fld_ClubAbk", "OLG", "Enter");
    EXPECT_EQ(Marks(), QStringList("Verein schon vorhanden"));
    EXPECT_EQ(wk.Count("Club"), 1);
    AnswerNextBox("Ja"); // moves the team with its runners
    TypeIn("fld_ClubOrt", "Bern", "Enter");
    EXPECT_EQ(Stored("Club", "ClubNr;Abk;Ort"), "1 OLG Altdorf, 2 OLG Bern");
    EXPECT_EQ(Stored("Teiln", "ClubNr"), "2");
    EXPECT_FALSE(window->Geaendert());

    Control<TZNGroupbox>("gb_ClubAdresse2")->SetIsOpen(true);
    TypeIn("fld_ClubAdresse2Ort", "Biel", "Enter");
    EXPECT_EQ(wk.Value("Club", 2, "AdressIdNr2"), 1);
    GoTo(TQVMldTeilnehmerForm::vwClub);
    Click(window->miClubAdressen);
    TypeIn("fld_ClubAdresse2Ort", "Del", "Enter");
    EXPECT_TRUE(wk.Value("Club", 2, "AdressIdNr2").isNull());
    EXPECT_EQ(wk.Count("Adress"), 0);
}

// Another PC has changed the club since the panel was opened.
TEST_F(LaeuferFenster, PanelKeepsChangesOfOtherPCs) {
    wk.Set("Club", Altdorf, {{"AdressIdNr1", wk.Add("Adress", {{"Ort", "Altdorf"}})}});
    AddStaffel();
    Open();
    Click(window->miClubDetails);
    const int adresse = wk.Add("Adress", {{"Ort", "Biel"}});
    wk.Set("Club", Altdorf, {{"Nat", "SUI"}, {"AdressIdNr2", adresse}});
    wk.Set("Adress", 1, {{"PLZ", "6460"}});
    TypeIn("fld_ClubRegion", "Uri");
    TypeIn("fld_ClubAdresse1Ort", "Del", "Enter");
    EXPECT_EQ(Stored("Club", "Nat;Region;AdressIdNr1;AdressIdNr2"), "SUI Uri 1 2");
    EXPECT_EQ(Stored("Adress", "PLZ;Ort"), "6460 ,  Biel");

    // The other PC changed the same field.
    wk.Set("Club", Altdorf, {{"Region", "Zug"}});
    AnswerNextBox("Enter");
    TypeIn("fld_ClubRegion", "Schwyz", "Enter");
    EXPECT_TRUE(ShownBoxes().last().startsWith("Daten wurden im Netzwerk geaendert"));
    EXPECT_EQ(Stored("Club", "Region"), "Zug");
    EXPECT_EQ(Control<TZNCustomEdit>("fld_ClubRegion")->text(), "Schwyz");
    Press(window, "Esc");
}

// Another PC deletes the team's new club while a question is open.
TEST_F(LaeuferFenster, EditsOfADeletedClubAreNotDroppedSilently) {
    AddClub("Bern");
    const int team = AddStaffel();
    Open();
    Click(window->miClubDetails);
    Type("ClubNr", "Bern", "Tab");
    InNextDialog([&](TZNForm* box) {
        TKarteiTable clubs = wk.Table("Club");
        clubs.Open();
        ASSERT_TRUE(clubs.Locate("Ort", "Bern"));
        clubs.Delete();
        box->SetModalResult(mrYes);
    });
    AnswerNextBox("Enter");
    TypeIn("fld_ClubRegion", "Uri", "Enter");
    EXPECT_TRUE(ShownBoxes().last().startsWith("Daten wurden im Netzwerk geaendert"));
    EXPECT_EQ(wk.Value("Teiln", team, "ClubNr"), Altdorf);
    EXPECT_EQ(Control<TZNCustomEdit>("fld_ClubRegion")->text(), "Uri");
    Press(window, "Esc");
}

// While the user types a runner, another PC deletes the team. The name mustn't get into the next
// team.
TEST_F(LaeuferFenster, RunnersTypedForADeletedTeamReachNoOtherTeam) {
    const int team = AddStaffel();
    AddStaffel();
    Open();
    Type(*window->tvTeilnSt, "Name");
    Press(window, "Down");
    {
        TStaffelTables other(wk.Daten());
        ASSERT_TRUE(other.Teiln.Locate("IdNr", team));
        other.DeleteStaffel();
    }
    AnswerNextBox("Enter");
    Press(window, "Huber");
    EXPECT_EQ(ShownBoxes().join("|"),
              "Dieser Datensatz wurde inzwischen geloescht.\n1  Altdorf, OLG  H21");
    Press(window, "Huber", "Enter", "F5", "Huber", "Enter");
    EXPECT_EQ(Runners(), "1 Meier, 2 Meier, 3 Meier");
    Press(window, "F8", "F2", "Huber", "Enter"); // F2 shows that the user has noticed
    EXPECT_EQ(Runners(), "1 Huber, 2 Meier, 3 Meier");
}

TEST_F(LaeuferFenster, ACardTypedForAReplacedRunnerIsRejected) {
    const int team = AddStaffel();
    Open();
    Type(*window->tvTeilnSt, "ChipNr");
    const int runner = wk.Find("TeilnSt", "StIdNr", team);
    wk.Set("TeilnSt", runner, {{"Name", "Huber"}});
    AnswerNextBox("Enter");
    Press(window, "4");
    EXPECT_FALSE(window->Geaendert());
    EXPECT_TRUE(ShownBoxes().join("|").startsWith("Dieser Datensatz wurde inzwischen geaendert."));
    EXPECT_EQ(window->tvTeilnSt->FocusedValue("Name"), "Huber");
}

TEST_F(LaeuferFenster, ANewTeamCanGetANewClub) {
    Open();
    Press(window, "Ins");
    Type("KatNr", "H");
    Click(window->miNeuerClub);
    TypeIn("fld_ClubOrt", "Bern", "Enter");
    EXPECT_EQ(Stored("Teiln", "ClubNr;IstStartgeld"), "2 20");
    EXPECT_EQ(Stored("Club", "Ort"), "Altdorf, Bern");
    EXPECT_EQ(View().FocusedValue("ClubNr"), 2);
    EXPECT_EQ(Runners(), "1 N.N., 2 N.N., 3 N.N.");
    Press(window, "Esc");
}

TEST_F(LaeuferFenster, TeamOfAdditionalCardsKeepsItsRunners) {
    AddStaffel({{"KatNr", ReserveKatNr}, {"ClubNr", BckClubNr}});
    Open();
    const auto refuses = [&](const std::function<void()>& change) {
        AnswerNextBox("Enter");
        change();
        EXPECT_TRUE(ShownBoxes().last().startsWith("Das ist ein Team fuer Zusatz-Chips."));
        if (window->Geaendert()) Press(window, "Esc");
        EXPECT_EQ(Runners(), "1 Meier, 2 Meier, 3 Meier");
    };
    refuses([&] { Type(*window->tvTeilnSt, "Name", "Huber", "Enter"); });
    refuses([&] { Type(*window->tvTeilnSt, "Name", "Huber", "Down"); });
    refuses([&] { Click(Control("btn_MoveDown")); });
    refuses([&] { Click(window->miVakant); });
}

TEST_F(LaeuferFenster, NewClassTypeIsSavedWithItsClass) {
    Open();
    GoTo(TQVMldTeilnehmerForm::vwKat);
    Click(Control("btn_NeuerKatTyp"));
    TypeIn("fld_KatTypName", "Sprint", "Enter");
    EXPECT_EQ(Marks(), QStringList());
    EXPECT_EQ(Stored("KatTyp", "Name"), "Sprint");
    EXPECT_EQ(wk.Value("Kat", H21, "KatTyp1"), wk.Find("KatTyp", "Name", "Sprint"));
    TypeIn("fld_KatTypName", "Del", "Enter");
    EXPECT_EQ(Marks(), QStringList("Eingabe fehlt"));
}

TEST_F(LaeuferFenster, ANewClassTypeWithoutANameChangesNothing) {
    Open();
    GoTo(TQVMldTeilnehmerForm::vwKat);
    Click(Control("btn_NeuerKatTyp"));
    TypeIn("fld_KatTypName", "Sprint", "Enter");
    Click(Control("btn_NeuerKatTyp"));
    Press(window, "Enter");
    EXPECT_EQ(Marks(), QStringList("Eingabe fehlt"));
    EXPECT_EQ(wk.Value("Kat", H21, "KatTyp1"), wk.Find("KatTyp", "Name", "Sprint"));
}

TEST_F(LaeuferFenster, MakingATeamVacantKeepsTheMapsAndRemovesTheRunners) {
    AddStaffel({{"Bezahlt", true}});
    for (int runner = 1; runner <= 3; ++runner) {
        wk.Set("TeilnSt", runner,
               {{"Var", QString(QChar('A' + runner - 1))}, {"Maennlich", runner == 2}});
    }
    Open();
    AnswerNextBox("Enter");
    Click(window->miVakant);
    EXPECT_TRUE(ShownBoxes().last().contains("3 Laeufer (Meier, Meier, Meier), 1 Zahlung ("));
    EXPECT_EQ(Stored("Teiln", "ClubNr"), "1");
    AnswerNextBox("Ja");
    Click(window->miVakant);
    EXPECT_EQ(Stored("Teiln", "StartNr;ClubNr;IstStartgeld"), "1 0 ");
    EXPECT_EQ(Runners(), "1 N.N., 2 N.N., 3 N.N.");
    EXPECT_EQ(Stored("TeilnSt", "Var;Maennlich", "StLNr"), "A False, B True, C False");
    EXPECT_EQ(window->tvTeilnSt->FocusedValue("Name"), "N.N.");
}

TEST_F(LaeuferFenster, VacantPlacesAreCountedWhenTeamsComeAndGo) {
    AddStaffel();
    AddStaffel();
    const auto makeVakant = [this] {
        AnswerNextBox("Ja");
        Click(window->miVakant);
    };
    wk.Set("Kat", H21, {{"Vakant", 0}});
    Open();
    makeVakant();
    EXPECT_EQ(wk.Value("Kat", H21, "Vakant"), 1);
    Type("ClubNr", "Altdorf", "Enter");
    EXPECT_EQ(wk.Value("Kat", H21, "Vakant"), 0);
    makeVakant();
    AnswerNextBox("Ja");
    Click(window->miDelete);
    EXPECT_EQ(wk.Value("Kat", H21, "Vakant"), 0);
    wk.Set("Kat", H21, {{"Vakant", 4}}); // planned, but not created yet
    makeVakant();
    EXPECT_EQ(wk.Value("Kat", H21, "Vakant"), 4);
    AnswerNextBox("Ja");
    Click(window->miDelete);
    EXPECT_EQ(wk.Count("Teiln"), 0);
    EXPECT_EQ(wk.Value("Kat", H21, "Vakant"), 0); // the class has no teams left
}

// A finish was stored after the window had read the team.
TEST_F(LaeuferFenster, ATeamThatHasFinishedMeanwhileIsKept) {
    const int team = AddStaffel();
    Open();
    wk.Set("Teiln", team, {{"Ziel1", 30 * Zeit::Minute}});
    AnswerNextBox("Ja");
    AnswerNextBox("Enter");
    Click(window->miVakant);
    EXPECT_TRUE(ShownBoxes().last().startsWith("Daten wurden im Netzwerk geaendert"));
    EXPECT_EQ(Stored("Teiln", "ClubNr"), "1");
    EXPECT_EQ(Runners(), "1 Meier, 2 Meier, 3 Meier");
    AnswerNextBox("Enter"); // the window has read the finish
    Click(window->miVakant);
    EXPECT_TRUE(ShownBoxes().last().startsWith("Diese Staffel kann nicht mehr"));
}

// After a crash, a team may be stored without its runners.
TEST_F(LaeuferFenster, MissingRunnersAreCreatedWhenTheTeamIsSaved) {
    wk.Add("Teiln", {{"StartNr", 1}, {"KatNr", H21}, {"ClubNr", Altdorf}, {"IstStartgeld", 20.0}});
    Open();
    Type("StBez", "Altdorf 1", "Enter");
    EXPECT_EQ(Runners(), "1 N.N., 2 N.N., 3 N.N.");
}

TEST_F(LaeuferFenster, ATeamWithResultsChangesItsClassOnlyAfterAQuestion) {
    const int late =
        AddKat("H35", 3, {{"StartZ1", 5 * Zeit::Minute}, {"NotStartZ13", Zeit::Stunde}});
    wk.Set("Kat", H21, {{"Vakant", 2}, {"NotStartZ12", Zeit::Stunde}, {"RestartZ2", Zeit::Stunde}});
    AddStaffel({{"Ziel1", Zeit::Stunde}});
    Open();
    AnswerNextBox("Enter");
    Type("KatNr", "H35", "Enter");
    EXPECT_TRUE(ShownBoxes().last().contains("Start: H21 10:00:00 -> H35 10:05:00\n"
                                             "Strecke 2: Notstart 11:00:00 -> ---\n"
                                             "Strecke 2: Neustart 11:00:00 -> ---\n"
                                             "Strecke 3: Notstart --- -> 11:00:00\n"));
    Press(window, "Esc");
    EXPECT_EQ(wk.Value("Teiln", 1, "KatNr"), H21);
    AnswerNextBox("Ja");
    Type("KatNr", "H35", "Enter");
    EXPECT_EQ(wk.Value("Teiln", 1, "KatNr"), late);
    EXPECT_EQ(wk.Value("Kat", H21, "Vakant"), 0); // the class has no teams left
}

TEST_F(LaeuferFenster, AnotherCourseNeedsAnAnswerIfMapsAreAssigned) {
    for (const char* bahn : {"Lang", "Kurz"}) {
        wk.Add("Bahnen", {{"Bez", bahn}, {"AnzTb", 1}, {"AnzVar", 3}});
    }
    wk.Set("Kat", H21, {{"BahnNr1", 1}, {"BahnNr2", 1}, {"BahnNr3", 1}});
    AddKat("H35", 3, {{"BahnNr1", 1}, {"BahnNr2", 1}, {"BahnNr3", 1}});
    AddKat("H45", 3, {{"BahnNr1", 1}, {"BahnNr2", 1}, {"BahnNr3", 2}});
    for (const char* name : {"1", "2", "3"}) AddStaffel({{"StBez", name}});
    for (const int runner : {3, 4, 6}) wk.Set("TeilnSt", runner, {{"Var", "B"}}); // in two teams
    Open();
    Type("KatNr", "H35", "Enter");
    EXPECT_EQ(ShownBoxes(), QStringList());
    EXPECT_EQ(Stored("TeilnSt", "Var"), ", , B, B, , B, , , ");
    AnswerNextBox("Enter");
    Type("KatNr", "H45", "Enter");
    EXPECT_TRUE(ShownBoxes().last().startsWith("1 Staffel laeuft dort eine andere Bahn, und"));
    Press(window, "Esc");
    Type("KatNr", "H21", "Enter");
    const auto merge = [&](const QString& to, const QStringList& answers) {
        InNextDialog([=](TZNForm* dialog) {
            Choose(dialog, "fld_KatVon", to == "H45" ? "H21" : "H45");
            Choose(dialog, "fld_KatNach", to);
            for (const QString& answer : answers) AnswerNextBox(answer);
            Press(dialog, "Enter");
        });
        ShownBoxes();
        Click(window->miMoveKat);
        return ShownBoxes().mid(1); // without the dialog
    };
    const QStringList boxes = merge("H45", {"Ja", "Enter"});
    ASSERT_EQ(boxes.size(), 2);
    EXPECT_TRUE(boxes[0].startsWith("2 Staffeln laufen dort eine andere Bahn, und"));
    EXPECT_EQ(Stored("Teiln", "KatNr"), "3, 3, 3");
    wk.Set("Kat", H21, {{"BahnNr3", 2}});
    EXPECT_EQ(merge("H21", {"Enter"}).size(), 1);
    // If a course has only one variant, each runner has a map, but no forking. So the question
    // counts all three teams.
    for (const int bahn : {1, 2}) wk.Set("Bahnen", bahn, {{"AnzVar", 1}});
    wk.Set("Kat", 3, {{"BahnNr3", 1}});
    EXPECT_TRUE(merge("H45", {"Enter"}).first().startsWith("3 Staffeln laufen dort eine andere"));
}

TEST_F(LaeuferFenster, MergingClassesReportsTheNumberOfTeams) {
    AddKat("D21", 2);
    wk.Add("Kat", {{"KatNr", ReserveKatNr}, {"KatKurz", "Res"}, {"AnzL", 1}});
    AddStaffel();
    AddStaffel();
    Open();
    const auto merge = [&](const QString& from, const QString& to, const QString& agrees = {}) {
        InNextDialog([=](TZNForm* dialog) {
            EXPECT_EQ(FindPart<TZNCombobox>(dialog, "fld_KatVon")->findText("Res"), -1);
            Choose(dialog, "fld_KatVon", "H21");
            Choose(dialog, "fld_KatNach", "H21");
            AnswerNextBox("Enter");
            Press(dialog, "Enter");
            Choose(dialog, "fld_KatVon", from);
            Choose(dialog, "fld_KatNach", to);
            if (!agrees.isEmpty()) AnswerNextBox(agrees);
            if (agrees != "Nein") AnswerNextBox("Enter");
            Press(dialog, "Enter");
        });
        ShownBoxes();
        Click(window->miMoveKat);
        return ShownBoxes().mid(1).join(", ");
    };
    EXPECT_EQ(merge("D21", "H21"),
              "Die beiden Kategorien muessen unterschiedlich sein., Keine Staffeln gefunden");
    EXPECT_TRUE(merge("H21", "D21", "Nein").endsWith("Damit gehen verloren: 2 Laeufer"));
    EXPECT_EQ(Stored("Teiln", "KatNr"), "1, 1");
    View().Column("KatNr").SetGroupIndex(0);
    EXPECT_TRUE(merge("H21", "D21", "Ja").endsWith("Anzahl Staffeln, die verschoben wurden: 2"));
    EXPECT_TRUE(View().GroupText(0).endsWith("D21")) << View().GroupText(0).toStdString();
    View().ClearGrouping();
    EXPECT_EQ(Stored("Teiln", "KatNr"), "2, 2");
    EXPECT_EQ(Stored("TeilnSt", "LNr", "StLNr"), "1, 2, 1, 2");
    EXPECT_EQ(window->tvTeilnSt->RowCount(), 2);
    for (int i = 0; i < 2; ++i) AddStaffel({{"StBez", "1"}});
    EXPECT_TRUE(merge("H21", "D21", "Ja").endsWith(" 2\nDoppelte Namen: OLG Altdorf 1"));
}

// The sum has the fees as they are stored. The surcharge is only added when a new team gets its
// fee.
TEST_F(LaeuferFenster, FeesOfPaidTeamsAreSummedByClub) {
    AddStaffel({{"Bezahlt", true}, {"IstStartgeld", 12.5}});
    AddStaffel({{"Bezahlt", true}});
    AddStaffel();
    AktWK()->StgAdd = 10;
    AktWK()->WriteWKCfg(2010);
    Open();
    Click(window->fld_MldUseStgAdd);
    EXPECT_EQ(window->GetClubBezahlt(Altdorf), 32.5);
    Press(window, "Ins");
    Type("StBez", "Altdorf 4", "Enter");
    EXPECT_EQ(wk.Value("Teiln", 4, "IstStartgeld"), 22.0);
    wk.Set("Kat", H21, {{"Startgeld2", 10.0}});
    Click(window->fld_Startgeld2); // during the entry of the next team
    Type("StBez", "Altdorf 5", "Enter");
    EXPECT_EQ(wk.Value("Teiln", 5, "IstStartgeld"), 11.0);
    wk.Set("Kat", H21, {{"Startgeld2", {}}});
    Type("StBez", "Altdorf 6", "Enter", "Esc");
    EXPECT_EQ(wk.Value("Teiln", 6, "IstStartgeld"), 22.0);
    wk.Set("Teiln", 3, {{"Bezahlt", true}});
    Press(window, "F5");
    EXPECT_EQ(window->GetClubBezahlt(Altdorf), 52.5);
}

TEST_F(LaeuferFenster, SpecialFeesNeedNames) {
    const TFormPtr dialog(CreateForm<TOLMldStgCfgForm>(&Main));
    const auto press = [&](const QString& name, const QStringList& keys) {
        dialog->fld_SGName[1]->setText(name);
        for (const QString& key : keys) Press(dialog.get(), key);
        return dialog->ModalResult();
    };
    InNextDialog([&](TZNForm*) {
        EXPECT_EQ(press({}, {"Enter"}), mrNone);
        dialog->fld_SGPreis[1]->SetValue(2.5);
        press("Parkplatz", {"Enter"});
    });
    EXPECT_EQ(dialog->ShowModal(), mrOk);
    AktWK()->SondergeldName[1].clear();
    AktWK()->ReadWKCfg();
    EXPECT_EQ(AktWK()->SondergeldName[1], "Parkplatz");
    EXPECT_EQ(AktWK()->SondergeldPreis[1], 2.5);
}

// Saves pictures for visual checks in both languages.
TEST_F(LaeuferFenster, Pictures) {
    wk.Set("Kat", H21, {{"Xtra2", true}, {"KatTyp1", 1}});
    wk.Add("KatTyp", {{"Name", "Elite"}});
    const int team = AddStaffel({{"StBez", "Altdorf 1"}});
    wk.Add("TeilnSt", {{"StIdNr", team}, {"LNr", 201}, {"Xtra", true}, {"Name", "Huber"}});
    const int adresse = wk.Add("Adress", {{"Name", "Meier"}, {"Ort", "Altdorf"}, {"PLZ", "6460"}});
    wk.Set("TeilnSt", 1, {{"AdressIdNr", adresse}, {"Vorname", "Hans"}, {"ChipNr", 512345}});
    wk.Set("Club", Altdorf, {{"AdressIdNr1", adresse}});
    TMLTranslator translator(&Main);
    for (const int language : {2, 3}) {
        translator.SetLanguage(language);
        const QString name = QString("runners-%1-").arg(language);
        Open();
        Picture(window, name + "teams");
        Click(window->miAdresse);
        Click(window->miClubDetails);
        Picture(window, name + "panels");
        Type(*window->tvTeilnSt, "Jgg", "1", "Enter");
        Picture(window, name + "mark");
        Press(window, "Esc");
        Click(window->miNeuerClub);
        Picture(window, name + "newclub");
        Press(window, "Esc");
        window->miCancelClick();
        InNextDialog([=](TZNForm* dialog) {
            Press(dialog, "Enter");
            Picture(dialog, name + "merge");
            dialog->Close();
        });
        Click(window->miMoveKat);
        GoTo(TQVMldTeilnehmerForm::vwClub);
        Click(window->miClubAdressen);
        Picture(window, name + "clubs");
        GoTo(TQVMldTeilnehmerForm::vwKat);
        Picture(window, name + "classes");
        const TFormPtr fees(CreateForm<TOLMldStgCfgForm>(window.data()));
        InNextDialog([=](TZNForm* dialog) {
            Picture(dialog, name + "fees");
            dialog->Close();
        });
        fees->ShowModal();
        Close();
    }
}
