#include "RaceWindows.h"

#include "base/Abort.h"
#include "platform/files/Files.h"
#include "speaker/display/QVSpDisplay.h"
#include "speaker/prewarning/QVSpPrewarn.h"

namespace {

class DisplayWindow : public RaceWindows {
protected:
    DisplayWindow() {
        AddRace(wk, "H21 AnzL=1\nA 30 StartNr=1\nBär 32 StartNr=2\nC - StartNr=3");
        Setting(ini, DisplayDriverSection, "OutputFolder", out.path());
        Setting(ini, DisplayDriverSection, DisplayDLLKey, board.FileName);
        Setting(AppCfg().GetIniDateiName(), DisplayDriverSection, DisplayDLLKey, "");
    }
    // Returns the calls up to and including the next tick.
    QStringList NextTick() {
        QStringList calls;
        EXPECT_TRUE(Eventually([&] {
            calls += board.Calls();
            return !calls.filter("ShowFinishedNumber").isEmpty();
        }));
        return calls;
    }
    static QWidget* ShippedBoard() {
        for (QWidget* window : QApplication::topLevelWidgets()) {
            if (window->objectName() == "QVDisplayDemoForm") return window;
        }
        return nullptr;
    }
    static QString OnBoard(const char* field) {
        return ShippedBoard()->findChild<QLineEdit*>(field)->text();
    }
    static void ChooseLibrary(TQVSpDisplayForm* window, const QString& fileName) {
        window->fld_DisplayDLLFilename->SetDateinameOrDocuments(fileName);
        window->fld_DisplayDLLFilename->OnSelect();
    }

    const QString ini = GetFormIniDateiName(6100);
    const QTemporaryDir out;
    const QString listFile = out.filePath("H21_1_Ziel");
    TRecordingBoard board;
};

TEST_F(DisplayWindow, TheListIsWrittenOnlyIfSomethingHasChanged) {
    auto* const window = Open<TQVSpDisplayForm>();
    EXPECT_THAT(board.Calls(), ElementsAre("InitDevice", "ShowFinishedNumber|H21|1|2"));
    EXPECT_FALSE(QFile::exists(listFile));
    Click(window->btn_TVActivate);
    EXPECT_THAT(board.Calls().mid(0, 5),
                ElementsAre("DrawDisplay|0", "ShowDescription|H21|1|Ziel|0",
                            "ShowFinishedNumber|H21|1|2", "ShowLeadingRunner|1|1|30:00|0:00|A1|A|",
                            "ShowCurrentList|" + listFile + "|0"));
    ASSERT_TRUE(QFile::remove(listFile));
    EXPECT_THAT(NextTick().filter("List"), IsEmpty());
    EXPECT_FALSE(QFile::exists(listFile));

    SetRaceTeam(wk, "C", "Ziel1=33");
    EXPECT_EQ(NextTick().filter("List").size(), 1);
    EXPECT_EQ(ReadWholeFile(listFile).count('\n'), 4);

    Press(window, "F7"); // without a radio control
    EXPECT_EQ(window->fld_AuswPosten->currentIndex(), FinishPoint);
    Press(window, "F6");
    EXPECT_TRUE(Eventually([&] { return QFile::exists(out.filePath("H21_1_Start")); }));
    EXPECT_THAT(board.Calls(), Contains("ShowDescription|H21|1|Start|1"));
    window->close();
    EXPECT_THAT(board.Calls(), ElementsAre("ShowFinishedNumber|H21|1|", "CloseDevice"));
    EXPECT_EQ(Open<TQVSpDisplayForm>()->fld_AuswPosten->currentIndex(), StartPoint);
}

TEST_F(DisplayWindow, AMissingFolderOrLibraryStopsNothing) {
    Setting(ini, DisplayDriverSection, DisplayDLLKey, "/no/such/library");
    Setting(ini, DisplayDriverSection, "OutputFolder", out.filePath("gone"));
    AnswerNextBox("OK");
    AnswerNextBox("OK");
    auto* const window = Open<TQVSpDisplayForm>();
    ASSERT_TRUE(QDir().rmdir(out.path()));
    Click(window->btn_TVActivate);
    SetRaceTeam(wk, "C", "Ziel1=29");
    EXPECT_TRUE(Eventually([&] { return window->fld_LeaderName->text() == "C1"; }));
    (void)ShownBoxes();
    AnswerNextBox("OK");
    Click(window->btn_ShowList);
    EXPECT_TRUE(ShownBoxes().join('\n').contains(listFile));
    QDir().mkpath(out.path());
    EXPECT_TRUE(Eventually([&] { return QFile::exists(listFile); }));
}

TEST_F(DisplayWindow, SelectingAnotherLibraryReplacesItInAllWindows) {
    auto* const first = Open<TQVSpDisplayForm>();
    auto* const second = Open<TQVSpDisplayForm>();
    EXPECT_FALSE(second->fld_DisplayDLLFilename->isEnabled());
    Click(second->btn_TVActivate);
    ChooseLibrary(first, ShippedDisplayDLLName());
    EXPECT_THAT(board.Calls("Init|Close"),
                ElementsAre("InitDevice", "InitDevice", "CloseDevice", "CloseDevice"));

    ASSERT_NE(ShippedBoard(), nullptr);
    EXPECT_TRUE(Eventually([] { return OnBoard("fld_Name1") == "Bär1"; }));
    EXPECT_EQ(OnBoard("fld_Zeit1") + OnBoard("fld_LeaderName") + OnBoard("fld_KatKurz"),
              "+2:00A1H21");
    EXPECT_TRUE(Eventually([] { return OnBoard("fld_KatZeit").startsWith("1:0"); }));

    auto* const prewarning = Open<TQVSpPrewarnForm>();
    Click(prewarning->btn_TVActivate);
    first->close();
    second->close();
    EXPECT_NE(ShippedBoard(), nullptr);
    prewarning->close();
    EXPECT_EQ(ShippedBoard(), nullptr);
}

TEST_F(DisplayWindow, ABoardWithItsOwnClockIsRestartedAfterClearing) {
    auto* const window = Open<TQVSpDisplayForm>();
    Click(window->fld_ClockExtern);
    for (QWidget* button : {window->btn_TVActivate, window->miRefresh}) {
        Click(button);
        EXPECT_TRUE(Eventually([&] { return board.Calls().contains("StartRunnerTime|1"); }));
        EXPECT_THAT(NextTick().filter("StartRunnerTime"), IsEmpty());
    }
    SetRaceTeam(wk, "C", "Ziel1=29"); // the gap to the new leader
    EXPECT_TRUE(Eventually([&] { return board.Calls().contains("StartRunnerTime|1"); }));
}

TEST_F(DisplayWindow, NoStoppedClockIsShownOnTheBoard) {
    auto* const window = Open<TQVSpDisplayForm>();
    Click(window->btn_TVActivate);
    Click(window->findChild<QWidget*>("btn_ShowClockTime"));
    Click(window->fld_ClockExtern);
    EXPECT_THAT(board.Calls(".*Clock"), ElementsAre("ClearClock", "StartClockTime"));
    window->close();
    EXPECT_THAT(board.Calls(".*Clock"), ElementsAre("ClearClock"));
}

TEST_F(DisplayWindow, DoesNotOpenIfAllTeamsAreOutOfCompetition) {
    for (const char* team : {"A", "Bär", "C"}) SetRaceTeam(wk, team, "AKKen=True");
    AnswerNextBox("OK");
    EXPECT_THROW(Open<TQVSpDisplayForm>(), EAbort);
    EXPECT_THAT(ShownBoxes(), ElementsAre("Keine Staffeln eingegeben"));
}

} // namespace
