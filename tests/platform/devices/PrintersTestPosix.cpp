#include "platform/devices/PrinterParts.h"

#include <QPageSize>
#include <gtest/gtest.h>

TEST(Printers, OnlyStandardPapersHaveASystemNumber) {
    EXPECT_EQ(SystemPaperNumber(QPageSize(QPageSize::A4)), 9);
    EXPECT_EQ(SystemPaperNumber(QPageSize(QSize(252, 102), "Label 89 x 36 mm")), 0);
}
