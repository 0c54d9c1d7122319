#include "online/manual/QVSpMonManuell.h"
#include "support/data/RacePunches.h"
#include "support/finish/LogWindow.h"
#include "support/online/StoredPunches.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

// H21 has radio control 31, D21 has 32. The finish stations have the codes 21 and 22.
class ManualPunch : public LogWindowTest {
protected:
    ManualPunch() {
        AddRace(Wk, "H21 AnzL=3\nA - - - StartNr=1\nD21 AnzL=2");
        AddRadioControls(Wk, "H21", 1, {31});
        AddRadioControls(Wk, "D21", 1, {32});
        for (const int code : {21, 22})
            Wk.Add("SpKat", {{"KatNr", -1}, {"PNr", 9}, {"CodeNr", code}});
        Window = Open<TQVSpMonManuellForm>();
    }
    void UseRadioFinish() {
        Wk.Daten().ChipOptions.ZielpostenTyp = 1;
        Wk.Daten().WriteWKCfg(0);
        Window = Open<TQVSpMonManuellForm>(); // later windows would ask to check the settings
    }
    // Returns the new lines, or the text of the error mark.
    QStringList Enter(const char* code, const char* startNr, const char* leg, const char* time) {
        Click(Window->fld_CodeNr);
        Press(Window, "Ctrl+A", code, "Enter", startNr, "Enter", leg, "Enter", time, "Enter");
        const QString mark = Mark(Window);
        return mark.isEmpty() ? NewLines(Window)
                              : QStringList{Window->focusWidget()->objectName() + ": " + mark};
    }

    TQVSpMonManuellForm* Window;
};

TEST_F(ManualPunch, CanBeTypedReplacedAndDeleted) {
    Press(Window, "31", "Tab", "1", "Tab", "2", "Tab", "10:40:00", "Enter");
    EXPECT_THAT(NewLines(Window), ElementsAre("31 1 2 A2 A H21 10:40:00 40:00"));
    EXPECT_TRUE(Window->fld_StartNr->hasFocus());
    EXPECT_THAT(
        Enter("31", "1", "2", "10:41:00"),
        ElementsAre("31 1 2 A2 A H21 10:41:00 41:00", "*** alte Zwischenzeit: 10:40:00 40:00"));
    EXPECT_THAT(StoredPunches(Wk), ElementsAre("1/2 31:0 41"));
    EXPECT_NE(Wk.Find("SpPunch", "CodeNr", 31), 1); // a new row, which the server forwards
    Picture(Window, "ManualPunch");
    Press(Window, "Enter", "Enter", "Enter"); // the time was only meant for the previous runner
    EXPECT_EQ(Mark(Window), "Eingabe fehlt. <-> loescht die gespeicherte Zeit");
    EXPECT_THAT(StoredPunches(Wk), ElementsAre("1/2 31:0 41"));
    EXPECT_THAT(Enter("31", "1", "2", "-"),
                ElementsAre("31 1 2 A2 A H21", "*** alte Zwischenzeit: 10:41:00 41:00"));
    EXPECT_THAT(Enter("31", "1", "2", "-"),
                ElementsAre("fld_Ziel: Kein Funkstempel mehr zu loeschen"));
    EXPECT_THAT(StoredPunches(Wk), IsEmpty());
}

TEST_F(ManualPunch, RejectsInputThatFitsNoRunner) {
    EXPECT_THAT(Enter("", "1", "1", "10:10:00"), ElementsAre("fld_CodeNr: Eingabe fehlt"));
    EXPECT_THAT(Enter("31", "2", "1", "10:10:00"),
                ElementsAre("fld_StartNr: Startnummer unbekannt"));
    EXPECT_THAT(Enter("31", "1", "4", "10:10:00"),
                ElementsAre("fld_LNr: Anzahl Strecken dieser Kategorie: 3"));
    EXPECT_THAT(Enter("32", "1", "1", "10:10:00"),
                ElementsAre("fld_CodeNr: Die Codenr. ist nicht als Funkposten definiert."));
    EXPECT_THAT(StoredPunches(Wk), IsEmpty());
}

TEST_F(ManualPunch, AFinishIsOfficialIfTheCompetitionUsesRadio) {
    Enter("21", "1", "1", "10:29:00");
    EXPECT_EQ(Legs(1, 3), "- - -");
    UseRadioFinish();
    Enter("22", "1", "1", "10:30:00");
    EXPECT_THAT(StoredPunches(Wk), ElementsAre("1/1 21:9 30"));
    EXPECT_EQ(StartOf(1, 2), "30");

    Wk.Set("Kat", 1, {{"RestartZ3", RaceTime("90")}, {"RestartL3", true}});
    Enter("21", "1", "2", "11:00:00");
    EXPECT_EQ(StartOf(1, 3), "-");
    EXPECT_THAT(Enter("21", "1", "3", "12:00:00"),
                ElementsAre("op_Finish 1 3 A3 A H21 12:00:00 ***Neustart"));
    Enter("21", "1", "1", "-");
    EXPECT_EQ(Legs(1, 3), "- 60 120");
    EXPECT_EQ(StartOf(1, 2), "-");
}

TEST_F(ManualPunch, ReplacesAllPunchesOfTheRunnerAtTheControl) {
    for (const char* time : {"5", "40"}) AddPunch(Wk, "A", 2, 31, time);
    AddPunch(Wk, "A", 3, 31, "70");
    Wk.Set("TeilnSt", 2, {{"ChipNr", 12}}); // has already punched there with this card
    Wk.Set("SpPunch", AddPunch(Wk, "A", 0, 31, "39", 12), {{"StIdNr", 0}});
    Enter("31", "1", "2", "10:41:00");
    EXPECT_THAT(StoredPunches(Wk), UnorderedElementsAre("1/2 31:0 41", "1/3 31:0 70"));
    Enter("31", "1", "2", "-");
    EXPECT_THAT(StoredPunches(Wk), ElementsAre("1/3 31:0 70"));
}

TEST_F(ManualPunch, AFinishPunchIsNotStoredIfTheTeamIsLocked) {
    UseRadioFinish();
    TKarteiSession otherPC;
    otherPC.SetSessionName("other");
    TKarteiTable edited = Wk.Table("Teiln");
    edited.SetSessionName("other");
    edited.Open();
    edited.Edit();
    TKarteiTable teams = Wk.Table("Teiln"), runners = Wk.Table("TeilnSt"), kats = Wk.Table("Kat");
    for (TKarteiTable* table : {&teams, &runners, &kats}) table->Open();
    EXPECT_ANY_THROW(StoreManualPunch(Wk.Daten(), teams, runners, kats, {9, 21, RaceTime("30")}));
    EXPECT_THAT(StoredPunches(Wk), IsEmpty());
}

TEST_F(ManualPunch, AnExtraRunnerCanBeSelectedAndHasHisOwnPunch) {
    UseRadioFinish();
    Wk.Set("Kat", 1, {{"Xtra2", true}});
    Wk.Set("TeilnSt", 2, {{"ChipNr", 12}});
    const int xtra = AddXtra(1, 201, "X", 13);
    EXPECT_THAT(Enter("21", "1", "2", "11:00:00"), IsEmpty());
    Press(Window, "Down", "Down", "Enter");
    EXPECT_THAT(NewLines(Window), ElementsAre("op_Finish 1 *2 X A H21 11:00:00 1:00:00"));
    Enter("21", "1", "2", "11:01:00");
    Press(Window, "Down", "Down", "Enter"); // the leg's regular runner no longer counts
    EXPECT_THAT(StoredPunches(Wk), ElementsAre("1/2 21:9 60", "1/2 21:9 61"));
    EXPECT_EQ(Wk.Value("TeilnSt", xtra, "Ziel"), RaceTime("60"));
    EXPECT_EQ(Legs(1, 3), "- 60 -");
}

TEST_F(ManualPunch, UsesTheCurrentTime) {
    const auto typed = [&] {
        Click(Window->fld_CodeNr);
        Press(Window, "Ctrl+A", "31", "Enter", "1", "Enter", "1", "Enter");
        return Wk.Value("SpPunch", Wk.Find("SpPunch", "CodeNr", 31), "WKZeit").toInt();
    };
    Click(Window->fld_AutoZeit);
    EXPECT_LT(typed(), Zeit::Tag); // the competition was long ago

    const QDateTime zero = QDateTime::currentDateTime().addDays(-2);
    Wk.Daten().NzDatum = zero.date().startOfDay();
    Wk.Daten().NullZeit = zero.time().msecsSinceStartOfDay() / 1000 * Zeit::Sekunde;
    Wk.Daten().WriteWKCfg(0);
    EXPECT_LT(typed(), Zeit::Tag); // as for cards if the date is wrong

    Wk.Daten().ChipOptions.WKDauerSI = WKDauerUeber24h; // only a long race has a third day
    Wk.Daten().WriteWKCfg(0);
    const int zeit = typed();
    EXPECT_NEAR(zeit, 2 * Zeit::Tag, 2 * Zeit::Minute);
    EXPECT_EQ(zeit % Zeit::Sekunde, 0);
    Click(Window->fld_AutoZeit);
    EXPECT_TRUE(Window->fld_Ziel->isEnabled() && Window->fld_Ziel->IsNull());
}

} // namespace
