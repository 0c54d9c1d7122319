// On a share, programs on other systems have files open too. "./windows test" names a file that a
// Linux program has open, with the same locks as this program sets there.

#include "engine/files/SysFiles.h"

#include <gtest/gtest.h>

#include <cstdlib>

using namespace kartei;

TEST(SysFiles, FilesThatALinuxProgramHasOpenStay) {
    const char* const given = std::getenv("QV_HELD_FILE");
    if (!given) GTEST_SKIP() << "no file";
    const std::string name = given;
    EXPECT_FALSE(SysDeleteFile(name));
    EXPECT_TRUE(SysIsInUse(SysLastError()));
    EXPECT_FALSE(SysRenameFile(name, name + "2"));
    EXPECT_EQ(SysCreateFile(name), InvalidSysFile);
    EXPECT_EQ(SysOpenFile(name, false, true), InvalidSysFile);
    const TSysFile shared = SysOpenFile(name, false, false);
    EXPECT_NE(shared, InvalidSysFile);
    SysCloseFile(shared);
}
