// Tests a file that a Linux program has open. This can happen on a share. "./windows test" starts
// such a program, which locks the file as Quarvelle does on Linux.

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
