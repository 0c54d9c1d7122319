#include "platform/files/Files.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <thread>
#include <windows.h>
#undef ReplaceFile // the system has a macro of that name

// A virus scanner opens every new file for a moment. Meanwhile, nobody can replace it.
TEST(Scanner, AFileIsReplacedAsSoonAsTheVirusScannerClosesIt) {
    const QTemporaryDir folder;
    const QString name = folder.filePath("Läufer.ini");
    ReplaceFile(name, "old");
    const HANDLE file = CreateFileW(reinterpret_cast<LPCWSTR>(name.utf16()), GENERIC_READ,
                                    FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, nullptr);
    ASSERT_NE(file, INVALID_HANDLE_VALUE);
    const std::jthread scanner([file] {
        Sleep(300);
        CloseHandle(file);
    });
    ReplaceFile(name, "new");
    EXPECT_EQ(ReadWholeFile(name), "new");
}
