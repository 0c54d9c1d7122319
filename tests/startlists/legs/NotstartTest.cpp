#include "startlists/massrestart/QVStlNotstart.h"

#include "data/rules/times/LegResult.h"
#include "support/data/Race.h"
#include "support/startlists/Boards.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Notstart : public BoardTest<TQVStlNotstartForm, 4160> {
protected:
    // Returns the mass restarts of the legs from 2 on, in minutes: "30 30 45".
    QString Times(const QString& katKurz) const {
        const int katNr = wk.Find(Kat::Table, Kat::KatKurz, katKurz);
        QStringList texts;
        for (int lNr = 2; lNr <= KatValue(katNr, Kat::AnzL).toInt(); ++lNr) {
            texts += RaceText(KatValue(katNr, Kat::NotStartZ1(lNr)).toInt());
        }
        return texts.join(' ');
    }
    void Move(int row, int column, const QString& zeit) {
        ClickCell(window->tvOrg, row, column);
        Click(window->miMoveStartZ1);
        Press(window, zeit, "Enter");
    }
    void ClickTab(int tab) {
        ASSERT_TRUE(window->WorkTabs->isTabVisible(tab));
        ClickAt(window->WorkTabs, window->WorkTabs->tabRect(tab).center());
    }
    // Returns each runner with the finish time of the previous leg and his start time:
    // "Altdorf2|10:12:00|10:12:00". "|fest" follows if the user has fixed him to the mass restart.
    QStringList Runners() const {
        const TZNGridView& view = *window->tvTeiln;
        QStringList rows;
        for (int row = 0; row < view.RowCount(); ++row) {
            QStringList texts;
            for (const char* column : {"Name", "ZielV", "Start"}) {
                texts += view.DisplayText(view.RecordAt(row), view.Column(column));
            }
            if (view.Value(view.RecordAt(row), "NsFest").toBool()) texts += "fest";
            rows += texts.join('|');
        }
        return rows;
    }
    void DoubleClickRunner(int row) {
        TZNGridView* const view = window->tvTeiln;
        ClickAt(view, view->mapFromGlobal(CellPlace(*view, row)), Qt::LeftButton, 2);
    }
    QVariant StartOf(int team) const { return wk.Value(Teiln::Table, team, Teiln::Start(2)); }
    void AddRunners(const QString& race) {
        wk.Add(Club::Table, {{Club::Ort, "OLG"}});
        AddRace(wk, race);
    }
};

TEST_F(Notstart, LegsWithTheSameTimeShareACell) {
    AddRace(wk, R"(H21 AnzL=4 NotStartZ12=30 NotStartZ13=30 NotStartZ14=45
                   D21 AnzL=4 NotStartZ12=30 NotStartZ13=45 NotStartZ14=30
                   H14 AnzL=3 NotStartZ12=45 StartZ1=-
                   D14 AnzL=3 NotStartZ13=45
                   H12 AnzL=2
                   R   AnzL=2 NotStartZ12=50 KatNr=11000)");
    Open();
    Picture(window, "notstart");
    EXPECT_THAT(Columns(),
                ElementsAre("10:30:00: H21/2,3 10:00:00, D21/2 10:00:00, D21/4 10:00:00",
                            "10:45:00: H21/4 10:00:00, D21/3 10:00:00, H14/2, D14/3 10:00:00"));
    EXPECT_THAT(Cells(*window->tvKat, window->tvKat->Columns(0)), ElementsAre("H12"));
    EXPECT_FALSE(window->fld_NotstartZ1[5]->isVisible());
}

TEST_F(Notstart, InvalidTimesAreRejectedAtTheirLeg) {
    AddRace(wk, "H21 AnzL=3 NotStartZ11=5 StartZ1=10");
    Open();
    ClickCell(window->tvKat, 0);
    const struct {
        const char *Leg2, *Leg3, *Mark;
        int Marked;
    } cases[] = {{"Del", "10:05:00", "Notstartzeit frueher als Startzeit", 3},
                 {"10:05:00", "10:30:00", "Notstartzeit frueher als Startzeit", 2},
                 {"10:30:00", "10:20:00", "Unzulaessige Reihenfolge der Notstarts", 3}};
    for (const auto& [leg2, leg3, mark, marked] : cases) {
        Type(window->fld_NotstartZ1[2], leg2, "Tab", "Ctrl+A", leg3, "Enter");
        EXPECT_THAT(Marks(), ElementsAre(mark));
        EXPECT_TRUE(window->fld_NotstartZ1[marked]->hasFocus()) << mark;
        EXPECT_EQ(Times("H21"), "- -");
    }
    Type(window->fld_NotstartZ1[3], "10:30:00", "Enter");
    EXPECT_THAT(Columns(), ElementsAre("10:30:00: H21/2,3 10:10:00"));

    AnswerNextBox("Ja");
    Click(window->btn_ResetKat);
    EXPECT_TRUE(ShownBoxes().last().startsWith("Damit gehen verloren: H21/2 (10:30:00), H21/3 "));
    EXPECT_EQ(Times("H21"), "- -");
    EXPECT_EQ(KatValue(1, Kat::NotStartZ1(1)), Zeit::Keine);
}

struct TMove {
    int Row; // row of the displayed class
    const char* To;
    const char* Others; // classes that change with it
    QStringList Expected;
};
class NotstartMove : public Notstart, public testing::WithParamInterface<TMove> {};

TEST_P(NotstartMove, MovingATimeKeepsTheOrderOfLegsInAllClasses) {
    AddRace(wk, R"(A AnzL=3 NotStartZ12=30 NotStartZ13=45
                   B AnzL=4 NotStartZ12=30 NotStartZ13=30 NotStartZ14=70
                   C AnzL=3 NotStartZ12=20 NotStartZ13=30
                   D AnzL=2 NotStartZ12=45)");
    Open();
    AnswerNextBox("Nein");
    Move(GetParam().Row, 1, GetParam().To);
    EXPECT_EQ(Times("A"), "30 45");
    AnswerNextBox("Ja");
    Press(window, "Enter");
    EXPECT_THAT(ShownBoxes().last().toStdString(), testing::HasSubstr(GetParam().Others));
    EXPECT_EQ(QStringList({Times("A"), Times("B"), Times("C"), Times("D")}), GetParam().Expected);
    EXPECT_FALSE(window->lbl_MoveStartZ1->isVisible());
}

INSTANTIATE_TEST_SUITE_P(
    WhicheverIsShown, NotstartMove,
    testing::Values(
        TMove{0, "11:00:00", ": A/3 (10:45:00)\n", {"60 60", "60 60 70", "20 60", "45"}},
        TMove{2, "11:00:00", ": A/3 (10:45:00)\n", {"60 60", "60 60 70", "20 60", "45"}},
        TMove{0, "10:00:00", ": C/2 (10:20:00)\n", {"0 45", "0 0 70", "0 0", "45"}},
        TMove{2, "10:00:00", ": C/2 (10:20:00)\n", {"0 45", "0 0 70", "0 0", "45"}}));

TEST_F(Notstart, TypedTimesStayOnTheSecondDay) {
    wk.Daten().ChipOptions.WKDauerSI = WKDauerUeber24h;
    wk.Daten().WriteWKCfg(0);
    AddRace(wk, R"(H21 AnzL=3 NotStartZ12=60 NotStartZ13=1470
                   D21 AnzL=3 RestartZ3=1440)");
    Open();
    Move(0, 1, "10:45:00"); // on Sunday
    EXPECT_EQ(Times("H21"), "60 1485");
    Type(window->fld_NotstartZ1[3], "11:00:00", "Enter");
    EXPECT_EQ(Times("H21"), "60 1500");
    ClickCell(window->tvKat, 0);
    Type(window->fld_NotstartZ1[2], "11:00:00", "Tab", "Ctrl+A", "11:00:00", "Enter");
    EXPECT_EQ(Times("D21"), "60 1500"); // this leg has its restart on Sunday
}

TEST_F(Notstart, AMoveRejectedByOneClassChangesNone) {
    AddRace(wk, "H21 AnzL=2 NotStartZ12=30 \n D21 AnzL=2 NotStartZ12=30 StartZ1=20");
    Open();
    Move(0, 0, "10:10:00");
    EXPECT_THAT(Marks(), ElementsAre("Notstartzeit frueher als Startzeit: D21"));
    EXPECT_EQ(Times("H21") + ' ' + Times("D21"), "30 30");
    Press(window, "Ctrl+A", "10:20:00", "Enter");
    EXPECT_EQ(Times("H21") + ' ' + Times("D21"), "20 20");
}

TEST_F(Notstart, TheLastLegMayBeTheOnlyOneWithATime) {
    AddRunners(R"(H21 AnzL=3 NotStartZ12=20 NotStartZ13=30
                      Fixed 12 M- - StartNr=1 ClubNr=1)");
    Open();
    Type(window->fld_NotstartZ1[2], "Del", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Laeufer sind in diesen Notstart fixiert"));
    wk.Set(Teiln::Table, 1, {{Teiln::Start(2), 12 * Zeit::Minute}});
    Press(window, "Enter");
    EXPECT_EQ(Times("H21"), "- 30");
    EXPECT_THAT(Columns(), ElementsAre("10:30:00: H21/3 10:00:00"));
    Move(0, 0, "10:10:00");
    EXPECT_EQ(Times("H21"), "- 10");
}

TEST_F(Notstart, DraggingFillsEmptyLegsAndKeepsTheOrder) {
    AddRace(wk, R"(H21 AnzL=4 NotStartZ12=30 NotStartZ13=40 NotStartZ14=50
                   D21 AnzL=3 StartZ1=35)");
    Open();
    DragAndDrop(*window, CellPlace(*window->tvKat, 0), CellPlace(*window->tvOrg, 0, 0));
    EXPECT_EQ(Times("D21"), "30 30");
    EXPECT_THAT(Marks(), testing::Contains("Notstartzeit frueher als Startzeit"));

    const QPoint from = CellPlace(*window->tvOrg, 0, 2), to = CellPlace(*window->tvOrg, 0, 0);
    AnswerNextBox("Nein"); // leg 3 would move, too
    DragAndDrop(*window, from, to);
    EXPECT_EQ(Times("H21"), "30 40 50");
    AnswerNextBox("Ja");
    DragAndDrop(*window, from, to);
    EXPECT_EQ(Times("H21"), "30 30 30");
    EXPECT_THAT(Marks(), IsEmpty());
}

TEST_F(Notstart, RunnersAreListedWithTheirStart) {
    AddRunners(R"(H21 AnzL=2 NotStartZ12=30
                      Early  12   - StartNr=1 ClubNr=1
                      Late   40   - StartNr=2 ClubNr=1
                      Out    -    - StartNr=3 ClubNr=1
                      Absent -/1  - StartNr=4 ClubNr=1
                      Vacant -    - StartNr=5 ClubNr=0
                      Used   35   - StartNr=6 ClubNr=0
                  D21 AnzL=3 NotStartZ12=20 NotStartZ13=30
                      Fixed  10 20 M- StartNr=7 ClubNr=1)");
    Open();
    ClickCell(window->tvOrg, 0, 1);
    EXPECT_EQ(window->WorkTabs->tabText(1), "10:30:00: H21");
    ClickTab(1);
    Picture(window, "notstart-runners");
    QStringList all{"Early2|10:12:00|10:12:00", "Late2|10:40:00|10:30:00", "Out2||Wartet",
                    "Absent2|N Ang|10:30:00", "Used2|10:35:00|10:30:00"};
    EXPECT_EQ(Runners(), all);
    Click(window->fld_ShowNsOnly);
    EXPECT_EQ(Runners(), all.mid(1));
    ClickTab(2);
    EXPECT_EQ(Runners(), all.mid(1) << "Fixed3|10:20:00|10:30:00|fest");
    DoubleClickRunner(0); // no runner is fixed
    EXPECT_EQ(Runners()[0], all[1]);

    ClickTab(0);
    Type(window->fld_NotstartZ1[2], "10:35:00", "Enter");
    EXPECT_EQ(Times("H21"), "35");
}

// If the first runner didn't start, the second starts in the mass restart, and so may the third.
TEST_F(Notstart, ATeamStartingWithLeg2IsListedForLeg3) {
    AddRunners(R"(H21 AnzL=3 NotStartZ12=20 NotStartZ13=30
                      Late -/1 -   - StartNr=1 ClubNr=1
                      None -/1 -/1 - StartNr=2 ClubNr=1)");
    Open();
    ClickCell(window->tvOrg, 0, 1);
    ClickTab(1);
    EXPECT_THAT(Runners(), ElementsAre("Late3|N Ang|Wartet", "None3|N Ang|10:30:00"));
}

TEST_F(Notstart, RunnersCanBeFixedAndReleased) {
    AddRunners(R"(H21 AnzL=2 NotStartZ12=30
                      Early 12 - StartNr=1 ClubNr=1
                      Out   -  - StartNr=2 ClubNr=1)");
    Open();
    ClickTab(1);
    Press(window, "Shift+Down");
    AnswerNextBox("Ja");
    Click(window->btn_SetNotStart);
    EXPECT_THAT(Runners(), ElementsAre("Early2|10:12:00|10:30:00|fest", "Out2||10:30:00|fest"));
    Click(window->btn_resetNotstart); // only the focused runner is still selected
    EXPECT_THAT(Runners(), ElementsAre("Early2|10:12:00|10:30:00|fest", "Out2||Wartet"));
    AnswerNextBox("Ja");
    DoubleClickRunner(0);
    EXPECT_THAT(Runners(), ElementsAre("Early2|10:12:00|10:12:00", "Out2||Wartet"));
}

TEST_F(Notstart, WaitingRunnersAreFixedWithoutAQuestionUnlessTheyHaveAFinish) {
    AddRunners(R"(H21 AnzL=3 NotStartZ13=90
                      A 30 - -  StartNr=1 ClubNr=1
                      B 30 - 99 StartNr=2 ClubNr=1)");
    Open();
    ClickTab(1);
    Click(window->btn_SetNotStart);
    AnswerNextBox("Nein");
    DoubleClickRunner(1);
    EXPECT_THAT(Runners(), ElementsAre("A3||11:30:00|fest", "B3||Wartet"));
}

// A double click changes the start, but is often accidental.
TEST_F(Notstart, ChangingAStartInATeamWithFinishTimesNeedsAnAnswer) {
    AddRunners(R"(H21 AnzL=2 NotStartZ12=30
                      Early 12 50 StartNr=1 ClubNr=1
                      Late  40 60 StartNr=2 ClubNr=1
                      Out   -  -  StartNr=3 ClubNr=1)");
    Open();
    ClickTab(1);
    for (const char* answer : {"Enter", "Ja"}) { // Enter means No
        AnswerNextBox(answer);
        DoubleClickRunner(0);
        EXPECT_TRUE(ShownBoxes().value(0).contains("\n1 Staffel"));
        EXPECT_EQ(StartOf(1), answer == QString("Ja") ? Zeit::Notstart : 12 * Zeit::Minute);
    }
    AnswerNextBox("Enter");
    DoubleClickRunner(0); // he would start at his handover again
    EXPECT_EQ(StartOf(1), Zeit::Notstart);

    DoubleClickRunner(1); // has started in the mass restart
    DoubleClickRunner(2);
    EXPECT_EQ(StartOf(2), Zeit::Notstart);
    EXPECT_EQ(StartOf(3), Zeit::Notstart);
}

TEST_F(Notstart, AFixedRunnersCardIsCheckedWithHisNewStart) {
    std::set<int> checked;
    const QScopedValueRollback recheck(OnRecheckCards);
    OnRecheckCards = [&](const std::set<int>& teams) {
        checked.insert(teams.begin(), teams.end());
    };
    AddRunners(R"(H21 AnzL=2 NotStartZ12=30
                      Back  12 50 StartNr=1 ClubNr=1
                      Still 14 -  StartNr=2 ClubNr=1)");
    Open();
    ClickTab(1);
    Press(window, "Shift+Down");
    AnswerNextBox("Ja");
    Click(window->btn_SetNotStart);
    // The runner of team 2 has no finish time, but his card is checked, too. It may have been read
    // as a test.
    EXPECT_THAT(checked, ElementsAre(1, 2));
}

TEST_F(Notstart, ChangingATimeAsksAboutTheLegsResults) {
    AddRunners(R"(H21 AnzL=3 NotStartZ12=30 NotStartZ13=60
                      Finished 40 90 99 StartNr=1 ClubNr=1
                      Out      40 -  -  StartNr=2 ClubNr=1
                      Early    20 50 99 StartNr=3 ClubNr=1
                      Faulty 20/3 50 99 StartNr=4 ClubNr=1)"); // both keep their handovers
    Open();
    for (const char* time : {"11:10:00", "Del"}) {
        AnswerNextBox("Nein");
        Type(window->fld_NotstartZ1[3], "Ctrl+A", time, "Enter");
        EXPECT_TRUE(ShownBoxes().value(0).startsWith("1 Staffel")) << time;
        EXPECT_EQ(Times("H21"), "30 60");
        Press(window, "Esc");
    }
}

TEST_F(Notstart, DraggingAsksAboutTheMovedLegs) {
    AddRunners(R"(H21 AnzL=3 NotStartZ12=30 NotStartZ13=60
                      A 25 50 - StartNr=1 ClubNr=1
                  D21 AnzL=3 NotStartZ12=20
                  H14 AnzL=2
                      B 20 - StartNr=2 ClubNr=1)");
    Open();
    DragAndDrop(*window, CellPlace(*window->tvKat, 0), CellPlace(*window->tvOrg, 0, 1));
    EXPECT_EQ(Times("H14"), "30"); // nobody has run leg 2
    AnswerNextBox("Nein");
    DragAndDrop(*window, CellPlace(*window->tvOrg, 0, 2), CellPlace(*window->tvOrg, 0, 0));
    EXPECT_EQ(ShownBoxes().size(), 1);
    EXPECT_EQ(Times("H21"), "30 60");
}

TEST_F(Notstart, RemovingTheTimesReleasesFixedRunners) {
    AddRunners(R"(H21 AnzL=2 NotStartZ12=30
                      Fixed 12 M40 StartNr=1 ClubNr=1
                      Out   -  M-  StartNr=2 ClubNr=1)");
    Open();
    AnswerNextBox("Nein");
    Click(window->btn_ResetKat);
    EXPECT_EQ(Times("H21"), "30");
    EXPECT_TRUE(ShownBoxes().value(0).contains("fixiert")); // one question names everything
    AnswerNextBox("Ja");
    Click(window->btn_ResetKat);
    EXPECT_EQ(Times("H21"), "-");
    EXPECT_EQ(wk.Value(Teiln::Table, 1, Teiln::Start(2)), 12 * Zeit::Minute);
    EXPECT_EQ(wk.Value(Teiln::Table, 2, Teiln::Start(2)), Zeit::Keine);
}

TEST_F(Notstart, ReenteringATimeRestoresTheRunnersPutThereByTheRestart) {
    AddRunners(R"(H21 AnzL=2 NotStartZ12=90 RestartZ2=60
                      Leader 30 - StartNr=1 ClubNr=1
                      Far    50 M- StartNr=2 ClubNr=1)");
    Open();
    AnswerNextBox("Ja");
    Click(window->btn_ResetKat);
    EXPECT_TRUE(ShownBoxes().value(0).contains("schickt einige Staffeln in diesen Notstart"));
    EXPECT_EQ(wk.Value(Teiln::Table, 2, Teiln::Start(2)), Zeit::Notstart);
}

TEST_F(Notstart, AReleasedRunnerStartsInTheRestartWithHisGap) {
    AddRunners(R"(H21 AnzL=2 NotStartZ12=90 RestartZ2=60
                      Second 33 M- StartNr=1 ClubNr=1
                      Leader 30 M- StartNr=2 ClubNr=1)");
    Open();
    ClickTab(1);
    AnswerNextBox("Ja");
    Click(window->btn_resetNotstart);
    EXPECT_EQ(Runners()[0], "Second2|10:33:00|11:03:00");
}

TEST_F(Notstart, AFailureNamesTheTeamWhereFixingStopped) {
    AddRunners(R"(H21 AnzL=2 NotStartZ12=30
                      A 12 - StartNr=1 ClubNr=1
                      B 13 - StartNr=2 ClubNr=1
                      C 14 - StartNr=3 ClubNr=1)");
    Open();
    ClickTab(1);
    Press(window, "Shift+Down", "Shift+Down");
    GetDefaultEngine().OpenSession("PC 2");
    TKarteiTable other = wk.Table(Teiln::Table);
    other.SetSessionName("PC 2");
    other.Open();
    other.Next();
    other.Edit();

    AnswerNextBox("Ja");
    AnswerNextBox("Enter");
    AnswerNextBox("Enter");
    Click(window->btn_SetNotStart);
    EXPECT_THAT(ShownBoxes().last().toStdString(), testing::HasSubstr("bei Staffel 2 OLG B"));
    EXPECT_THAT(Runners(), ElementsAre("A2|10:12:00|10:30:00|fest", "B2|10:13:00|10:13:00",
                                       "C2|10:14:00|10:14:00"));
}

} // namespace
