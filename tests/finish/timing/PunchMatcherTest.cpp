#include "finish/timing/log/PunchMatcher.h"

#include <gtest/gtest.h>

#include <map>

namespace {

// The rows of a race whose times are taken by a beam. Times are in seconds after the beginning. The
// stations' clocks are hours fast.
class TRows {
public:
    explicit TRows(int begin = 10 * Zeit::Stunde) : begin_(begin) {}

    void Take(double second, int flags = LogFlag::Device, double late = 0) {
        TLogRow time;
        time.Zeit = qRound(second * Zeit::Sekunde);
        time.ChipCnt = flags;
        time.Lesezeit = Moment(second + late);
        Add(time);
        Wait(second + late);
    }
    void Punch(int chipNr, double second, int codeNr = 10) {
        TLogRow punch;
        punch.ChipNr = chipNr;
        punch.CodeNr = codeNr;
        const int clock = begin_ + codeNr * Zeit::Stunde + qRound(second * Zeit::Sekunde);
        punch.ChipStempel = clock % Zeit::Tag;
        punch.Lesezeit = punch.StempelLesezeit = Moment(second);
        Add(punch);
        Wait(second);
    }
    void Wait(double until) {
        const std::vector<TLogRow> last(Rows.rbegin(), Rows.rend());
        for (const auto& [before, after] :
             TPunchMatcher(last, begin_, Moment(until)).ComputeChanges()) {
            if (before.IdNr > 0) std::erase(Rows, before);
            if (after) Add(*after);
        }
    }
    // Returns the time of each card: "11=0 21=30? 31~36". "?" is a guess, "~" was computed from the
    // punch.
    QString Times() const {
        std::map<int, QString> times;
        for (const TLogRow& row : Rows) {
            if (row.ChipNr <= 0 || !row.HasZeit()) continue;
            const bool isGuess = row.IsMeasured() && row.ChipCnt & LogFlag::Guessed;
            times[row.ChipNr] = (row.IsMeasured() ? "=" : "~") +
                                QString::number(row.Zeit / 100., 'g', row.IsMeasured() ? 6 : 2) +
                                (isGuess ? "?" : "");
        }
        QStringList texts;
        for (const auto& [chipNr, time] : times) texts += QString::number(chipNr) + time;
        return texts.join(' ');
    }

    std::vector<TLogRow> Rows; // by number

private:
    QDateTime Moment(double second) const {
        return QDateTime(QDate(2026, 5, 1), QTime(), Qt::UTC)
            .addMSecs(10 * begin_ + qRound64(second * 1000));
    }
    void Add(TLogRow row) {
        if (row.IdNr == 0) row.IdNr = ++last_;
        Rows.insert(std::ranges::upper_bound(Rows, row.IdNr, {}, &TLogRow::IdNr), row);
    }

    int begin_, last_ = 0;
};

} // namespace

// Numbers are times at which the beam is triggered, in seconds. card@seconds is a punch.
TEST(PunchTimes, TimesAreMatchedToTheRunnersWhoCrossed) {
    const struct {
        const char *Case, *Events, *Times;
    } cases[]{
        {"an arm and a body", "0 0.6 11@5 30 21@35 60 31@65", "11=0 21=30 31=60"},
        {"a spectator", "10 30 11@35 60 21@65 62 31@68", "11=30 21=60 31=62"},
        {"somebody ducks", "0 11@5 40 21@45 31@72 100 12@105", "11=0 12=100 21=40 31~67"},
        {"the first of the day ducks", "11@5 30 21@35 60 31@65", "11~1.9 21=30? 31=60?"},
        {"a test of the station", "11@5 300 21@305 330 31@335", "21=300 31=330"},
        {"two together, who punch in the other order", "0 1 21@5 11@7 30 31@35", "11=1 21=0 31=30"},
        {"nobody for five minutes", "0 0.5 11@5 320 21@325", "11=0? 21=320"},
        {"a test of the beam", "0 1 2 3 60 11@66 90 21@97 130 31@136", "11=60? 21=90 31=130"},
        {"times that come behind their punches", "0 11@5 21@35 31@65 60 30", "11=0 21=30 31=60"},
        {"a station far behind the line",
         "0 11@25 60 21@85 160 31@185 260 12@285 360 22@385 460 32@485",
         "11=0 12=260 21=60 22=360 31=160 32=460"},
        {"a test of the beam, and a station behind the tent",
         "20 50 11@62 110 21@122 157 31@169 230 12@242", "11=50? 12=230 21=110 31=157"},
        {"two who come together", "0 5 11@12 21@17 70 31@82 190 12@202", "11=0 12=190 21=5 31=70"},
        {"five of a dense group, the first of the day",
         "0 2 3.2 5.1 11@5.2 21@6.9 7 31@8.3 12@10 22@12.1", "11=0 12=5.1 21=2 22=7 31=3.2"},
        {"a spectator, and somebody ducks in the next group",
         "0 11@5 30 90 21@95 31@98 96 12@101 99 22@104 102 32@107",
         "11=0? 12=96? 21=90? 22=99 31~93 32=102"},
        {"somebody who sits down before he punches", "0 11@5 30 60 31@65 21@85",
         "11=0 21=30? 31=60?"},
        {"nobody takes his time, and a spectator came a minute before",
         "0 11@5 10 20 31@25 40 12@45 60 32@65 21@85", "11=0 12=40 21~80 31=20 32=60"},
    };
    for (const auto& c : cases) {
        for (const int begin : {10 * Zeit::Stunde, Zeit::Tag - Zeit::Minute}) {
            TRows rows(begin);
            for (const QString& event : QString(c.Events).split(' ')) {
                const QStringList punch = event.split('@');
                const double second = punch.last().toDouble();
                punch.size() == 1 ? rows.Take(second) : rows.Punch(punch[0].toInt(), second);
            }
            EXPECT_EQ(rows.Times(), c.Times) << c.Case;
        }
    }
}

TEST(PunchTimes, AGuessCanChangeForAMinute) {
    for (const bool isSoon : {true, false}) {
        TRows rows;
        for (int runner = 0; runner < 8; ++runner) {
            rows.Take(30 * runner);
            rows.Punch(runner + 1, 30 * runner + 5);
        }
        const auto news = [&, known = rows.Times().size() + 1] { return rows.Times().mid(known); };
        for (const int second : {300, 302}) rows.Take(second);
        rows.Punch(11, 306);
        EXPECT_EQ(news(), "11=300?");
        rows.Wait(isSoon ? 307 : 400);
        rows.Punch(12, isSoon ? 308 : 401);
        EXPECT_TRUE(news().startsWith(isSoon ? "11=300 12=302" : "11=300? "))
            << news().toStdString();
    }
}

TEST(PunchTimes, NoTimeReturnsToAFormerRunner) {
    TRows rows;
    for (const int second : {1, 2, 3}) rows.Take(second);
    const std::map<int, int> punches{{6, 11}, {9, 21}, {11, 31}};
    QStringList shown, former;
    for (int second = 4; second < 80; ++second) {
        const auto punch = punches.find(second);
        punch == punches.end() ? rows.Wait(second) : rows.Punch(punch->second, second);
        const QStringList times = rows.Times().remove('?').split(' ');
        for (const QString& time : times) {
            if (shown.contains(time)) continue;
            EXPECT_FALSE(former.contains(time)) << second << time.toStdString();
            former += time;
        }
        shown = times;
    }
}

TEST(PunchTimes, WhileTheBeamFailsAGroupGetsTimesComputedFromPunches) {
    TRows rows;
    for (int i = 0; i < 12; ++i) {
        rows.Take(8 * i);
        rows.Punch(i + 1, 8 * i + 5);
    }
    std::map<int, double> lines;
    for (int chipNr = 100; chipNr < 180; ++chipNr) {
        const double line = lines[chipNr] = 100 + 1.6 * (chipNr - 100);
        if (chipNr > 103) rows.Punch(chipNr - 3, line + .2);
        if (chipNr >= 160) rows.Take(line + .3); // the beam works again
    }
    for (const TLogRow& row : rows.Rows) {
        if (row.ChipNr >= 100) EXPECT_NEAR(row.Zeit / 100., lines[row.ChipNr], 1) << row.ChipNr;
    }
}

TEST(PunchTimes, ALateTimeReplacesTheComputedOne) {
    TRows rows;
    rows.Take(0);
    rows.Punch(11, 5);
    rows.Punch(21, 45);
    EXPECT_TRUE(rows.Times().contains("21~"));
    rows.Take(40, LogFlag::Device, 30);
    EXPECT_EQ(rows.Times(), "11=0? 21=40");
    EXPECT_EQ(rows.Rows.size(), 2u);
}

// The clocks of the two PCs differ.
TEST(PunchTimes, AnotherPCCanContinueWithTheSpaceBar) {
    constexpr int ahead = 30;
    TRows rows;
    QStringList times;
    for (int runner = 10, line = 0; runner < 30; ++runner) {
        line += 3 + 5 * runner % 11;
        const int clock = runner < 20 ? line + ahead : line;
        times += QString("%1=%2").arg(runner).arg(clock);
        rows.Take(clock, LogFlag::PCUhr, line - clock);
        rows.Punch(runner, line + 4);
    }
    EXPECT_EQ(rows.Times().remove('?'), times.join(' '));
}

TEST(PunchTimes, TimesAreMatchedCorrectlyIfRunnersPunchAtTwoStations) {
    TRows rows;
    QStringList times;
    for (int runner = 10; runner < 30; ++runner) {
        const int line = 10 * (runner / 2) + 2 * (runner % 2); // in pairs
        times += QString("%1=%2").arg(runner).arg(line);
        if (runner % 2 == 0) {
            for (const int after : {0, 2}) rows.Take(line + after);
        }
        rows.Punch(runner, line + 4, 10 + runner % 2);
    }
    EXPECT_EQ(rows.Times(), times.join(' '));
}
