#include "online/server/PunchIntake.h"
#include "support/engine/FileCalls.h"
#include "support/finish/LogWindow.h"

namespace {

constexpr int Sunday = 0; // day of the competition

// Team 1 has the cards 11, 12 and 13. Code 31 is a radio control of its class, 21 the finish.
class Intake : public LogWindowTest {
protected:
    Intake() {
        AddRace(Wk, "H21 AnzL=3\nA - - - StartNr=1");
        for (int i = 1; i <= 3; ++i) Wk.Set("TeilnSt", i, {{"ChipNr", 10 + i}});
        Wk.Add("SpKat", {{"KatNr", 1}, {"LNr", 1}, {"PNr", 9}, {"CodeNr", 31}});
        Wk.Add("SpKat", {{"KatNr", -1}, {"PNr", 9}, {"CodeNr", 21}});
        Wk.Add("SpKat", {{"KatNr", -1}, {"PNr", 3}, {"CodeNr", 3}});
    }

    void UseOfficialFinish() {
        Wk.Daten().ChipOptions.ZielpostenTyp = 1;
        Wk.Daten().WriteWKCfg(0);
    }
    void UseChipSystem(TChipSystem system) {
        Wk.Daten().ChipSystem = system;
        Wk.Daten().WriteWKCfg(0);
    }
    static TOnlineStempelRec Punch(int chipNr, int codeNr, int wkZeit) {
        const int opTyp = codeNr == 21 || codeNr == 999 ? 9 : codeNr == 3 ? 3 : 0;
        const int uhrzeit =
            wkZeit < Zeit::Keine ? (wkZeit + 10 * Zeit::Stunde) % Zeit::Tag : wkZeit;
        return {"PC", opTyp, codeNr, chipNr, Sunday, uhrzeit};
    }
    TPunchResult Store(const TOnlineStempelRec& punch) { return Punches.Store({&punch, 1}).at(0); }
    TPunchResult Store(int chipNr, int codeNr, const char* time) {
        return Store(Punch(chipNr, codeNr, RaceTime(time)));
    }
    // Returns leg, code and time of each row: "1:31@10".
    QString Rows() const {
        TKarteiTable table = Wk.Table("SpPunch");
        QStringList rows;
        for (table.Open(); !table.Eof(); table.Next()) {
            const auto value = [&](const char* f) { return table.FieldByName(f).AsInteger(); };
            rows += QString("%1:%2@%3")
                        .arg(value("LNr"))
                        .arg(value("CodeNr"))
                        .arg(RaceText(value("WKZeit")));
        }
        return rows.join(' ');
    }

    TPunchIntake Punches{Wk.Daten()};
};

struct TCase {
    const char* Name;
    const char* Team;    // fields of the team
    int ChipOfLeg3;      // 11 is also the card of leg 1
    const char* Punches; // card/code@time
    const char* Rows;
    const char* Legs = nullptr; // if radio finishes are official
};

class IntakeCases : public Intake, public testing::WithParamInterface<TCase> {};

TEST_P(IntakeCases, GiveTheExpectedRowsAndFinishes) {
    const TCase& c = GetParam();
    Wk.Set("TeilnSt", 3, {{"ChipNr", c.ChipOfLeg3}});
    for (const QString& field : QString(c.Team).split(' ', Qt::SkipEmptyParts)) {
        Wk.Set("Teiln", 1, {RaceField(field)});
    }
    if (c.Legs) UseOfficialFinish();
    const QString before = Legs(1, 3);
    std::vector<TOnlineStempelRec> punches;
    for (const QString& text : QString(c.Punches).split(' ')) {
        const QStringList parts = text.split(QRegularExpression("[/@]"));
        punches.push_back(Punch(parts[0].toInt(), parts[1].toInt(), RaceTime(parts[2])));
    }
    Punches.Store(punches);
    EXPECT_EQ(Rows(), c.Rows);
    EXPECT_EQ(Legs(1, 3), c.Legs ? c.Legs : before);
}

INSTANTIATE_TEST_SUITE_P(
    Online, IntakeCases,
    testing::ValuesIn(std::vector<TCase>{
        {"Repeated", "", 13, "11/31@10 11/31@10 12/31@40", "1:31@10 2:31@40"},
        {"FirstPunchStays", "", 13, "11/31@10 11/31@20 11/31@10", "1:31@10"},
        {"FirstPunchComesLate", "", 13, "11/31@20 11/31@10", "1:31@10"},
        {"TriedBeforeTheHandover", "Ziel1=30 Start2=30", 13, "12/31@25 12/31@40 12/31@50",
         "2:31@40"},
        // If the handover isn't known, punches from before the run count as punches of the run.
        {"HandoverUnknown", "", 13, "12/31@25 12/31@40 12/31@50 12/31@40 12/31@25",
         "2:31@25 2:31@40 2:31@50"},
        {"TriedBeforeTheRace", "", 13, "12/31@-20 12/31@40", "2:31@40"},
        {"BothOfASlowControl", "", 13, "11/31@-5 11/31@-2", "1:31@-5"},
        {"Unknown", "", 13, "99/31@10 99/31@10 0/31@10", "0:31@10"},
        {"OneChipSoonAfter", "", 11, "11/31@10 11/31@12:59", "1:31@10"},
        {"OneChipThreeMinutesAfter", "", 11, "11/31@10 11/31@13 11/31@14",
         "1:31@10 3:31@13 3:31@14"},
        {"OneChipSentAgain", "", 11, "11/31@10 11/31@70 11/31@10 11/31@70", "1:31@10 3:31@70"},
        {"OneChipAThirdTime", "", 11, "11/31@10 11/31@70 11/31@80", "1:31@10 3:31@70 3:31@80"},
        {"OneChipAfterTheFinish", "Ziel1=30", 11, "11/31@70 11/31@70", "3:31@70"},
        {"OneChipAfterBothFinishes", "Ziel1=30 Ziel3=90", 11, "11/31@10", "1:31@10"},
        // The punch of leg 1 arrives late, or again by another connection.
        {"OneChipLate", "Ziel1=30 Start2=30 Ziel2=60 Start3=60", 11, "11/31@70 11/31@10",
         "3:31@70 1:31@10"},
        {"OneChipLateFinish", "Ziel1=30 Start2=30", 11, "11/999@30", "", "30 - -"},
        {"OneChipFinishOfBothWays", "", 11, "11/21@30 11/999@30:02 11/21@90 11/999@90:02",
         "1:21@30 3:21@90", "30 - 90"},
        {"OneChipFinishBeforeTheLateOne", "Ziel2=60 Start3=60", 11, "11/21@90 11/21@30",
         "3:21@90 1:21@30", "30 60 90"},
        {"OneChipSlowControl", "Ziel1=30 Start2=30 Ziel2=60 Start3=60", 11, "11/31@10 11/31@58",
         "1:31@10 3:31@58"},
        {"SlowControl", "", 13, "11/31@-5", "1:31@-5"},
        {"AtTheFinishWhileHeWaits", "Ziel1=30 Start2=30", 13, "12/21@20 12/21@60",
         "0:21@20 2:21@60", "30 60 -"},
        {"OneChipAtTheFinishBeforeTheStart", "", 11, "11/21@-8 11/31@10 11/21@30 12/21@60 11/21@90",
         "0:21@-8 1:31@10 1:21@30 2:21@60 3:21@90", "30 60 90"},
        {"AtTheFinishLongBeforeTheStart", "", 13, "12/21@-90 11/21@30 12/21@60 13/21@90",
         "0:21@-90 1:21@30 2:21@60 3:21@90", "30 60 90"},
        {"NineteenHoursAfterTheStart", "Ziel1=600 Start2=600", 13, "13/31@1140", "3:31@1140"},
        {"WaitingRunnerAtTheFinish", "", 13, "13/21@20 12/21@60 13/21@90", "3:21@90 2:21@60",
         "- 60 90"},
        {"FinishOnlyStored", "", 13, "11/21@30", "1:21@30"},
        {"Finish", "", 13, "11/21@30 12/21@60", "1:21@30 2:21@60", "30 60 -"},
        {"FinishNeverOverwritten", "Ziel2=59", 13, "11/21@30 11/21@31 12/21@60", "1:21@30",
         "30 59 -"},
        {"FinishesOfOneChip", "", 11, "11/21@30 11/21@90", "1:21@30 3:21@90", "30 - 90"},
        {"Deletion", "", 13, "11/999@30 11/999@-", "1:999@-", "- - -"},
        {"DeletionAndAnotherTime", "", 11, "11/999@30 11/999@- 11/999@40", "1:999@40", "40 - -"},
        {"DeletionOfNothing", "Ziel1=30", 13, "11/999@-", "", "30 - -"},
        {"NoTimeIsNoFinish", "", 13, "11/21@-", "1:21@-", "- - -"},
    }),
    [](const auto& info) { return info.param.Name; });

// The runners of team 1 also run for another class in the afternoon.
TEST_F(Intake, ACardBelongsToTheTeamThatIsRunning) {
    AddRace(Wk, "M AnzL=1 StartZ1=180\nB - StartNr=2");
    Wk.Set("TeilnSt", Wk.Find("TeilnSt", "Name", "B1"), {{"ChipNr", 11}});
    UseOfficialFinish();
    for (const char* finished : {"no", "yes"}) {
        SCOPED_TRACE(finished);
        if (*finished == 'y') Store(11, 21, "30");
        Store(11, 31, "200");
        Store(11, 21, "220");
        Store(11, 31, "10"); // arrives late
        EXPECT_EQ(Rows(), *finished == 'y' ? "1:31@200 1:21@220 1:31@10 1:21@30"
                                           : "1:31@200 1:21@220 1:31@10");
        EXPECT_EQ(Wk.Value("Teiln", 2, "Ziel1"), 220 * Zeit::Minute);
    }
}

// The deletion contains only the card's number, and two runners have this card.
TEST_F(Intake, ADeletionAppliesToTheRunnerOfTheEarlierLeg) {
    AddRace(Wk, "M AnzL=1 StartZ1=180\nB - StartNr=2");
    Wk.Set("TeilnSt", Wk.Find("TeilnSt", "Name", "B1"), {{"ChipNr", 12}});
    UseOfficialFinish();
    for (const char* time : {"60", "200", "-"}) Store(12, 999, time);
    EXPECT_EQ(Legs(1, 2) + ", " + Legs(2, 1), "- 60, -");
}

TEST_F(Intake, PunchesOfAnotherDayAreIgnored) {
    const QDateTime now = QDateTime::currentDateTime();
    Wk.Daten().NzDatum = now.date().startOfDay();
    Wk.Daten().WriteWKCfg(0);
    for (const int daysAgo : {2, 0}) {
        TOnlineStempelRec punch = Punch(11, 31, RaceTime("10"));
        punch.CodeTag = (now.date().dayOfWeek() + 7 - daysAgo) % 7;
        const TPunchResult result = Store(punch);
        EXPECT_EQ(result.Outcome, daysAgo ? TPunchResult::OtherRace : TPunchResult::Stored);
        if (daysAgo) EXPECT_EQ(result.Taken, QDateTime(now.date().addDays(-2), QTime(10, 10)));
    }
    EXPECT_EQ(Rows(), "1:31@10");
}

TEST_F(Intake, AFinishIsRoundedDownAndSetsTheNextStartUnlessItIsFixed) {
    UseOfficialFinish();
    Wk.Set("Kat", 1, {{"RestartZ3", RaceTime("100")}});
    Wk.Set("Teiln", 1, {{"Start3", RaceTime("102")}});
    Store(Punch(11, 21, RaceTime("30") + 99));
    EXPECT_EQ(Wk.Value("Teiln", 1, "Ziel1"), RaceTime("30"));
    EXPECT_EQ(Wk.Value("SpPunch", 1, "WKZeit"), RaceTime("30") + 99);
    Store(12, 21, "60");
    EXPECT_TRUE(Store(13, 21, "130").IsRestart);
    EXPECT_EQ(StartOf(1, 2) + ' ' + StartOf(1, 3) + ' ' + StartOf(1, 4), "30 102 -");
}

TEST_F(Intake, AFinishAfterMidnightIsAfterTheStart) {
    UseOfficialFinish();
    TOnlineStempelRec punch = Punch(11, 21, 14 * Zeit::Stunde + RaceTime("5") + 50);
    ASSERT_LT(punch.CodeZeit, Zeit::Stunde);
    Store(punch); // a station that doesn't count days
    EXPECT_EQ(Wk.Value("Teiln", 1, "Ziel1"), RaceTime("845"));
    EXPECT_EQ(Rows(), "1:21@845");
}

TEST_F(Intake, PunchesAtClearAndCheckStationsPrecedeTheStart) {
    const int tenToTen = 9 * Zeit::Stunde + 50 * Zeit::Minute;
    for (const int day : {Sunday, -1}) {
        Store({"PC", OpTyp::Check, 3, 11, day, tenToTen});
        EXPECT_EQ(Wk.Value("SpPunch", 1, "WKZeit"), -10 * Zeit::Minute);
    }
    Store(Punch(13, 3, 15 * Zeit::Stunde)); // runners of later legs may clear after midnight
    EXPECT_EQ(Wk.Value("SpPunch", 2, "WKZeit"), 15 * Zeit::Stunde);
}

TEST_F(Intake, OnlyADifferentFinishRemovesNAng) {
    UseOfficialFinish();
    Store(11, 21, "30");
    Wk.Set("Teiln", 1, {{"NCKen1", 1}});
    Store(11, 21, "30"); // again, after an outage
    EXPECT_EQ(Legs(1, 1), "-/1");
    Store(11, 21, "40");
    EXPECT_EQ(Legs(1, 1), "40");
}

TEST_F(Intake, ADeletionKeepsTimesFromOtherSources) {
    UseOfficialFinish();
    Store(11, 999, "30");
    Store(12, 999, "60");
    Wk.Set("Teiln", 1, {{"Start2", RaceTime("33")}, {"Ziel2", RaceTime("61")}});
    EXPECT_EQ(Store(11, 999, "-").altZeit, RaceTime("30"));
    Store(12, 999, "-");
    EXPECT_EQ(Legs(1, 2) + ", " + StartOf(1, 2) + ' ' + StartOf(1, 3), "- 61, 33 60");
}

TEST_F(Intake, SpecialTimesBecomeNeitherFinishNorStart) {
    UseOfficialFinish();
    EXPECT_EQ(Store(Punch(11, 31, Zeit::AlsNull)).Outcome, TPunchResult::Ignored);
    EXPECT_EQ(Store(Punch(11, 21, Zeit::Notstart)).Outcome, TPunchResult::Stored);
    EXPECT_EQ(Wk.Value("Teiln", 1, "Ziel1"), Zeit::Keine);
    EXPECT_EQ(StartOf(1, 2), "-");
}

TEST_F(Intake, OtherCardNumbersIdentifyTheRunner) {
    Wk.Set("TeilnSt", 2, {{"ChipNrBck", 512}});
    Wk.Set("TeilnSt", 3, {{"Num2", 713}});
    UseChipSystem(TChipSystem::SportIdent);
    EXPECT_EQ(Store(713, 31, "70").Outcome, TPunchResult::UnknownChip);
    UseChipSystem(TChipSystem::Daze);
    EXPECT_EQ(Wk.Value("SpPunch", Store(713, 31, "70").IdNr, "ChipNr"), 13);
    EXPECT_EQ(Wk.Value("SpPunch", Store(512, 31, "40").IdNr, "ChipNr"), 12);
    EXPECT_EQ(Rows(), "0:31@70 3:31@70 2:31@40");
}

// The runner gets another card. If both cards have punched a control, the old card's punch is no
// longer assigned to him, since it may be from a test or from another runner.
TEST_F(Intake, APunchStoresTheRunnersCurrentCard) {
    Wk.Set("Teiln", 1, {{"Ziel1", RaceTime("30")}, {"Start2", RaceTime("30")}});
    Store(12, 31, "25");
    Store(12, 32, "35");
    Wk.Set("TeilnSt", 2, {{"ChipNr", 15}});
    for (const int code : {31, 32}) {
        EXPECT_EQ(Wk.Value("SpPunch", Store(15, code, "40").IdNr, "ChipNr"), 15);
    }
    EXPECT_EQ(Rows(), "0:31@25 0:32@35 2:31@40 2:32@40");
}

TEST_F(Intake, TheFastestRunnerOfALegCounts) {
    UseOfficialFinish();
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    AddXtra(1, 101, "Flink", 21);
    AddXtra(1, 102, "Lahm", 22);
    Store(11, 31, "10");
    Store(21, 31, "9");
    EXPECT_EQ(Rows(), "1:31@10 1:31@9");
    EXPECT_EQ(Store(21, 21, "28").Xtra, TXtraStatus::Counts);
    EXPECT_EQ(Store(22, 21, "35").Xtra, TXtraStatus::DoesNotCount);
    EXPECT_EQ(Store(11, 21, "30").Xtra, TXtraStatus::DoesNotCount);
    EXPECT_EQ(Wk.Value("TeilnSt", 1, "Name"), "Flink");
    EXPECT_EQ(Legs(1, 1) + ' ' + StartOf(1, 2), "28 28");
}

TEST_F(Intake, OnlyPunchesOfRadioControlsAreForwarded) {
    const auto judged = [&](const TOnlineStempelRec& punch) {
        const TPunchResult result = Store(punch);
        EXPECT_EQ(result.Outcome, TPunchResult::Stored);
        return std::pair(result.Control, result.IsToForward);
    };
    EXPECT_EQ(judged(Punch(11, 31, 100)), std::pair(TPunchResult::Defined, true));
    EXPECT_EQ(judged(Punch(11, 21, 100)), std::pair(TPunchResult::Defined, true));
    EXPECT_EQ(judged(Punch(11, 3, 100)), std::pair(TPunchResult::Defined, false));
    EXPECT_EQ(judged(Punch(11, 32, 100)), std::pair(TPunchResult::NotDefined, false));
    TOnlineStempelRec ninth = Punch(11, 31, 100);
    ninth.opTyp = OpTyp::Finish;
    EXPECT_EQ(judged(ninth), std::pair(TPunchResult::NoneInKat, false));
    Wk.Set("SpKat", 1, {{"KatNr", 2}});
    EXPECT_EQ(judged(Punch(12, 31, 100)), std::pair(TPunchResult::NoneInKat, false));
}

TEST_F(Intake, AfterAFailureTheNextAttemptStoresTheFinish) {
    UseOfficialFinish();
    {
        const TFileCalls disk([](const TFileCall& call) {
            return call.FileName.starts_with("SpPunch") ? TFileCalls::Fail : TFileCalls::Pass;
        });
        EXPECT_ANY_THROW(Store(11, 21, "30"));
    }
    EXPECT_EQ(Store(11, 21, "30").Outcome, TPunchResult::Stored);
    EXPECT_EQ(Legs(1, 1) + ' ' + Rows(), "30 1:21@30");
}

} // namespace
