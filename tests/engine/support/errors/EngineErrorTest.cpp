/*
 * Tests the message texts of engine errors, the data an exception carries, and the translation
 * between exceptions, codes and names. Most exceptions come from `Raised`, which returns a copy of
 * what RaiseError threw.
 */
#include "engine/support/errors/EngineError.h"

#include "engine/files/SysFiles.h"

#include <gtest/gtest.h>

using namespace kartei;

namespace {

EKarteiEngineError Raised(std::uint16_t errorCode, TKarteiErrorNames names = {}) {
    try {
        RaiseError(errorCode, std::move(names));
    } catch (const EKarteiEngineError& e) {
        return e;
    }
}

} // namespace

TEST(EngineError, MessagesNameTheTableAndIndex) {
    EXPECT_EQ(GetErrorString(KARTEI_KEYVIOL, {.TableName = "Teiln", .IndexName = "ChipNr"}),
              "Duplicate key found in the index 'ChipNr' of the table 'Teiln'");
    EXPECT_EQ(GetErrorString(KARTEI_OSUNKNOWN, {.TableName = "{os}"}, 28),
              "An unknown operating system error 28 occurred with the table or backup file '{os}'");
    // A code without a message gets a general text instead of an empty one.
    EXPECT_EQ(GetErrorString(1, {}), "An unknown error occurred");
    // The long name would exceed the limit, so the whole message is cut to 254 characters.
    EXPECT_EQ(GetErrorString(KARTEI_KEYORRECDELETED, {.TableName = std::string(300, 'x')}).size(),
              254u);
}

TEST(EngineError, TextForPeopleIsUtf8) {
    // The name comes in as ANSI, where E4 is "ä". Only the message is converted to UTF-8, while
    // Names keeps the original bytes.
    const EKarteiEngineError error = Raised(KARTEI_READERR, {.TableName = "L\xE4ufer"});
    EXPECT_STREQ(error.what(), "Kartei Engine Error # 9217 Error reading from the table or backup "
                               "file 'Läufer'");
    EXPECT_EQ(error.Names.TableName, "L\xE4ufer");
}

TEST(EngineError, ReportsTheSystemErrorOnlyOnce) {
    EXPECT_FALSE(SysDeleteFile("/gibt/es/nicht"));
    // Read directly after the failure, before another system call can replace it.
    const int systemError = SysLastError();
    EXPECT_EQ(OSError(), KARTEI_OSENOENT);
    EXPECT_EQ(Raised(KARTEI_OSENOENT).OSErrorCode, systemError);
    // The system error went with the exception before, so this later one must not carry it again.
    EXPECT_EQ(Raised(KARTEI_READERR).OSErrorCode, 0);
}

TEST(EngineError, CodesOfExceptions) {
    EXPECT_EQ(ConvertExceptionToCode(Raised(KARTEI_LOCKED)), KARTEI_LOCKED);
    // An exception that is not from the engine has no code of its own and gets this general one.
    EXPECT_EQ(ConvertExceptionToCode(std::runtime_error("")), KARTEI_OSUNKNOWN);
    EXPECT_EQ(TranslateErrorConstant(KARTEI_LOCKED), "KARTEI_LOCKED");
    EXPECT_EQ(TranslateErrorConstant(KARTEI_SESSIONLOCK), "");
}
