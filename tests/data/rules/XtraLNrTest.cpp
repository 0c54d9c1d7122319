#include "data/rules/XtraLNr.h"

#include <gtest/gtest.h>

#include <climits>

TEST(XtraLNr, ExtremeLegNumbersCanBeSorted) {
    EXPECT_LT(SortLNr(INT_MIN), SortLNr(1));
    EXPECT_GT(XtraLNr(INT_MAX, 1), SortLNr(1003));
    EXPECT_GT(XtraLNr(2, INT_MAX), SortLNr(1003));
}
