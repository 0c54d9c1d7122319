#include "finish/timing/log/FinishLog.h"

#include "data/rules/times/LegResult.h"
#include "data/rules/times/Nullzeit.h"
#include "data/rules/times/RaceDay.h"
#include "finish/timing/KeyClock.h"
#include "finish/timing/WaitingTimes.h"
#include "support/chips/Devices.h"
#include "support/data/Race.h"
#include "support/data/TimeZone.h"
#include "support/engine/FileCalls.h"
#include "support/engine/SecondProcess.h"

#include <QDir>
#include <QThread>

namespace {

constexpr int Min = Zeit::Minute;

void AppendTimes(TQVWKDaten& wk, int count, int flags) {
    TFinishLog log(wk);
    TWaitingTimes waiting(wk);
    for (int i = 0; i < count; ++i) waiting.Add(TMeasuredTime{i, flags});
    std::vector<TFinishLog::TStored> stored;
    while (!waiting.IsEmpty()) {
        try {
            waiting.Store(log, stored);
        } catch (const EKarteiEngineError&) {
            // The other process has locked the table.
        }
    }
}

const TPeerAction appendTimes("appendTimes", [](const TPeerArguments& arguments) {
    static TKarteiEngine engine;
    InitDBEngine();
    TQVWKDaten wk;
    wk.aktWKVerz = QString::fromStdString(arguments[0]);
    AppendTimes(wk, 200, LogFlag::Device);
    return "";
});

const TPeerAction editTeam("editTeam", [](const TPeerArguments& arguments) {
    static TKarteiEngine engine;
    static TKarteiTable table(QString::fromStdString(arguments[0]), "Teiln");
    InitDBEngine();
    table.Open();
    table.Edit();
    return "";
});

// Teams 1 to 3 have three legs. Card 23 belongs to team 2, leg 3.
class FinishLogRules : TTimeZone, public testing::Test {
protected:
    FinishLogRules() : TTimeZone(OfAfternoon()) {
        AddRace(Wk, "H21 AnzL=3\nA - - - StartNr=1\nB - - - StartNr=2\nC - - - StartNr=3");
        for (int i = 0; i < 9; ++i)
            Wk.Set("TeilnSt", i + 1, {{"ChipNr", (i / 3 + 1) * 10 + i % 3 + 1}});
        Log.Reload();
    }

    // The race began three hours ago.
    QDateTime Moment(double minutes) const {
        return Begin.addMSecs(static_cast<qint64>(minutes * 60'000));
    }
    int Take(int minutes, int startNr = -1, int lNr = -1) {
        const TMeasuredTime time{minutes * Min, LogFlag::PCUhr, startNr, lNr, Moment(minutes)};
        return Log.AppendFinishLog(time).IdNr;
    }
    void Punch(int chipNr, int minutes, bool isDazetag = false) {
        Log.MergeChipPunch(
            {chipNr, 10, 0, 10 * Zeit::Stunde + minutes * Min, isDazetag, Moment(minutes)});
    }
    TLogRow Seen(int idNr) { return *Log.FindRow(idNr); }
    // Returns the stored rows with time, bib number/leg, @punch and !FCode: "30 1/1 @30, 31, -
    // @32 !4". "~" is a time computed from the punch.
    QString Rows() {
        const auto known = Log.Rows();
        Log.Reload();
        EXPECT_EQ(known.size(), Log.Rows().size());
        QStringList rows;
        for (const auto& [idNr, row] : Log.Rows()) {
            QString text = row.HasZeit() && !row.IsMeasured() ? "~" : RaceText(row.Zeit);
            if (row.StartNr > 0) text += QString(" %1/%2").arg(row.StartNr).arg(row.LNr);
            if (row.ChipStempel < Zeit::Keine) text += " @" + RaceText(row.ChipStempel - 600 * Min);
            if (row.FCode > 0) text += " !" + QString::number(row.FCode);
            rows += text;
        }
        return rows.join(", ");
    }
    // Returns the finish times of teams 1 to 3: "30 - ~". "-" is no time, and "~" is a time
    // computed from a punch.
    QString Times(const QString& field = "Ziel1") {
        QStringList times;
        for (int team = 1; team <= 3; ++team) {
            const int time = Wk.Value("Teiln", team, field).toInt();
            const bool isWorkedOut = std::ranges::any_of(Log.Rows(), [&](const auto& entry) {
                const TLogRow& row = entry.second;
                return row.StartNr == team && row.HasZeit() && !row.IsMeasured() &&
                       CutZeit(row.Zeit, SSMMSS) == time;
            });
            times += isWorkedOut ? "~" : RaceText(time);
        }
        return times.join(' ');
    }

    const QDateTime Begin = QDateTime::currentDateTime().addSecs(-3 * 3600);
    Competition Wk = Competition::With();
    TFinishLog Log{Wk.Daten()};
};

} // namespace

TEST_F(FinishLogRules, AMeasuredTimeStaysTheSameMomentWhenTheZeroTimeChanges) {
    const TMeasuredTime taken{.Zeit = 30 * Min, .Nullzeit = Wk.Daten().NullZeit};
    TQVWKDaten other; // on another PC
    other.Create(Wk.Verz());
    other.NullZeit -= Zeit::Stunde;
    other.WriteWKCfg(0);
    EXPECT_EQ(Log.FindRow(Log.AppendFinishLog(taken).IdNr)->Zeit, 90 * Min);
}

TEST_F(FinishLogRules, ATimeBecomesFinishAndHandoverUnlessItIsInvalid) {
    Wk.Set("Teiln", 1, {{"NCKen1", 3}});
    Take(30, 1, 1);
    Take(30, 1, 2); // the time of his start
    Take(31, 9, 1);
    Take(32, 2, 4);
    Take(33);
    EXPECT_EQ(Log.AppendFinishLog({}).IdNr, -1);
    EXPECT_EQ(Rows(), "30 1/1, 30 1/2 !2, 31 9/1 !1, 32 2/4 !5, 33");
    EXPECT_EQ(Times() + ", " + Times("Start2") + ", " + Times("Ziel2"), "30 - -, 30 - -, - - -");
    EXPECT_EQ(Wk.Value("Teiln", 1, "NCKen1"), 3);
    EXPECT_EQ(Log.FindRow(1)->ChipNr, 11);
    EXPECT_EQ(Log.FindRow(1)->ChipCnt, LogFlag::PCUhr | LogFlag::Numbered);

    // The later row counts, and the time of the next leg is no longer too early.
    Take(29, 1, 1);
    EXPECT_EQ(Times(), "29 - -");
    EXPECT_FALSE(Log.IsSendable(*Log.FindRow(1)));
    EXPECT_TRUE(Log.IsSendable(*Log.FindRow(6)));
    EXPECT_EQ(Log.FindRow(2)->FCode, LogFehler::None);
}

TEST_F(FinishLogRules, ATimeBeforeTheZeroTimeIsNotFromTheNextDay) {
    TQVWKDaten& wk = Wk.Daten();
    const QDateTime start = Begin.addSecs(3600);
    const auto take = [&](int minutes, const QDateTime& read, int startNr) {
        const TMeasuredTime time{minutes * Min, LogFlag::PCUhr, startNr, 1, read};
        return Log.FindRow(Log.AppendFinishLog(time).IdNr)->FCode;
    };
    // Times count from the zero time and start again at 0 after 24 hours. So a time 49 minutes
    // before the zero time is stored as 23:11. It comes from a slow clock or a typing error.
    constexpr int before = 23 * 60 + 11;
    EXPECT_EQ(take(before, start, 1), LogFehler::None);
    wk.NzDatum = start.date().startOfDay();
    wk.NullZeit = start.time().msecsSinceStartOfDay() / 10;
    wk.WriteWKCfg(0);
    EXPECT_EQ(take(before, start.addSecs(-49 * 60), 2), LogFehler::BeforeStart);
    EXPECT_EQ(take(before, start.addSecs(11 * 60), 2), LogFehler::BeforeStart);
    EXPECT_EQ(take(before, start.addSecs(before * 60), 3), LogFehler::None); // during the night

    // The zero time is corrected: the race started an hour earlier than entered.
    EXPECT_EQ(Times(), "1391 - 1391");
    const int former = std::exchange(wk.NullZeit, wk.NullZeit - Zeit::Stunde);
    StoreWKCfgAndShiftTimes(wk, former, 0);
    Log.Reload();
    Log.RefreshAndApplyPending();
    EXPECT_EQ(Times(), "1451 11 1451");
}

TEST_F(FinishLogRules, AMissingHandoverCausesAWarningButKeepsTheFinish) {
    const int second = Take(60, 1, 2);
    Take(90, 1, 3);
    EXPECT_EQ(Rows(), "60 1/2, 90 1/3");
    EXPECT_EQ(Times("Ziel2") + ", " + Times("Ziel3"), "60 - -, 90 - -");
    EXPECT_TRUE(Log.FehlerText(*Log.FindRow(second)).contains("implausible"));

    Take(30, 1, 1);
    EXPECT_EQ(Log.FehlerText(*Log.FindRow(second)), "");
    EXPECT_TRUE(Log.IsSendable(*Log.FindRow(second)));

    Wk.Set("Teiln", 1, {RaceField("Ziel1=61"), RaceField("Start2=61")}); // typed on another PC
    Log.Reload();
    EXPECT_TRUE(Log.FehlerText(*Log.FindRow(second)).contains("implausible"));
}

TEST_F(FinishLogRules, FinishesAreKeptWhenTheStartTimeIsEnteredLater) {
    Wk.Set("Kat", 1, {{"StartZ1", Zeit::Keine}});
    Log.Reload();
    Take(30, 1, 1);
    EXPECT_EQ(Times(), "30 - -");
    EXPECT_EQ(Log.FehlerText(*Log.FindRow(1)), "*** Keine Startzeit definiert");

    Wk.Set("Kat", 1, {{"StartZ1", 60 * Min}}); // a typing error
    Log.Reload();
    Take(31, 2, 1);
    EXPECT_EQ(Times(), "30 - -");

    Wk.Set("Kat", 1, {{"StartZ1", 0}});
    TFinishLog::UpdateAfterStartOrCardChanges(); // without an open window
    EXPECT_EQ(Times(), "30 31 -");
    Log.RefreshAndApplyPending();
    EXPECT_EQ(Rows(), "30 1/1, 31 2/1");
}

TEST_F(FinishLogRules, ATimeOfAnUnknownNumberGoesToTheTeamThatGetsTheNumber) {
    Wk.Set("Kat", 1, {{"Xtra2", true}});
    Take(30, 8, 1);
    Take(60, 9, 2);
    EXPECT_EQ(Rows(), "30 8/1 !1, 60 9/2 !1");
    Wk.Set("Teiln", 1, {{"StartNr", 8}});
    Wk.Set("Teiln", 2, {{"StartNr", 9}});
    Log.Reload();
    Log.RefreshAndApplyPending();
    EXPECT_EQ(Rows(), "30 8/1, 60 9/200 !6"); // the leg has extra runners, and none is selected
    EXPECT_EQ(Times() + ", " + Times("Ziel2"), "30 - -, - - -");
}

TEST_F(FinishLogRules, TeamsGetTheRoundedTimeAndCanLoseItAgain) {
    const int row = Log.AppendFinishLog({30 * Min + 99, LogFlag::Typed, 1, 1}).IdNr;
    EXPECT_EQ(Wk.Value("Teiln", 1, "Ziel1"), 30 * Min);
    EXPECT_EQ(Log.FindRow(row)->Zeit, 30 * Min + 99);
    EXPECT_TRUE(Log.IsSendable(*Log.FindRow(row)));
    EXPECT_FALSE(Log.Delete(Seen(row)));
    EXPECT_TRUE(Log.UnassignOrDelete(Seen(row)));
    EXPECT_EQ(Times() + ", " + Times("Start2"), "- - -, - - -");
    EXPECT_TRUE(Log.Delete(Seen(row)));
    EXPECT_EQ(Rows(), "");
}

TEST_F(FinishLogRules, TimesAreRecognisedAfterThePrecisionHasChanged) {
    const int row = Log.AppendFinishLog({30 * Min + 99, LogFlag::Typed, 1, 1}).IdNr;
    Wk.Daten().ChipOptions.WKCalcZeitFormat = SSMMSSHH;
    Wk.Daten().WriteWKCfg(0);
    EXPECT_TRUE(Log.Assign(Seen(row), 2, 1));
    EXPECT_EQ(Wk.Value("Teiln", 2, "Ziel1"), 30 * Min + 99);
    EXPECT_EQ(Times(), "- 30 -");
}

TEST_F(FinishLogRules, FinishesAreUpdatedByEachCorrection) {
    Take(30, 1, 1);
    Take(31, 2, 1);
    Take(32);
    EXPECT_TRUE(Log.SwapAssignments(Seen(1), Seen(2)));
    EXPECT_EQ(Times(), "31 30 -");
    EXPECT_FALSE(Log.MoveAssignment(Seen(1), Seen(2)));
    EXPECT_TRUE(Log.MoveAssignment(Seen(2), Seen(3)));
    EXPECT_EQ(Times(), "32 30 -");
    EXPECT_TRUE(Log.Assign(Seen(1), 3, 1));
    EXPECT_EQ(Times(), "32 - 30");
    EXPECT_EQ(Rows(), "30 3/1, 31, 32 1/1");

    // Team 3 now has a finish that isn't from row 1, and keeps it when row 1 is unassigned. Team 1
    // keeps its finish when it also gets a row that has only a punch.
    Wk.Set("Teiln", 3, {{"Ziel1", 40 * Min}});
    EXPECT_TRUE(Log.UnassignOrDelete(Seen(1)));
    Punch(99, 50);
    EXPECT_TRUE(Log.Assign(Seen(4), 1, 1));
    EXPECT_EQ(Times(), "32 - 40");

    Punch(21, 51);
    EXPECT_TRUE(Log.MoveAssignment(Seen(5), Seen(2)));
    EXPECT_EQ(Rows(), "30, 31 2/1 @51, 32 1/1, ~ 1/1 @50");
    EXPECT_EQ(Times(), "32 31 40");
}

TEST_F(FinishLogRules, CorrectingAWrongNumberRestoresTheTeamsTime) {
    std::vector<int> again;
    Log.OnFinishGained = [&](int idNr) { again.push_back(idNr); };
    Take(30, 1, 1);
    Take(35, 1, 1);
    EXPECT_EQ(Times(), "35 - -");
    EXPECT_EQ(Log.FehlerText(*Log.FindRow(1)), "*** Mehrere Zeiten, es gilt das \"Ziel\"");
    EXPECT_EQ(Log.FehlerText(*Log.FindRow(2)), "");
    EXPECT_TRUE(Log.Assign(Seen(2), 2, 1));
    EXPECT_EQ(Log.FehlerText(*Log.FindRow(1)), "");
    EXPECT_EQ(Times() + ", " + Times("Start2"), "30 35 -, 30 35 -");
    EXPECT_TRUE(Log.IsSendable(*Log.FindRow(1)));
    EXPECT_EQ(again, std::vector{1});
}

// The second log belongs to another PC.
TEST_F(FinishLogRules, ATimeThatCountsAgainIsReportedToAllPCs) {
    Take(30, 1, 1);
    const int wrong = Take(35, 1, 1);
    TFinishLog other(Wk.Daten());
    other.Reload();
    std::map<int, QString> shown;
    other.OnRowChanged = [&](const TLogRow& row) { shown[row.IdNr] = other.FehlerText(row); };
    Log.Assign(Seen(wrong), 1, 2);
    other.RefreshAndApplyPending();
    EXPECT_EQ(shown, (std::map<int, QString>{{1, ""}, {wrong, ""}}));
}

TEST_F(FinishLogRules, AWrongNumberDoesNotReplaceTheFinishOfACard) {
    Wk.Set("Teiln", 1, {{"Ziel1", 31 * Min}});
    Take(40, 1, 1);
    EXPECT_EQ(Times(), "31 - -");
    EXPECT_NE(Log.FehlerText(*Log.FindRow(1)), "");
    EXPECT_TRUE(Log.Assign(Seen(1), 3, 1));
    EXPECT_EQ(Times(), "31 - 40");
    EXPECT_EQ(Log.FehlerText(*Log.FindRow(1)), "");
}

TEST_F(FinishLogRules, ARowShowsThatTheCardsFinishCounts) {
    Take(30, 1, 1);
    Wk.Set("Teiln", 1, {{"Ziel1", 30 * Min + 300}});
    Log.Reload();
    EXPECT_EQ(Log.FehlerText(*Log.FindRow(1)), "Es gilt der Zielstempel auf dem Chip");

    // A row without a time also shows that the card's finish counts, unless the finish was typed.
    Punch(21, 60);
    Wk.Set("Teiln", 2, {{"Ziel1", 60 * Min}});
    Log.Reload();
    EXPECT_EQ(Log.FehlerText(*Log.FindRow(2)), "Es gilt der Zielstempel auf dem Chip");
    Wk.Set("Teiln", 2, {{"Ziel1", 60 * Min - 500}});
    Log.Reload();
    EXPECT_EQ(Log.FehlerText(*Log.FindRow(2)), "");
    // The runner punched again, and the card has the later punch.
    Wk.Set("Teiln", 2, {{"Ziel1", 60 * Min + 3000}});
    Log.Reload();
    EXPECT_EQ(Log.FehlerText(*Log.FindRow(2)), "Es gilt der Zielstempel auf dem Chip");
    Wk.Daten().ChipOptions.PunchZielzeit = false;
    EXPECT_EQ(Log.FehlerText(*Log.FindRow(1)), "");
}

TEST_F(FinishLogRules, ATimeAssignedByMistakeDoesNotRemoveNAng) {
    Wk.Set("Teiln", 3, {{"NCKen1", 1}, {"NCKen2", 1}, {"NCKen3", 1}});
    const int row = Take(30, 3, 1);
    EXPECT_EQ(Wk.Value("Teiln", 3, "NCKen1"), 0);
    TFinishLog(Wk.Daten()).Assign(Seen(row), 2, 1); // by another PC
    Log.Reload();
    EXPECT_EQ(Times(), "- 30 -");
    for (const char* leg : {"NCKen1", "NCKen2", "NCKen3"}) {
        EXPECT_EQ(Wk.Value("Teiln", 3, leg), 1) << leg;
    }
    Wk.Set("Teiln", 3, {{"NCKen1", 0}}); // he runs after all
    Log.Assign(Seen(row), 3, 1);
    Log.Assign(Seen(row), 2, 1);
    EXPECT_EQ(Wk.Value("Teiln", 3, "NCKen1"), 0);
}

// The previous runner gets another finish for a moment.
TEST_F(FinishLogRules, ATimeHiddenByNAngStaysHiddenWhenItsStartIsCorrected) {
    Take(30, 1, 1);
    Take(60, 1, 2);
    Wk.Set("Teiln", 1, {{"NCKen2", 1}});
    Log.UnassignOrDelete(Seen(Take(70, 1, 1)));
    EXPECT_EQ(Wk.Value("Teiln", 1, "NCKen2"), 1);
    EXPECT_EQ(Times("Ziel2"), "60 - -");
}

// The time was rejected only because the previous runner had a wrong one.
TEST_F(FinishLogRules, ATimeThatBecomesValidRemovesNAng) {
    const int wrong = Take(70, 1, 1);
    Wk.Set("Teiln", 1, {{"NCKen2", 1}});
    Take(60, 1, 2);
    EXPECT_EQ(Wk.Value("Teiln", 1, "NCKen2"), 1);
    Log.Assign(Seen(wrong), 2, 1);
    EXPECT_EQ(Times("Ziel2"), "60 - -");
    EXPECT_EQ(Wk.Value("Teiln", 1, "NCKen2"), 0);
}

TEST_F(FinishLogRules, PunchesAreMatchedToTimes) {
    for (const int minutes : {30, 31, 32}) Take(minutes);
    Punch(21, 30);
    Punch(99, 31);
    EXPECT_EQ(Rows(), "30 2/1 @30, 31 @31 !4, 32");
    Punch(21, 32); // punches again
    Punch(21, 40); // much later, without crossing the line
    EXPECT_EQ(Rows(), "30 2/1 @30, 31 @31 !4, 32, ~ 2/1 @40");
    EXPECT_EQ(Times(), "- 30 -");
    Take(41, 3, 1);
    Punch(31, 41);
    Punch(11, 42); // the unassigned time is before an assigned one
    EXPECT_EQ(Rows(), "30 2/1 @30, 31 @31 !4, 32, ~ 2/1 @40, 41 3/1 @41, ~ 1/1 @42");
    EXPECT_EQ(Times(), "~ 30 41");
}

// The light beam missed the runner, so his time was taken by hand. If this time is then given to
// another team, the runner gets a time computed from his punch.
TEST_F(FinishLogRules, ATypedTimeIsMatchedToTheWaitingPunch) {
    Punch(11, 30);
    const int idNr = Take(29, 1, 1);
    EXPECT_EQ(Rows(), "29 1/1 @30");
    Log.Assign(Seen(idNr), 2, 1);
    EXPECT_EQ(Rows(), "29 2/1, ~ 1/1 @30");
    EXPECT_EQ(Times(), "~ 29 -");
}

// Both runners have punched, and the time was assigned to the wrong one.
TEST_F(FinishLogRules, ATypedNumberTakesTheTimeFromAnotherPunch) {
    Take(20, 3, 1);
    const int idNr = Take(30);
    Punch(11, 30);
    Punch(21, 40);
    const QString given = "20 3/1, 30 1/1 @30, ~ 2/1 @40";
    EXPECT_EQ(Rows(), given);
    Log.Assign(Seen(idNr), 2, 1);
    EXPECT_EQ(Rows(), "20 3/1, 30 2/1 @40, ~ 1/1 @30");
    EXPECT_EQ(Times(), "~ 30 20");
    Log.Assign(Seen(idNr), 1, 1); // a typing error
    EXPECT_EQ(Rows(), given);
    EXPECT_EQ(Times(), "30 ~ 20");
}

// Two runners ducked below the beam, and overtook each other before punching.
TEST_F(FinishLogRules, TwoComputedTimesCanBeSwapped) {
    Take(20, 3, 1);
    Punch(11, 30);
    Punch(21, 31);
    const QVariant first = Wk.Value("Teiln", 1, "Ziel1"), second = Wk.Value("Teiln", 2, "Ziel1");
    EXPECT_LT(first.toInt(), second.toInt());
    EXPECT_TRUE(Log.SwapAssignments(Seen(2), Seen(3)));
    Take(32);
    EXPECT_EQ(Wk.Value("Teiln", 1, "Ziel1"), second);
    EXPECT_EQ(Wk.Value("Teiln", 2, "Ziel1"), first);
}

// The runners overtook each other between line and station.
TEST_F(FinishLogRules, ATypedNumberAlsoCorrectsTheOtherRunnersTime) {
    constexpr int minute = 179;
    const auto at = [&](double second) { return Moment(minute + second / 60); };
    const auto cross = [&](double second) {
        const int zeit = minute * Min + qRound(second * 100);
        return Log.AppendFinishLog({zeit, LogFlag::Device, -1, -1, at(second)}).IdNr;
    };
    const auto punch = [&](int team, double second) {
        const int zeit = (600 + minute) * Min + qRound(second * 100);
        Log.MergeChipPunch({10 * team + 2, 10, 0, zeit, false, at(second)});
    };
    cross(-40);
    punch(3, -34);
    const int first = cross(0);
    cross(1.5);
    punch(2, 5.5);
    punch(1, 7);
    EXPECT_EQ(Times("Ziel2"), "179:01 179 178:20");
    Log.Assign(Seen(first), 1, 2);
    EXPECT_EQ(Times("Ziel2"), "179 179:01 178:20");
}

// The runners with the cards 12, 22 and 32 finish close together. The program assumes that they
// came in this order, but the runner with card 32 was first.
TEST_F(FinishLogRules, ATypedNumberKeepsTheOrderOfTheOtherRunners) {
    constexpr int minute = 179;
    Take(30, 1, 1);
    Punch(32, 31); // only a test
    for (const int team : {2, 3}) Take(32, team, 1);
    const auto at = [&](double second) { return Moment(minute + second / 60); };
    for (const int second : {0, 2, 4}) {
        Log.AppendFinishLog({minute * Min + second * 100, LogFlag::Device, -1, -1, at(second)});
    }
    int second = 5;
    for (const int chipNr : {12, 22, 32}) {
        const int punch = (600 + minute) * Min + second * 100;
        Log.MergeChipPunch({chipNr, 10, 0, punch, false, at(second)});
        second += 2;
    }
    EXPECT_EQ(Times("Ziel2"), "179 179:02 179:04");
    Log.Assign(Seen(5), 3, 2);
    EXPECT_EQ(Times("Ziel2"), "179:02 179:04 179");
    Log.Assign(Seen(5), 1, 2); // a typing error
    EXPECT_EQ(Times("Ziel2"), "179 179:02 179:04");
}

// Another window has read the stored time, which had no number yet.
TEST_F(FinishLogRules, AStoredTimeGetsTheNumberThatWaitedForIt) {
    const int taken = Take(30);
    const auto appendTime = [&](int startNr) {
        Log.AppendFinishLog({.Zeit = 30 * Min,
                             .Flags = LogFlag::PCUhr,
                             .StartNr = startNr,
                             .LNr = 1,
                             .Lesezeit = Moment(30),
                             .MayBeStored = true});
        return Rows();
    };
    EXPECT_EQ(appendTime(2), "30 2/1");
    EXPECT_EQ(Times(), "- 30 -");
    EXPECT_EQ(appendTime(3), "30 2/1");
    Log.UnassignOrDelete(Seen(taken));
    EXPECT_EQ(appendTime(2), "30");
}

TEST_F(FinishLogRules, AnUnassignedTimeStaysUnassigned) {
    for (const int minutes : {30, 30}) Take(minutes);
    Punch(11, 30);
    const int spectators = Log.FindRow(1)->IsAssigned() ? 1 : 2;
    EXPECT_TRUE(Log.UnassignOrDelete(Seen(spectators)));
    EXPECT_EQ(Rows(), spectators == 1 ? "30, 30 1/1 @30" : "30 1/1 @30, 30");
    Log.Assign(Seen(spectators), 1, 1); // the time was his after all
    EXPECT_EQ(Rows(), spectators == 1 ? "30 1/1 @30, 30" : "30, 30 1/1 @30");
}

// The runner ducked below the beam, and has no time.
TEST_F(FinishLogRules, AnUnassignedTimeIsNotGivenToARunnerWithoutOne) {
    const auto at = [&](int second) { return Moment(30 + second / 60.); };
    const auto take = [&](int second) {
        return Log.AppendFinishLog({30 * Min + second * 100, LogFlag::Device, -1, -1, at(second)})
            .IdNr;
    };
    const auto punch = [&](int chipNr, int second) {
        Log.MergeChipPunch({chipNr, 10, 0, 630 * Min + second * 100, false, at(second)});
    };
    take(0);
    punch(11, 5);
    take(15);
    punch(21, 20);
    const int spectators = take(30);
    punch(31, 75);
    EXPECT_TRUE(Log.FindRow(spectators)->IsAssigned());
    EXPECT_TRUE(Log.UnassignOrDelete(Seen(spectators)));
    EXPECT_FALSE(Log.FindRow(spectators)->IsAssigned()) << Rows().toStdString();
}

TEST_F(FinishLogRules, TheReceiverIsInformedAboutChangedTimes) {
    std::vector<int> taken, again;
    Log.OnFinishLost = [&](int chipNr) { taken.push_back(chipNr); };
    Log.OnFinishGained = [&](int idNr) { again.push_back(idNr); };
    for (const int minutes : {30, 30}) Take(minutes);
    Punch(11, 30);
    ASSERT_EQ(again.size(), 1u);
    const int guessed = again[0], other = 3 - guessed;
    Log.Assign(Seen(guessed), 2, 1);
    EXPECT_EQ(taken, std::vector{11});
    EXPECT_EQ(again, (std::vector{guessed, other}));
    EXPECT_EQ(Times() + ", " + Times("Start2"), "30 30 -, 30 30 -");
}

// The program swaps the times even if the runners finished hours ago.
TEST_F(FinishLogRules, ATypedNumberSwapsTheTimesOfTwoRunners) {
    const auto at = [&](double second) { return Moment(30 + second / 60); };
    for (const int second : {0, 2}) {
        Log.AppendFinishLog({30 * Min + second * 100, LogFlag::Device, -1, -1, at(second)});
    }
    Log.MergeChipPunch({11, 10, 0, 630 * Min + 500, false, at(5)});
    Log.MergeChipPunch({21, 10, 0, 630 * Min + 700, false, at(7)});
    EXPECT_EQ(Times(), "30 30:02 -");
    Log.Assign(Seen(1), 2, 1);
    EXPECT_EQ(Times(), "30:02 30 -");
}

// The order of the other runners remains open.
TEST_F(FinishLogRules, ATypedNumberDecidesWhoOfAGroupWasFirst) {
    for (const int moment : {0, 40, 80}) {
        const QDateTime came = Moment(30 + moment / 6000.);
        Log.AppendFinishLog({30 * Min + moment, LogFlag::Device, -1, -1, came});
    }
    for (const int team : {1, 2, 3}) {
        const int punch = 500 + team * 60;
        const QDateTime came = Moment(30 + punch / 6000.);
        Log.MergeChipPunch({team * 10 + 1, 10, 0, 630 * Min + punch, false, came});
    }
    const auto order = [&] {
        QString teams;
        for (const auto& [idNr, row] : Log.Rows()) teams += QString::number(row.StartNr);
        return teams;
    };
    EXPECT_EQ(order(), "123");
    Log.Assign(Seen(1), 3, 1);
    EXPECT_EQ(order(), "312");
    Log.Assign(Seen(2), 2, 1);
    EXPECT_EQ(order(), "321");
    Log.Assign(Seen(1), 1, 1); // a typing error
    EXPECT_EQ(order(), "123");
}

// Finishes are also sent to another PC, the receiver PC. `other` is the log of a PC that has no
// connection to it.
TEST_F(FinishLogRules, ATimeAssignedByAnotherPCIsSentOnceByThePCWithAReceiver) {
    Punch(11, 30);
    TFinishLog other(Wk.Daten());
    other.Reload();
    const int idNr = other.AppendFinishLog({30 * Min, LogFlag::PCUhr, -1, -1, Moment(30)}).IdNr;
    std::vector<int> sent;
    Log.OnFinishGained = [&](int row) { sent.push_back(row); };
    Log.RefreshAndApplyPending();
    Log.RefreshAndApplyPending();
    EXPECT_EQ(sent, std::vector{idNr});
    EXPECT_EQ(Rows(), "30 1/1 @30");
}

TEST_F(FinishLogRules, TwoTimesOfTheSameMomentKeepTheirOrder) {
    for (const int minutes : {30, 30}) Take(minutes);
    for (const int chipNr : {21, 31}) Punch(chipNr, 30);
    EXPECT_EQ(Rows(), "30 2/1 @30, 30 3/1 @30");
}

TEST_F(FinishLogRules, ARunnerWhoTestedTheStationStillGetsHisTime) {
    Punch(11, 5);
    Take(30);
    Punch(11, 30);
    EXPECT_EQ(Rows(), "30 1/1 @30");
    EXPECT_EQ(Times(), "30 - -");
}

// The runner of leg 1 passes the finish during his run. The runner of leg 2 tests his card there,
// and starts in the mass restart.
TEST_F(FinishLogRules, ARunnerWhoPunchesDuringHisRunStillGetsHisTime) {
    for (int minutes : {30, 60}) {
        for (const int chipNr : {11, 22}) {
            Take(minutes);
            Punch(chipNr, minutes++);
        }
        if (minutes < 60) Wk.Set("Kat", 1, {{"NotStartZ12", 40 * Min}});
    }
    EXPECT_EQ(Times() + ", " + Times("Ziel2"), "60 - -, - 61 -");
    EXPECT_EQ(Log.FehlerText(*Log.FindRow(1)), "*** Mehrere Zeiten, es gilt das \"Ziel\"");
    Take(70);
    Punch(21, 70);
    EXPECT_EQ(Times() + ", " + Times("Ziel2"), "60 70 -, - 61 -");
}

// The beam fails unnoticed.
TEST_F(FinishLogRules, WithoutNewTimesEachPunchGetsAComputedTime) {
    for (const int minutes : {10, 11}) {
        Take(minutes);
        Punch(100 + minutes, minutes);
    }
    const int runners = int(TPunchMatcher::MaxRows) + 5;
    for (int runner = 0; runner < runners; ++runner) Punch(200 + runner, 20 + runner);
    for (const auto& [idNr, row] : Log.Rows()) EXPECT_TRUE(row.HasZeit()) << row.ChipNr;
}

// The timing was closed for a moment while a runner finished and punched. His card is read later.
TEST_F(FinishLogRules, ARunnerMissedByTheTimingGetsHisTimeFromHisCard) {
    const auto seconds = [](double minutes) { return qRound(minutes * Min); };
    const auto comesIn = [&](int chipNr, double minutes) {
        Log.AppendFinishLog({seconds(minutes), LogFlag::Device, -1, -1, Moment(minutes)});
        if (chipNr == 0) return;
        Log.MergeChipPunch(
            {chipNr, 10, 0, 600 * Min + seconds(minutes + .1), false, Moment(minutes + .1)});
    };
    const auto read = [&](int chipNr, double punched) {
        TFinishLog::AssignTimeByCardPunch({chipNr, 0, 0, 600 * Min + seconds(punched)});
        Log.RefreshAndApplyPending();
    };
    read(11, 20.1); // no times are taken yet
    EXPECT_EQ(Rows(), "");
    for (int i = 0; i < 5; ++i) comesIn(100 + i, 20 + i);
    comesIn(11, 30);
    comesIn(0, 30.5); // a spectator
    comesIn(31, 32);
    for (int i = 0; i < int(TPunchMatcher::MaxRows); ++i) comesIn(200 + i, 40 + i / 2.0);
    EXPECT_EQ(Times(), "30 - 32");
    read(21, 31.1);
    EXPECT_EQ(Times(), "30 ~ 32");
    EXPECT_NEAR(Wk.Value("Teiln", 2, "Ziel1").toInt(), 31 * Min, 3 * Zeit::Sekunde);
    const TLogRow guess = Log.Rows().rbegin()->second;
    EXPECT_EQ(Log.FehlerText(guess), "*** Nur vermutet: ist es seine Zeit?");
    read(21, 31.1); // reads the card again
    EXPECT_EQ(Log.Rows().rbegin()->second, guess);
    read(33, 10); // before the first time was taken
    EXPECT_EQ(Wk.Value("Teiln", 3, "Ziel3"), 10 * Min);
}

// The light beam missed the runner, so he has a time computed from his punch. After his card was
// read, this time is given to another bib number.
TEST_F(FinishLogRules, ARunnerWhoseComputedTimeWasReassignedGetsAnother) {
    Take(20);
    Punch(31, 20);
    Punch(21, 30);
    Take(40);
    Punch(32, 40);
    ASSERT_EQ(Rows(), "20 3/1 @20, ~ 2/1 @30, 40 3/2 @40");
    Wk.Add("Chip",
           {{"IdNr", 4}, {"TbNr", 1}, {"ChipNr", 21}, {"ChipCnt", 1}, {"ChipZiel", 630 * Min}});
    Log.Reload();
    Log.Assign(std::next(Log.Rows().begin())->second, 1, 1);
    EXPECT_EQ(Rows(), "20 3/1 @20, 29:59 1/1, 40 3/2 @40, ~ 2/1 @30");
    EXPECT_EQ(Times(), "29:59 ~ 20");
}

// Card 12 belongs to the runner of leg 2, who is still out.
TEST_F(FinishLogRules, APunchBeforeTheStartIsNotAFinish) {
    TQVWKDaten& wk = Wk.Daten();
    wk.NzDatum = Begin.date().startOfDay();
    wk.NullZeit = Begin.time().msecsSinceStartOfDay() / 10;
    wk.WriteWKCfg(0);
    const auto take = [&](int second, int team = -1) {
        const int zeit = (second * Zeit::Sekunde + Zeit::Tag) % Zeit::Tag;
        Log.AppendFinishLog({zeit, LogFlag::PCUhr, team, team > 0 ? 1 : -1, Begin.addSecs(second)});
    };
    const auto at = [&](int second) { return wk.NullZeit + second * Zeit::Sekunde; };
    const auto punch = [&](int chipNr, int second) {
        Log.MergeChipPunch({chipNr, 10, 0, at(second), false, Begin.addSecs(second)});
    };
    take(-192);     // a test of the space bar
    punch(12, 170); // a test of the station
    take(186, 1);
    punch(12, 192); // the runner of leg 1 has run with this card
    take(210, 2);
    punch(21, 216);
    TFinishLog::AssignTimeByCardPunch({12, 0, 0, at(192)});
    Log.RefreshAndApplyPending();
    EXPECT_EQ(Times() + ", " + Times("Ziel2"), "3:06 3:30 -, - - -");
}

// The official takes a time with the space bar, and then types its bib number. So a card that is
// read in between must not get this time.
TEST_F(FinishLogRules, ACardGetsNoTimeIfAllTimesAreTakenByHand) {
    Log.AppendFinishLog({20 * Min, LogFlag::PCUhr, -1, -1, Moment(20)});
    TFinishLog::AssignTimeByCardPunch({11, 0, 0, 620 * Min});
    Log.RefreshAndApplyPending();
    ASSERT_EQ(Log.Rows().size(), 1);
    EXPECT_FALSE(Log.Rows().begin()->second.IsAssigned());
}

// Runners may punch in another order than they crossed the line.
TEST_F(FinishLogRules, ACloseFinishIsMarkedUntilAnOfficialConfirmsTheOrder) {
    const auto text = [&](int idNr) { return Log.FehlerText(*Log.FindRow(idNr)); };
    const auto finish = [&](int team, int leg, int zeit) {
        const int start = leg > 1 ? zeit - 30 * Min : 0;
        Wk.Set("Teiln", team,
               {{QString("Start%1").arg(leg), CutZeit(start, SSMMSS)},
                {QString("Ziel%1").arg(leg), CutZeit(zeit, SSMMSS)}});
        Wk.Add("FinishLog", {{"ZTyp", 9},
                             {"StartNr", team},
                             {"LNr", leg},
                             {"Zeit", zeit},
                             {"FCode", 0},
                             {"ChipCnt", LogFlag::Device | LogFlag::Merged},
                             {"ChipLesezeit", Moment(150)}});
    };
    for (const int leg : {3, 2, 1}) {
        finish(1, leg, leg * 30 * Min + 80);
        finish(2, leg, leg * 30 * Min + 110);
        finish(3, leg, leg * 30 * Min + 190); // in the same second
    }
    const auto judge = [&](int ncKen) {
        Wk.Set("Teiln", 2, {{"NCKen1", ncKen}});
        Log.Reload();
    };
    judge(Wertung::Fehlstempel);
    EXPECT_EQ(text(2), "");
    EXPECT_EQ(text(1), "*** Fast gleichzeitig mit 3: wer war vorn?");
    judge(Wertung::OK);
    EXPECT_EQ(text(1), "*** Fast gleichzeitig mit 2: wer war vorn?");
    for (const int other : {2, 3, 4, 5, 7, 8}) EXPECT_EQ(text(other), "") << other;
    Log.Assign(Seen(2), 2, 3);
    EXPECT_EQ(text(2), "");
    EXPECT_EQ(text(1), "*** Fast gleichzeitig mit 3: wer war vorn?");
}

// The time may belong to another runner, or a runner who gave up has walked back.
TEST_F(FinishLogRules, AFinishThatDoesNotFitTheCardsLastControlIsMarked) {
    Wk.Add(
        "Chip",
        {{"IdNr", 1}, {"TbNr", 1}, {"ChipCnt", 1}, {"ChipNr", 11}, {"ChipLastPosten", 660 * Min}});
    Log.Reload();
    const auto text = [&](int minutes) {
        return Log.FehlerText(*Log.FindRow(Take(minutes, 1, 1)));
    };
    const QString asked = "*** Passt nicht zum letzten Posten";
    EXPECT_EQ(text(59), asked);
    EXPECT_EQ(text(61), "");
    EXPECT_EQ(text(80), asked);
    Wk.Set("Teiln", 1, {{"NCKen1", Wertung::Aufgegeben}});
    Log.Reload();
    EXPECT_EQ(Log.FehlerText(Log.Rows().rbegin()->second), "");
}

// The program gives a runner one of two times. Then people delete it, or enter that he didn't
// start. Later punches make the first time more probable for him, but he must not get it.
TEST_F(FinishLogRules, DecisionsOfPeopleAreNotReplacedByAMoreProbableGuess) {
    for (const bool isAbsent : {true, false}) {
        const int minute = isAbsent ? 100 : 179;
        const auto at = [&](double second) { return Moment(minute + second / 60); };
        const auto punch = [&](int chipNr, int second) {
            const int clock = (600 + minute) * Min + second * 100;
            Log.MergeChipPunch({chipNr, 10, 0, clock, false, at(second)});
        };
        const int chipNr = isAbsent ? 11 : 31, team = isAbsent ? 1 : 3;
        for (const int second : {0, 2}) {
            Log.AppendFinishLog({minute * Min + second * 100, LogFlag::Device, -1, -1, at(second)});
        }
        punch(chipNr, 6);
        EXPECT_LT(Wk.Value("Teiln", team, "Ziel1").toInt(), Zeit::Keine);
        isAbsent ? Wk.Set("Teiln", team, {{"NCKen1", 1}, {"Start2", Zeit::Keine}})
                 : Wk.Set("Teiln", team, {{"Ziel1", Zeit::Keine}, {"Start2", Zeit::Keine}});
        punch(99, 5);
        punch(98, 8);
        EXPECT_EQ(Wk.Value("Teiln", team, "NCKen1"), isAbsent);
        EXPECT_EQ(Wk.Value("Teiln", team, "Start2"), Zeit::Keine);
    }
}

TEST_F(FinishLogRules, NobodyFinishesBeforeTheClasssStart) {
    Wk.Set("Kat", 1, {{"StartZ1", 20 * Min}});
    Take(10);
    Punch(12, 10); // runner of leg 2
    EXPECT_EQ(Rows(), "10 1/2 @10 !2");
    EXPECT_EQ(Times("Ziel2") + ", " + Times("Start3"), "- - -, - - -");

    Take(60);
    Punch(12, 60);
    EXPECT_EQ(Times("Ziel2"), "60 - -");
}

TEST_F(FinishLogRules, YesterdaysTestsAreNotAssigned) {
    const QDateTime yesterday = QDateTime::currentDateTime().addDays(-1);
    for (const int minutes : {28, 29})
        Log.AppendFinishLog({minutes * Min, LogFlag::Typed, -1, -1, yesterday});
    Log.AppendFinishLog({31 * Min, LogFlag::Typed, 3, 1, yesterday});
    Wk.Set("Teiln", 3, {{"Ziel1", Zeit::Keine}});
    for (const int minutes : {30, 31}) {
        Take(minutes);
        Punch(minutes == 30 ? 21 : 31, minutes);
    }
    EXPECT_EQ(Rows(), "28, 29, 31 3/1, 30 2/1 @30, 31 3/1 @31");
    EXPECT_EQ(Times(), "- 30 31");
    EXPECT_TRUE(Log.FehlerText(*Log.FindRow(1)).contains(yesterday.toString("HH:mm:ss")));
    EXPECT_EQ(Log.FehlerText(*Log.FindRow(4)), "");
}

// The space bar is pressed on another PC, whose clock is 20 seconds fast. The beam misses runner
// 31.
TEST_F(FinishLogRules, IfTwoDevicesTakeTimesPunchesAreMatchedToOne) {
    const auto take = [&](double second, int ahead, int flags) {
        const int zeit = 30 * Min + qRound(second * 100) + ahead * Zeit::Sekunde;
        Log.AppendFinishLog({zeit, flags, -1, -1, Moment((second + ahead) / 60)});
    };
    for (const auto& [second, chipNr] : {std::pair(0, 11), {8, 21}, {16, 31}, {24, 12}}) {
        if (chipNr != 31) take(second, 0, LogFlag::Device);
        take(second + 0.3, 20, LogFlag::PCUhr);
        const int punch = 630 * Min + (second + 5) * Zeit::Sekunde;
        Log.MergeChipPunch({chipNr, 10, 0, punch, false, Moment((second + 5) / 60.0)});
    }
    EXPECT_EQ(Times() + ", " + Times("Ziel2"), "30 30:08 ~, 30:24 - -");
}

TEST_F(FinishLogRules, WhileTheBeamFailsTimesAreTakenWithTheSpaceBar) {
    int minute = 30;
    for (const int chipNr : {11, 21, 31, 12, 22, 32, 13, 23, 33}) {
        const int source = minute / 3 == 11 ? LogFlag::PCUhr : LogFlag::Device;
        Log.AppendFinishLog({minute * Min, source, -1, -1, Moment(minute)});
        Punch(chipNr, minute++);
    }
    EXPECT_EQ(Times(), "30 31 32");
    EXPECT_EQ(Times("Ziel2"), "33 34 35");
    EXPECT_EQ(Times("Ziel3"), "36 37 38");
}

TEST_F(FinishLogRules, TheClocksOfTimesAndPunchesMayDifferByHours) {
    const auto pair = [&](int minutes, int chipNr, int ahead) {
        Take(minutes);
        Log.MergeChipPunch({chipNr, 10, 0, (600 + minutes + ahead) * Min, false, Moment(minutes)});
    };
    pair(30, 11, 60);
    pair(31, 21, 60);
    Take(40);
    pair(50, 31, 60);
    EXPECT_EQ(Rows(), "30 1/1 @90, 31 2/1 @91, 40, 50 3/1 @110");
    pair(60, 12, 0); // the clock was set
    EXPECT_EQ(Times("Ziel2"), "60 - -");
}

TEST_F(FinishLogRules, TheClockDifferenceIsComputedFromTheDevicesLastTimes) {
    int minutes = 30;
    const auto take = [&](double lateSeconds) {
        const QDateTime came = Moment(minutes + lateSeconds / 60);
        Log.AppendFinishLog({minutes++ * Min, LogFlag::Device, 1, 1, came});
        return Log.PCClockAhead();
    };
    const int alike = take(0);
    const auto ahead = [&](double lateSeconds) {
        return std::lround((take(lateSeconds) - alike) / double(Zeit::Sekunde));
    };
    for (const double late : {0.4, 40., 0.3, 25., 0.1}) EXPECT_EQ(ahead(late), 0);
    EXPECT_EQ(ahead(-90), -90); // another device, as times can't arrive before they are taken
    for (const double late : {0.2, 0.4}) EXPECT_EQ(ahead(late), -90);
    EXPECT_EQ(ahead(0.3), 0); // the device's clock was set
    for (const double late : {60.2, 60.4}) EXPECT_EQ(ahead(late), 0);
    EXPECT_EQ(ahead(60.3), 60);
    for (const double late : {-1.8, -2.}) EXPECT_EQ(ahead(late), -2);
}

TEST_F(FinishLogRules, ATypedNumberWaitsForThePunchOfTheSameRun) {
    Punch(11, -20);
    const int mistyped = Take(30, 1, 1);
    Punch(21, 30);
    Take(39);
    Punch(11, 39);
    EXPECT_EQ(Rows(), "30 1/1 @39, ~ 2/1 @30, 39");
    EXPECT_FALSE(Log.FehlerText(Seen(mistyped)).isEmpty());
    Punch(11, 80); // punches again
    EXPECT_EQ(Rows(), "30 1/1 @39, ~ 2/1 @30, 39");
}

TEST_F(FinishLogRules, ATypedNumberAlsoWaitsIfTheStationIsAnHourFast) {
    const auto punch = [&](int minutes) {
        Log.MergeChipPunch({11, 10, 0, (660 + minutes) * Min, false, Moment(minutes)});
    };
    punch(-20);
    Take(30, 1, 1);
    punch(30);
    EXPECT_EQ(Rows(), "30 1/1 @90");
}

// Runner 2 finished, but number 1 was typed for his time. So he gets a time computed from his
// punch. Runner 1 finishes later.
TEST_F(FinishLogRules, AMistypedNumberIsMarkedWhenItsRunnerFinishes) {
    const auto texts = [&] {
        QStringList marked;
        for (const auto& [idNr, row] : Log.Rows()) {
            if (!Log.FehlerText(row).isEmpty()) marked += QString::number(idNr);
        }
        return marked.join(' ');
    };
    const int mistyped = Take(30, 1, 1);
    Punch(21, 30);
    Take(39);
    Punch(11, 39);
    EXPECT_EQ(Rows(), "30 1/1 @39, ~ 2/1 @30, 39");
    EXPECT_EQ(texts(), "1 2");
    Log.Assign(Seen(mistyped), 2, 1);
    EXPECT_EQ(Rows(), "30 2/1 @30, 39 1/1 @39");
    EXPECT_EQ(Times(), "39 30 -");
    EXPECT_EQ(texts(), "");

    // A runner who was only sent back to punch keeps his time when an official confirms it.
    const int sentBack = Take(50, 3, 1);
    Take(54);
    Punch(31, 54);
    EXPECT_EQ(texts(), QString::number(sentBack));
    Log.Assign(Seen(sentBack), 3, 1);
    EXPECT_EQ(texts(), "");
    EXPECT_EQ(Times(), "39 30 50");
}

TEST_F(FinishLogRules, APunchIsAssignedWhenTheCardNumberIsCorrected) {
    const auto correct = [&](int runner, int chipNr) {
        Wk.Set("TeilnSt", runner, {{"ChipNr", chipNr}});
        Log.RefreshAndApplyPending();
    };
    Take(30);
    Punch(99, 30);
    Punch(98, 31);
    Take(40, 2, 1);
    Log.RefreshAndApplyPending();
    EXPECT_EQ(Rows(), "30 @30 !4, ~ @31 !4, 40 2/1");
    correct(1, 99);
    EXPECT_EQ(Rows(), "30 1/1 @30, ~ @31 !4, 40 2/1");
    correct(4, 98); // he has a finish
    EXPECT_EQ(Rows(), "30 1/1 @30, ~ 2/1 @31, 40 2/1");
    EXPECT_EQ(Times(), "30 40 -");

    // Runner 7 gets the rented card 97. Another runner finished with it before the class started.
    Wk.Set("Kat", 1, {{"StartZ1", 60 * Min}});
    Take(50);
    Punch(97, 50);
    correct(7, 97);
    EXPECT_EQ(Times(), "30 40 -");
}

TEST_F(FinishLogRules, AnUnknownPunchIsMatchedToTheTypedTimeWhenItsRunnerIsKnown) {
    const int typed = Take(30, 1, 1);
    Punch(99, 30);
    EXPECT_EQ(Rows(), "30 1/1, ~ @30 !4");
    Wk.Set("TeilnSt", 1, {{"ChipNr", 99}});
    Log.RefreshAndApplyPending();
    EXPECT_EQ(Rows(), "30 1/1 @30");
    EXPECT_EQ(Log.FehlerText(Seen(typed)), "");
    Punch(99, 31); // punches again
    EXPECT_EQ(Rows(), "30 1/1 @30");
    EXPECT_EQ(Times(), "30 - -");
}

TEST_F(FinishLogRules, TimesMoveWithTheRunsOfRunnersWhoSwappedCards) {
    const auto give = [&](int runner, int chipNr, int minutes) {
        Wk.Set("TeilnSt", runner, {{"ChipNr", chipNr > 0 ? QVariant(chipNr) : QVariant()}});
        if (minutes > 0) {
            const int ziel = 10 * Zeit::Stunde + minutes * Min;
            Wk.Add("Chip", {{"IdNr", runner},
                            {"TbNr", 1},
                            {"ChipNr", chipNr},
                            {"ChipCnt", 1},
                            {"ChipZiel", ziel}});
        }
        Log.RefreshAndApplyPending();
    };
    Take(30);
    Punch(11, 30);
    Take(40);
    Punch(21, 40);
    give(1, 0, 0);
    give(7, 11, 0); // the next runner only rents the card
    EXPECT_EQ(Times(), "30 40 -");
    give(7, 31, 0);
    give(4, 11, 30);
    give(1, 21, 40);
    EXPECT_EQ(Rows(), "30 2/1 @30, 40 1/1 @40");
    EXPECT_EQ(Times(), "40 30 -");
}

// The card and its run are given to the runner of team 2, who has no finish time yet.
TEST_F(FinishLogRules, ATimeMovesWithAReassignedRunWithoutADuplicate) {
    Take(30);
    Punch(11, 30);
    Wk.Set("TeilnSt", 1, {{"ChipNr", QVariant()}});
    Wk.Set("TeilnSt", 4, {{"ChipNr", 11}});
    Wk.Add("Chip",
           {{"IdNr", 4}, {"TbNr", 1}, {"ChipNr", 11}, {"ChipCnt", 1}, {"ChipZiel", 630 * Min}});
    TFinishLog::AssignTimeByCardPunch({11, 0, 0, 630 * Min});
    TFinishLog::UpdateAfterStartOrCardChanges();
    Log.Reload();
    EXPECT_EQ(Rows(), "30 2/1 @30");
    EXPECT_EQ(Times(), "- 30 -");
}

// Card 11 is also entered for team 2 by mistake.
TEST_F(FinishLogRules, ACardOfTwoRunnersWhoAreOutIsMarkedAndUnassigned) {
    Wk.Set("TeilnSt", 4, {{"ChipNr", 11}});
    for (const int minutes : {30, 40}) Take(minutes);
    Punch(11, 30);
    Punch(11, 30); // punches again
    EXPECT_EQ(Rows(), "30 @30 !4, 40");
    EXPECT_EQ(Log.FehlerText(*Log.FindRow(1)), "*** Doppelte Chipnummer: 1, 2");

    // The other runner finishes after the first one has got his number.
    Log.Assign(Seen(1), 2, 1);
    Punch(11, 40);
    EXPECT_EQ(Rows(), "30 2/1 @30, 40 1/1 @40");

    Wk.Set("TeilnSt", 7, {{"ChipNr", 12}}); // runner of leg 2 of team 1
    Take(70);
    Punch(12, 70);
    EXPECT_EQ(Rows(), "30 2/1 @30, 40 1/1 @40, 70 @70 !4");
    Wk.Set("TeilnSt", 7, {{"ChipNr", 31}});
    Log.RefreshAndApplyPending();
    EXPECT_EQ(Times("Ziel2"), "70 - -");
}

TEST_F(FinishLogRules, ADoubtfulHandoverIsClearedWhenThePreviousRunnerGetsHisTime) {
    const int row = Take(60, 1, 2);
    EXPECT_TRUE(Log.FehlerText(*Log.FindRow(row)).contains("Vorlaeufer hat keine"));
    Log.RefreshAndApplyPending();
    int count = 0;
    Log.OnRowChanged = [&](const TLogRow&) { ++count; };
    Wk.Set("Teiln", 1, {{"Ziel1", 30 * Min}, {"Start2", 30 * Min}}); // from his card
    const auto isTold = [&](int news) {
        Log.RefreshAndApplyPending();
        return count == news;
    };
    EXPECT_TRUE(Eventually([&] { return isTold(1); }));
    EXPECT_EQ(Log.FehlerText(*Log.FindRow(row)), "");
    Wk.Set("Teiln", 1, {{"Ziel2", 61 * Min}}); // the finish of his own card counts
    EXPECT_TRUE(Eventually([&] { return isTold(2); }));
    EXPECT_EQ(Log.LegFinish(*Log.FindRow(row)), 61 * Min);
}

TEST_F(FinishLogRules, ARunnerWaitingForHisHandoverHasNotFinished) {
    std::vector<int> taken;
    Log.OnFinishLost = [&](int chipNr) { taken.push_back(chipNr); };
    Take(20);
    Punch(13, 20); // he walks across the line
    Take(30, 1, 1);
    Take(60, 1, 2);
    EXPECT_EQ(Rows(), "20 1/3 @20 !2, 30 1/1, 60 1/2");
    EXPECT_EQ(Times("Ziel3"), "- - -");
    EXPECT_EQ(taken, std::vector{13});
    Take(90);
    Punch(13, 90);
    EXPECT_EQ(Times("Ziel3"), "90 - -");

    // The handover was mistyped and is corrected.
    const int late = Take(95, 1, 2);
    EXPECT_EQ(Times("Ziel3"), "- - -");
    Log.UnassignOrDelete(Seen(late));
    EXPECT_EQ(Times("Ziel2") + ", " + Times("Ziel3"), "60 - -, 90 - -");
}

TEST_F(FinishLogRules, ATimeCountsOnceAnotherPCCorrectsAHandoverThatWasTooLate) {
    const auto setHandover = [&](int minutes) {
        Wk.Set("Teiln", 1, {{"Ziel1", minutes * Min}, {"Start2", minutes * Min}});
    };
    setHandover(61); // a typing error for 31
    Log.Reload();
    Take(60, 1, 2);
    EXPECT_EQ(Rows(), "60 1/2 !2");
    setHandover(31);
    EXPECT_TRUE(Eventually([&] {
        Log.RefreshAndApplyPending();
        return Times("Ziel2") == "60 - -";
    }));
}

// The runner of leg 2 crossed the line while he waited for his handover. While the handover is
// corrected, it has no time for a moment.
TEST_F(FinishLogRules, ATimeBeforeTheHandoverNeverCountsWhileTheHandoverChanges) {
    const auto setHandover = [&](int zeit) {
        Wk.Set("Teiln", 1, {{"Ziel1", zeit}, {"Start2", zeit}});
        for (int i = 0; i < 5; ++i) {
            Log.RefreshAndApplyPending();
            QThread::msleep(200);
        }
    };
    setHandover(31 * Min);
    Log.Reload();
    Take(25, 1, 2);
    for (const int zeit : {int(Zeit::Keine), 32 * Min}) {
        setHandover(zeit);
        EXPECT_EQ(Rows() + ", " + Times("Ziel2"), "25 1/2 !2, - - -");
    }
}

TEST_F(FinishLogRules, PunchesOfACardUsedOnTwoLegsAreAssignedToTheirLegs) {
    Wk.Set("TeilnSt", 3, {{"ChipNr", 11}});
    Take(30);
    Punch(11, 30);
    Take(60, 1, 2);
    Take(90);
    Punch(11, 90);
    Punch(11, 91);
    EXPECT_EQ(Rows(), "30 1/1 @30, 60 1/2, 90 1/3 @90");
    EXPECT_EQ(Times("Ziel3"), "90 - -");
}

TEST_F(FinishLogRules, AFinishedRunnerWhoPunchesAgainKeepsHisTime) {
    const auto read = [&](int runner, int minutes) {
        Wk.Add("Chip", {{"IdNr", runner},
                        {"TbNr", 1},
                        {"ChipNr", runner == 1 ? 11 : 21},
                        {"ChipCnt", 1},
                        {"ChipLesezeit", TRaceDay(Wk.Daten()).MomentAt(minutes * Min)}});
    };
    Take(30);
    Punch(11, 30);
    Take(31, 2, 1); // he forgot to punch
    Punch(11, 36);  // could be a punch during his run
    read(1, 37);
    read(4, 37);
    for (const int chipNr : {11, 21}) {
        Take(chipNr + 29);
        Punch(chipNr, chipNr + 29);
    }
    EXPECT_EQ(Times(), "30 31 -");
    EXPECT_EQ(Rows(), "30 1/1 @30, 31 2/1, ~ 1/1 @36, 40, - 1/1 @40, 50, - 2/1 @50");
}

TEST_F(FinishLogRules, ARunnerWhoGoesBackForAControlGetsALaterFinish) {
    for (const int runner : {1, 4}) {
        const int chipNr = runner == 1 ? 11 : 21;
        const bool isTyped = runner == 4;
        Take(30 + runner, isTyped ? 2 : -1, isTyped ? 1 : -1);
        Punch(chipNr, 30 + runner);
        Wk.Add("Chip", {{"IdNr", runner},
                        {"TbNr", 1},
                        {"ChipNr", chipNr},
                        {"ChipCnt", 1},
                        {"ChipLesezeit", TRaceDay(Wk.Daten()).MomentAt((31 + runner) * Min)}});
        Wk.Set("Teiln", isTyped ? 2 : 1, {{"NCKen1", Wertung::Fehlstempel}});
        Take(32 + runner);
        for (int i = 0; i < 2; ++i) Punch(chipNr, 32 + runner);
    }
    EXPECT_EQ(Rows(), "31 1/1 @31, 33 1/1 @33, 34 2/1 @34, 36 2/1 @36");
    EXPECT_EQ(Times(), "33 36 -");
}

// Card 11 belongs to the runners of legs 1 and 3 of team 1, card 99 to nobody. The light beam takes
// no times, so all rows come from punches.
TEST_F(FinishLogRules, EachRunWithTheSameCardHasItsRow) {
    Wk.Set("TeilnSt", 3, {{"ChipNr", 11}});
    for (const int chipNr : {11, 99}) {
        for (const int minutes : {30, 31, 90}) Punch(chipNr, minutes);
    }
    EXPECT_EQ(Rows(), "- 1/1 @30, - 1/3 @90, - @30 !4, - @90 !4");
}

// The runners of legs 1 and 3 share card 11. The light beam takes only the time of leg 3. Legs 1
// and 2 already have finish times from elsewhere.
TEST_F(FinishLogRules, ASharedCardsPunchGoesToTheRunnerWithoutAFinish) {
    Wk.Set("TeilnSt", 3, {{"ChipNr", 11}});
    Wk.Set("Teiln", 1, {{"Ziel1", 30 * Min}, {"Ziel2", 60 * Min}});
    Take(90);
    Punch(11, 90);
    EXPECT_EQ(Rows(), "90 1/3 @90");
    EXPECT_EQ(Times(), "30 - -");
    EXPECT_EQ(Times("Ziel3"), "90 - -");
}

// The runners of team 1 also run for another class in the afternoon. Team 2 didn't start.
TEST_F(FinishLogRules, AnAfternoonPunchGoesToTheRunnerOfTheAfternoonClass) {
    AddRace(Wk, "M AnzL=1 StartZ1=180\nD - StartNr=4\nE - StartNr=5");
    for (const auto& [name, chipNr] : {std::pair("D1", 11), std::pair("E1", 21)}) {
        Wk.Set("TeilnSt", Wk.Find("TeilnSt", "Name", name), {{"ChipNr", chipNr}});
    }
    Wk.Set("Teiln", 1, {{"Ziel1", 30 * Min}});
    for (const int minutes : {220, 225}) {
        Take(minutes);
        Punch(minutes == 220 ? 11 : 21, minutes);
    }
    EXPECT_EQ(Rows(), "220 4/1 @220, 225 5/1 @225");
    EXPECT_EQ(Times(), "30 - -");
}

// The finish station's clock is three hours fast. By this clock, the punch would be from runner D1,
// whose class starts three hours later.
TEST_F(FinishLogRules, ACardUsedTwiceIsAssignedByTheClockThatTakesTheTimes) {
    AddRace(Wk, "M AnzL=1 StartZ1=180\nD - StartNr=4");
    Wk.Set("TeilnSt", Wk.Find("TeilnSt", "Name", "D1"), {{"ChipNr", 11}});
    Take(30);
    Log.MergeChipPunch({11, 10, 0, (600 + 30 + 180) * Min, false, Moment(30)});
    EXPECT_EQ(Times(), "30 - -");
}

// The receiver PC gets only the card number, and deletes the finish of the first runner with this
// card.
TEST_F(FinishLogRules, ALostFinishIsReportedOnlyForTheFirstRunnerOfASharedCard) {
    AddRace(Wk, "M AnzL=1 StartZ1=180\nD - StartNr=4");
    Wk.Set("TeilnSt", Wk.Find("TeilnSt", "Name", "D1"), {{"ChipNr", 12}});
    std::vector<int> taken;
    Log.OnFinishLost = [&](int chipNr) { taken.push_back(chipNr); };
    Log.UnassignOrDelete(Seen(Take(60, 1, 2)));
    EXPECT_EQ(taken, std::vector<int>());
    Log.UnassignOrDelete(Seen(Take(200, 4, 1)));
    EXPECT_EQ(taken, std::vector{12});
}

TEST_F(FinishLogRules, DazetagIsFoundByItsOwnNumber) {
    Wk.Set("TeilnSt", 1, {{"Num2", 777}});
    Take(30);
    Take(31);
    Punch(777, 30, true);
    EXPECT_EQ(Rows(), "30 1/1 @30, 31");
}

TEST_F(FinishLogRules, ATimeOnALegWithExtraRunnersCountsOnceARunnerIsSelected) {
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    const int huber =
        Wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", 101}, {"Xtra", true}, {"Name", "Huber"}});
    for (const int minutes : {30, 31}) Take(minutes, 1, 1);
    Take(32, 2, 1);
    EXPECT_EQ(Rows(), "30 1/100 !6, 31 1/100 !6, 32 2/100 !6");
    EXPECT_EQ(Times(), "- - -");

    const auto candidates = Log.EnsureXtraLNrOfRunners(1, 1);
    ASSERT_EQ(candidates.size(), 2u);
    EXPECT_EQ(candidates[0].Name, "A1");
    Log.Assign(Seen(1), 1, candidates[1].LNr, true);
    EXPECT_EQ(Times(), "30 - -"); // he has the best result
    Log.Assign(Seen(2), 1, candidates[0].LNr, true);
    Log.Assign(Seen(3), 2, 1, true);
    EXPECT_EQ(Times(), "30 32 -");
    EXPECT_EQ(Wk.Value("TeilnSt", huber, "Ziel"), 30 * Min);

    Log.SwapAssignments(Seen(2), Seen(3));
    EXPECT_EQ(Rows(), "30 1/101, 31 2/101, 32 1/102");
    EXPECT_EQ(Times(), "30 31 -");
    Log.UnassignOrDelete(Seen(1)); // A1 counts again
    EXPECT_EQ(Times(), "32 31 -");
    EXPECT_EQ(Wk.Value("TeilnSt", 1, "Name"), "A1");
}

TEST_F(FinishLogRules, OnALegWithExtraRunnersTheCardIdentifiesTheRunner) {
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    Wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", 101}, {"Xtra", true}, {"ChipNr", 15}});
    for (const auto& [minutes, chipNr] : {std::pair(30, 11), {32, 15}, {34, 21}}) {
        Take(minutes);
        Punch(chipNr, minutes);
    }
    EXPECT_EQ(Rows(), "30 1/102 @30, 32 1/101 @32, 34 2/101 @34");
    EXPECT_EQ(Times(), "30 34 -");

    // Even if the bib number was typed, the card shows which runner of the team it was.
    Wk.Add("TeilnSt", {{"StIdNr", 3}, {"LNr", 101}, {"Xtra", true}, {"ChipNr", 35}});
    for (const int minutes : {36, 37}) Take(minutes, 3, 1);
    for (const auto& [minutes, chipNr] : {std::pair(37, 31), {36, 35}}) Punch(chipNr, minutes);
    EXPECT_EQ(Rows(), "30 1/102 @30, 32 1/101 @32, 34 2/101 @34, 36 3/101 @36, 37 3/102 @37");
    EXPECT_EQ(Times(), "30 34 36");
}

// The runner had no name yet ("N.N.") when he finished. Then the extra runner Huber was faster, and
// counts for the team.
TEST_F(FinishLogRules, ATimeStaysWithTheRunnerForWhomItWasTaken) {
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    Wk.Set("TeilnSt", 1, {{"Name", "N.N."}, {"ChipNr", QVariant()}});
    const int huber = Wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", 101}, {"Xtra", true}});
    Take(30);
    Log.Assign(Seen(1), 1, Log.EnsureXtraLNrOfRunners(1, 1).front().LNr, true);
    EXPECT_EQ(Rows(), "30 1/1");

    Wk.Set("TeilnSt", 1, {{"Name", "Meier"}});
    Wk.Set("TeilnSt", huber, {{"Name", "Huber"}});
    Take(29);
    Log.Assign(Seen(2), 1, 101, true);
    EXPECT_EQ(Wk.Value("TeilnSt", 1, "Name"), "Huber");
    EXPECT_EQ(Rows(), "30 1/102, 29 1/101");
    Log.UnassignOrDelete(Seen(1));
    EXPECT_EQ(Times(), "29 - -");
    Log.UnassignOrDelete(Seen(2));
    EXPECT_EQ(Times(), "- - -");
}

TEST_F(FinishLogRules, ATimeForALockedTeamIsAppliedLaterAndACorrectionRejected) {
    Take(29, 2, 1);
    {
        TSecondProcess peer;
        peer.Call("editTeam", {Wk.Verz().toStdString()});
        EXPECT_FALSE(Log.AppendFinishLog({30 * Min, LogFlag::Typed, 1, 1}).IsApplied);
        EXPECT_THROW(Log.Assign(Seen(1), 1, 1), EKarteiEngineError);
    }
    EXPECT_EQ(Rows(), "29 2/1, 30 1/1");
    EXPECT_EQ(Times(), "- 29 -");
    std::vector<int> counting; // sent to the receiver PC
    Log.OnFinishGained = [&](int idNr) { counting.push_back(idNr); };
    Log.RefreshAndApplyPending();
    Log.RefreshAndApplyPending();
    EXPECT_EQ(Times(), "30 29 -");
    EXPECT_EQ(counting, std::vector{2});
}

TEST_F(FinishLogRules, ALockedTeamGetsItsPunchedTimeLaterAndDelaysNoOther) {
    for (const int minutes : {30, 31}) Take(minutes);
    {
        TSecondProcess peer;
        peer.Call("editTeam", {Wk.Verz().toStdString()});
        for (const int chipNr : {11, 21}) Punch(chipNr, chipNr == 11 ? 30 : 31);
        EXPECT_EQ(Rows(), "30, 31 2/1 @31, - 1/1 @30");
    }
    Take(40);
    EXPECT_EQ(Rows(), "30 1/1 @30, 31 2/1 @31, 40");
    EXPECT_EQ(Times(), "30 31 -");
}

TEST_F(FinishLogRules, ATimeIsSentByThePCThatTookItEvenIfAnotherPCAppliesItFirst) {
    TFinishLog other(Wk.Daten());
    other.Reload();
    Log.OnRowChanged = [&](const TLogRow&) {
        other.RefreshAndApplyPending();
    }; // immediately after storing the time
    const TFinishLog::TStored stored = Log.AppendFinishLog({30 * Min, LogFlag::Typed, 1, 1});
    Log.OnRowChanged = nullptr;
    EXPECT_TRUE(stored.IsApplied && stored.IsToSend);
    EXPECT_TRUE(Log.IsSendable(*Log.FindRow(stored.IdNr)));
    EXPECT_EQ(Times(), "30 - -");
}

TEST_F(FinishLogRules, APunchWaitsWhileItsRunnerCannotBeDetermined) {
    Take(30);
    {
        const TFileCalls calls(
            [](const TFileCall& call) {
                return call.FileName.starts_with("Teiln") ? TFileCalls::Fail : TFileCalls::Pass;
            },
            TFileCalls::WithReadsAndLocks);
        EXPECT_THROW(Punch(21, 30), EKarteiEngineError);
    }
    EXPECT_EQ(Rows(), "30");
    Punch(21, 30);
    EXPECT_EQ(Rows(), "30 2/1 @30");
}

TEST_F(FinishLogRules, TimesThatCannotBeStoredWaitInOrder) {
    TWaitingTimes waiting(Wk.Daten());
    waiting.Add(TMeasuredTime{20 * Min, LogFlag::Typed, 1, 1});
    waiting.Add(TMeasuredTime{31 * Min, LogFlag::Device});
    waiting.Add(TFinishPunch{21, 10, 0, 631 * Min});
    std::vector<TFinishLog::TStored> stored;
    {
        const TFileCalls full([](const TFileCall&) { return TFileCalls::Fail; });
        EXPECT_THROW(waiting.Store(Log, stored), EKarteiEngineError);
    }
    EXPECT_EQ(waiting.TimeCount(), 2);
    EXPECT_EQ(waiting.PunchCount(), 1);
    waiting.Store(Log, stored);
    EXPECT_EQ(Rows(), "20 1/1, 31 2/1 @31");
}

TEST_F(FinishLogRules, ARowChangedByAnotherPCIsRefreshedAndNothingElseChanges) {
    Take(30, 1, 1);
    Take(31);
    Take(32, 3, 1);
    const TLogRow first = Seen(1), free = Seen(2), third = Seen(3);
    TFinishLog other(Wk.Daten());
    other.Reload();
    EXPECT_TRUE(other.Assign(*other.FindRow(1), 2, 1));
    EXPECT_TRUE(other.Delete(*other.FindRow(2)));

    std::set<int> changed, deleted;
    Log.OnRowChanged = [&](const TLogRow& row) { changed.insert(row.IdNr); };
    Log.OnRowDeleted = [&](int idNr) { deleted.insert(idNr); };
    EXPECT_FALSE(Log.Assign(first, 3, 1));
    EXPECT_FALSE(Log.UnassignOrDelete(first));
    EXPECT_FALSE(Log.SwapAssignments(first, third));
    EXPECT_FALSE(Log.MoveAssignment(third, free));
    EXPECT_FALSE(Log.Delete(free));
    EXPECT_EQ(changed, std::set{1});
    EXPECT_EQ(deleted, std::set{2});
    EXPECT_EQ(Rows(), "30 2/1, 32 3/1");
    EXPECT_EQ(Times(), "- 30 32");
}

TEST_F(FinishLogRules, ANumberAssignedByAnotherPCLeavesTheNextTimeToTheNextRunner) {
    for (const int minutes : {30, 31}) Take(minutes);
    TFinishLog other(Wk.Daten());
    other.Reload();
    EXPECT_TRUE(other.Assign(*other.FindRow(1), 1, 1));
    Punch(11, 30);
    Punch(21, 31);
    EXPECT_EQ(Rows(), "30 1/1 @30, 31 2/1 @31");
}

TEST_F(FinishLogRules, WaitingTimesAreRestoredOnceAfterACrash) {
    std::vector<TFinishLog::TStored> stored;
    const TMeasuredTime taken{30 * Min + 12, LogFlag::PCUhr, 2, 1, Moment(30)};
    {
        const TFileCalls gone(
            [](const TFileCall& call) {
                return call.FileName.starts_with("FinishLog") ? TFileCalls::Fail : TFileCalls::Pass;
            },
            TFileCalls::WithReadsAndLocks);
        TWaitingTimes waiting(Wk.Daten());
        waiting.Add(taken);
        waiting.Add(TFinishPunch{11, 10, 0, 631 * Min, false, Moment(31)});
        waiting.Add(TMeasuredTime{1 * Min, LogFlag::Typed, -1, -1, Moment(0).addYears(-1)});
        EXPECT_THROW(waiting.Store(Log, stored), EKarteiEngineError);
        EXPECT_TRUE(waiting.AreAllOnDisk());
    }
    Log.AppendFinishLog(taken); // it was stored, although an error was reported
    for (int window = 0; window < 2; ++window) {
        TWaitingTimes waiting(Wk.Daten());
        waiting.RecoverItemsFromDisk();
        EXPECT_EQ(waiting.TimeCount() + waiting.PunchCount(), window == 0 ? 2 : 0);
        waiting.Store(Log, stored);
    }
    EXPECT_EQ(Rows(), "30 2/1, ~ 1/1 @31");
}

TEST_F(FinishLogRules, TwoPCsCanAppendSimultaneously) {
    TSecondProcess peer;
    peer.Start("appendTimes", {Wk.Verz().toStdString()});
    AppendTimes(Wk.Daten(), 200, LogFlag::PCUhr);
    EXPECT_EQ(peer.Result(), "");
    Take(30);
    EXPECT_EQ(Log.Rows().size(), 401u); // with the times of the other PC
    EXPECT_EQ(Wk.Count("FinishLog"), 401);
}

TEST_F(FinishLogRules, UndatedTimesAreDeletedOnlyIfTheyBelongToAnotherRace) {
    const auto take = [&](int zeit, const QDateTime& moment) {
        Log.AppendFinishLog({zeit * Min, LogFlag::Typed, -1, -1, moment});
    };
    const QDateTime otherRace = QDate(2024, 5, 11).startOfDay();
    take(1, {});
    take(2, otherRace);
    take(30, {});
    take(31, Moment(31));
    take(3, otherRace);
    Log.DeleteTimesOfOtherRaces();
    Log.Reload();
    EXPECT_EQ(Rows(), "30, 31");
}

TEST_F(FinishLogRules, EmergencyLogWorksWithoutTheCompetition) {
    Log.StartNotfallModus();
    const QString emergency = QFileInfo(Log.FileName()).path();
    Log.AppendFinishLog({1 * Min, LogFlag::Typed, -1, -1, QDate(2024, 5, 11).startOfDay()});
    Punch(99, 1);
    Take(30, 1, 1);
    EXPECT_EQ(Log.OtherRacesSummary().Count, 1);
    Log.DeleteTimesOfOtherRaces();
    Log.Reload();
    EXPECT_EQ(Log.OtherRacesSummary().Count, 0);
    EXPECT_TRUE(Log.Delete(Seen(2)));

    Log.Close();
    GetDefaultSession().DropConnections();
    ASSERT_TRUE(QDir().rename(Wk.Verz(), Wk.Verz() + " gone"));
    Log.Reload();
    EXPECT_FALSE(Log.ReadTeamIfReachable(2));
    EXPECT_TRUE(Log.Teams.Find(2)); // as it was read before
    EXPECT_FALSE(Log.AppendFinishLog({31 * Min, LogFlag::Typed, 2, 1}).IsApplied);
    EXPECT_TRUE(Log.Assign(Seen(Take(32)), 3, 1));
    EXPECT_EQ(Rows(), "30 1/1, 31 2/1, 32 3/1");
    ASSERT_TRUE(QDir().rename(Wk.Verz() + " gone", Wk.Verz()));
    EXPECT_EQ(Times(), "30 - -");
    EXPECT_EQ(Wk.Count("FinishLog"), 0);

    Log.Close();
    TKarteiTable(emergency, "FinishLog_EM").DeleteTable();
}

// A runner triggered the beam twice. Only the second time is still among the rows.
TEST(PunchTimes, AGuessedPunchGetsNoTimeFromATruncatedGroup) {
    const QDateTime begin = QDateTime::currentDateTime().addSecs(-Zeit::Stunde / Zeit::Sekunde);
    std::vector<TLogRow> rows;
    const auto add = [&](int chipNr, int second, int punch, int flags) {
        TLogRow row;
        row.IdNr = static_cast<int>(rows.size()) + 1;
        row.Zeit = second * Zeit::Sekunde;
        row.ChipCnt = flags;
        row.Lesezeit = begin.addSecs(second);
        if (chipNr > 0) {
            row.ChipNr = chipNr;
            row.ChipStempel = punch * Zeit::Sekunde;
            row.StempelLesezeit = begin.addSecs(punch);
        }
        rows.insert(rows.begin(), row);
    };
    add(-1, 0, 0, LogFlag::Device);
    add(11, 58, 63, LogFlag::Guessed);
    while (rows.size() < TPunchMatcher::MaxRows) {
        const int number = static_cast<int>(rows.size());
        add(100 + number, 20 * number, 20 * number + 5, LogFlag::Device | LogFlag::Merged);
    }
    for (const auto& [before, after] : TPunchMatcher(rows, 0).ComputeChanges()) {
        EXPECT_FALSE(after && after->ChipNr == 11) << after->Zeit;
    }
}

TEST(FolderClock, OrdersEventsOfTwoPCs) {
    const QDateTime pcTime(QDate(2026, 5, 1), QTime(10, 0));
    for (const int behind : {0, 3600, 3 * 3600 - 20, 820'000'000}) { // the clock was never set
        TFolderClock clock, other;
        clock.UpdateDifference(pcTime, pcTime.addSecs(-behind));
        other.UpdateDifference(pcTime.addSecs(50), pcTime.addSecs(-behind));
        EXPECT_EQ(clock.ToFolderTime(pcTime), other.ToFolderTime(pcTime.addSecs(50)));
        EXPECT_LT(std::abs(clock.ToFolderTime(pcTime).secsTo(pcTime)), 4 * 3600);
    }
    TFolderClock exact;
    exact.UpdateDifference(pcTime.addSecs(2), pcTime);
    EXPECT_EQ(exact.ToFolderTime(pcTime), pcTime);
    for (const QString& folder : {QDir::tempPath(), QString("nowhere")}) {
        TFolderClock own;
        own.MeasureClockDifference(folder);
        EXPECT_EQ(own.ToFolderTime(pcTime), pcTime);
    }
}

TEST(KeyClock, ReturnsHowLongAKeyHasWaited) {
    TKeyClock clock;
    EXPECT_EQ(clock.UpdateAndGetKeyAge(5000, 100'040), 0); // the age is unknown
    EXPECT_EQ(clock.UpdateAndGetKeyAge(6000, 101'000), 0);
    EXPECT_EQ(clock.UpdateAndGetKeyAge(7000, 103'500), 1500);
    EXPECT_EQ(clock.UpdateAndGetKeyAge(7200, 103'600), 1400);
    EXPECT_EQ(clock.UpdateAndGetKeyAge(0, 104'000), 0);
    EXPECT_EQ(clock.UpdateAndGetKeyAge(10, 900'000), 0); // the keyboard's clock has restarted
    EXPECT_EQ(clock.UpdateAndGetKeyAge(1010, 901'300), 300);
}

// Drift, small corrections and a window that was busy for minutes don't count.
TEST(ClockSteps, ReturnsByHowMuchTheClockWasSet) {
    constexpr qint64 clock = 1'809'849'600'000, uptime = 7'000'000;
    TClockSteps steps;
    EXPECT_EQ(steps.UpdateTotalChange(clock, uptime), 0);
    EXPECT_EQ(steps.UpdateTotalChange(clock + 1000 + 20, uptime + 1000), 0);
    EXPECT_EQ(steps.UpdateTotalChange(clock + 300'040, uptime + 300'000), 0);
    EXPECT_EQ(steps.UpdateTotalChange(clock + 301'040 - 90'000, uptime + 301'000), -90'000);
    EXPECT_EQ(steps.UpdateTotalChange(clock + 302'040 - 90'000, uptime + 302'000), -90'000);
    EXPECT_EQ(steps.UpdateTotalChange(clock + 303'040, uptime + 303'000), 0); // back again
}
