#include "RaceWindows.h"

#include "speaker/standings/QVSpSpeaker.h"
#include "support/engine/FileCalls.h"

namespace {

class SpeakerWindow : public RaceWindows {
protected:
    SpeakerWindow() {
        AddRace(wk, R"(
            H21 AnzL=2
                A 20 45 StartNr=1
                B 21 44 StartNr=2
                C 22 - StartNr=3
            D21 AnzL=1
                D 25 StartNr=4
        )");
        AddRadioControls(wk, "H21", 2, {31});
        Setting(ini, "QVSpSpeakerForm", "SpeakerClass", "h21");
        Setting(ini, "QVSpSpeakerForm", "SpeakerLeg", 2);
        Setting(ini, "Speaker", "FinishInt", 5);
        Setting(ini, "Speaker", "PunchInt", 10);
    }

    const QString ini = GetFormIniDateiName(6010);
};

TEST_F(SpeakerWindow, NewTimesAreHighlighted) {
    auto* const window = Open<TQVSpSpeakerForm>();
    TZNGridView* const view = window->tvKat;
    EXPECT_THAT(Rows(view, "Staffel Pl PlDiff Zeit VorZeit StrZeit Name2"),
                ElementsAre("B|1|+1|44:00|+1:00 (2)|23:00 (1)|---",
                            "A|2|-1|+1:00|20:00 (1)|25:00 (2)|---", "C||||+2:00 (3)||---"));
    EXPECT_EQ(Ground(view, 0, "Zeit"), "#ff8000"); // without a read card
    EXPECT_EQ(window->fld_AnzFertig->text(), "2");

    Step(window->fld_SuchStartNr, "1");
    Press(window, "Enter");
    AddPunch(wk, "C", 2, 31, "30");
    SetRaceTeam(wk, "B", "Ziel2=46");
    ASSERT_TRUE(Eventually([&] { return Rows(view, "ZwZeit1")[2] == "30:00 (1)"; }));
    EXPECT_THAT(Rows(view, "Staffel"), ElementsAre("A", "B", "C"));
    EXPECT_EQ(view->FocusedRow(), 0);
    EXPECT_EQ(Ground(view, 2, "ZwZeit1"), "#00ffff");

    ClickAt(view, Cell(view, 1, "Sel").center());
    Click(window->fld_ShowSel);
    EXPECT_THAT(Rows(view, "Staffel"), ElementsAre("B"));
}

// The speaker windows of other PCs and the result lists must show the same places.
TEST_F(SpeakerWindow, MassRestartsAreRankedTheSameInAllWindows) {
    wk.Set("Kat", wk.Find("Kat", "KatKurz", "H21"), {{Kat::NotStartZ1(2), 30 * Zeit::Minute}});
    wk.Set("Teiln", RaceTeam(wk, "B"), {{Teiln::Start(2), Zeit::Notstart}});
    auto* const window = Open<TQVSpSpeakerForm>();
    auto* const other = Open<TQVSpSpeakerForm>();
    EXPECT_THAT(Rows(other->tvKat, "Staffel Pl"), Contains("B|1"));
    Click(window->fld_NotstartAmEnde);
    EXPECT_TRUE(Eventually([&] { return Rows(other->tvKat, "Staffel Pl").contains("A|1"); }));
    EXPECT_TRUE(other->fld_NotstartAmEnde->isChecked());
}

TEST_F(SpeakerWindow, TheClickedPunchIsDeleted) {
    wk.Set("TeilnSt", RaceRunner(wk, "B2"), {{"ChipNr", 7}});
    AddPunch(wk, "B", 2, 31, "30", 8); // shown, although he has another card
    const int own = AddPunch(wk, "B", 2, 31, "33", 7);
    auto* const window = Open<TQVSpSpeakerForm>();
    const auto tryToDelete = [&](const QString& column) {
        Click(window->miDeletePunch);
        ClickAt(window->tvKat, Cell(window->tvKat, 0, column).center());
        EXPECT_TRUE(window->TopPanel->isVisible());
    };
    tryToDelete("Zeit");
    AnswerNextBox("Nein");
    tryToDelete("ZwZeit1");
    EXPECT_THAT(ShownBoxes(),
                ElementsAre("2  " + Rows(window->tvKat, "Staffel")[0] + "\n2  B2\n1 (31)  30:00"));
    Click(window->miDeletePunch);
    Press(window, "Esc");
    EXPECT_EQ(wk.Count("SpPunch"), 2);

    AnswerNextBox("Ja");
    tryToDelete("ZwZeit1");
    EXPECT_EQ(wk.Count("SpPunch"), 1);
    EXPECT_EQ(wk.Find("SpPunch", "CodeNr", 31), own);
    EXPECT_EQ(Rows(window->tvKat, "ZwZeit1")[0], "33:00 (1)");
}

// The first click hides the button. A second click then hits the control behind it, so this must be
// a read-only field.
TEST_F(SpeakerWindow, ASecondClickOnCancelDoesNothing) {
    auto* const window = Open<TQVSpSpeakerForm>();
    Click(window->miDeletePunch);
    QWidget* const cancel = FindPart<QWidget>(window, "btn_CancelDelete");
    const QPoint place = cancel->mapTo(window, cancel->rect().center());
    Click(cancel);
    EXPECT_FALSE(cancel->isVisible());
    const auto* const below = qobject_cast<QLineEdit*>(window->childAt(place));
    EXPECT_TRUE(below && below->isReadOnly());
}

TEST_F(SpeakerWindow, SettingsApplyToOneWindowAndAreRestored) {
    auto* const first = Open<TQVSpSpeakerForm>();
    auto* window = Open<TQVSpSpeakerForm>();
    const int rowHeight = window->tvKat->RowHeight();
    Step(window->fld_AuswKat, "Up");
    for (int i = 0; i < 5; ++i) Step(window->fld_FontSize, "Up");
    window->fld_ZielIntervall->SetWert(500);
    window->fld_ZwiIntervall->SetWert(1200);
    Click(window->btn_OKView);
    window->tvKat->Column("Name").SetWidth(222);
    EXPECT_EQ(first->tvKat->RowCount(), 3);
    window->close();

    window = Open<TQVSpSpeakerForm>();
    EXPECT_THAT(Rows(window->tvKat, "Name"), ElementsAre("D1"));
    EXPECT_THAT(window->windowTitle().toStdString(), HasSubstr("D21 Lnr 1"));
    EXPECT_GT(window->tvKat->RowHeight(), rowHeight);
    EXPECT_EQ(window->tvKat->Column("Name").Width(), 222);
    EXPECT_EQ(window->fld_ZwiIntervall->Wert(), 1500);
}

TEST_F(SpeakerWindow, KeepsAClassThatIsRenamed) {
    auto* const window = Open<TQVSpSpeakerForm>();
    const auto shown = [&] { return window->fld_AuswKat->currentText(); };
    ASSERT_EQ(shown(), "H21");
    wk.Set("Kat", wk.Find("Kat", "KatKurz", "H21"), {{"KatKurz", "Cup"}}); // now the first class
    EXPECT_TRUE(Eventually([&] { return shown() == "Cup"; }));
    EXPECT_THAT(window->windowTitle().toStdString(), HasSubstr("Cup"));
    window->miRefreshClick();
    EXPECT_EQ(shown(), "Cup");
    EXPECT_EQ(window->tvKat->RowCount(), 3);
}

TEST_F(SpeakerWindow, ShowsFiveControlsAtMostAndTheTeamsRunners) {
    AddRadioControls(wk, "H21", 2, {41, 42, 43, 44, 45});
    AddXtraRunner(wk, "B", 201, "Extra", 8);
    AnswerNextBox("OK");
    auto* const window = Open<TQVSpSpeakerForm>();
    EXPECT_EQ(window->tvKat->Column("ZwZeit5").Caption(), "4 (44)");
    window->fld_FunkPosten->SetChecked(0, false);
    Click(window->btn_OKFunkPosten);
    EXPECT_EQ(window->tvKat->Column("ZwZeit5").Caption(), "5 (45)");

    Click(window->fld_ShowTeam);
    EXPECT_THAT(Rows(window->tvTeam, "LNr Name"), ElementsAre("1|B1", "2|B2", "*2|Extra"));
    EXPECT_EQ(window->tvTeam->FocusedRow(), 1);
}

TEST_F(SpeakerWindow, KeepsItsRowsWhileTheFolderIsUnreachable) {
    auto* const window = Open<TQVSpSpeakerForm>();
    const QStringList before = Rows(window->tvKat, "Staffel Zeit");
    {
        const TFileCalls away([](const TFileCall&) { return TFileCalls::Fail; },
                              TFileCalls::WithReadsAndLocks);
        Step(window->fld_AuswKat, "Up");
        EXPECT_FALSE(window->stf_Hint->Caption().isEmpty());
        EXPECT_EQ(Rows(window->tvKat, "Staffel Zeit"), before);
    }
    EXPECT_TRUE(Eventually([&] { return Rows(window->tvKat, "Name") == QStringList{"D1"}; }));
    EXPECT_EQ(window->stf_Hint->Caption(), "");
}

} // namespace
