/*
 * Builds three nested folders whose names have 120 characters each, which exceeds the usual
 * Windows limit of 260, and then creates, renames, lists and deletes a file in the innermost one.
 */
#include "base/LongPathWindows.h"
#include "engine/files/SysFiles.h"
#include "support/engine/TempFolder.h"

#include <gmock/gmock.h>

using namespace kartei;

// Windows needs a special prefix for long paths. Wine accepts them without it.
TEST(SysFiles, PathsOfAnyLength) {
    const TTempFolder parent;
    std::string folder = parent / "";
    for (int i = 0; i < 3; ++i) {
        folder += std::string(120, 'x') + '/';
        const std::wstring path = LongPath({folder.begin(), folder.end()});
        ASSERT_TRUE(CreateDirectoryW(path.c_str(), nullptr));
    }
    SysCloseFile(SysCreateFile(folder + "a.dat"));
    // Windows doesn't resolve ".." in prefixed paths, so this has to happen before.
    EXPECT_TRUE(SysRenameFile(folder + "a.dat", folder + "../" + std::string(120, 'x') + "/b.dat"));
    EXPECT_THAT(ListFileNames(folder + "*.dat", true), testing::ElementsAre("b.dat"));
    EXPECT_TRUE(SysDeleteFile(folder + "b.dat"));
}
