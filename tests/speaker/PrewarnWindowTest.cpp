#include "RaceWindows.h"

#include "speaker/prewarning/QVSpPrewarn.h"
#include "support/engine/SecondProcess.h"

namespace {

const TPeerAction lockPunches("lockPunches", [](const TPeerArguments& arguments) {
    static TKarteiEngine engine;
    static TKarteiTable table(QString::fromStdString(arguments[0]), "SpPunch");
    InitDBEngine();
    table.Open();
    table.LockTable();
    return "";
});

class PrewarnWindow : public RaceWindows {
protected:
    PrewarnWindow() {
        AddRace(wk, "H21 AnzL=1\nA - StartNr=1\nZürich - StartNr=2\nD21 AnzL=1\nD - StartNr=3");
        AddRadioControls(wk, "H21", 1, {31});
        AddPunch(wk, "Zürich", 1, 31, "55");
        Setting(ini, "QVSpPrewarnForm", "PrewarnControl", 31);
        Setting(ini, "Prewarn", "UpdateInt", 5);
        Setting(ini, "Settings", "TimeAbs", 0);
        UseLibrary(board.FileName);
    }
    static void UseLibrary(const QString& fileName) {
        Setting(AppCfg().GetIniDateiName(), DisplayDriverSection, DisplayDLLKey, fileName);
    }

    const QString ini = GetFormIniDateiName(6020);
    TRecordingBoard board;
};

TEST_F(PrewarnWindow, ListsPunchesWithTheirPlacesAndRemembersItsSettings) {
    auto* window = Open<TQVSpPrewarnForm>();
    Click(window->fld_ShowQuickResult);
    Click(window->fld_AutoQuickResult);
    ClickAt(window->tvAuswKat, Cell(window->tvAuswKat, 0, "KatKurz").center()); // deselects D21
    AddPunch(wk, "D", 1, 31, "56");
    AddPunch(wk, "A", 1, 31, "57");
    ASSERT_TRUE(Eventually([&] { return window->tvPrewarn->RowCount() > 1; }));
    EXPECT_THAT(Rows(window->tvPrewarn, "StartNr Pl Zeit"), ElementsAre("2|1|55:00", "1|2|+2:00"));
    EXPECT_EQ(window->tvPrewarn->FocusedRow(), 1);
    EXPECT_EQ(Ground(window->tvPrewarn, 1, "Staffel"), "#00ffff");
    EXPECT_THAT(Rows(window->tvQR, "ZwPl StartNr ZwZeit"), ElementsAre("1|2|55:00", "2|1|+2:00"));
    EXPECT_EQ(Ground(window->tvQR, 1, "Name"), "#ffddff");

    wk.Set("TeilnSt", RaceRunner(wk, "A1"), {{"Vorname", "Ann"}});
    Click(window->miFormate);
    for (const auto& [key, name] : {std::pair{"Down", "A1 Ann"}, {"Up", "Ann A1"}}) {
        Step(window->fld_NameLayout, key);
        EXPECT_EQ(Rows(window->tvPrewarn, "Name")[1].toStdString(), name);
        EXPECT_EQ(Rows(window->tvQR, "Name")[1].toStdString(), name);
    }
    Press(window, "Esc");

    wk.Set("SpPunch", 1, {{"WKZeit", RaceTime("58")}}); // corrects the punch of Zürich
    EXPECT_TRUE(Eventually([&] {
        return Rows(window->tvQR, "ZwPl StartNr") == QStringList{"1|1", "2|2"};
    }));
    EXPECT_THAT(Rows(window->tvPrewarn, "Pl StartNr"), ElementsAre("1|1", "2|2"));

    SetRaceTeam(wk, "A", "Ziel1=59");
    Step(window->fld_Posten, "Up");
    window->close();
    window = Open<TQVSpPrewarnForm>();
    EXPECT_EQ(window->gb_Kategorien->Caption(), "Kategorien  1/2");
    EXPECT_THAT(Rows(window->tvPrewarn, "StartNr Zeit"), ElementsAre("1|59:00"));
    EXPECT_TRUE(window->tvQR->isVisible());
}

TEST_F(PrewarnWindow, TheNewestRowsStayVisibleWhenTheMarkedOneGetsOld) {
    AddPunch(wk, "A", 1, 31, "56");
    AddPunch(wk, "D", 1, 31, "57");
    auto* const window = Open<TQVSpPrewarnForm>();
    ClickAt(window->tvPrewarn, Cell(window->tvPrewarn, 0, "StartNr").center());
    wk.Set("SpPunch", 1, {{"WKZeit", RaceTime("5")}});
    ASSERT_TRUE(Eventually([&] { return window->tvPrewarn->RowCount() == 2; }));
    EXPECT_EQ(window->tvPrewarn->FocusedRow(), 1);
}

TEST_F(PrewarnWindow, AStoredFinishIsShownWithoutWritingAnything) {
    Setting(ini, "QVSpPrewarnForm", "PrewarnControl", ZielCodeNr);
    auto* const window = Open<TQVSpPrewarnForm>();
    AddPunch(wk, "D", 1, ZielCodeNr, "58");
    SetRaceTeam(wk, "A", "Ziel1=59");
    TSecondProcess peer;
    ASSERT_EQ(peer.Call("lockPunches", {wk.Verz().toStdString()}), "");
    EXPECT_TRUE(Eventually([&] { return window->tvPrewarn->RowCount() == 2; }));
    EXPECT_EQ(window->stf_Hint->Caption(), "");
}

TEST_F(PrewarnWindow, OnlyTheWindowThatUsesTheBoardWritesToIt) {
    auto* const active = Open<TQVSpPrewarnForm>();
    const QString row = "ShowRunnerPrewarning|2|1|55:00|Zürich1|Zürich";
    Click(active->btn_TVActivate);
    EXPECT_THAT(board.Calls(), ElementsAre("InitDevice", "DrawDisplay|99", row));
    Click(active->btn_TVActivate);
    EXPECT_THAT(board.Calls(), ElementsAre("ClearDisplay|99", "DrawDisplay|99", row));

    auto* const other = Open<TQVSpPrewarnForm>();
    Click(other->miRefresh);
    EXPECT_THAT(board.Calls(), IsEmpty());
    Click(other->btn_TVRestart);
    other->close();
    EXPECT_THAT(board.Calls(), ElementsAre("ClearDisplay|99"));

    Click(active->miRefresh);
    Click(active->miRefresh);
    active->close();
    EXPECT_THAT(board.Calls(), ElementsAre("ClearDisplay|99", "CloseDevice"));
}

TEST_F(PrewarnWindow, APointCanBeSelectedAndTheWindowClosedDuringATick) {
    const QPointer<TQVSpPrewarnForm> window = Open<TQVSpPrewarnForm>();
    Click(window->btn_TVActivate);
    board.DuringNextCall([&] {
        Step(window->fld_Posten, "Up");
        EXPECT_EQ(window->tvPrewarn->RowCount(), 2);
    });
    AddPunch(wk, "A", 1, 31, "57");
    EXPECT_TRUE(Eventually([&] { return window->tvPrewarn->RowCount() == 0; }));

    Click(window->btn_TVActivate);
    board.DuringNextCall([&] { window->close(); });
    SetRaceTeam(wk, "A", "Ziel1=59");
    EXPECT_TRUE(Eventually([&] { return !window; }));
    EXPECT_EQ(board.Calls().last(), "CloseDevice");
}

TEST_F(PrewarnWindow, AMissingOrDamagedLibraryShowsOneMessage) {
    auto* const window = Open<TQVSpPrewarnForm>();
    Click(window->btn_TVActivate);
    DisplayListPgUp();          // throws
    DisplayShowList("list", 0); // is missing
    for (const auto& [file, text] : {std::pair{board.FileName + "x", "Datei nicht gefunden"},
                                     std::pair{ini, "Treiber fuer das Anzeigegeraet"}}) {
        UseLibrary(file);
        AnswerNextBox("OK");
        Click(window->btn_TVActivate);
        EXPECT_THAT(ShownBoxes().join("").toStdString(), HasSubstr(text));
        EXPECT_EQ(window->StatusLED->LedStatus(), 2);
    }
    AddPunch(wk, "A", 1, 31, "57");
    EXPECT_TRUE(Eventually([&] { return window->tvPrewarn->RowCount() == 2; }));
}

} // namespace
