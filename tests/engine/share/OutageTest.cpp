// The share becomes unavailable at a certain file call, and later comes back.

#include "support/engine/FileCalls.h"
#include "support/engine/User.h"

#include <gtest/gtest.h>

namespace kartei {
namespace {

// Lets file calls fail or pass by their number and checks what the tables contain afterwards. The
// fixture has one user with two tables of equal content. A test installs a TFileCalls handler for
// a limited scope, runs an operation within it, and compares names, files or rows. Two of the
// tests repeat this with a rising number until the operation ends before the chosen call, so that
// its calls are tried one after the other.
class Outage : public testing::Test {
protected:
    Outage() {
        for (const char* table : {"Teiln", "Zeiten"}) User.Create(table, 8);
    }

    void ChangeBoth(const std::string& name) {
        User.Database().StartTransaction({"Teiln", "Zeiten"});
        // The guard isn't cancelled after the commit, so RollbackTransaction must also cope with a
        // transaction that has already ended.
        const TKarteiScopeGuard rollback([&] { User.Database().RollbackTransaction(); });
        for (const char* table : {"Teiln", "Zeiten"}) User.Put(table, 2, name, 1500);
        User.Database().CommitTransaction(true);
    }
    void ExpectSound() {
        // The tables get the same changes, so a write that reached just one of them shows up as a
        // difference.
        EXPECT_EQ(User.Read("Teiln"), User.Read("Zeiten"));
        EXPECT_TRUE(User.IsSound("Teiln") && User.IsSound("Zeiten"));
    }

    TTempFolder Folder;
    TUser User{Folder / ""};
};

TEST_F(Outage, GivesAnErrorAndThenItWorksAgain) {
    int first = 1;
    for (bool isReached = true; isReached && !HasFailure(); first++) {
        SCOPED_TRACE(first);
        const std::string name = "cut" + std::to_string(first);
        // Opens the table before the handler exists, so that the calls for opening aren't counted.
        User.Open("Teiln");
        int calls = 0;
        int error = 0;
        {
            const TFileCalls share(
                [&](const TFileCall&) {
                    // From this call on everything fails, as in a real outage. With first = 3, two
                    // calls pass.
                    return ++calls < first ? TFileCalls::Pass : TFileCalls::Fail;
                },
                TFileCalls::WithReadsAndLocks);
            error = EngineErrorOf([&] { User.Put("Teiln", 1, name, 1500); });
        }
        isReached = calls >= first;
        EXPECT_LT(calls, first + 30); // doesn't wait for locks that nobody has
        // The write may succeed or report an error, but it must not get lost silently.
        EXPECT_TRUE(User.NameOf("Teiln", 1) == name || error != 0);
        User.Put("Teiln", 1, "back", 10);
        TUser(Folder / "").Put("Teiln", 1, "other", 10); // no lock remains
        EXPECT_TRUE(User.IsSound("Teiln"));
    }
    EXPECT_GT(first, 20);
}

TEST_F(Outage, FailedCreationLeavesNoFile) {
    // The folder must look like this again after each attempt, whether the creation failed or not.
    const std::vector<std::string> names = FileNamesOfFolder(Folder / "");
    int failing = 1;
    for (;; failing++) {
        int calls = 0;
        const TFileCalls share(
            [&](const TFileCall&) {
                // Unlike in the test above, a single call fails and the later ones pass, so the
                // cleaning up can work.
                return ++calls == failing ? TFileCalls::Fail : TFileCalls::Pass;
            },
            TFileCalls::WithReadsAndLocks);
        const int error = EngineErrorOf([&] { User.Create("Neu", 0); });
        // Also moves the counter to the failing number, so that the handler can't fail a call of
        // DeleteTable. If failing is 5 and the creation took 3 calls, the next call is number 6.
        const bool isReached = std::exchange(calls, failing) >= failing;
        // The creation can survive some failures, and then the table has to go before the names
        // are compared.
        if (error == 0) User.Closed("Neu").DeleteTable();
        ASSERT_EQ(FileNamesOfFolder(Folder / ""), names) << failing;
        if (!isReached) break;
    }
    EXPECT_GT(failing, 20);
}

// The connection comes back without an error. But meanwhile its locks were lost, and another PC has
// undone the first half of the write.
TEST_F(Outage, SecondHalfOfAWriteDoesNotStayAlone) {
    for (const int step : {2, 4, 6}) {
        SCOPED_TRACE(step);
        const std::string text = User.ReadBoth();
        {
            int writes = 0;
            const TFileCalls share([&](const TFileCall& call) {
                // Counts from 0, so step 2 interferes just before the third write. The counter is
                // then already past the step, which keeps this from happening twice.
                if (call.Kind != TFileCall::Write || writes++ != step) return TFileCalls::Pass;
                std::filesystem::remove(Folder / "kartei.lck");
                TUser(Folder / "").Open("Teiln");
                return TFileCalls::Pass;
            });
            EXPECT_EQ(EngineErrorOf([&] { ChangeBoth("Zell"); }), KARTEI_WRITEERR);
        }
        // The rows are the old ones in both tables, so nothing of the failed transaction has
        // remained.
        EXPECT_EQ(User.ReadBoth(), text);
        ExpectSound();
    }
}

} // namespace
} // namespace kartei
