// The program dies while it replaces tables by new ones. The next user must find a complete table.

#include "engine/maintenance/IndexCheck.h"
#include "support/engine/FileCalls.h"
#include "support/engine/SecondProcess.h"
#include "support/engine/User.h"

#include <gmock/gmock.h>

#include <chrono>
#include <filesystem>
#include <optional>
#include <random>
#include <thread>

namespace kartei {
namespace {

namespace fs = std::filesystem;

// A peer process is made to die while it optimizes, repairs or renames a table, and this process
// then opens the folder as the next user would. The first test kills the peer after a random time.
// The DeathInSwap tests instead count file calls from the first renaming of a table's file, and
// let the peer die at each of them in turn. Between deaths, they restore the same saved bytes of
// the folder, so every death meets an identical table. Each table found is compared with the
// contents recorded before the damage.
const TPeerAction optimizeAction("optimizeForever", [](const TPeerArguments& arguments) {
    TKarteiEngineManager engine;
    engine.TempTablesInDatabase = true;
    engine.Initialize();
    TKarteiDatabaseManager& database =
        engine.StartSession().OpenDatabase("WK", arguments[0], false, false);
    // Has no exit, so the process ends only by being killed. Backups are kept in the first round,
    // suppressed in the second, and so on, so that the kill can hit either way of replacing the
    // table.
    for (bool suppressBackups = false;; suppressBackups = !suppressBackups) {
        TKarteiCursor& cursor = database.AddCursor(std::make_unique<TKarteiCursor>(database));
        cursor.SetTableName("Teiln");
        cursor.Exclusive = true;
        OptimizeTable(cursor, "Name", suppressBackups);
        database.RemoveCursor(cursor);
    }
    return std::string();
});

TEST(Crash, LeavesOneCompleteTable) {
    TTempFolder folder;
    const int count = 100;
    {
        TKarteiEngineManager engine;
        engine.Initialize();
        TKarteiDatabaseManager& database =
            engine.StartSession().OpenDatabase("WK", folder / "", false, false);
        TKarteiCursor& cursor = database.AddCursor(std::make_unique<TKarteiCursor>(database));
        cursor.SetTableName("Teiln");
        cursor.Exclusive = true;
        CreateTable(cursor,
                    TestTable()
                        .Field("Name", dtString, 20)
                        .Field("Notiz", dtBlob, 0, subMemo)
                        .Index("Name", {"Name"})
                        .Definition,
                    false, true);
        for (int i = 0; i < count; i++) {
            TestRecord record(cursor);
            // As 37 and 100 have no common factor, each number from 0 to 99 occurs once, but out
            // of order: 0, 37, 74, 11 and so on.
            record.Set("Name", std::to_string(i * 37 % count));
            cursor.OpenBlob(2, record, bmReadWrite);
            cursor.PutBlob(2, record, 0, "Notiz", 5);
            cursor.AppendRecord(record);
            cursor.ReleaseBlobHandles(record, fnCursor);
        }
        engine.Reset();
    }

    std::mt19937 random(1);
    for (int round = 0; round < 25; round++) {
        SCOPED_TRACE(round);
        TSecondProcess peer;
        peer.Start("optimizeForever", {folder / ""});
        // Waits from 20 to just under 50 milliseconds. The fixed seed repeats the same delays in
        // each run, but the place where the kill hits still depends on the machine.
        std::this_thread::sleep_for(std::chrono::microseconds(20000 + random() % 30000));
        peer.Kill();

        TKarteiEngineManager engine;
        engine.Initialize();
        TKarteiDatabaseManager& database =
            engine.StartSession().OpenDatabase("WK", folder / "", false, false);
        TKarteiCursor& cursor = database.AddCursor(std::make_unique<TKarteiCursor>(database));
        cursor.SetTableName("Teiln");
        cursor.OpenCursor();
        // The count leaves out index 0, so one index is expected here although the next line
        // verifies numbers 0 and 1.
        ASSERT_EQ(cursor.IndexCount(), 1);
        EXPECT_TRUE(VerifyIndex(cursor, 0, count) && VerifyIndex(cursor, 1, count));
        TestRecord record(cursor);
        int read = 0;
        for (; cursor.GetNextRecord(record) == 0; read++) {
            EXPECT_EQ(cursor.OpenBlob(2, record, bmRead), 5);
            cursor.FreeBlob(2, record);
        }
        EXPECT_EQ(read, count);
        engine.Reset();
        // The killed process can leave files with a tilde in their names. They are deleted so that
        // the next round doesn't start with them.
        for (const auto& entry : fs::directory_iterator(folder / ""))
            if (entry.path().string().find('~') != std::string::npos) fs::remove(entry.path());
    }
}

// The works are looked up by name because only strings can be handed to the other process. "Open"
// replaces nothing itself. It serves to interrupt a user who finds the remains of an earlier
// death.
const std::map<std::string, void (*)(TUser& user)> Swaps = {
    {"Repair", [](TUser& user) { RepairTable(user.Closed("Teiln"), false, false, true, false); }},
    {"OptimizeWithBackup", [](TUser& user) { OptimizeTable(user.Closed("Teiln"), "Name", false); }},
    {"Rename", [](TUser& user) { user.Closed("Teiln").RenameTable("Neu"); }},
    {"Open", [](TUser& user) { user.Database().ListTableNames(); }},
};

// The arguments are the folder, the work, and the number of file calls before the program dies,
// counted from the first renaming of a table's file.
const TPeerAction swapAction("dieInSwap", [](const TPeerArguments& arguments) {
    int callsLeft = std::stoi(arguments[2]);
    bool counts = false;
    const TFileCalls fate([&](const TFileCall& call) {
        // Once set, this stays set. Renamings of files with ".~" in their names don't start the
        // count.
        counts |= call.Kind == TFileCall::Rename && call.FileName.find(".~") == std::string::npos;
        // The number falls only after counting has begun, because && stops at a false left side.
        // With 0, the process dies in the first renaming itself. With 3, three calls pass and the
        // fourth is fatal.
        return counts && callsLeft-- == 0 ? TFileCalls::DieHalfway : TFileCalls::Pass;
    });
    TUser user(arguments[0]);
    Swaps.at(arguments[1])(user);
    return "done";
});

class DeathInSwap : public testing::TestWithParam<const char*> {
protected:
    DeathInSwap() {
        {
            TUser user(Folder);
            user.Create("Teiln", 8);
            user.Delete("Teiln", 2); // so that the new table has different files
            OptimizeTable(user.Closed("Teiln"), "Name", false); // leaves an earlier backup
            // This record is newer than the backup, so Text differs from what the backup holds. A
            // table restored from the wrong files would be noticed.
            user.Put("Teiln", 9, "Aach", 700);
            Text = user.Read("Teiln");
        }
        // The user above is gone by now, so the bytes are those of a closed table.
        OldFiles = FilesOfFolder(Folder);
    }
    // Overwrites the saved files but deletes no others. What a crash has left beside them stays,
    // which TableFromABackupIsLeftAlone needs.
    void StoreOldFiles() const {
        for (const auto& [name, bytes] : OldFiles)
            std::ofstream(Folder + name, std::ios::binary) << bytes;
    }
    void StartAnew() const {
        for (const auto& entry : fs::directory_iterator(Folder)) fs::remove(entry.path());
        StoreOldFiles();
    }
    // Returns false if the work reached its end, which means that it made no more than the given
    // number of counted calls. Any std::runtime_error from the call is taken as the death of the
    // process.
    bool Dies(const std::string& work, int call) const {
        try {
            EXPECT_EQ(TSecondProcess().Call("dieInSwap", {Folder, work, std::to_string(call)}),
                      "done");
            return false;
        } catch (const std::runtime_error&) {
            return true;
        }
    }
    // A failed ASSERT leaves only this method, not the test. That is why the loops of the callers
    // ask HasFailure() before they go on.
    void ExpectOneTable(TUser& user) const {
        const bool isRenamed = !user.Database().TableExists("Teiln");
        ASSERT_TRUE(!isRenamed || GetParam() == std::string("Rename"));
        const char* const name = isRenamed ? "Neu" : "Teiln";
        EXPECT_EQ(user.Read(name), Text);
        EXPECT_TRUE(user.IsSound(name));
        EXPECT_THAT(user.Database().ListTableNames(), testing::ElementsAre(name));
        // The earlier backup must survive each death, and it keeps the old name even if the table
        // is now called "Neu".
        for (const char* backup : {"Teiln.dbk", "Teiln.ibk", "Teiln.bbk"})
            EXPECT_TRUE(fs::exists(Folder + backup)) << backup;
    }

    TTempFolder TempFolder;
    // Initialised from TempFolder, which therefore has to be declared first.
    const std::string Folder = TempFolder / "";
    std::string Text;
    std::map<std::string, std::string> OldFiles;
};

TEST_P(DeathInSwap, NextUserFindsTheTable) {
    int call = 0;
    // Dies one file call later in each round, until the work survives. That last round checks the
    // finished result as well.
    for (bool dies = true; dies && !HasFailure(); call++) {
        SCOPED_TRACE(call);
        StartAnew();
        // The next user has opened the folder either before the crash or after it.
        std::optional<TUser> user;
        if (call % 2 == 0) user.emplace(Folder);
        dies = Dies(GetParam(), call);
        if (!user) user.emplace(Folder);
        ExpectOneTable(*user);
    }
    // The surviving round is counted too, so 5 means four deaths. Without this check, a work that
    // never dies would pass.
    EXPECT_GT(call, 4);
}

TEST_P(DeathInSwap, UndoingCanBeInterruptedToo) {
    int call = 0;
    for (bool dies = true; dies && !HasFailure(); call++) {
        SCOPED_TRACE(call);
        StartAnew();
        // Stops the work in the middle of its swap, at the fourth counted call for a renaming and
        // at the sixth for the others.
        ASSERT_TRUE(Dies(GetParam(), GetParam() == std::string("Rename") ? 3 : 5));
        // Counting begins at a renaming here too, so this process can only die if opening the
        // folder renames a table's files back or forth.
        dies = Dies("Open", call);
        TUser user(Folder);
        ExpectOneTable(user);
    }
    EXPECT_GT(call, 3);
}

TEST_P(DeathInSwap, TableFromABackupIsLeftAlone) {
    // The comma makes StartAnew run before each death. The loop ends without a check as soon as
    // the work survives.
    for (int call = 0; StartAnew(), Dies(GetParam(), call); call++) {
        SCOPED_TRACE(call);
        // Acts as a person who copies the saved files back after the crash. The remains of the
        // swap are still there, and must not be applied to these files.
        StoreOldFiles();
        EXPECT_EQ(TUser(Folder).Read("Teiln"), Text);
        for (const char* name : {"Teiln.dat", "Teiln.idx", "Teiln.blb"})
            EXPECT_TRUE(ContentOfFile(Folder + name) == OldFiles.at(name)) << name;
    }
}

INSTANTIATE_TEST_SUITE_P(, DeathInSwap, testing::Values("Repair", "OptimizeWithBackup", "Rename"),
                         [](const auto& info) { return info.param; });

} // namespace
} // namespace kartei
