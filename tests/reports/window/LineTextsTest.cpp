/*
 * Checks that FitLineTexts keeps three times complete and apart in a line without spare room.
 */
#include "reports/window/LineTexts.h"

#include <QImage>

#include <gtest/gtest.h>

// Missing digits of a time can't be guessed. So the class is cut instead.
TEST(LineTexts, NumbersAreNotCutInAFullLine) {
    QImage paper(1000, 100, QImage::Format_RGB32);
    const QFont font("Liberation Sans", 10);
    // One digit shorter than the times below, so each of them is a little too wide for its column.
    const double width = QFontMetricsF(font, &paper).horizontalAdvance("10:00:00,0");
    std::vector<TLineText> texts{{0, "Damen-145", font, {}, 0, 0, 2 * width}};
    // The times start at 2, 3 and 4 widths, and the last column ends at 5, the width of the line.
    for (int i = 0; i < 3; ++i) {
        texts.push_back({i + 1, "10:00:00,00", font, {}, 2, (2 + i) * width, width});
    }
    FitLineTexts(texts, 5 * width, 4, &paper);
    for (std::size_t i = 0; i < texts.size(); ++i) {
        EXPECT_FALSE(texts[i].IsShortened) << i;
        if (i > 0) EXPECT_GT(texts[i].Left, texts[i - 1].Left + texts[i - 1].TextWidth) << i;
    }
}
