// A virus scanner opens every new file for a moment. Meanwhile, nobody can replace it.

#include "engine/files/SysFiles.h"
#include "support/engine/TempFolder.h"

#include <gtest/gtest.h>

#include <fstream>
#include <thread>
#include <windows.h>

using namespace kartei;

namespace {

// Holds the file for 300 milliseconds. Sharing only FILE_SHARE_READ keeps others from writing,
// renaming or deleting it meanwhile, so the calls in the test can succeed only by waiting.
class TScanner {
public:
    explicit TScanner(const std::string& name) {
        const HANDLE file = CreateFileA(name.c_str(), GENERIC_READ, FILE_SHARE_READ, nullptr,
                                        OPEN_EXISTING, 0, nullptr);
        // Checks that the file is really held; otherwise the test would pass without any waiting.
        EXPECT_NE(file, INVALID_HANDLE_VALUE);
        FThread = std::jthread([file] {
            Sleep(300);
            CloseHandle(file);
        });
    }

private:
    // Joins when it is destroyed, so the handle is closed before the scanner's block ends.
    std::jthread FThread;
};

} // namespace

TEST(SysFiles, WaitUntilAVirusScannerClosesTheFile) {
    const TTempFolder folder;
    const std::string name = folder / "a.dat", newName = folder / "b.dat";
    std::ofstream(name) << "a";
    {
        const TScanner scanner(name);
        EXPECT_TRUE(SysRenameFile(name, newName));
    }
    {
        const TScanner scanner(newName);
        const TSysFile file = SysCreateFile(newName);
        EXPECT_NE(file, InvalidSysFile);
        SysCloseFile(file);
    }
    const TScanner scanner(newName);
    EXPECT_TRUE(SysDeleteFile(newName));
}
