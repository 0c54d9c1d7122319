// Two PCs write at the same time, and are killed in turn at random moments. SharedFolder.h explains
// how to run this on a real share. QV_SHARE_KILLS is the number of kills, and QV_SHARE_CUT a
// command that disconnects the share and connects it again.

#include "support/engine/FileCalls.h"
#include "support/engine/SecondProcess.h"
#include "support/engine/SharedFolder.h"
#include "support/engine/User.h"

#include <gtest/gtest.h>

#include <chrono>
#include <iostream>
#include <optional>
#include <thread>

namespace kartei {
namespace {

using namespace std::chrono_literals;
using TClock = std::chrono::steady_clock;

// The numbers of the records that count transactions: the total, followed by one for each PC.
const int Total = 100;
int CounterOf(int pc) {
    return Total + 1 + pc;
}

int Count(TUser& user, const std::string& table, int nr) {
    return std::atoi(user.NameOf(table, nr).c_str());
}

// Runs a transaction that changes "Teiln" and "Zeiten" in the same way, and then posts a record to
// "Kat". After each success, adds a byte to a local file.
void WriteOnce(TUser& user, int pc, const std::string& log, std::mt19937& random) {
    const auto countUp = [&](const std::string& table, int nr) {
        user.Put(table, nr, std::to_string(Count(user, table, nr) + 1), 1);
    };
    const int nr = random() % 30;
    const std::string name(1 + random() % 5, static_cast<char>('a' + random() % 26));
    const int memoLength = random() % 2000;
    user.Database().StartTransaction({"Teiln", "Zeiten"});
    TKarteiScopeGuard rollback([&] { user.Database().RollbackTransaction(); });
    for (const char* table : {"Teiln", "Zeiten"}) {
        memoLength < 500 ? user.Delete(table, nr) : user.Put(table, nr, name, memoLength);
        countUp(table, Total);
        countUp(table, CounterOf(pc));
    }
    user.Database().CommitTransaction(false);
    std::ofstream(log + "Teiln", std::ios::app) << '.';
    countUp("Kat", CounterOf(pc));
    std::ofstream(log + "Kat", std::ios::app) << '.';
}

// The arguments are the folder, the PC, the log, and what to do after an error.
const TPeerAction writeAction("write", [](const TPeerArguments& arguments) {
    std::mt19937 random(std::random_device{}());
    std::ofstream writes(arguments[2] + "writes", std::ios::app);
    const TFileCalls calls([&](const TFileCall& call) {
        if (call.Kind == TFileCall::Write) writes << '.' << std::flush;
        return TFileCalls::Pass;
    });
    for (;;) {
        try {
            TUser user(arguments[0]);
            user.Database().Session().ForceBufferFlush = std::getenv("QV_SHARE_A");
            for (const char* table : {"Teiln", "Zeiten", "Kat"}) user.Open(table);
            for (;;) {
                const auto start = TClock::now();
                WriteOnce(user, std::stoi(arguments[1]), arguments[2], random);
                // Gives the other PC a chance.
                std::this_thread::sleep_for(std::min<TClock::duration>(TClock::now() - start, 1s));
            }
        } catch (const EKarteiEngineError& e) {
            if (arguments[3] != "reopen")
                return std::string(e.what()) + ", system error " + std::to_string(e.OSErrorCode);
            std::ofstream(arguments[2] + "errors", std::ios::app) << '.';
            std::cerr << "PC " << arguments[1] << ": " << e.what() << '\n';
            std::this_thread::sleep_for(500ms);
        }
    }
});

class Writers : public testing::Test {
protected:
    Writers() {
        TUser user(Folder.A);
        for (const char* table : {"Teiln", "Zeiten", "Kat"}) user.Create(table, 2);
    }
    ~Writers() override {
        for (const auto& writer : FWriters)
            if (writer) writer->Kill();
    }

    const std::string& Path(int pc) const { return pc == 0 ? Folder.A : Folder.B; }
    std::string Log(int pc) const { return FLogs / std::to_string(pc); }
    int Logged(int pc, const std::string& what) const {
        std::error_code missing;
        const auto size = std::filesystem::file_size(Log(pc) + what, missing);
        return missing ? 0 : static_cast<int>(size);
    }

    bool HasJournalRecord(int pc) const {
        const TSysFile journal = SysOpenFile(Path(pc) + "kartei.lck.jnl", true, false);
        std::uint32_t length = 0;
        SysReadFile(journal, 0, &length, sizeof length);
        SysCloseFile(journal);
        return length != 0;
    }

    void Start(int pc, const std::string& afterError = "end") {
        FWriters[pc] = std::make_unique<TSecondProcess>();
        FWriters[pc]->Start("write", {Path(pc), std::to_string(pc), Log(pc), afterError});
    }
    // Waits until the log has grown by this many bytes.
    void Await(int pc, const std::string& what, int count) {
        const auto start = TClock::now();
        for (const int wanted = Logged(pc, what) + count; Logged(pc, what) < wanted;) {
            if (FWriters[pc]->HasResult()) throw std::runtime_error(FWriters[pc]->Result());
            if (TClock::now() - start > 5min) throw std::runtime_error("the writer is stuck");
            std::this_thread::sleep_for(std::getenv("QV_SHARE_A") ? 5ms : 1ms);
        }
    }
    void Kill(int pc) {
        // The writer must still be running.
        EXPECT_FALSE(FWriters[pc]->HasResult()) << FWriters[pc]->Result();
        std::exchange(FWriters[pc], nullptr)->Kill();
    }

    // Checks the table after the writer of a PC has died. The kill or an error may have come
    // between a write and its log entry, so the table may have one write more than the log.
    void ExpectAllWrites(TUser& user, int pc, bool comparesAll) {
        user.Database().StartTransaction({"Teiln", "Zeiten", "Kat"});
        if (comparesAll) ASSERT_EQ(user.Read("Teiln"), user.Read("Zeiten"));
        ASSERT_EQ(Count(user, "Teiln", Total), Count(user, "Zeiten", Total));
        ASSERT_EQ(Count(user, "Teiln", Total),
                  Count(user, "Teiln", CounterOf(0)) + Count(user, "Teiln", CounterOf(1)));
        for (const std::string table : {"Teiln", "Kat"}) {
            const int stored = Count(user, table, CounterOf(pc));
            ASSERT_GE(stored, Logged(pc, table)) << table;
            ASSERT_LE(stored, Logged(pc, table) + Logged(pc, "errors") + 1) << table;
            std::ofstream(Log(pc) + table) << std::string(stored, '.');
        }
        user.Database().RollbackTransaction();
    }
    void StopAndVerify() {
        for (const int pc : {0, 1}) Kill(pc);
        for (const int pc : {0, 1}) {
            TUser user(Path(pc));
            ExpectAllWrites(user, pc, true);
            EXPECT_TRUE(user.IsSound("Teiln") && user.IsSound("Zeiten") && user.IsSound("Kat"));
        }
    }

    TSharedFolder Folder;

private:
    TTempFolder FLogs;
    std::unique_ptr<TSecondProcess> FWriters[2];
};

TEST_F(Writers, LoseNothingWhenTheyAreKilled) {
    const int kills = std::getenv("QV_SHARE_KILLS") ? std::atoi(std::getenv("QV_SHARE_KILLS")) : 60;
    std::mt19937 random(1);
    std::optional<TUser> checkers[2];
    for (const int pc : {0, 1}) {
        checkers[pc].emplace(Path(pc));
        for (const char* table : {"Teiln", "Zeiten", "Kat"}) checkers[pc]->Open(table);
        Start(pc);
    }
    int unfinished = 0;
    for (int kill = 0; kill < kills; kill++) {
        SCOPED_TRACE(kill);
        const int pc = kill % 2;
        Await(pc, "writes", 1 + random() % 24); // up to the number of writes in a round
        Kill(pc);
        unfinished += HasJournalRecord(pc);
        ASSERT_NO_FATAL_FAILURE(ExpectAllWrites(*checkers[pc], pc, kill % 10 == 9));
        Start(pc);
        if (kill % 50 == 49) std::cout << kill + 1 << " kills" << std::endl;
    }
    for (auto& checker : checkers) checker.reset();
    StopAndVerify();
    std::cout << kills << " kills, " << Logged(0, "Teiln") + Logged(1, "Teiln") << " transactions, "
              << unfinished << " times a record in the journal\n";
}

TEST_F(Writers, GoOnWhenTheShareIsBack) {
    const char* const cut = std::getenv("QV_SHARE_CUT");
    if (!cut) GTEST_SKIP() << "needs a real share";
    for (const int pc : {0, 1}) Start(pc, "reopen");
    for (int round = 0; round <= 3; round++) {
        if (round > 0) ASSERT_EQ(std::system(cut), 0);
        for (const int pc : {0, 1}) Await(pc, "Kat", 2);
    }
    StopAndVerify();
}

} // namespace
} // namespace kartei
