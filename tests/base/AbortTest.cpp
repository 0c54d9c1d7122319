#include "base/Abort.h"

#include <gtest/gtest.h>

#include <stdexcept>

TEST(Abort, IsNotCaughtByHandlersOfStdException) {
    EXPECT_THROW(
        {
            try {
                Abort();
            } catch (const std::exception&) {
            }
        },
        EAbort);
}
