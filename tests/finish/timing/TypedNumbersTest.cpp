#include "finish/timing/log/TypedNumbers.h"

#include <QStringList>

#include <gtest/gtest.h>

// "T" is a time, and a digit the number of whom it means, typed then; "D" a time of nobody.
TEST(TypedNumbers, FindTheTimesThatTheyWereTypedFor) {
    struct {
        const char* What;
        const char* Events; // each with its seconds
        QString Times;      // whose they are in the end
    } const cases[]{
        {"behind", "T0 1:2 T10 2:12 T20 3:23", "1 2 3"},
        {"ahead", "1:0 T5 2:11 T16 3:20 T27", "1 2 3"},
        {"a group, waiting", "1:0 2:2 3:4 T30 T32 T35", "1 2 3"},
        {"a group, behind", "T0 T1 T3 1:4 2:6 3:8", "1 2 3"},
        {"a spectator among numbers typed ahead",
         "1:0 T5 2:11 T16 3:24 T30 4:51 T55 D60 5:68 T73 6:81 T87 7:95 T99 8:111 T116 9:130 T136",
         "1 2 3 4 - 5 6 7 8 9"},
        {"a spectator while no number waits",
         "1:5 T9 2:14 T16 3:23 T26 4:30 T33 5:42 T45 6:51 T53 D60 7:64 T67 8:72 T76 9:80 T83",
         "1 2 3 4 5 6 - 7 8 9"},
        {"an interruption of who types ahead",
         "1:7 T10 2:15 T19 T27 T33 T42 T49 3:58 4:59 5:60 T61 6:61 7:62 8:68 T72 9:80 T82",
         "1 2 3 4 5 6 7 8 9"},
        {"a press forgotten by who types just before it",
         "1:1 T2 2:11 T12 3:24 T25 4:38 T39 5:50 T51 6:62 7:74 T75 8:85 T86 9:99 T100",
         "1 2 3 4 5 7 8 9"},
        {"a press forgotten by who types just behind it",
         "T1 1:2 T11 2:12 T24 3:25 T38 4:39 5:50 T62 6:63 T74 7:75 T85 8:86 T99 9:100",
         "1 2 3 4 6 7 8 9"},
        {"one number too many", "T0 1:2 T10 2:12 T20 9:22 3:24 T30 4:32 T40 5:42 T50 6:52 T60 7:62",
         "1 2 3 4 5 6 7"},
        {"a press forgotten", "T0 1:2 T10 2:12 9:20 T27 3:29 T38 4:40 T47 5:49 T60 6:62",
         "1 2 3 4 5 6"},
        {"a press forgotten, ahead",
         "1:0 T5 2:8 T13 3:17 T22 4:28 T33 5:39 6:46 T51 7:55 T60 8:66 T71 9:77 T83",
         "1 2 3 4 6 7 8 9"},
        {"one announced early, and a time without a number", "1:0 T16 T20", "1 -"},
        {"a group announced behind others", "T0 1:2 T5 2:7 T11 3:13 4:22 5:23 6:25 7:26 8:28",
         "1 2 3"},
        {"a group behind others that waits",
         "T0 1:2 T5 2:7 T11 3:13 4:22 5:23 6:25 7:26 8:28 T40 T41 T43 T44 T46", "1 2 3 4 5 6 7 8"},
        {"others take turns", "T0 1:2 T10 2:12 T25 3:27 4:35 T40 5:52 T57 6:65 T70", "1 2 3 4 5 6"},
        {"others take turns, the other way round",
         "1:0 T5 2:10 T15 3:21 T26 T40 4:42 T50 5:52 T60 6:62 T70 7:72", "1 2 3 4 5 6 7"},
    };
    for (const auto& [what, events, expected] : cases) {
        std::vector<int> times, whose;
        std::vector<TTypedNumber> numbers;
        for (const QString& event : QString(events).split(' ')) {
            const bool isTime = event[0].isLetter();
            const int now = event.mid(isTime ? 1 : 2).toInt() * 100;
            const auto waits = std::ranges::find(numbers, -1, &TTypedNumber::Time);
            if (!isTime) {
                numbers.push_back({now});
                whose.push_back(event[0].digitValue());
            } else {
                // The first that waits takes it.
                if (waits != numbers.end()) waits->Time = int(times.size());
                times.push_back(now);
            }
            const std::vector<int> matches = MatchTyped(times, numbers, now, 0);
            for (std::size_t i = 0; i < matches.size(); ++i) numbers[i].Time = matches[i];
        }
        QStringList found;
        for (int time = 0; time < int(times.size()); ++time) {
            const auto his = std::ranges::find(numbers, time, &TTypedNumber::Time);
            found += his == numbers.end()
                         ? QString("-")
                         : QString::number(whose[std::size_t(his - numbers.begin())]);
        }
        EXPECT_EQ(found.join(' '), expected) << what;
    }
}

// The others have punched, and so may the one who came in a moment before.
TEST(TypedNumbers, WhereAStationStandsTheyAreOfWhoeverHasForgottenIt) {
    EXPECT_EQ(MatchTyped({10000}, {{10250}}, 10250, 3), std::vector{0});
    EXPECT_EQ(MatchTyped({10000}, {{10500}}, 10500, 20), std::vector{0});
    EXPECT_EQ(MatchTyped({9500, 10000}, {{10200}}, 10200, 20), std::vector{1});
    // In a race where all are typed they are so in their order.
    EXPECT_EQ(MatchTyped({10000, 10200}, {{10400}}, 10400, 0), std::vector{0});
}
