/*
 * Checks that errors raised by two threads at once keep their own names and socket error numbers,
 * and that request codes translate to names.
 */
#include "engine/support/RequestCodes.h"
#include "engine/support/errors/EngineError.h"

#include <gtest/gtest.h>

#include <thread>

using namespace kartei;

TEST(ErrorContext, ThreadsKeepTheNamesOfTheirErrors) {
    const auto raise = [](const std::string& table) {
        for (int i = 0; i < 2000; ++i) {
            try {
                // The length serves as the number, 5 for "Teiln" and 9 for "Kategorie", so a
                // mix-up shows. It must be set before RaiseError, which copies it into the
                // exception.
                SetSocketErrorNumber(static_cast<int>(table.size()));
                RaiseError(KARTEI_NOCURRREC, {.TableName = table});
            } catch (const EKarteiEngineError& e) {
                ASSERT_EQ(e.Names.TableName, table);
                ASSERT_EQ(e.SocketErrorCode, static_cast<int>(table.size()));
                ASSERT_NE(std::string(e.what()).find("'" + table + "'"), std::string::npos);
            }
        }
    };
    std::thread other(raise, "Teiln");
    raise("Kategorie");
    other.join();
}

TEST(RequestCodes, Names) {
    EXPECT_EQ(TranslateRequestConstant(1), "REQUEST_PING");
    EXPECT_EQ(TranslateRequestConstant(1360), "REQUEST_DELETERECORDBLOCK");
    EXPECT_EQ(TranslateRequestConstant(2), "");
}
