// On these systems file names are case-sensitive, and disks are mounted as folders.

#include "engine/files/SysFiles.h"

#include "support/engine/TempFolder.h"

#include <gtest/gtest.h>

using namespace kartei;
namespace fs = std::filesystem;

TEST(SysFiles, FindsNamesWhateverTheirLetterCase) {
    const TTempFolder folder;
    fs::create_directory(folder / "Wettkämpfe");
    std::ofstream(folder / "Wettkämpfe/Teiln.dat") << "x";
    // Folder and file are both found in another letter case, and a backslash separates them just
    // as well.
    EXPECT_TRUE(SysFileExists(folder / "WETTKÄMPFE\\teiln.DAT"));
    EXPECT_EQ(PathAsOnDisk(folder / "wettkämpfe/TEILN.dat"), folder / "Wettkämpfe/Teiln.dat");
    // The folder gets its spelling from the disk, while the name that doesn't exist stays as
    // given.
    EXPECT_EQ(PathAsOnDisk(folder / "wettkämpfe/Neu.dat"), folder / "Wettkämpfe/Neu.dat");
    // The folder exists, but it isn't a file.
    EXPECT_FALSE(SysFileExists(folder / "wettkämpfe"));

    const TSysFile file = SysOpenFile(folder / "wettkämpfe/TEILN.DAT", false, false);
    EXPECT_NE(file, InvalidSysFile);
    SysCloseFile(file);
}

TEST(SysFiles, MovesToAnotherDisk) {
    std::error_code missing;
    // On Linux this is a file system of its own in memory. A plain rename can't cross over to it,
    // so the content has to be copied and the old file removed.
    const fs::path otherDisk = "/dev/shm/qv-test-move";
    // Renaming never replaces a file, so one left by an earlier run would make the test fail.
    fs::remove(otherDisk, missing);
    const TTempFolder folder;
    const std::string content(200'000, 'x');
    std::ofstream(folder / "a.dat") << content;
    ASSERT_TRUE(SysRenameFile(folder / "a.dat", otherDisk.string()));
    EXPECT_FALSE(fs::exists(folder / "a.dat"));
    EXPECT_EQ(ContentOfFile(otherDisk.string()), content);
    fs::remove(otherDisk);
}
