#include "data/rules/cards/CardRun.h"

#include <QStringList>
#include <gtest/gtest.h>

namespace {

// The race is on Sunday. Example: "Wed 31=18:10 Sun 31=10:05", also with start, clear, check and
// finish.
struct TCard {
    std::vector<TRunPunch> Punches;
    TRunStart Start;
    int Ziel = Zeit::Keine;

    explicit TCard(const QString& text) {
        static const QStringList days{"Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"};
        int day = 0;
        for (const QString& word : text.split(' ', Qt::SkipEmptyParts)) {
            if (days.contains(word)) {
                day = int(days.indexOf(word)) - 6;
                continue;
            }
            const QString name = word.section('=', 0, 0);
            const QTime time = QTime::fromString(word.section('=', 1), "h:mm");
            const int zeit = day * Zeit::Tag + time.msecsSinceStartOfDay() / 10;
            if (name == "start")
                Start.LegStart = zeit;
            else if (name == "clear")
                Start.Clear = zeit;
            else if (name == "check")
                Start.Check = zeit;
            else if (name == "read")
                Start.Read = zeit;
            else if (name == "finish")
                Ziel = zeit;
            else
                Punches.push_back({name.toInt(), zeit});
        }
    }
};

} // namespace

TEST(CardRun, StartsAfterTheEarlierRun) {
    const struct {
        const char* Card;
        int Old;
        bool HasZiel;
    } cases[] = {
        {"start=10:00 31=10:05 32=10:10 33=10:15 finish=10:20", 0, true},
        // The same card on legs 1 and 3.
        {"start=11:00 31=10:05 32=10:10 33=10:15 31=11:05 33=11:15 finish=11:20", 3, true},
        {"start=11:00 31=10:05 32=10:10 33=10:15 31=11:05 33=11:15 finish=10:20", 3, false},
        {"start=11:00 31=10:05 32=10:10 33=10:15 45=11:05 46=11:15 finish=11:20", 3, true},
        {"31=10:05 32=10:10 33=10:15 31=11:05 33=11:15 finish=11:20", 0, true}, // no start yet
        {"check=10:58 31=10:05 32=10:10 33=10:15 31=11:05 33=11:15 finish=11:20", 3, true},
        // The same card on legs 1 and 2.
        {"start=10:20 31=10:05 32=10:10 33=10:15 31=10:25 33=10:35 finish=10:40", 3, true},
        {"start=10:20 31=10:05 32=10:10 33=10:15 31=10:25 33=10:35 finish=10:20", 3, false},
        // With punches of a training on Wednesday.
        {"start=10:00 Wed 31=18:10 32=18:20 finish=20:00 Sun 31=10:05 33=10:15", 2, false},
        {"Wed 31=18:10 32=18:20 Sun 31=10:05 33=10:15 finish=10:20", 2, true},
        {"Wed 41=10:03 42=10:30 Sun start=10:00 31=10:05 33=10:15 finish=10:20", 2, true},
        {"start=10:00 31=10:05 33=10:15 Wed finish=20:00", 0, false},
        {"start=10:00 Wed 31=18:10 32=18:20 finish=18:30", 0, true}, // no other day to compare
        // The first punches are later than the readout, so they are from a run a week ago. In the
        // third row, they are from this run, but the clocks of controls 31 and 32 are an hour fast.
        {"read=10:27 start=10:15 31=10:40 61=10:46 62=10:53 50=11:06 61=10:17 50=10:21", 4, false},
        {"read=10:27 start=10:15 31=16:40 61=16:46 62=16:53 63=10:17 50=10:21", 3, false},
        {"read=10:27 start=10:00 31=11:05 32=11:10 33=10:15 34=10:20 finish=10:25", 0, true},
        // The last control is an hour slow, in the second row also the finish.
        {"read=10:50 start=10:00 31=10:05 32=10:15 33=10:35 34=9:45 finish=10:47", 0, true},
        {"read=10:50 start=10:00 31=10:05 32=10:15 33=10:35 34=9:45 finish=9:47", 0, true},
        // The PC is an hour slow, and also the last control or control 33.
        {"read=9:50 start=10:00 31=10:05 32=10:15 33=10:35 34=9:45 finish=10:47", 0, true},
        {"read=9:50 start=10:00 31=10:05 32=10:15 33=9:35 34=10:45 finish=10:47", 0, true},
        // over midnight
        {"Sat start=23:30 31=23:40 32=23:55 Sun 33=0:10 finish=0:20", 0, true},
        // One control has a wrong clock.
        {"start=10:00 31=10:05 32=9:10 33=10:15 finish=10:20", 0, true},
        {"start=10:00 31=9:05 32=10:10 33=10:15 finish=10:20", 0, true},
        {"start=10:00 Tue 31=3:17 Sun 32=10:10 33=10:15 finish=10:20", 0, true},
        {"start=10:00 31=11:05 32=10:10 33=10:15 finish=10:20", 0, true},
        {"start=10:00 40=9:05 31=10:08 40=9:12 32=10:15 finish=10:20", 0, true},
        // Several controls have wrong clocks.
        {"start=10:00 31=9:05 32=9:10 33=10:15 34=10:20 finish=10:25", 0, true},
        {"start=10:00 Sat 31=10:05 32=10:10 Sun 33=10:15 34=10:20 finish=10:25", 0, true},
        {"start=10:00 Sat 31=10:05 Sun 32=10:10 Sat 33=10:15 Sun 34=10:20 finish=10:25", 0, true},
        {"clear=9:50 start=10:00 Wed 31=3:05 32=7:10 Sun 33=10:15 34=10:20 finish=10:25", 0, true},
        // All controls or the start have a wrong clock.
        {"start=10:00 31=9:05 32=9:15 33=9:40 34=9:55 35=10:04 finish=10:06", 0, true},
        {"start=10:00 31=9:05 32=9:15 33=9:40 finish=9:45", 0, true},
        {"start=12:00 31=10:05 32=10:10 33=10:15 finish=10:20", 0, true},
        // The check or the finish has a wrong clock.
        {"start=10:00 check=10:50 31=10:05 32=10:15 33=10:40 34=10:55 finish=10:58", 0, true},
        {"start=10:00 31=10:05 32=10:10 33=10:15 finish=9:20", 0, true},
        {"start=10:00 31=10:05 32=10:10 33=10:15 Sat finish=10:20", 0, true},
        {"start=10:00 31=10:05 32=10:10 33=10:15 Mon finish=10:20", 0, true},
        // The finish is minutes slow, or all controls are fast.
        {"start=10:00 31=10:05 32=10:10 33=10:15 finish=10:04", 0, true},
        {"start=10:00 31=10:35 32=10:40 33=10:45 finish=10:20", 0, true},
        {"start=10:00 31=10:05 32=10:10 33=10:15 finish=9:57", 0, true},
        // Two runs: the start or check is minutes fast, or control 31 an hour slow.
        {"start=11:10 31=10:05 32=10:10 33=10:15 31=11:05 32=11:11 33=11:15 finish=11:20", 3, true},
        {"start=11:00 check=11:10 31=10:05 32=10:10 33=10:15 31=11:05 32=11:11 33=11:15", 3, false},
        {"start=11:00 31=10:05 32=10:10 33=10:15 31=10:05 32=11:10 33=11:15 finish=11:20", 3, true},
        // The last run has no finish punch. In the first row, the card still has the finish punch
        // of the earlier run, which was made just after the handover.
        {"start=10:59 31=10:05 32=10:10 33=10:15 31=11:05 33=11:15 finish=11:00", 3, false},
        {"start=10:00 31=10:05 32=10:10 33=10:15", 0, false},
        {"start=10:00 finish=10:20", 0, true}, // no punches at controls
    };
    for (const auto& c : cases) {
        const TCard card(c.Card);
        const TCardRun run(card.Punches, card.Start);
        EXPECT_EQ(run.FirstPunchIndex(), c.Old) << c.Card;
        EXPECT_EQ(run.IsZielOfRun(card.Ziel), c.HasZiel) << c.Card;
    }
}

TEST(CardRun, TwoLapsAreOneRun) {
    const auto begin = [](const char* text) {
        TCard card(text);
        for (TRunPunch& punch : card.Punches) punch.CountOnCourse = punch.CodeNr == 100 ? 1 : 2;
        return TCardRun(card.Punches, card.Start).FirstPunchIndex();
    };
    const QByteArray laps = "31=10:05 32=10:08 33=10:11 31=10:15 32=10:18 33=10:21 100=10:24 ";
    EXPECT_EQ(begin("start=10:13 " + laps), 0); // the start's clock is fast
    EXPECT_EQ(begin("start=10:25 " + laps + "31=10:30 32=10:33 33=10:36 31=10:40 32=10:43"), 7);
}
