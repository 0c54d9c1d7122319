#include "base/Abort.h"

#include <gtest/gtest.h>

#include <stdexcept>

TEST(Abort, PassesHandlersForErrors) {
    EXPECT_THROW(
        {
            try {
                Abort();
            } catch (const std::exception&) {
            }
        },
        EAbort);
}
