#include "online/client/ControlHours.h"

#include <gtest/gtest.h>

// "11:00@10:00" was punched at 11:00 by the control's clock, and arrived at 10:00.
TEST(ControlHours, WrongHourIsReportedWhenAllPunchesShowItForMinutes) {
    const struct {
        const char *Punches, *News;
    } cases[]{
        {"11:00@10:00 11:03@10:03 11:06@10:06 11:07@10:07", "0 0 1 0"},
        {"9:00@10:00 9:05@10:05 9:06@10:06", "0 -1 0"},
        {"0:58@23:58 1:04@0:04 1:09@0:09", "0 1 0"},
        {"9:00@10:00 9:10@10:10 10:15@10:15 10:20@10:20 9:25@10:25 9:30@10:30", "0 -1 0 0 0 -1"},
        // After an outage, all punches arrive together. Later ones arrive immediately.
        {"8:00@10:00 8:30@10:00 9:00@10:00 10:10@10:10 10:20@10:20", "0 0 0 0 0"},
        {"9:00@10:00 9:25@10:00 9:10@10:10 10:20@10:20", "0 0 0 0"},
        {"22:00@10:00 22:10@10:10", "0 0"},
    };
    const auto timeOf = [](const QString& text) { return QTime::fromString(text, "H:mm"); };
    for (const auto& c : cases) {
        TControlHours hours;
        QDateTime now(QDate(2027, 5, 8), QTime(9, 0));
        QStringList news;
        for (const QString& punch : QString(c.Punches).split(' ')) {
            const QTime time = timeOf(punch.section('@', 1));
            now = QDateTime(now.date().addDays(time < now.time() ? 1 : 0), time);
            const int uhrzeit = timeOf(punch.section('@', 0, 0)).msecsSinceStartOfDay() / 10;
            news += QString::number(hours.ReportNewHourOffset(31, uhrzeit, now));
        }
        EXPECT_EQ(news.join(' '), c.News) << c.Punches;
    }
}
