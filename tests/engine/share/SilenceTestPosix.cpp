// The share doesn't answer, so that a single system call would take minutes.

#include "support/engine/FileCalls.h"
#include "support/engine/SilentFolder.h"
#include "support/engine/User.h"

#include <chrono>
#include <gtest/gtest.h>
#include <thread>

namespace kartei {
namespace {

using namespace std::chrono_literals;

// Checks that a folder which doesn't answer makes operations fail quickly, and that the table can
// be used again later. The fixture shortens the static TFolderAnswer::Patience, which outlives a
// test, and its destructor therefore sets it back. TSilentFolder makes the folder silent for a
// scope, while a TFileCalls handler counts the calls that get through.
class Silence : public testing::Test {
protected:
    Silence() {
        TFolderAnswer::Patience = 300ms;
        User.Create("Teiln", 3);
    }
    ~Silence() override { TFolderAnswer::Patience = 3s; }

    TTempFolder Folder;
    TUser User{Folder / ""};
};

TEST_F(Silence, OnlyTheFirstCallWaitsForASilentFolder) {
    const auto put = [&] { return EngineErrorOf([&] { User.Put("Teiln", 1, "away", 10); }); };
    // Lets the earlier answers of the folder grow old, as they would otherwise still count as
    // recent.
    std::this_thread::sleep_for(TFolderAnswer::RecentTime);
    int calls = 0;
    {
        const TSilentFolder silent(Folder / "");
        const TFileCalls share(
            [&](const TFileCall&) {
                ++calls;
                return TFileCalls::Pass;
            },
            TFileCalls::WithReadsAndLocks);
        EXPECT_NE(put(), 0);
        const auto start = std::chrono::steady_clock::now();
        // Together, the 100 attempts must take less than 100 times 300 ms, so they can't all wait
        // for the full patience.
        for (int i = 0; i < 100; ++i) EXPECT_NE(put(), 0);
        User.Closed("Teiln"); // the files are closed later
        EXPECT_LT(std::chrono::steady_clock::now() - start, 100 * TFolderAnswer::Patience);
    }
    // The operations must give up before any file call, since that call could hang.
    EXPECT_EQ(calls, 0);
    // Waits up to 60 seconds, 1200 times 50 ms, for the folder to answer.
    for (int i = 0; i < 1200 && !DoesFolderAnswer(Folder / ""); ++i)
        std::this_thread::sleep_for(50ms);
    EXPECT_EQ(User.NameOf("Teiln", 1), "Altdorf");
    User.Closed("Teiln").DeleteTable(); // nobody here has the old files open
}

} // namespace
} // namespace kartei
