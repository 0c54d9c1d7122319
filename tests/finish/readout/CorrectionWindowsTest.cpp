#include "data/rules/XtraWertung.h"
#include "finish/assignment/QVZielChipsZuordnen.h"
#include "finish/evaluation/OLChipInsCode.h"
#include "finish/evaluation/QVZielChipsAuswerten.h"
#include "finish/timing/log/FinishLog.h"
#include "support/finish/Relay.h"

namespace {

class Corrections : public RelayTest {
protected:
    void Read(const QString& text) {
        TCardTables db(Wk.Daten());
        TChipSatz chip(Wk.Daten());
        chip.ReadFromSIKarte(Card(text));
        ProcessReadCard(db, chip, {});
    }
    static QString Rows(const TZNGridView* view, const QStringList& columns) {
        QStringList rows;
        for (int row = 0; row < view->RowCount(); ++row) {
            QStringList cells;
            for (const QString& name : columns) {
                cells += view->DisplayText(view->RecordAt(row), view->Column(name));
            }
            rows += cells.join(' ').simplified();
        }
        return rows.join(", ");
    }
    static void ClickCell(TZNGridView* view, int row, const QString& column) {
        ClickAt(view, view->CellRect(view->RecordAt(row), view->Column(column)).center());
    }
};

class Evaluation : public Corrections {
protected:
    Evaluation() {
        Read("11 31 47 33 @30");
        Read("21 31 32 33 @31");
        Window = Open<TQVZielChipsAuswertenForm>();
        Stempel = Window->Punches->tvStempel;
    }
    void CorrectElsewhere() {
        TCardTables db(Wk.Daten());
        db.Refresh();
        CorrectCardAndGetRunnerIdNr(db, *db.LocateAndLoadCard(1), {.Ziel = RaceTime("29")});
    }
    QString Cards() { return Rows(Window->tvWorkGridDB, {"Name", "NCKen", "Missing"}); }
    QString Punches() { return Rows(Stempel, {"PNr", "CodeNr", "Info"}); }

    TQVZielChipsAuswertenForm* Window;
    TZNGridView* Stempel;
};

} // namespace

TEST_F(Evaluation, AWrongCodeCanBeCorrected) {
    EXPECT_EQ(Cards(), "A1 Fehlst 1, B1 OK 0");
    EXPECT_EQ(Punches(), "1 31, 47 zusaetzlich, 2 32 fehlt, 3 33");
    Picture(Window, "evaluation");
    ClickCell(Stempel, 1, "CodeNr");
    Press(Window, "Ctrl+A", "32", "Enter");
    EXPECT_EQ(Punches(), "1 31, 2 32, 3 33");
    EXPECT_EQ(Cards(), "A1 OK 0, B1 OK 0");
    EXPECT_EQ(Legs(A, 1), "30");
    EXPECT_FALSE(Wk.Value("Chip", 1, "ChipManzeit").isNull());
}

TEST_F(Evaluation, PunchesCanBeCreditedDeletedAndAdded) {
    AnswerNextBox("Enter");
    Click(Window->miStempelWerten); // control 1 isn't missing
    ClickCell(Stempel, 2, "CodeNr");
    Click(Window->miStempelWerten);
    ClickCell(Stempel, 1, "CodeNr");
    Press(Window, "Ctrl+Del", "Enter");
    EXPECT_EQ(Punches(), "1 31, 2 32 Stempel_gewertet, 3 33");
    EXPECT_EQ(Legs(A, 1), "30");

    ClickCell(Stempel, 0, "CodeNr");
    Press(Window, "Ctrl+Del", "Enter");
    EXPECT_EQ(Legs(A, 1), "30/3");
    Press(Window, "Ins", "31", "Enter");
    EXPECT_EQ(Mark(Window), "Eingabe fehlt");
    Press(Window, "10:05:00", "Enter");
    EXPECT_EQ(Rows(Stempel, {"CodeNr", "Zeit"}), "31 10:05:00, 32 0.00, 33 10:23:00");
    EXPECT_EQ(Legs(A, 1), "30");
}

TEST_F(Evaluation, UnsavedChangesPreventSelectingAnotherCardAndRefreshing) {
    Click(Window->Punches->fld_Ziel);
    Press(Window, "Ctrl+A", "10:29:00");
    Read("12 31 42 33 @60");
    SendMsg(Window, TCheckUpdateMsg());
    ClickCell(Window->tvWorkGridDB, 1, "Name");
    EXPECT_EQ(Window->tvWorkGridDB->FocusedRow(), 0);
    EXPECT_EQ(Cards(), "A1 Fehlst 1, B1 OK 0");
    Press(Window, "Enter");
    EXPECT_EQ(Legs(A, 1), "29/3");
    EXPECT_EQ(StartOf(A, 2), "29");
    SendMsg(Window, TCheckUpdateMsg());
    EXPECT_EQ(Cards(), "A1 Fehlst 1, A2 OK 0, B1 OK 0");

    ClickCell(Window->tvWorkGridDB, 2, "Name");
    ClickCell(Stempel, 0, "CodeNr");
    Press(Window, "Ctrl+Del", "Esc");
    EXPECT_EQ(Punches(), "1 31, 2 32, 3 33");
    EXPECT_FALSE(Window->Geaendert());
}

TEST_F(Evaluation, TypingTheSameFinishAgainChangesNothing) {
    Click(Window->Punches->fld_Ziel);
    Press(Window, "Ctrl+A", "10:29:00", "Ctrl+A", "10:30:00", "Enter");
    EXPECT_FALSE(Window->Geaendert());
    EXPECT_TRUE(Wk.Value("Chip", 1, "ChipManzeit").isNull());
}

TEST_F(Evaluation, ResultCodeCanBeSetAndDoesNotOverwriteANewReadout) {
    Click(Window->Punches->fld_Ziel);
    Press(Window, "Tab", "Down", "Enter");
    EXPECT_EQ(Legs(A, 1), "30/4");

    Press(Window, "Down");
    Read("11 31 47 33 @30-");
    CorrectElsewhere();
    AnswerNextBox("OK");
    Press(Window, "Enter");
    EXPECT_EQ(Legs(A, 1), "29/4");
}

TEST_F(Evaluation, TheFocusStaysOnTheRunnerWhenAnotherOneCounts) {
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    Wk.Set("TeilnSt", AddXtra(A, 101, "X", 8000051), {{"Var", "A"}});
    Wk.Set("TeilnSt", AddXtra(A, 102, "Y", 8000052), {{"Var", "A"}});
    Read("51 31 32 33 @28");
    Read("52 31 32 33 @29");
    SendMsg(Window, TCheckUpdateMsg());
    EXPECT_EQ(Cards(), "X OK 0, Y OK 0, A1 Fehlst 1, B1 OK 0");
    EXPECT_EQ(Window->tvWorkGridDB->FocusedValue("Name"), "A1");
    ClickCell(Window->tvWorkGridDB, 0, "Name");
    Click(Window->Punches->fld_Ziel);
    Press(Window, "Tab", "Down", "Down", "Down", "Down", "Enter");
    EXPECT_EQ(Legs(A, 1), "29");
    EXPECT_EQ(Window->tvWorkGridDB->FocusedValue("Name"), "X");
    EXPECT_EQ(Window->tvWorkGridDB->FocusedValue("NCKen"), 4);
    EXPECT_TRUE(Cards().contains("Y OK 0"));
}

TEST_F(Evaluation, CorrectionsApplyToTheRowsRunnerEvenIfAnotherCounts) {
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    Wk.Set("TeilnSt", AddXtra(A, 101, "X", 8000051), {{"Var", "A"}});
    ClickCell(Window->tvWorkGridDB, 1, "Name");
    Read("51 31 32 33 @28");
    ClickCell(Window->tvWorkGridDB, 0, "Name");
    EXPECT_EQ(Cards(), "X OK 0, A1 Fehlst 1, B1 OK 0");
    Click(Window->Punches->fld_Ziel);
    Press(Window, "Tab", "Down", "Enter");
    EXPECT_EQ(Legs(A, 1), "28");
    EXPECT_EQ(Cards(), "X OK 0, A1 Disqu 1, B1 OK 0");
}

TEST_F(Corrections, CardsCanBeAssignedMergedAndRemoved) {
    for (const char* card : {"11 31 33 @30", "98 31 32 33 @31", "99 32 @30"}) Read(card);
    auto* const window = Open<TQVZielChipsZuordnenForm>();
    EXPECT_EQ(Rows(window->tvReserve, {"ChipNr"}), "8000098, 8000099");
    Click(window->fld_Suchen);
    Press(window, "2");
    EXPECT_EQ(window->fld_Passt->Caption(), "Der Chip passt zur Bahn dieses Laeufers.");
    EXPECT_FALSE(window->miMischen->isEnabled());
    Picture(window, "assignment");
    Click(window->miZuordnen);
    EXPECT_EQ(Legs(B, 1), "31");
    EXPECT_EQ(Rows(window->tvReserve, {"ChipNr"}), "8000099");
    EXPECT_EQ(window->fld_Suchen->text(), ""); // ready for the next number
    Click(window->fld_Suchen);
    Press(window, "9");
    EXPECT_EQ(Mark(window), "Ungueltige Eingabe");

    ClickCell(window->tvLaeufer, 0, "Name");
    AnswerNextBox("OK");
    Click(window->miMischen);
    EXPECT_EQ(Legs(A, 1), "30");

    ClickCell(window->tvLaeufer, 3, "Name");
    AnswerNextBox("OK");
    Click(window->miLoesen);
    EXPECT_EQ(Legs(B, 1), "-");
    EXPECT_EQ(Rows(window->tvReserve, {"StartNr", "ChipNr"}), "8000098, 1 8000099");
}

TEST_F(Corrections, TeammatesWhoSwappedLegsCanSwapTheirCards) {
    for (const char* card : {"11 31 42 33 @60", "12 31 32 33 @30", "13 31 32 33 @90", "98 31 @20"})
        Read(card);
    auto* const window = Open<TQVZielChipsZuordnenForm>();
    ClickCell(window->tvLaeufer, 2, "Name");
    EXPECT_FALSE(window->fld_Passt->Caption().contains("Reihenfolge"));
    ClickCell(window->tvLaeufer, 1, "Name");
    EXPECT_TRUE(window->fld_Passt->Caption().contains("Reihenfolge"));
    Picture(window, "changed-legs");
    AnswerNextBox("OK");
    Click(window->miTauschen);
    EXPECT_TRUE(ShownBoxes().last().contains("1-1   A1"));
    EXPECT_EQ(Legs(A, 3), "30 60 90");
    EXPECT_EQ(CardOf(1) + ", " + CardOf(2), "8000012: 31 32 33, 8000011: 31 42 33");
    EXPECT_EQ(Rows(window->tvReserve, {"ChipNr"}), "8000098");
}

// Times typed for bib numbers are swapped, but not times typed in order of arrival.
TEST_F(Corrections, SwappingCardsAlsoSwapsCrossedTypedTimes) {
    Wk.Daten().ChipOptions.PunchZielzeit = false;
    Wk.Daten().WriteWKCfg(0);
    for (const bool byNumber : {true, false}) {
        const int team = byNumber ? A : B, chips = 10 * team;
        const auto take = [&](int leg, const char* time) {
            TFinishLog(Wk.Daten()).AppendFinishLog({RaceTime(time), LogFlag::PCUhr, team, leg});
        };
        take(byNumber ? 2 : 1, "30");
        take(byNumber ? 1 : 2, "60");
        take(3, "90");
        for (const char* card : {"1 31 42 33 @60-", "2 31 32 33 @30-"}) {
            const QString text(card);
            Read(QString::number(chips + text[0].digitValue()) + text.mid(1));
        }
        auto* const window = Open<TQVZielChipsZuordnenForm>();
        ClickCell(window->tvLaeufer, byNumber ? 1 : 4, "Name");
        AnswerNextBox("OK");
        Click(window->miTauschen);
        EXPECT_EQ(Legs(team, 3), "30 60 90") << byNumber;
    }
}

// No timing window is open, so only the assignment of the card can set the finish time.
TEST_F(Corrections, AnAssignedCardBringsItsMeasuredTime) {
    Wk.Daten().ChipOptions.PunchZielzeit = false;
    Wk.Daten().WriteWKCfg(0);
    TFinishLog(Wk.Daten()).AppendFinishLog({RaceTime("29"), LogFlag::Device});
    TFinishLog(Wk.Daten()).MergeChipPunch({8000098, 10, 0, RaceTime("629")});
    Read("98 31 32 33 @30");
    auto* const window = Open<TQVZielChipsZuordnenForm>();
    Click(window->miZuordnen);
    EXPECT_EQ(Legs(A, 1), "29");
}

TEST_F(Corrections, AfterAssigningACardTheNextOneIsSelected) {
    for (const char* card : {"97 31 32 33 @30", "98 31 32 33 @31", "99 31 32 33 @32"}) Read(card);
    auto* const window = Open<TQVZielChipsZuordnenForm>();
    ClickCell(window->tvReserve, 0, "ChipNr");
    Click(window->miZuordnen);
    EXPECT_EQ(Rows(window->tvReserve, {"ChipNr"}), "8000098, 8000099");
    EXPECT_EQ(window->tvReserve->FocusedValue("ChipNr"), 8000098);
}

TEST_F(Corrections, TheFocusStaysOnTheRunnerWhoLosesHisCard) {
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    Wk.Set("TeilnSt", AddXtra(A, 101, "X", 8000051), {{"Var", "A"}});
    Read("11 31 32 33 @30");
    Read("51 31 32 33 @31");
    auto* const window = Open<TQVZielChipsZuordnenForm>();
    ClickCell(window->tvLaeufer, 0, "Name");
    AnswerNextBox("OK");
    Click(window->miLoesen);
    EXPECT_EQ(Legs(A, 1), "31");
    EXPECT_EQ(window->tvLaeufer->FocusedValue("Name"), "A1");
}

TEST_F(Corrections, ACardIsAssignedToTheSelectedRunnerEvenIfAnotherCounts) {
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    const int mate = AddXtra(A, 101, "X", 8000051);
    Read("98 31 32 33 @31");
    auto* const window = Open<TQVZielChipsZuordnenForm>();
    ClickCell(window->tvLaeufer, 0, "Name");
    {
        TCardTables db(Wk.Daten());
        db.LocateOrThrow(mate);
        StoreResultAndPromoteBest(db.Teiln, db.TeilnSt, db.Chip, db.Kat, {.Ziel = RaceTime("25")});
    }
    Click(window->miZuordnen);
    EXPECT_EQ(Legs(A, 1), "25");
    EXPECT_EQ(window->tvLaeufer->FocusedValue("Name"), "A1");
    EXPECT_EQ(window->tvLaeufer->FocusedValue("ChipNr"), 8000098);
    EXPECT_EQ(window->tvLaeufer->FocusedValue("Ziel"), RaceTime("31"));
}

TEST_F(Corrections, CodeDialogRemembersItsCodes) {
    const TFormPtr dialog(CreateForm<TOLChipInsCodeForm>(&Main));
    InNextDialog([](TZNForm* form) {
        Press(form, "0", "Enter");
        EXPECT_EQ(Mark(form), "Ungueltige Eingabe");
        Press(form, "Ctrl+A", "45", "Enter");
    });
    EXPECT_EQ(dialog->GetInsCodeNr(), 45);
    InNextDialog([](TZNForm* form) { Press(form, "4", "Enter"); });
    EXPECT_EQ(dialog->GetInsCodeNr(), 4);
    InNextDialog([&](TZNForm* form) {
        EXPECT_EQ(dialog->fld_CodeNr->currentText(), "4");
        Press(form, "Esc");
    });
    EXPECT_EQ(dialog->GetInsCodeNr(), -1);
    EXPECT_EQ(Wk.Daten().InsCodeList, "4,45");
}
