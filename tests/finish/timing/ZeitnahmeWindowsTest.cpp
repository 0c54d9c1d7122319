#include "chips/punches/OnlineStempelRec.h"
#include "data/rules/times/LegResult.h"
#include "data/rules/times/RaceDay.h"
#include "finish/evaluation/QVZielChipsAuswerten.h"
#include "finish/lists/QVRptZielReportsProtokoll.h"
#include "finish/timing/window/QVZielZeitnahmeDaze.h"
#include "finish/timing/window/QVZielZeitnahmePCUhr.h"
#include "finish/timing/window/QVZielZeitnahmeSI.h"
#include "finish/timing/window/ZeitnahmeColors.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/look/ZNStyle.h"
#include "platform/devices/SerialPort.h"
#include "platform/system/System.h"
#include "support/data/Race.h"
#include "support/engine/FileCalls.h"
#include "support/finish/Receiver.h"

#include <gmock/gmock.h>

#include <QThread>

using testing::ElementsAre;

namespace {

constexpr int Sunday = 0; // day of the competition

// Teams 1 to 3 have two legs. Card 8000021 belongs to team 2, leg 1.
class Zeitnahme : public testing::Test {
protected:
    Zeitnahme() {
        InstallZNStyle();
        for (const int code : {5220, 5230, 5240}) QFile::remove(GetFormIniDateiName(code));
        AddRace(Wk, "H21 AnzL=2\nA - - StartNr=1\nB - - StartNr=2\nC - - StartNr=3");
        for (int i = 0; i < 6; ++i) {
            Wk.Set("TeilnSt", i + 1, {{"ChipNr", 8000011 + i / 2 * 10 + i % 2}});
        }
        Wk.Daten().ChipSystem = TChipSystem::SportIdent;
        Wk.Daten().WriteWKCfg(0);
        SetMainForm(&Main);
        Main.show();
    }
    ~Zeitnahme() override {
        FreeForm(Window);
        Settle();
    }

    void BeginAnHourAgo() { // so that the test doesn't depend on the time of day
        const QTime zero = QTime::currentTime().addSecs(-3600);
        Wk.Daten().NullZeit = zero.hour() * Zeit::Stunde + zero.minute() * Zeit::Minute;
        Wk.Daten().WriteWKCfg(0);
    }
    template <class Form>
    Form* Open() {
        auto* const form = CreateForm<Form>(&Main);
        Window = form;
        form->show();
        SendMsg(form, TAfterVisibleMsg());
        Settle();
        return form;
    }
    void OpenWithStation(int mode) {
        Station.emplace();
        Station->SetUp(mode, 10);
        mode == SIMode::Ziel ? void(Open<TQVZielZeitnahmePCUhrForm>())
                             : void(Open<TQVZielZeitnahmeSIForm>());
    }
    void Close() {
        AnswerNextBox("Ja");
        Window->close();
        Settle();
        EXPECT_FALSE(Window);
    }

    template <class... Keys>
    void TypeIn(QLineEdit* edit, const Keys&... keys) {
        Click(edit);
        Press(edit, "Ctrl+A", keys...);
    }
    void Queue(const QStringList& startNrs) {
        TypeIn(Window->fld_LNr, "1", "Enter");
        for (const QString& startNr : startNrs) Press(Window, startNr, "Enter");
    }
    void TypeTime(const QString& time) { TypeIn(Window->fld_Manuellzeit, time, "Enter"); }
    void ClickCell(int row, const QString& column) {
        TZNGridView& view = *Window->tvFinishLog;
        ClickAt(&view, view.CellRect(view.RecordAt(row), view.Column(column)).center());
    }

    // Returns these columns of the log: "10:30:00 1, 10:31:00".
    QString Grid(const QStringList& columns = {"Zeit", "StartNr"}) {
        const TZNGridView& view = *Window->tvFinishLog;
        QStringList rows;
        for (int row = 0; row < view.RowCount(); ++row) {
            QStringList cells;
            for (const QString& name : columns) {
                cells += view.DisplayText(view.RecordAt(row), view.Column(name));
            }
            rows += cells.join(' ').simplified();
        }
        return rows.join(", ");
    }
    QString Queued() {
        QStringList entries;
        for (int i = 0; i < Window->fld_AssignStartnr->count(); ++i) {
            entries += Window->fld_AssignStartnr->item(i)->text();
        }
        return entries.join(", ");
    }
    QString Finishes() {
        QStringList times;
        for (int team = 1; team <= 3; ++team)
            times += RaceText(Wk.Value("Teiln", team, "Ziel1").toInt());
        return times.join(' ');
    }
    bool HasRows(int count) {
        return Eventually([&] { return Window->tvFinishLog->RowCount() == count; });
    }

    Competition Wk = Competition::With();
    QWidget Main;
    std::optional<TSimStation> Station;
    QPointer<TQVZielZeitnahmeBaseForm> Window;
};

} // namespace

// --- By hand ---

TEST_F(Zeitnahme, SpaceBarAssignsTimesToTheWaitingNumbers) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    EXPECT_EQ(Window->stf_Hint->Caption(), "Online");
    EXPECT_EQ(Window->tvFinishLog->HorizontalScrollPos(), 0);
    Queue({"1", "2"});
    Press(Window, "Space");
    EXPECT_TRUE(Window->fld_StartNr->hasFocus());
    ClickCell(0, "StartNr");
    QThread::msleep(700);
    Press(Window, "Ctrl+A", "1", "Space"); // the cell's input is kept
    EXPECT_EQ(Grid({"StartNr", "Name"}), "1 A1, 2 B1");
    EXPECT_EQ(Queued(), "");
    Press(Window, "Esc");

    ClickCell(1, "StartNr");
    Press(Window, "Ctrl+A", "3", "Enter");
    EXPECT_EQ(Grid({"StartNr", "Name"}), "1 A1, 3 C1");
    const int first = Wk.Value("FinishLog", 1, "Zeit").toInt(),
              second = Wk.Value("FinishLog", 2, "Zeit").toInt();
    EXPECT_GE(first, Zeit::Stunde);
    EXPECT_TRUE(first % Zeit::Sekunde || second % Zeit::Sekunde); // exact to 1/100 s
    EXPECT_EQ(Wk.Value("Teiln", 1, "Ziel1"), CutZeit(first, SSMMSS));
    EXPECT_EQ(Wk.Value("Teiln", 1, "Start2"), CutZeit(first, SSMMSS));
    EXPECT_EQ(Wk.Value("Teiln", 2, "Ziel1"), Zeit::Keine);
    EXPECT_EQ(Wk.Value("Teiln", 3, "Ziel1"), CutZeit(second, SSMMSS));

    Press(Window, "2", "Space"); // assigned to the next runner
    EXPECT_EQ(Grid({"StartNr"}), "1, 3, 2");
}

TEST_F(Zeitnahme, SpaceBarTakesATimeDuringInputOrAQuestion) {
    BeginAnHourAgo();
    Wk.Set("Teiln", 1, {{"StartNr", 12}});
    OpenWithStation(SIMode::Ziel);
    Press(Window, "Space");
    ClickCell(0, "StartNr");
    Press(Window, "1", "Space", "2", "Tab", "1", "Enter");
    EXPECT_EQ(Grid({"StartNr", "Name"}), "12 A1, ");

    Window->tvFinishLog->FocusRow(1);
    bool isOpen = false;
    InNextDialog([&](TZNForm* box) {
        Press(box, "Space", "Space");
        isOpen = box->IsModalLoop() && box->ModalResult() == mrNone;
        Press(box, "Tab", "Space"); // "Nein" or "Ja"
        Press(box, "Esc");
    });
    Click(Window->btn_DeleteTime);
    EXPECT_TRUE(isOpen);
    EXPECT_EQ(Window->tvFinishLog->RowCount(), 5);
}

TEST_F(Zeitnahme, OtherWindowsShowThatTheSpaceBarTakesNoTimeThere) {
    Open<TQVZielZeitnahmePCUhrForm>();
    const TFormPtr other(CreateForm<TQVZielChipsAuswertenForm>(&Main));
    other->show();
    SendMsg(other.get(), TAfterVisibleMsg());
    const auto isTold = [&](const char* key) {
        other->WriteHint({});
        const int beeps = BeepCount();
        Press(other.get(), key);
        return other->stf_Hint->Caption().contains("Zeitnahme (PC-Uhr)") && BeepCount() > beeps;
    };
    EXPECT_TRUE(isTold("Space")); // in the list
    Click(other->miSuchen);
    EXPECT_TRUE(isTold("Space"));
    EXPECT_FALSE(isTold("a"));
    EXPECT_FALSE(isTold("Space"));
    EXPECT_EQ(other->miSuchen->text(), "a ");
    auto* const box = new TZNCheckbox(other.get());
    box->show();
    box->setFocus();
    EXPECT_TRUE(isTold("Space"));
    EXPECT_FALSE(box->isChecked());
    EXPECT_EQ(Window->tvFinishLog->RowCount(), 0);
}

// The class would be missing from the next list.
TEST_F(Zeitnahme, SpaceBarUnselectsNothingInReports) {
    Open<TQVZielZeitnahmePCUhrForm>();
    const TFormPtr list(CreateForm<TQVRptZielReportsProtokollForm>(&Main));
    list->show();
    SendMsg(list.get(), TAfterVisibleMsg());
    const int selected = list->tvReportAuswahl->SelectedCount();
    for (QWidget* control : {list->focusWidget(), list->tvReportAuswahl->focusProxy()}) {
        const int beeps = BeepCount();
        control->setFocus();
        Press(list.get(), "Space");
        EXPECT_EQ(BeepCount(), beeps + 1);
        EXPECT_EQ(list->tvReportAuswahl->SelectedCount(), selected);
        EXPECT_FALSE(QApplication::activePopupWidget());
    }
}

TEST_F(Zeitnahme, ChangesOfOtherPCsAreShownAutomatically) {
    OpenWithStation(SIMode::Ziel);
    for (const char* time : {"10:30:00", "10:31:00"}) TypeTime(time);
    ClickCell(0, "StartNr");
    Press(Window, "1"); // an incomplete number
    TFinishLog other(Wk.Daten());
    other.Reload();
    other.Assign(*other.FindRow(1), 2, 1);
    other.Assign(*other.FindRow(2), 3, 1);
    other.AppendFinishLog({32 * Zeit::Minute, LogFlag::Device});
    ASSERT_TRUE(Eventually([&] { return Grid({"Name"}) == "B1, C1, "; }));
    Press(Window, "Tab", "1", "Enter"); // has become another row
    EXPECT_EQ(Grid(), "10:30:00 2, 10:31:00 3, 10:32:00");
    EXPECT_EQ(Finishes(), "- 30 31");
}

TEST_F(Zeitnahme, TypingInADeletedRowDoesNotChangeItsNeighbour) {
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "1", "Enter");
    Press(Window, "1");
    TypeTime("10:30:00");
    TypeTime("10:31:00");
    TFinishLog other(Wk.Daten());
    for (const bool isHalf : {true, false}) {
        ClickCell(1, "StartNr");
        if (isHalf) Press(Window, "1");
        other.Reload();
        ASSERT_TRUE(other.Delete(other.Rows().rbegin()->second));
        ASSERT_TRUE(HasRows(1));
        Press(Window, "0", "Enter");
        EXPECT_EQ(Grid(), "10:30:00 1");
        TypeTime("10:31:00");
    }
    EXPECT_EQ(Finishes(), "30 - -");
}

// The list is sorted to find times without a number, while new times arrive.
TEST_F(Zeitnahme, NumbersCanBeTypedDownASortedList) {
    OpenWithStation(SIMode::Ziel);
    for (const char* time : {"10:30:00", "10:31:00", "10:32:00"}) TypeTime(time);
    TZNGridView& view = *Window->tvFinishLog;
    view.ClearSorting();
    view.Column("StartNr").SetSortOrder(soAscending);
    ClickCell(0, "StartNr");
    TFinishLog other(Wk.Daten());
    other.Reload();
    int minute = 40;
    for (const char* startNr : {"3", "2", "1"}) {
        Press(Window, "Ctrl+A", startNr, "Tab", "1", "Enter");
        other.AppendFinishLog({minute++ * Zeit::Minute, LogFlag::Device});
        const int rows = view.RowCount();
        ASSERT_TRUE(Eventually([&] { return view.RowCount() > rows; }));
        Press(Window, "Down", "Home");
    }
    EXPECT_EQ(Finishes(), "32 31 30");
    Press(Window, "F5");
    EXPECT_EQ(Grid({"StartNr"}), ", , , 1, 2, 3");
}

TEST_F(Zeitnahme, TypingWithoutLookingReplacesNobody) {
    OpenWithStation(SIMode::Ziel);
    for (const char* time : {"10:30:00", "10:31:00"}) TypeTime(time);
    ClickCell(0, "StartNr");
    // Only two times exist.
    for (const char* startNr : {"3", "2", "1"}) {
        Press(Window, startNr, "Enter", "1", "Enter", "Down", "Home");
    }
    EXPECT_EQ(Finishes(), "- 31 30");

    // The row already has a leg, so the first Enter saves.
    ClickCell(0, "StartNr");
    Press(Window, "Ctrl+A", "1", "Enter", "2", "Enter");
    EXPECT_EQ(Finishes(), "30 31 -");
    TypeIn(Window->fld_StartNr, "Del"); // 2 already has a time

    ClickCell(0, "StartNr");
    Press(Window, "Ctrl+A", "3");
    ClickCell(1, "StartNr"); // without Enter
    Press(Window, "1", "Enter");
    EXPECT_EQ(Finishes(), "30 31 -");
    Press(Window, "F2", "Enter"); // F2 shows that the user has noticed
    EXPECT_EQ(Finishes(), "- 31 30");
}

TEST_F(Zeitnahme, SpaceBarTakesTheTimeForTheTypedNumber) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "1", "Enter");
    Press(Window, "1", "Space", "3", "Space");
    EXPECT_EQ(Grid({"StartNr", "Name"}), "1 A1, 3 C1");
    EXPECT_EQ(Window->fld_StartNr->text(), "");

    // Each error is shown, and the number is selected for replacement.
    for (const char* number : {"1", "9"}) {
        Press(Window, number, "Space");
        EXPECT_EQ(Window->fld_StartNr->selectedText(), number);
        AnswerNextBox("Ja");
        Click(Window->btn_DeleteTime);
    }
    EXPECT_EQ(Grid({"StartNr", "Name"}), "1 A1, 3 C1");
}

TEST_F(Zeitnahme, ATypedNumberGetsTheNextTimeBeforeWaitingNumbers) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    Queue({"1", "3"});
    Press(Window, "2", "Space", "Space");
    EXPECT_EQ(Grid({"StartNr"}), "2, 1");
    TypeIn(Window->fld_StartNr, "3", "Space"); // removes 3 from the list
    EXPECT_EQ(Queued(), "");
}

// If the user corrects a bib number after the next runner has finished, the corrected number must
// not get that runner's time.
TEST_F(Zeitnahme, ACorrectedNumberGetsTheTimeForWhichItWasTyped) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "Del", "Enter");
    Press(Window, "1", "Space", "Enter", "1", "Enter"); // the leg was missing
    Press(Window, "Enter", "9", "Space", "2", "Enter", "3", "Space");
    EXPECT_EQ(Grid({"StartNr"}), "1, 2, 3");
    EXPECT_EQ(Queued(), "");

    Press(Window, "1", "Space");
    TypeIn(Window->fld_LNr, "2", "Enter"); // was still leg 1
    Press(Window, "Enter");
    EXPECT_EQ(Grid({"StartNr", "LNr"}), "1 1, 2 1, 3 1, 1 2");

    Press(Window, "9", "Space", "2", "Space", "Enter", "3", "Enter"); // 3 finished first
    EXPECT_EQ(Grid({"StartNr"}), "1, 2, 3, 1, 2, 3");
}

TEST_F(Zeitnahme, ANumberTypedAfterATimeWasTakenGetsThatTime) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel); // on leg 1
    Press(Window, "Space", "3", "Enter");
    EXPECT_EQ(Grid({"StartNr"}), "3");

    // The numbers of a group are typed in order of arrival.
    QThread::msleep(1000);
    Press(Window, "Space");
    QThread::msleep(1000);
    Press(Window, "Space");
    const auto isFor = [this] { return Window->fld_TimeOfEnter->Caption(); };
    for (int row = 1; row < 3; ++row) {
        EXPECT_EQ(isFor(), "Eingabe: fuer " + Grid({"Zeit"}).split(", ")[row]);
        Press(Window, QString::number(row), "Enter");
    }
    EXPECT_EQ(isFor(), "<Leertaste> fuer die naechste Zeit");
    TypeIn(Window->fld_LNr, "2", "Enter");
    Press(Window, "1", "Enter");
    EXPECT_EQ(Grid({"StartNr"}), "3, 1, 2");
    EXPECT_EQ(Queued(), "1 - 2");
    EXPECT_EQ(Window->stf_Hint->Caption(), "1 - 2: wartet auf die naechste Zeit");
}

TEST_F(Zeitnahme, ReturningToTheWindowSelectsTheNumberField) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    Press(Window, "1", "Space", "Esc", "2", "Space", "F5", "3");
    EXPECT_EQ(Grid({"StartNr"}), "1, 2");
    EXPECT_EQ(Window->fld_StartNr->text(), "3");
    Window->FocusForm(); // as the list of windows does
    Press(Window, "2", "Enter");
    EXPECT_EQ(Grid({"StartNr"}), "1, 2");
}

TEST_F(Zeitnahme, AClickBesideTheRowsDoesNotAffectTheNextNumber) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    Press(Window, "1", "Space");
    TZNGridView& view = *Window->tvFinishLog;
    const QRect row = view.CellRect(view.RecordAt(0), view.Column("StartNr"));
    ClickAt(&view, row.center() + QPoint(0, 3 * row.height()));
    Press(Window, "2", "Space");
    EXPECT_EQ(Grid({"StartNr"}), "1, 2");
    ClickAt(&view, row.center() - QPoint(0, row.height())); // on a column's head
    Press(Window, "3", "Space");
    EXPECT_EQ(Grid({"StartNr"}), "1, 2, 3");
}

TEST_F(Zeitnahme, ATimeTakenWhileANumberIsTypedDoesNotGetThatNumber) {
    BeginAnHourAgo();
    Wk.Set("Teiln", 1, {{"StartNr", 12}});
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "1", "Enter");
    const int beeps = BeepCount();
    Press(Window, "Space", "1", "Space", "2", "Enter", "3", "Enter");
    EXPECT_EQ(Grid({"StartNr"}), "12, 3");
    EXPECT_EQ(BeepCount(), beeps + 1);

    Press(Window, "2");
    TypeIn(Window->fld_Manuellzeit, "10:30:00", "Space", "Enter");
    EXPECT_EQ(Grid({"StartNr"}), "12, 3, , 2");
}

TEST_F(Zeitnahme, AfterASpectatorsTimeIsDeletedTheNumberGetsTheNextTime) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "1", "Enter");
    Press(Window, "Space", "2", "Space");
    EXPECT_EQ(Grid({"StartNr"}), ", ");
    AnswerNextBox("Ja");
    Click(Window->btn_DeleteTime);
    Press(Window, "Enter", "3", "Space");
    EXPECT_EQ(Grid({"StartNr"}), "2, 3");
}

TEST_F(Zeitnahme, ClosingNamesUnsavedInput) {
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_StartNr, "2");
    TypeIn(Window->fld_Manuellzeit, "10:30:00");
    AnswerNextBox("Enter"); // Enter means No
    Window->close();
    EXPECT_TRUE(ShownBoxes().value(0).endsWith("verloren: Startnummer 2, Zeit 10:30:00"));
    Press(Window, "Enter");
    EXPECT_EQ(Finishes(), "- 30 -");
    Close();
    EXPECT_EQ(ShownBoxes(), QStringList("Wollen Sie wirklich die Zeitnahme beenden?"));
}

TEST_F(Zeitnahme, ANumberTypedTwiceWaitsForOnlyOneTime) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    Queue({"1", "1", "2"});
    TypeTime("10:30:00");
    EXPECT_EQ(Queued(), "2 - 1");
}

TEST_F(Zeitnahme, ANonexistentLegIsRejectedWhereItIsTyped) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "3", "Enter");
    Press(Window, "1", "Enter");
    EXPECT_TRUE(Window->fld_LNr->hasFocus());
    EXPECT_EQ(Queued(), "");
    Press(Window, "Ctrl+A", "1", "Enter", "Enter");
    EXPECT_EQ(Queued(), "1 - 1");
    Press(Window, "Space");
    ClickCell(0, "LNr");
    Press(Window, "Ctrl+A", "301", "Enter");
    EXPECT_TRUE(Window->Geaendert());
    Press(Window, "Esc");
    EXPECT_EQ(Grid({"StartNr", "LNr"}), "1 1");
}

// The time belongs to a spectator, or its number will be found later.
TEST_F(Zeitnahme, ANewNumberIsNotAssignedToAnOldTime) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "1", "Enter");
    Press(Window, "Space");
    Wk.Set("FinishLog", 1, {{"ChipLesezeit", QDateTime::currentDateTime().addSecs(-16)}});
    ASSERT_TRUE(Eventually([this] {
        return Window->fld_TimeOfEnter->Caption() == "<Leertaste> fuer die naechste Zeit";
    }));
    const int beeps = BeepCount();
    Press(Window, "1", "Enter");
    EXPECT_EQ(Queued(), "! 1 - 1"); // the time may still be his
    EXPECT_EQ(BeepCount(), beeps + 1);
    Press(Window, "Space", "2", "Space");
    EXPECT_EQ(Grid({"StartNr"}), ", 1, 2");
}

// The user types the numbers a minute after the group has finished, since he had to ask each runner
// for his number.
TEST_F(Zeitnahme, NumbersOfAGroupCanBeCompletedLater) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    Press(Window, "Space", "Space", "Space", "1", "Enter");
    for (const int row : {1, 2, 3}) {
        Wk.Set("FinishLog", row, {{"ChipLesezeit", QDateTime::currentDateTime().addSecs(-60)}});
    }
    QElapsedTimer later;
    later.start();
    ASSERT_TRUE(Eventually([&] { return later.hasExpired(1200); }));
    Press(Window, "2", "Enter", "3", "Enter");
    EXPECT_EQ(Grid({"StartNr"}), "1, 2, 3");
}

TEST_F(Zeitnahme, ARejectedNumberKeepsItsTimeUntilItIsCorrected) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "1", "Enter");
    Press(Window, "9", "Space", "Space"); // the next time
    for (const int row : {1, 2}) {
        Wk.Set("FinishLog", row, {{"ChipLesezeit", QDateTime::currentDateTime().addSecs(-60)}});
    }
    QElapsedTimer later;
    later.start();
    ASSERT_TRUE(Eventually([&] { return later.hasExpired(1200); }));
    Press(Window, "2", "Enter");
    EXPECT_EQ(Grid({"StartNr"}), "2, ");
}

TEST_F(Zeitnahme, ANumberWithoutALegKeepsItsTimeWhenNewTimesAreTaken) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    Press(Window, "1", "Space", "Space", "Enter", "1", "Enter", "Enter");
    EXPECT_EQ(Grid({"StartNr"}), "1, ");
}

// The user pressed the space bar once too often, so runner 2 got the time of runner 1.
TEST_F(Zeitnahme, ARunnerWhoseTimeIsReassignedWaitsForTheNext) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    Queue({"1", "2", "3"});
    Press(Window, "Space", "Space");
    ClickCell(1, "StartNr");
    Press(Window, "Ctrl+A", "1", "Enter");
    EXPECT_EQ(Queued(), "! 2 - 1, 3 - 1");
    EXPECT_EQ(Window->stf_Hint->Caption(), "2 - 1: wartet auf die naechste Zeit");
    Press(Window, "Space", "Space");
    EXPECT_EQ(Grid({"StartNr"}), "1, 1, 2, 3");
}

// The replaced number was a typing error, or its runner has finished already.
TEST_F(Zeitnahme, ANumberTypedAfterItsTimeDoesNotWaitAgainWhenReplaced) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "1", "Enter");
    Press(Window, "Space", "1", "Enter");
    ClickCell(0, "StartNr");
    Press(Window, "Ctrl+A", "2", "Enter");
    EXPECT_EQ(Queued(), "");
    EXPECT_EQ(Window->stf_Hint->Caption(), "1 - 1: hat keine Zeit mehr");
    EXPECT_TRUE(Window->fld_StartNr->hasFocus());
}

TEST_F(Zeitnahme, ANumberTypedInARowGetsTheLegOfTheInputField) {
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "1", "Enter");
    TypeTime("10:30:00");
    ClickCell(0, "StartNr");
    Press(Window, "2", "Enter");
    EXPECT_EQ(Grid({"StartNr", "LNr"}), "2 1");
    EXPECT_TRUE(Window->fld_StartNr->hasFocus());
}

TEST_F(Zeitnahme, InputAfterARejectionAppliesToTheSameTime) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "1", "Enter");
    Press(Window, "Space", "9", "Enter", "2", "Enter");
    EXPECT_EQ(Grid({"StartNr"}), "2");
}

TEST_F(Zeitnahme, EnterWithoutANumberAssignsNobody) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "1", "Enter");
    Press(Window->fld_StartNr, "1", "Space", "Enter");
    QThread::msleep(700);
    Press(Window, "Space", "2", "Enter");
    EXPECT_EQ(Grid({"StartNr"}), "1, 2");
}

// The log stores another leg number for extra runners than users type.
TEST_F(Zeitnahme, NumbersOnLegsWithExtraRunnersAreAssignedToTheirTimes) {
    BeginAnHourAgo();
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "1", "Enter");
    Press(Window->fld_StartNr, "1", "Space");
    QThread::msleep(700);
    Press(Window, "Space", "2", "Enter");
    QThread::msleep(700);
    Press(Window, "3", "Space");
    EXPECT_EQ(Grid({"StartNr"}), "1, 2, 3");
}

TEST_F(Zeitnahme, ALegWithExtraRunnersIsCompleteWhenAllHaveFinished) {
    BeginAnHourAgo();
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    Wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", 101}, {"Xtra", true}, {"ChipNr", 8000015}});
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "1", "Enter");
    for (const int chipNr : {8000011, 8000015}) {
        Press(Window, "1", "Enter");
        EXPECT_EQ(Queued(), "1 - 1");
        Press(Window, "Space");
        Station->Punch(chipNr, SimTime(QTime::currentTime().toString("HH:mm:ss")), Sunday);
        ASSERT_TRUE(Eventually([&] { return !Grid({"LNr"}).endsWith("100"); }));
    }
    Press(Window, "1", "Enter");
    EXPECT_EQ(Queued(), "");
}

// The user often types a team's number for its next runner, but forgets to change the leg.
TEST_F(Zeitnahme, ARunnerKeepsHisTimeWhenHisNumberIsTypedAgain) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "1", "Enter");
    Press(Window, "1", "Space");
    const QVariant finish = Wk.Value("Teiln", 1, "Ziel1");
    QThread::msleep(1000);
    Press(Window, "1", "Enter"); // long before he finishes
    EXPECT_EQ(Queued(), "");
    Press(Window, "1", "Space", "Enter"); // when he finishes
    EXPECT_EQ(Grid({"StartNr"}), "1, ");
    TypeIn(Window->fld_LNr, "2", "Enter", "Enter");
    EXPECT_EQ(Grid({"StartNr", "LNr"}), "1 1, 1 2");
    EXPECT_EQ(Wk.Value("Teiln", 1, "Ziel1"), finish);
}

TEST_F(Zeitnahme, WithPunchesATypedNumberGetsTheLastUnassignedTime) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "1", "Enter");
    Press(Window, "Space");
    Station->Punch(8000021, SimTime(QTime::currentTime().toString("HH:mm:ss")), Sunday);
    ASSERT_TRUE(Eventually([&] { return Grid({"StartNr"}) == "2"; }));
    Press(Window, "2", "Enter"); // typed after his punch
    EXPECT_EQ(Queued(), "");
    Press(Window, "2", "Space", "3", "Enter");
    EXPECT_EQ(Grid({"StartNr"}), "2, 3");

    // Runner 3 crossed the line before, but punches only now.
    Station->Punch(8000031, SimTime(QTime::currentTime().toString("HH:mm:ss")), Sunday);
    ASSERT_TRUE(Eventually([&] { return Grid({"StartNr"}) == "2, 3"; }));
    EXPECT_EQ(Queued(), "");
    QThread::msleep(700);
    Press(Window, "Space", "1", "Enter");
    EXPECT_EQ(Grid({"StartNr"}), "2, 3, 1");
}

TEST_F(Zeitnahme, ARunnerWhoGetsASlightlyLaterTimeStaysOnHisLeg) {
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "1", "Enter");
    Press(Window, "1");
    TypeTime("10:30:00");
    Press(Window, "2");
    TypeTime("10:30:12");
    ClickCell(1, "StartNr");
    Press(Window, "Ctrl+A", "1", "Tab", "1", "Enter");
    EXPECT_EQ(Grid({"StartNr", "LNr"}), "1 1, 1 1");
}

TEST_F(Zeitnahme, ATypedTimeIsAssignedToTheTypedRunner) {
    OpenWithStation(SIMode::Ziel);
    Queue({"1"});
    const auto type = [this](const char* leg, const char* startNr) {
        TypeIn(Window->fld_LNr, leg, "Tab", "Ctrl+A", startNr, "Tab", "Ctrl+A", "10:30:00",
               "Enter");
    };
    type("Del", "2");
    EXPECT_TRUE(Window->fld_LNr->hasFocus()); // the leg is missing
    type("1", "9");
    EXPECT_EQ(Grid(), "");
    type("1", "2");
    EXPECT_EQ(Grid(), "10:30:00 2");
    EXPECT_EQ(Finishes(), "- 30 -");
    EXPECT_EQ(Queued(), "1 - 1"); // waits for the next time
    type("1", "2");
    EXPECT_EQ(Window->stf_Hint->Caption(), "2 - 1: Hatte schon eine Zeit");
}

TEST_F(Zeitnahme, WaitingNumbersCanBeChanged) {
    OpenWithStation(SIMode::Ziel);
    Queue({"1"});
    TypeTime("10:30:00");
    Queue({"1", "2", "2", "3", "9"});
    EXPECT_EQ(Queued(), "2 - 1, * 2 - 1, 3 - 1");
    EXPECT_EQ(Window->fld_StartNr->text(), "9");
    EXPECT_FALSE(Window->btn_CloseAssignStartNr->isEnabled());

    QListWidget& list = *Window->fld_AssignStartnr;
    const auto place = [&](int row) { return list.visualItemRect(list.item(row)).center(); };
    ClickAt(list.viewport(), place(1), Qt::RightButton);
    const auto mouse = [&](QEvent::Type type, Qt::MouseButtons down, QPoint at) {
        qt_handleMouseEvent(Window->windowHandle(), list.viewport()->mapTo(Window, at),
                            list.viewport()->mapToGlobal(at), down,
                            type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, type, {}, 0);
        Settle();
    };
    mouse(QEvent::MouseButtonPress, Qt::LeftButton, place(1));
    mouse(QEvent::MouseMove, Qt::LeftButton, place(0));
    mouse(QEvent::MouseButtonRelease, {}, place(0));
    EXPECT_EQ(Queued(), "3 - 1, 2 - 1");

    Click(Window->btn_InsertTime); // the time of runner 3
    Click(Window->btn_CancelTime);
    ClickCell(1, "StartNr"); // the time of runner 2, who no longer waits
    Press(Window, "2", "Tab", "1", "Enter");
    EXPECT_EQ(Queued(), "");

    Queue({"3"});
    Click(Window->btn_ClearAssignStartNr);
    Click(Window->btn_CloseAssignStartNr);
    EXPECT_FALSE(list.isVisible());
}

TEST_F(Zeitnahme, TimesCanBeCorrectedWithButtons) {
    OpenWithStation(SIMode::Ziel);
    Queue({"1", "2"});
    for (const char* time : {"10:30:00", "10:31:00", "10:32:00"}) TypeTime(time);
    Click(Window->btn_First);
    Click(Window->btn_ZeitDownTausch);
    EXPECT_EQ(Finishes(), "31 30 -");
    Click(Window->btn_ZeitDown);
    EXPECT_EQ(Grid(), "10:30:00 2, 10:31:00, 10:32:00 1");
    EXPECT_EQ(Finishes(), "32 30 -");

    const int beeps = BeepCount();
    Click(Window->btn_ZeitDown);
    Click(Window->btn_DeleteTime);
    EXPECT_EQ(BeepCount(), beeps + 2);
    EXPECT_EQ(Window->stf_Hint->Caption(), "Loeschen Sie zuerst die Zuordnung dieser Zeit.");
    Click(Window->btn_CancelTime);
    AnswerNextBox("Ja");
    Click(Window->btn_DeleteTime);
    Queue({"3"});
    Click(Window->btn_InsertTime);
    EXPECT_EQ(Grid(), "10:30:00 2, 10:31:00, 10:31:00 3");
    EXPECT_EQ(Finishes(), "- 30 31");

    Window->tvFinishLog->ClearSorting();
    AnswerNextBox("OK");
    Click(Window->btn_ZeitUp);
    EXPECT_EQ(Finishes(), "- 30 31");
}

TEST_F(Zeitnahme, NumbersCanBeTypedInTheList) {
    OpenWithStation(SIMode::Ziel);
    TypeIn(Window->fld_LNr, "Del", "Enter");
    for (const char* time : {"10:30:00", "10:31:00"}) TypeTime(time);
    ClickCell(0, "StartNr");
    Press(Window, "2", "Enter"); // the leg is still missing
    ClickCell(1, "LNr");
    EXPECT_EQ(Window->tvFinishLog->FocusedRow(), 0);
    ClickCell(0, "LNr"); // the input may still be meant for the other row
    Press(Window, "2");
    EXPECT_EQ(Finishes(), "- - -");
    ClickCell(0, "StartNr");
    Press(Window, "Tab", "1", "Enter");
    EXPECT_EQ(Finishes(), "- 30 -");

    ClickCell(0, "StartNr");
    Press(Window, "Ctrl+A", "3", "Tab", "Esc");
    EXPECT_EQ(Grid(), "10:30:00 2, 10:31:00");
    ClickCell(0, "StartNr");
    Press(Window, "Ctrl+A", "0", "Enter");
    EXPECT_EQ(Grid({"Zeit", "StartNr", "LNr", "Name"}), "10:30:00, 10:31:00");
    EXPECT_EQ(Finishes(), "- - -");
}

TEST_F(Zeitnahme, ReplacingANumberSelectsTheLegOfTheRunnerWhoIsOut) {
    OpenWithStation(SIMode::Ziel);
    for (const char* time : {"10:30:00", "10:31:00"}) TypeTime(time);
    ClickCell(0, "StartNr");
    Press(Window, "2", "Tab", "1", "Enter");
    ClickCell(1, "StartNr");
    Press(Window, "2", "Tab", "2", "Enter");
    ClickCell(1, "StartNr");
    Press(Window, "Ctrl+A", "3", "Enter");
    EXPECT_EQ(Grid({"StartNr", "LNr"}), "2 1, 3 1");
    ClickCell(1, "LNr"); // the user corrects the leg
    Press(Window, "Ctrl+A", "2", "Enter");
    EXPECT_EQ(Grid({"StartNr", "LNr"}), "2 1, 3 2");
}

TEST_F(Zeitnahme, ReplacingAnExtraRunnersNumberKeepsTheLeg) {
    Wk.Set("Kat", 1, {{"Xtra2", true}});
    AddRace(Wk, "H12 AnzL=2\nD - - StartNr=4");
    Wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", 203}, {"Xtra", true}, {"Name", "Huber"}});
    OpenWithStation(SIMode::Ziel);
    for (const char* startNr : {"1", "4"}) {
        Press(Window, startNr);
        TypeTime("10:30:00");
    }
    for (const int row : {2, 3}) {
        TypeTime("10:40:00");
        ClickCell(row, "StartNr");
        Press(Window, "1", "Tab", "2", "Enter", "End", "Enter");
    }
    EXPECT_EQ(Grid({"Name"}), "A1, D1, Huber, Huber");

    ClickCell(3, "StartNr");
    Press(Window, "Ctrl+A", "4", "Enter");
    EXPECT_EQ(Grid({"StartNr", "LNr"}), "1 1, 4 1, 1 203, 4 2");
    EXPECT_FALSE(Window->stf_Hint->Caption().contains("hat keine Zeit mehr"));
    ClickCell(2, "StartNr");
    Press(Window, "Ctrl+A", "4", "Enter");
    EXPECT_EQ(Window->stf_Hint->Caption(), "1 - *2: hat keine Zeit mehr");
}

TEST_F(Zeitnahme, TheLegOfTheInputFieldReplacesNoExistingTime) {
    OpenWithStation(SIMode::Ziel);
    for (const auto& [leg, time] : {std::pair("1", "10:30:00"), {"2", "10:40:00"}}) {
        TypeIn(Window->fld_LNr, leg, "Enter");
        Press(Window, "1");
        TypeTime(time);
    }
    TypeTime("10:50:00"); // the right time of leg 2
    TypeIn(Window->fld_LNr, "1", "Enter");
    ClickCell(2, "StartNr");
    Press(Window, "1", "Enter");
    EXPECT_EQ(Window->stf_Hint->Caption(), "Hat schon eine Zeit");
    EXPECT_EQ(Finishes(), "30 - -");
    Press(Window, "2", "Enter");
    EXPECT_EQ(Grid({"StartNr", "LNr"}), "1 1, 1 2, 1 2");
    EXPECT_EQ(Finishes(), "30 - -");
}

TEST_F(Zeitnahme, AfterAClickOnANameTypingContinuesWithTheNextNumber) {
    BeginAnHourAgo();
    OpenWithStation(SIMode::Ziel);
    Press(Window, "1", "Space", "2", "Space");
    ClickCell(1, "Name");
    EXPECT_EQ(Window->tvFinishLog->FocusedRow(), 1); // for the buttons
    Press(Window, "3", "Enter");
    EXPECT_EQ(Grid({"StartNr"}), "1, 2");
    EXPECT_EQ(Queued(), "3 - 1");
}

TEST_F(Zeitnahme, ARunnerWithoutAPunchDoesNotGetATeammatesTime) {
    OpenWithStation(SIMode::TimedFinish);
    for (const auto& [chipNr, time] : {std::pair(8000011, "10:30:0"), {8000022, "10:33:1"}}) {
        Station->Punch(0, SimTime(QString(time) + '0'), Sunday);
        Station->Punch(chipNr, SimTime(QString(time) + '4'), Sunday);
    }
    ASSERT_TRUE(Eventually([&] { return Grid({"Name"}) == "A1, B2"; }));
    ClickCell(1, "StartNr");
    Press(Window, "Ctrl+A", "1", "Enter");
    EXPECT_EQ(Grid({"Name"}), "A1, A2, B2"); // B2 has punched after all
    EXPECT_EQ(Finishes(), "30 - -");
}

TEST_F(Zeitnahme, OnALegWithExtraRunnersTheUserSelectsTheRunner) {
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    const int huber =
        Wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", 101}, {"Xtra", true}, {"Name", "Huber"}});
    OpenWithStation(SIMode::Ziel);
    Queue({"1"});
    for (const char* time : {"10:30:00", "10:31:00"}) TypeTime(time);
    ClickCell(0, "LNr");
    ASSERT_TRUE(Window->tvTeilnAusw->isVisible());
    Picture(Window, "zeitnahme-xtra");
    Press(Window, "Down", "Enter");
    EXPECT_EQ(Grid({"Name", "Ziel"}), "Huber 10:30:00, ");
    EXPECT_EQ(Wk.Value("TeilnSt", huber, "Ziel"), 30 * Zeit::Minute);

    ClickCell(1, "StartNr");
    Press(Window, "1", "Tab", "1", "Enter");
    ASSERT_TRUE(Window->tvTeilnAusw->isVisible());
    Press(Window, "Enter"); // runners without a time are marked
    EXPECT_FALSE(Window->tvTeilnAusw->isVisible());
    EXPECT_EQ(Grid({"Name", "Ziel"}), "Huber 10:30:00, A1 10:31:00");

    // If the user corrects the bib number of a time, the leg stays the same, even if two runners of
    // the new team have finished this leg. A third one may still be on the course.
    TypeTime("10:32:00");
    ClickCell(2, "StartNr");
    Press(Window, "2", "Tab", "1", "Enter");
    Press(Window, "Down", "Enter");
    EXPECT_TRUE(Grid({"Name"}).endsWith("B1"));
    ClickCell(2, "StartNr");
    Press(Window, "Ctrl+A", "1", "Enter");
    EXPECT_TRUE(Window->tvTeilnAusw->isVisible());
    Press(Window, "Esc");

    // Neither a new time nor other settings close the selection.
    ClickCell(0, "LNr");
    Press(Window, "Space");
    EXPECT_TRUE(Window->tvTeilnAusw->hasFocus());
    BeginAnHourAgo();
    Press(Window, "Space");
    Settle();
    EXPECT_TRUE(Window->tvTeilnAusw->hasFocus());
    EXPECT_EQ(Window->tvFinishLog->FocusedRow(), 0);
    EXPECT_EQ(Window->tvFinishLog->RowCount(), 5);
}

// --- No time is lost ---

TEST_F(Zeitnahme, ATimeIsShownAsWaitingWhileTheDiskIsFull) {
    OpenWithStation(SIMode::Ziel);
    Queue({"2", "3"});
    {
        const TFileCalls full([](const TFileCall&) { return TFileCalls::Fail; });
        const int beeps = BeepCount();
        TypeTime("10:30:00");
        EXPECT_EQ(BeepCount(), beeps + 2);
        EXPECT_EQ(Window->fld_AnzZeiten->Caption(), "1");
        EXPECT_EQ(Window->fld_AnzZeiten->Fill(), ZeitnahmeColor::Bad);
        EXPECT_TRUE(Window->stf_Hint->Caption().startsWith("Nicht gespeichert"));
        EXPECT_EQ(Queued(), "3 - 1");
        AnswerNextBox("Nein");
        Window->close();
        EXPECT_TRUE(ShownBoxes().value(0).contains("verloren:\nZeiten: 1"));
    }
    ASSERT_TRUE(HasRows(1));
    EXPECT_EQ(Finishes(), "- 30 -");
    EXPECT_EQ(Window->fld_AnzZeiten->Caption(), "0");
}

TEST_F(Zeitnahme, ContinuesAfterAllTablesWereClosed) {
    OpenWithStation(SIMode::Ziel);
    Queue({"2"});
    GetDefaultSession().Close();
    OpenDefaultSession();
    TypeTime("10:30:00");
    EXPECT_EQ(Finishes(), "- 30 -");
}

TEST_F(Zeitnahme, EmergencyModeStoresWaitingTimes) {
    OpenWithStation(SIMode::Ziel);
    TypeTime("10:29:00");
    Queue({"2"});
    {
        const TFileCalls gone(
            [](const TFileCall& call) {
                return call.FileName.starts_with("FinishLog.") ? TFileCalls::Fail
                                                               : TFileCalls::Pass;
            },
            TFileCalls::WithReadsAndLocks);
        TypeTime("10:30:00");
        Click(Window->btn_StartNotfallModus);
    }
    EXPECT_EQ(Window->focusWidget(), Window->fld_StartNr);
    EXPECT_EQ(Grid(), "10:30:00 2");
    EXPECT_EQ(Window->fld_AnzNotfallZeiten->Caption(), "1");
    EXPECT_FALSE(Window->btn_StartNotfallModus->isEnabled());
    Picture(Window, "zeitnahme-notfall");
    const QString folder = QFileInfo(Window->fld_NotfallLogDateiName->text()).path();
    Close();
    EXPECT_EQ(Finishes(), "- 30 -");
    TKarteiTable(folder, "FinishLog_EM").DeleteTable();
}

// --- To another PC ---

TEST_F(Zeitnahme, ReportsWhenALockedTeamHasGotItsTime) {
    OpenWithStation(SIMode::Ziel);
    TKarteiTable teams = Wk.Table("Teiln");
    teams.Open();
    teams.Edit();
    Queue({"1"});
    TypeTime("10:30:00");
    EXPECT_EQ(Window->stf_Hint->Caption(),
              "Zeit gespeichert, aber nicht bei der Staffel eingetragen!");
    teams.Cancel();
    EXPECT_TRUE(Eventually([&] {
        return Window->stf_Hint->Caption() ==
               "Alle Zeiten sind jetzt bei den Staffeln eingetragen.";
    }));
    EXPECT_EQ(Finishes(), "30 - -");
}

TEST_F(Zeitnahme, TimesReachTheReceiverAfterAnOutage) {
    TTestReceiver receiver;
    OpenWithStation(SIMode::Ziel);
    Window->gb_Server->fld_ServernameExt->setFocus();
    Press(Window, "Ctrl+A", TTestReceiver::Host, "Tab");
    EXPECT_EQ(Window->focusWidget()->objectName(), "fld_PortExt");
    Press(Window, "Ctrl+A", QString::number(receiver.Port));
    Close();
    Open<TQVZielZeitnahmePCUhrForm>();

    Queue({"2", "3"});
    TypeTime("10:30:05");
    ASSERT_TRUE(
        Eventually([&] { return receiver.Bytes.size() == 36 && Grid({"SentOK"}) == "OK"; }));
    const TOnlineStempelRec sent{ComputerName().left(20), 9, 999, 8000021, -1, SimTime("10:30:05")};
    EXPECT_EQ(TOnlineStempelRec::FromBytes(receiver.Bytes), sent);

    receiver.Vanish();
    TypeTime("10:31:00");
    const QLabel& status = *Window->gb_Server->fld_ServerStatusExt;
    ASSERT_TRUE(Eventually([&] { return status.text().contains("Verbindung unterbrochen"); }));
    // The first of the two times may have been lost, too, so it is sent again.
    ASSERT_TRUE(Eventually([&] { return Grid({"SentOK"}) == "Nein, Nein"; }));
    AnswerNextBox("Nein");
    EXPECT_FALSE(Window->Close());
    EXPECT_TRUE(ShownBoxes().last().startsWith("Nicht gesendet: 2"));
    receiver.Listen();
    ASSERT_TRUE(Eventually([&] { return Grid({"SentOK"}) == "OK, OK"; }));
    ASSERT_TRUE(Eventually([&] { return receiver.Bytes.size() == 3 * 36; }));
    Click(Window->btn_ResendTime);
    ASSERT_TRUE(Eventually([&] { return receiver.Bytes.size() == 4 * 36; }));

    Click(Window->btn_CancelTime);
    ASSERT_TRUE(Eventually([&] { return receiver.Bytes.size() == 5 * 36; }));
    const auto deletion = TOnlineStempelRec::FromBytes(receiver.Bytes.right(36));
    EXPECT_EQ(deletion.ChipNr, 8000031);
    EXPECT_EQ(deletion.CodeZeit, Zeit::Keine);

    // The receiver rejects a second finish of a runner, so the first one is deleted before.
    receiver.Bytes.clear();
    ClickCell(0, "StartNr");
    Click(Window->btn_ZeitDown);
    ASSERT_TRUE(Eventually([&] { return receiver.Bytes.size() == 2 * 36; }));
    const auto former = TOnlineStempelRec::FromBytes(receiver.Bytes.left(36));
    const auto shifted = TOnlineStempelRec::FromBytes(receiver.Bytes.right(36));
    EXPECT_EQ(std::pair(former.ChipNr, former.CodeZeit), std::pair(8000021, Zeit::Keine));
    EXPECT_EQ(std::pair(shifted.ChipNr, shifted.CodeZeit), std::pair(8000021, SimTime("10:31")));

    Window->gb_Server->fld_ServernameExt->setFocus();
    Press(Window, "Up"); // selects no receiver
    EXPECT_EQ(Grid({"SentOK"}).remove(", "), "");
}

// --- SportIdent ---

TEST_F(Zeitnahme, StationDeliversTimesAndCardsIdentifyRunners) {
    OpenWithStation(SIMode::TimedFinish);
    EXPECT_EQ(Window->SIPanel->fld_IstCodeNr->Caption(), "10");
    EXPECT_EQ(Window->windowTitle(), "Zeitnahme (SportIdent) - ttySI0");
    Station->Punch(0, SimTime("10:30:00.50"), Sunday);
    Station->Punch(0, SimTime("10:30:01"), Sunday);
    Station->Punch(8000021, SimTime("10:30:06"), Sunday);
    ASSERT_TRUE(Eventually([&] { return Grid({"Name"}) == "B1, "; }));
    EXPECT_EQ(Grid({"Zeit", "ChipStempelZeit"}), "10:30:00 10:30:06, 10:30:01");
    EXPECT_EQ(Finishes(), "- 30 -");

    // The plug is pulled and inserted. No message box opens, and the station continues.
    Station->Port.Unplug();
    ASSERT_TRUE(Eventually([&] { return Window->gb_CSDevice->fld_Device->count() == 0; }));
    Station->Port.Plug();
    ASSERT_TRUE(Eventually([&] { return Window->stf_Hint->Caption() == "Online"; }));
    Station->Punch(0, SimTime("10:31:00"), Sunday);
    EXPECT_TRUE(HasRows(3));
}

TEST_F(Zeitnahme, TimesArrivingDuringInputSurviveACrash) {
    OpenWithStation(SIMode::TimedFinish);
    TypeTime("10:30:00");
    ClickCell(0, "StartNr");
    Press(Window, "1");
    Station->Punch(0, SimTime("10:31:00"), Sunday);
    ASSERT_TRUE(Eventually([&] { return Window->fld_AnzZeiten->Caption() == "1"; }));
    TWaitingTimes afterCrash(Wk.Daten());
    EXPECT_TRUE(Eventually([&] {
        afterCrash.RecoverItemsFromDisk();
        return afterCrash.TimeCount() == 1;
    }));
    EXPECT_EQ(Window->tvFinishLog->RowCount(), 1);
    Press(Window, "Esc", "Esc");
    EXPECT_TRUE(HasRows(2));
}

TEST_F(Zeitnahme, TimesArrivingWhileStoppedSurviveACrash) {
    OpenWithStation(SIMode::TimedFinish);
    Click(Window->btn_StopCS);
    Station->Punch(0, SimTime("10:30:00"), Sunday);
    ASSERT_TRUE(Eventually([&] { return Window->fld_AnzZeiten->Caption() == "1"; }));
    TWaitingTimes afterCrash(Wk.Daten());
    afterCrash.RecoverItemsFromDisk();
    EXPECT_EQ(afterCrash.TimeCount(), 1);
    TypeTime("10:31:00"); // stored before the waiting time
    Queue({"2"});
    Click(Window->btn_StartCS);
    EXPECT_EQ(Grid(), "10:31:00, 10:30:00 2");

    TWaitingTimes later(Wk.Daten());
    later.RecoverItemsFromDisk();
    EXPECT_TRUE(later.IsEmpty());
}

TEST_F(Zeitnahme, TimesMissedByTheWindowAreReadFromTheStation) {
    OpenWithStation(SIMode::TimedFinish);
    for (const char* time : {"10:10", "10:30"}) Station->Punch(0, SimTime(time), Sunday);
    ASSERT_TRUE(HasRows(2));
    Window->tvFinishLog->FocusRow(0);
    AnswerNextBox("Ja");
    Click(Window->btn_DeleteTime); // a test
    ASSERT_TRUE(HasRows(1));

    const auto comesIn = [&](int minute, int chipNr = 0) {
        Station->IsSilent = true; // the window misses the punch
        const int zeit = SimTime("10:00") + minute * Zeit::Minute;
        Station->Punch(0, zeit, Sunday);
        if (chipNr > 0) Station->Punch(chipNr, zeit + 6 * Zeit::Sekunde, Sunday);
        Station->IsSilent = false;
    };
    FreeForm(Window); // without closing the window properly
    Settle();
    for (int minute = 31; minute < 51; ++minute) comesIn(minute);
    Open<TQVZielZeitnahmeSIForm>();
    ASSERT_TRUE(HasRows(21));
    EXPECT_TRUE(Grid({"Zeit"}).startsWith("10:30:00, 10:31:00, 10:32:00"));

    Close();
    comesIn(-10); // before the start
    comesIn(55);
    comesIn(57, 8000021);
    TFinishLog::AssignTimeByCardPunch(
        {8000021, 0, Sunday, SimTime("10:57:06")}); // his card has been read
    comesIn(59, 8000031);
    Open<TQVZielZeitnahmeSIForm>();
    ASSERT_TRUE(HasRows(24)) << Grid({"Zeit", "ChipStempelZeit", "StartNr"}).toStdString();
    EXPECT_TRUE(Grid().endsWith("10:50:00, 10:55:00, 10:57:00 2, 10:59:00 3"));
    EXPECT_EQ(Finishes(), "- 57 59");
}

TEST_F(Zeitnahme, TheListScrollsToANewlyAssignedPunch) {
    OpenWithStation(SIMode::TimedFinish);
    constexpr int Rows = 50;
    TFinishLog other(Wk.Daten());
    for (int i = 1; i < Rows; ++i) {
        const QDateTime moment = QDateTime::currentDateTime().addSecs(60 * (i - Rows));
        other.AppendFinishLog({i * Zeit::Minute, LogFlag::Device, -1, -1, moment});
    }
    Station->Punch(0, SimTime("10:50"), Sunday);
    ASSERT_TRUE(HasRows(Rows));
    TZNGridView& view = *Window->tvFinishLog;
    view.ScrollToRow(0);
    const auto isLastVisible = [&] {
        const QRect cell = view.CellRect(view.RecordAt(Rows - 1), view.Column("Zeit"));
        return view.rect().intersects(cell);
    };
    EXPECT_FALSE(isLastVisible());
    Station->Punch(8000021, SimTime("10:50:01"), Sunday);
    EXPECT_TRUE(Eventually([&] { return Grid({"Name"}).contains("B1") && isLastVisible(); }));

    // The list doesn't scroll while the user works in it.
    view.ScrollToRow(0);
    ClickCell(0, "StartNr");
    Station->Punch(0, SimTime("10:51"), Sunday);
    ASSERT_TRUE(HasRows(Rows + 1));
    EXPECT_FALSE(isLastVisible());
}

// The reader belongs to another window.
TEST_F(Zeitnahme, AReconnectedStationIsUsedAgainBesideOtherDevices) {
    const TSimStation reader("ttySI1");
    OpenWithStation(SIMode::TimedFinish);
    Station->Port.Unplug();
    ASSERT_TRUE(Eventually([&] { return Window->gb_CSDevice->fld_Device->count() == 1; }));
    ASSERT_TRUE(Eventually([&] { return Window->stf_Hint->Caption() == "Offline"; }));
    EXPECT_TRUE(TComPort().Open("ttySI1"));
    {
        const TSimStation second("ttySI3"); // tried, as it may be the missing station
        const QString why = "ttySI0: nicht bereit";
        ASSERT_TRUE(Eventually([&] { return Window->stf_Hint->Caption() == why; }));
        EXPECT_TRUE(TComPort().Open("ttySI3"));
    }
    Station->Port.Plug();
    ASSERT_TRUE(Eventually([&] { return Window->stf_Hint->Caption() == "Online"; }));
    EXPECT_EQ(Window->gb_CSDevice->fld_Device->currentText(), "ttySI0");

    // In another USB socket the station has another name, and it may not come alone.
    Station.reset();
    ASSERT_TRUE(Eventually([&] { return Window->gb_CSDevice->fld_Device->count() == 1; }));
    TSimStation phone("ttySI2");
    phone.IsSilent = true;
    Station.emplace("ttySI3");
    Station->SetUp(SIMode::TimedFinish, 10);
    const TSimStation third("ttySI4");
    ASSERT_TRUE(Eventually([&] { return Window->stf_Hint->Caption() == "Online"; }));
    EXPECT_EQ(Window->gb_CSDevice->fld_Device->currentText(), "ttySI3");
}

TEST_F(Zeitnahme, AStationThatReturnsWhileAnotherIsTriedIsUsedAgain) {
    OpenWithStation(SIMode::TimedFinish);
    Station->Port.Unplug();
    ASSERT_TRUE(Eventually([&] { return Window->stf_Hint->Caption() != "Online"; }));
    TSimStation reader("ttySI1");
    reader.Port.OnData = [&, receive = reader.Port.OnData](const QByteArray& bytes) {
        if (!QFileInfo::exists(qEnvironmentVariable("QV_SERIAL_PORTS") + "/ttySI0"))
            Station->Port.Plug();
        receive(bytes);
    };
    EXPECT_TRUE(Eventually([&] { return Window->stf_Hint->Caption() == "Online"; }));
    EXPECT_EQ(Window->gb_CSDevice->fld_Device->currentText(), "ttySI0");
    EXPECT_TRUE(TComPort().Open("ttySI1"));
}

TEST_F(Zeitnahme, TheStationIsUsedUntilAnotherIsSelected) {
    const TSimStation reader("ttySI1");
    OpenWithStation(SIMode::TimedFinish);
    const TGeraetGroup& device = *Window->gb_CSDevice;
    Click(device.fld_Device);
    Station->Punch(0, SimTime("10:30"), Sunday);
    EXPECT_TRUE(HasRows(1));
    Press(device.fld_Device->view(), "Enter"); // the same device
    Station->Punch(0, SimTime("10:31"), Sunday);
    EXPECT_TRUE(HasRows(2));
    EXPECT_FALSE(device.lbl_Stopped->isVisible());

    Press(device.fld_Device, "Down");
    EXPECT_TRUE(device.lbl_Stopped->isVisible());
    EXPECT_TRUE(TComPort().Open("ttySI0"));
    Press(device.fld_Device, "Up");
    Click(device.btn_Restart);
    EXPECT_FALSE(device.lbl_Stopped->isVisible());
    Station->Punch(0, SimTime("10:32"), Sunday);
    EXPECT_TRUE(HasRows(3));
}

TEST_F(Zeitnahme, AMissingStationIsNotReplacedByAnotherReader) {
    OpenWithStation(SIMode::TimedFinish);
    Close();
    Station->Port.Unplug();
    const TSimStation reader("ttySI1");
    AnswerNextBox("OK");
    Open<TQVZielZeitnahmeSIForm>();
    EXPECT_EQ(ShownBoxes().last(), "ttySI0: nicht bereit");
    EXPECT_TRUE(TComPort().Open("ttySI1"));
    Station->Port.Plug();
    EXPECT_TRUE(Eventually([&] { return Window->stf_Hint->Caption() == "Online"; }));
    EXPECT_EQ(Window->gb_CSDevice->fld_Device->currentText(), "ttySI0");
}

TEST_F(Zeitnahme, AStationPluggedInWhileItIsReportedAsMissingIsUsed) {
    OpenWithStation(SIMode::TimedFinish);
    Close();
    Station->Port.Unplug();
    const TSimStation reader("ttySI1");
    InNextDialog([&](TZNForm* box) {
        Station->Port.Plug();
        Eventually([&] { return !TComPort().Open("ttySI0"); }); // the window has opened it
        Press(box, "Enter");
    });
    Open<TQVZielZeitnahmeSIForm>();
    EXPECT_TRUE(Eventually([&] { return Window->stf_Hint->Caption() == "Online"; }));
}

TEST_F(Zeitnahme, WrongStationsAreReportedButTheirPunchesStored) {
    Station.emplace();
    const struct {
        int Mode;
        bool Autosend;
        const char* Box;
    } cases[]{
        {SIMode::Readout, false, "Lesestationen sind hier nicht erlaubt."},
        {SIMode::TimedFinish, false, "Diese Station ist nicht im Autosend-Modus."},
        {SIMode::Ziel, true, "Hier sind nur SI-Stationen Start/Ziel mit Zeitgeber erlaubt!"},
    };
    for (const auto& c : cases) {
        Station->Mode = c.Mode;
        Station->Autosend = c.Autosend;
        AnswerNextBox("OK");
        Window ? Click(Window->CSLed) : void(Open<TQVZielZeitnahmeSIForm>());
        EXPECT_THAT(ShownBoxes(), ElementsAre(c.Box));
        EXPECT_EQ(Window->SIPanel->fld_IstMode->Caption(), "Nur manuelle Eingabe moeglich");
    }
    Station->Punch(8000011, SimTime("10:30:00"), Sunday);
    EXPECT_TRUE(HasRows(1));
}

TEST_F(Zeitnahme, ThePCClockLeavesCardReadersToOtherWindows) {
    Station.emplace();
    for (const int mode : {SIMode::Readout, SIMode::Posten}) {
        Station->SetUp(mode, 31);
        Open<TQVZielZeitnahmePCUhrForm>();
        EXPECT_EQ(ShownBoxes(), QStringList());
        EXPECT_TRUE(TComPort().Open(Window->gb_CSDevice->fld_Device->currentText()));
        FreeForm(Window);
    }
}

// The station's light beam has failed.
TEST_F(Zeitnahme, ThePCClockAlsoUsesAFinishStationWithATimer) {
    Station.emplace();
    Station->SetUp(SIMode::TimedFinish, 10);
    Open<TQVZielZeitnahmePCUhrForm>();
    EXPECT_EQ(ShownBoxes(), QStringList());
    EXPECT_EQ(Window->stf_Hint->Caption(), "Hier sind nur SI-Stationen Start/Ziel erlaubt!");
    Station->Punch(8000021, SimTime("10:30:06"), Sunday);
    EXPECT_TRUE(Eventually([&] { return Grid({"Name"}) == "B1"; }));
}

// If the space bar used the PC's clock, the times of all later runners would be wrong by the
// difference between the clocks.
TEST_F(Zeitnahme, TheSpaceBarUsesTheClockOfTheFailedDevice) {
    TFinishLog log(Wk.Daten());
    const QDateTime now = QDateTime::currentDateTime();
    const auto zeitAt = [&](int second) {
        return TRaceDay(Wk.Daten()).ZeitAt(now.addSecs(second));
    };
    log.AppendFinishLog({zeitAt(-48), LogFlag::Device, 1, 1, now});
    Open<TQVZielZeitnahmePCUhrForm>();
    EXPECT_TRUE(Eventually([&] {
        return Window->lbl_ClockDifference->text() == "Uhr der Zielstation geht nach: 0:48";
    }));
    Press(Window, "Space");
    ASSERT_TRUE(HasRows(2));
    EXPECT_NEAR(Wk.Value("FinishLog", 2, "Zeit").toInt(), zeitAt(-48), 20 * Zeit::Sekunde);
}

TEST_F(Zeitnahme, AFinishStationWithAWrongClockIsReported) {
    BeginAnHourAgo();
    const auto shows = [&](const QString& text) {
        return Eventually([&] { return Window->lbl_ClockWarning->text() == text; });
    };
    const auto take = [&](int ahead) {
        const QTime zeit = QTime::currentTime().addSecs(ahead);
        Station->Punch(0, SimTime(zeit.toString("HH:mm:ss")), QDate::currentDate().dayOfWeek() % 7);
    };
    Station.emplace();
    Station->SetUp(SIMode::TimedFinish, 10);
    Station->ClockAhead = -5000;
    Open<TQVZielZeitnahmeSIForm>();
    QElapsedTimer opened;
    opened.start();
    ASSERT_TRUE(Eventually([&] { return opened.hasExpired(1200); }));
    EXPECT_TRUE(Window->lbl_ClockWarning->isHidden());
    Queue({"1", "2"});
    take(-5);
    ASSERT_TRUE(HasRows(1));
    take(90); // another device
    EXPECT_TRUE(shows("Uhr der Zielstation geht vor: 1:30") ||
                shows("Uhr der Zielstation geht vor: 1:29"));
    Station->ClockAhead = 0;
    Click(Window->CSLed);
    EXPECT_TRUE(shows(""));
    Station->ClockAhead = -90000;
    Click(Window->CSLed);
    EXPECT_TRUE(shows("Uhr der Zielstation geht nach: 1:30"));
    EXPECT_EQ(ShownBoxes(), QStringList());
}

// Besides the finish station, a card reader is connected. Another window uses it, or none does.
class ZeitnahmeBesideReader : public Zeitnahme, public testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(OfCards, ZeitnahmeBesideReader, testing::Bool());

TEST_P(ZeitnahmeBesideReader, ThePCClockUsesTheStationWhenTheBeamsWindowCloses) {
    const bool isUsed = GetParam();
    const QString readerPort = isUsed ? "ttySI0" : "ttySI1";
    const TSimStation reader(readerPort);
    TComPort cards;
    ASSERT_TRUE(!isUsed || cards.Open(readerPort));
    Station.emplace(isUsed ? "ttySI1" : "ttySI0");
    Station->SetUp(SIMode::TimedFinish, 10);
    Open<TQVZielZeitnahmeSIForm>();
    ASSERT_EQ(Window->stf_Hint->Caption(), "Online");
    const QPointer<TQVZielZeitnahmeBaseForm> beam = Window;
    const QPointer<TQVZielZeitnahmeBaseForm> clock = Open<TQVZielZeitnahmePCUhrForm>();
    Window = beam;
    Close();
    Window = clock;
    const QString hint = "Hier sind nur SI-Stationen Start/Ziel erlaubt!"; // but punches are stored
    ASSERT_TRUE(Eventually([&] { return clock->stf_Hint->Caption() == hint; }));
    Station->Punch(8000021, SimTime("10:30:06"), Sunday);
    EXPECT_TRUE(HasRows(1));
}

// --- Daze ---

TEST_F(Zeitnahme, TwoDazeDevicesCanBeUsedAndTheStoppedWindowCloses) {
    Wk.Daten().ChipSystem = TChipSystem::Daze;
    Wk.Daten().WriteWKCfg(0);
    TSimDaze punching("250", "ttyDaze0"), timing("ETS", "ttyDaze1");
    AnswerNextBox("OK"); // both windows start with the first device
    auto* const window = Open<TQVZielZeitnahmeDazeForm>();
    EXPECT_TRUE(ShownBoxes().value(0).contains("unterschiedliche"));
    window->gb_ZnDevice->fld_Device->setFocus();
    Press(window, "Down");
    Close();
    Open<TQVZielZeitnahmeDazeForm>();
    Picture(Window, "zeitnahme-daze");

    timing.Time(SimTime("10:20:00"), 3, 1);
    timing.Time(SimTime("10:31:00"));
    ASSERT_TRUE(HasRows(2));
    EXPECT_EQ(Window->tvFinishLog->FocusedRow(), 1);
    ClickCell(0, "StartNr"); // the user is about to type a number
    for (int i = 0; i < 2; ++i) punching.Punch(8000021, SimTime("10:31:05") + i * 100);
    ASSERT_TRUE(Eventually([&] { return Finishes() == "- 31 20"; }));
    for (int i = 0; i < 2; ++i) punching.Punch(0, SimTime("10:32:00") + i * 100);
    ASSERT_TRUE(HasRows(4));
    EXPECT_EQ(Window->tvFinishLog->FocusedRow(), 0);
    EXPECT_EQ(Grid({"ChipStempelZeit"}).count("10:31:05"), 1);

    Click(Window->btn_StopCS);
    timing.Time(SimTime("10:33:00"));
    punching.Punch(8000011, SimTime("10:33:05"));
    ASSERT_TRUE(Eventually([&] {
        return Window->fld_AnzZeiten->Caption() == "1" && Window->fld_AnzStempel->Caption() == "1";
    }));
    EXPECT_EQ(Wk.Count("FinishLog"), 4);
    Close();
    EXPECT_EQ(Wk.Count("FinishLog"), 5);
    EXPECT_LT(Wk.Value("Teiln", 1, "Ziel1").toInt(), Zeit::Keine);
}

TEST_F(Zeitnahme, ARejectedTimingDeviceStartsWhenThePunchDeviceIsChanged) {
    Wk.Daten().ChipSystem = TChipSystem::Daze;
    Wk.Daten().WriteWKCfg(0);
    TSimDaze punching("ETS", "ttyDaze0"), timing("ETS", "ttyDaze1");
    const auto push = [](QWidget* control) { // the panel is longer than the window
        control->setFocus();
        Press(control, "Space");
    };
    AnswerNextBox("OK"); // both windows start with the first device
    push(Open<TQVZielZeitnahmeDazeForm>()->gb_Daze->rb_dazeTypDazetag);
    Close();
    AnswerNextBox("OK");
    auto* const window = Open<TQVZielZeitnahmeDazeForm>();
    EXPECT_TRUE(ShownBoxes().constLast().contains("Funkposten"));

    push(window->gb_Daze->rb_dazeTypOnline);
    AnswerNextBox("OK"); // the first device again
    push(window->gb_ZnDevice->btn_Restart);
    window->gb_ZnDevice->fld_Device->setFocus();
    Press(window, "Down");
    push(window->gb_ZnDevice->btn_Restart);
    timing.Time(SimTime("10:31:00"));
    EXPECT_TRUE(HasRows(1));
}
