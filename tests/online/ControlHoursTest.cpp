#include "online/client/ControlHours.h"

#include <gtest/gtest.h>

// "11:00@10:00" is punched at eleven by the control's clock, and comes at ten.
TEST(ControlHours, AreToldFromPunchesThatWereHeldUp) {
    const struct {
        const char *Punches, *Ahead;
    } cases[]{
        {"11:00@10:00 11:05@10:05 11:06@10:16", "1 1 1"},
        {"9:00@10:00 9:05@10:05 9:06@10:16", "-1 -1 -1"},
        {"10:00@10:00 10:10@11:10", "0 0"},
        {"9:30@11:00 10:00@11:00 10:50@11:00", "0 0 0"},
        {"10:00@11:00 10:05@11:00", "-1 0"}, // the next one would be still to come
        {"8:00@10:00 10:05@10:05", "-2 0"},  // somebody has set it
        {"0:10@23:10 1:15@0:15", "1 1"},
        {"22:00@10:00 5:00@10:00", "0 0"},
    };
    const auto timeOf = [](const QString& text) { return QTime::fromString(text, "H:mm"); };
    for (const auto& c : cases) {
        TControlHours hours;
        QStringList ahead;
        for (const QString& punch : QString(c.Punches).split(' ')) {
            const int uhrzeit = timeOf(punch.section('@', 0, 0)).msecsSinceStartOfDay() / 10;
            ahead += QString::number(hours.AheadOf(31, uhrzeit, timeOf(punch.section('@', 1))));
        }
        EXPECT_EQ(ahead.join(' '), c.Ahead) << c.Punches;
    }
}
