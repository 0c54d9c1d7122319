/*
 * Saves three tables into one backup file, changes them, restores them and compares whole folders
 * byte for byte. The rule behind the tests is all or nothing: a damaged backup, a failed file
 * call, a table in use or a process that dies must leave each old table, and the older backup, as
 * they were. Failures are injected into the file calls one after another until a run gets through
 * undisturbed, so each step of the work is hit once.
 */
#include "support/engine/FileCalls.h"
#include "support/engine/SecondProcess.h"
#include "support/engine/User.h"

#include <gmock/gmock.h>

namespace kartei {
namespace {

using testing::Contains;
using testing::HasSubstr;

const std::vector<std::string> AllTables = {"Kat", "Teiln", "Zeiten"};

// The parameter is the compression, which only the TEST_P tests may read. The TEST_F tests share
// the fixture but must not call GetParam().
class Backup : public testing::TestWithParam<int> {
protected:
    Backup() {
        for (const std::string& name : AllTables) {
            FUser.Create(name, 3);
            FUser.Closed(name);
        }
        FEvents.OnLog = [&](const std::string& line) { FLog.push_back(line); };
    }
    bool Save(int compression = 0, const std::vector<std::string>& tables = AllTables) {
        return FUser.Database().Backup(FName, "Lauf 1", compression, tables, FEvents);
    }
    bool Restore(const std::vector<std::string>& tables = AllTables) {
        return FUser.Database().Restore(FName, tables, FEvents);
    }
    void ChangeAll() {
        for (const std::string& name : AllTables) {
            FUser.Put(name, 1, "Neustadt", 900);
            FUser.Closed(name);
        }
    }

    // FUser comes after the folders because its initializer uses FFolder, and so that it is
    // destroyed before them. Backups have a folder of their own, which keeps them out of the
    // comparisons of the table folder.
    TTempFolder FFolder, FBackups;
    const std::string FName = FBackups / "wk.bkp";
    TUser FUser{FFolder / ""};
    TKarteiBackupEvents FEvents;
    std::vector<std::string> FLog;
};

// Restoring the middle table shows that the data of the first is skipped correctly. Afterwards the
// three files of Teiln must equal the saved ones, and all others the changed ones.
TEST_P(Backup, RestoresTheSecondOfThreeTables) {
    const auto saved = FilesOfFolder(FFolder / "");
    ASSERT_TRUE(Save(GetParam()));
    EXPECT_EQ(FUser.Database().BackupInfo(FName)->Tables, AllTables);
    ChangeAll();
    auto expected = FilesOfFolder(FFolder / "");
    for (const char* file : {"Teiln.dat", "Teiln.idx", "Teiln.blb"})
        expected[file] = saved.at(file);
    // Table names ignore case, and a name that the backup doesn't contain is no error.
    ASSERT_TRUE(Restore({"TEILN", "Fehlt"}));
    EXPECT_TRUE(FilesOfFolder(FFolder / "") == expected);
    EXPECT_THAT(FLog, Contains("Restore of table Teiln completed"));
    ASSERT_TRUE(Restore());
    EXPECT_EQ(FUser.NameOf("Zeiten", 1), "Altdorf");
}

TEST_P(Backup, DamagedOneChangesNoTable) {
    ASSERT_TRUE(Save(GetParam()));
    const std::string good = ContentOfFile(FName);
    const auto replaced = [&](const std::string& from, const std::string& to) {
        // The names must be readable in the file even with compression: if find fails, replace
        // throws std::out_of_range. Both replacements keep the length, so nothing behind the name
        // moves.
        return std::string(good).replace(good.find(from), from.size(), to);
    };
    // Cut files give one code. Foreign content gives another, as do file names that lead out of
    // the folder or have an ending that no table file has.
    const std::pair<std::string, const char*> cases[] = {
        {good.substr(0, good.size() - 1), "9217"},
        {good.substr(0, good.size() / 2), "9217"},
        {"Dies ist keine Sicherung.", "12036"},
        {replaced("Teiln.idx", "../xx.idx"), "12036"},
        {replaced("Teiln.blb", "Teiln.exe"), "12036"}};
    ChangeAll();
    const auto before = FilesOfFolder(FFolder / "");
    for (const auto& [bytes, code] : cases) {
        std::ofstream(FName, std::ios::binary) << bytes;
        EXPECT_FALSE(Restore());
        EXPECT_THAT(FLog.back(), AllOf(HasSubstr("Error during restore"), HasSubstr(code)));
        // Even the backup that lacks just its last byte must be noticed before the first table is
        // replaced.
        EXPECT_TRUE(FilesOfFolder(FFolder / "") == before);
    }
    EXPECT_FALSE(FUser.Database().BackupInfo(FFolder / "Kat.dat"));
}

INSTANTIATE_TEST_SUITE_P(Compression, Backup, testing::Values(0, 6));

TEST_F(Backup, DamagedTableReplacesNoSoundOne) {
    ASSERT_TRUE(Save());
    std::string backup = ContentOfFile(FName);
    // Alters one letter of a record behind the entry of Teiln.dat. This needs the uncompressed
    // backup, where the text can be found.
    backup.at(backup.find("Altdorf", backup.find("Teiln.dat"))) = 'B';
    std::ofstream(FName, std::ios::binary) << backup;
    ChangeAll();
    const auto before = FilesOfFolder(FFolder / "");
    EXPECT_FALSE(Restore());
    EXPECT_THAT(FLog.back(), AllOf(HasSubstr("8962"), HasSubstr("Teiln")));
    EXPECT_TRUE(FilesOfFolder(FFolder / "") == before);
    // The damaged table is restored, since there is no better one.
    std::filesystem::resize_file(FFolder / "Teiln.dat", 2000);
    EXPECT_TRUE(Restore());
    EXPECT_EQ(FUser.NameOf("Teiln", 2), "Altdorf");
    EXPECT_THAT(FLog, Contains("Table Teiln is damaged in the backup"));
}

TEST_F(Backup, OthersReadMeanwhileButTheirTableIsNotRestored) {
    TUser other(FFolder / "");
    // Lets the forbidden write below give up quickly instead of holding up the backup that calls
    // it.
    other.Engine.WriteLockTimeout = 1;
    other.Open("Zeiten");
    int reads = 0;
    FEvents.OnSteppedProgress = [&](const std::string& step, int percentDone) {
        // Picks a single moment of the backup, the start of the second table, so the counter ends
        // at exactly 1. At that moment another user can read Zeiten but not write to it.
        if (step != "Teiln (data)" || percentDone != 0) return;
        reads += other.NameOf("Zeiten", 2) == "Altdorf";
        EXPECT_EQ(EngineErrorOf([&] { other.Put("Zeiten", 9, "Neu", 1); }), KARTEI_WRITELOCK);
    };
    ASSERT_TRUE(Save());
    EXPECT_EQ(reads, 1);
    // The function refers to local variables and expects a locked table, which holds for the
    // backup alone.
    FEvents.OnSteppedProgress = nullptr;
    ChangeAll();
    // The other user still has Zeiten open. The restore fails as a whole, so Kat keeps its changed
    // content too, although nobody blocks it.
    EXPECT_FALSE(Restore());
    EXPECT_THAT(FLog.back(), HasSubstr("11013"));
    EXPECT_EQ(other.NameOf("Kat", 1), "Neustadt");
}

TEST_F(Backup, AFailedBackupKeepsTheOlderBackup) {
    ASSERT_TRUE(Save(0, {"Kat"}));
    const auto before = FilesOfFolder(FBackups / "");
    // A table that doesn't exist fails the backup, in contrast to the restore.
    EXPECT_FALSE(Save(0, {"Teiln", "Fehlt"}));
    for (int failing = 0;; failing++) {
        ASSERT_TRUE(FilesOfFolder(FBackups / "") == before) << failing;
        int seen = 0;
        const TFileCalls calls([&](const TFileCall& call) {
            // The count rises only for files whose names begin with that of the backup, which
            // includes temporary ones named after it. Round 0 fails the first such call, round 1
            // the second, and so on.
            const bool fails = call.FileName.starts_with("wk.bkp") && seen++ == failing;
            return fails ? TFileCalls::Fail : TFileCalls::Pass;
        });
        if (!Save(0, {"Teiln"})) continue;
        // A success with more calls than this would mean that a failed call went unnoticed.
        EXPECT_LE(seen, failing);
        break;
    }
    EXPECT_THAT(FileNamesOfFolder(FBackups / ""), testing::ElementsAre("wk.bkp"));
}

TEST_F(Backup, FailedRestoreLeavesAllOldTables) {
    // Naming Kat twice must not upset the backup or the restore.
    ASSERT_TRUE(Save(0, {"Kat", "Teiln", "Kat"}));
    ChangeAll();
    FUser.Database().Session().LockRetries = 0;
    const auto before = FilesOfFolder(FFolder / "");
    for (int failing = 0;; failing++) {
        ASSERT_TRUE(FilesOfFolder(FFolder / "") == before) << failing;
        int seen = 0;
        const TFileCalls calls([&](const TFileCall& call) {
            const bool fails = call.Kind == TFileCall::Rename && seen++ == failing;
            return fails ? TFileCalls::Fail : TFileCalls::Pass;
        });
        if (Restore()) break;
        // If the restore failed although no renaming was made to fail, there is another cause, and
        // the loop would never end.
        ASSERT_GT(seen, failing) << FLog.back();
    }
    EXPECT_EQ(FUser.NameOf("Kat", 1) + FUser.NameOf("Teiln", 1), "AltdorfAltdorf");
}

// The arguments are the folder, the backup, and the number of renamings before the process dies.
const TPeerAction restoreAction("dieInRestore", [](const TPeerArguments& arguments) {
    TUser user(arguments[0]);
    int left = std::stoi(arguments[2]);
    const TFileCalls calls([&](const TFileCall& call) {
        // With left at 2, two renamings pass and the process dies in the third. If there are
        // fewer, the restore completes.
        const bool dies = call.Kind == TFileCall::Rename && left-- == 0;
        return dies ? TFileCalls::DieHalfway : TFileCalls::Pass;
    });
    return user.Database().Restore(arguments[1], AllTables) ? "done" : "failed";
});

TEST_F(Backup, RestoreThatDiesLeavesAllOldTables) {
    ASSERT_TRUE(Save());
    ChangeAll();
    int renamings = 0;
    // Each round lets the second process get one renaming further, and Call throws as long as it
    // dies. FUser then reads right away, without any repair by the test, and must see three sound
    // old tables; after the round that completes, three restored ones.
    for (bool dies = true; dies; renamings++) {
        try {
            TSecondProcess().Call("dieInRestore", {FFolder / "", FName, std::to_string(renamings)});
            dies = false;
        } catch (const std::runtime_error&) {
        }
        for (const std::string& name : AllTables) {
            ASSERT_EQ(FUser.NameOf(name, 1), dies ? "Neustadt" : "Altdorf") << renamings;
            ASSERT_TRUE(FUser.IsSound(name)) << renamings;
        }
    }
    // The counter ends one above the number of deaths, so there were at least 18: two for each of
    // the three files of three tables.
    EXPECT_GT(renamings, 18);
}

// Dies when the first table has all its changes, and the second one only some.
const TPeerAction commitAction("dieInCommit", [](const TPeerArguments& arguments) {
    TUser user(arguments[0]);
    user.Database().StartTransaction({"Teiln", "Zeiten"});
    for (const char* table : {"Teiln", "Zeiten"}) user.Put(table, 7, "Halb", 900);
    // Set up after the changes, so that the process dies in the commit and not while the records
    // are being written.
    const TFileCalls calls([](const TFileCall& call) {
        return call.FileName == "Zeiten.idx" ? TFileCalls::DieHalfway : TFileCalls::Pass;
    });
    user.Database().CommitTransaction(false);
    return "done";
});

TEST_F(Backup, HoldsNothingOfAnInterruptedCommit) {
    const std::string before = FUser.ReadBoth(); // the tables stay open
    const std::string data = ContentOfFile(FFolder / "Teiln.dat");
    EXPECT_ANY_THROW(TSecondProcess().Call("dieInCommit", {FFolder / ""}));
    // Proves that the commit had already reached the disk for Teiln; otherwise the test would show
    // nothing.
    ASSERT_TRUE(ContentOfFile(FFolder / "Teiln.dat") != data);
    ASSERT_TRUE(Save());

    // A separate folder makes the result depend on the backup alone, not on what the original
    // folder still holds for undoing the commit.
    const TTempFolder elsewhere;
    TUser user(elsewhere / "");
    ASSERT_TRUE(user.Database().Restore(FName, AllTables));
    EXPECT_EQ(user.ReadBoth(), before);
    EXPECT_TRUE(user.IsSound("Teiln") && user.IsSound("Zeiten"));
}

} // namespace
} // namespace kartei
