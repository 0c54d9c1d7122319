/*
 * Tests a table that a second process uses as well: what each sees of the other's changes, which
 * locks they refuse each other, and what transactions, failed writes and reopening leave in the
 * files. The test process works on the table directly and sends commands to the other one through
 * Peer, whose answer is a text such as "done", "changed" or "error" with a number. Call waits for
 * the answer, while Start and Result let both processes work at the same time. LockRecord leaves
 * the table read-locked, so that lock must be released before the other process can write.
 */
#include "TestTables.h"
#include "support/engine/DiskLimit.h"
#include "support/engine/EngineFixture.h"
#include "support/engine/FileCalls.h"
#include "support/engine/SecondProcess.h"

#include <thread>

using namespace kartei;

namespace {

// A table "Kat" in a folder, and a second process that also uses the folder.
class TableManager : public EngineFixture {
protected:
    TableManager() {
        // Database is declared further down but is already open here, since all members are
        // initialised before the constructor's body runs.
        CreateNumbers(Database, "Kat");
        Session->LockWait = 20;
    }

    TKarteiTableManager& Open() { return Database.OpenTable("Kat", {}); }

    std::string Load(const std::string& name) { return ContentOfFile(Folder / name); }
    // Joins the three files, so that one comparison covers the whole table.
    std::string LoadTable() { return Load("Kat.dat") + Load("Kat.idx") + Load("Kat.blb"); }

    // Calls the second process, which is started when first needed.
    std::string Peer(const std::string& action, const TPeerArguments& arguments = {}) {
        // Once this has run, a test may also use Start, Result and Kill of Second directly.
        if (!Second) {
            Second.emplace();
            Second->Call("database", {Folder / ""});
        }
        return Second->Call(action, arguments);
    }

    TKarteiDatabaseManager& Database = Session->OpenDatabase("WK", Folder / "", false, false);
    std::optional<TSecondProcess> Second;
};

} // namespace

// Other processes

TEST_F(TableManager, ChangesAreSeenAtTheNextLock) {
    TKarteiTableManager& table = Open();
    WriteNumber(table, 1);
    EXPECT_EQ(Peer("read", {"Kat"}), "1");
    const int stamp = table.LastDataUpdateStamp();
    EXPECT_EQ(Peer("write", {"Kat", "2 3"}), "done");
    // The peer has added two records, but the count remains the remembered one until the table is
    // locked again.
    EXPECT_EQ(table.DataFile().RecordCount(), 1);
    // True tells that the table has changed. The second call finds it locked already, and one
    // unlock is enough for both, or the peer couldn't write 4 below.
    EXPECT_TRUE(table.ReadLockTable());
    EXPECT_FALSE(table.ReadLockTable());
    table.ReadUnlockTable();
    EXPECT_NE(table.LastDataUpdateStamp(), stamp);
    EXPECT_EQ(ReadNumbers(table), "1 2 3");

    Peer("write", {"Kat", "4"});
    EXPECT_TRUE(table.WriteLockTable());
    table.WriteUnlockTable();
    EXPECT_EQ(ReadNumbers(table), "1 2 3 4");
}

TEST_F(TableManager, RecordsAreLockedForOneEditor) {
    TKarteiTableManager& table = Open();
    WriteNumber(table, 1);
    Peer("lock record", {"Kat", "1"});
    // There is no record 7 yet, but its number can be locked all the same.
    Peer("lock record", {"Kat", "7"});
    EXPECT_EQ(EngineErrorOf([&] { table.LockRecord(1); }), KARTEI_RECLOCKFAILED);
    // A refused record lock must not leave the table locked, or the peer could no longer write.
    EXPECT_FALSE(table.TableLockManager()->IsLocked());
    EXPECT_EQ(EngineErrorOf([&] { table.LockTable(); }), KARTEI_LOCKED);
    EXPECT_FALSE(table.LockRecord(2));
    // Even the owner can't lock a record twice, so two editors in one process are kept apart as
    // well.
    EXPECT_EQ(EngineErrorOf([&] { table.LockRecord(2); }), KARTEI_RECLOCKFAILED);
    EXPECT_EQ(EngineErrorOf([&] { table.LockTable(); }), KARTEI_LOCKED);
    EXPECT_EQ(EngineErrorOf([&] { table.UnlockRecord(3); }), KARTEI_UNLOCKFAILED);
    table.UnlockRecord(2);
    table.ReadUnlockTable();

    // The waiting user gets the record as it is after the change, and doesn't prevent others from
    // writing.
    Second->Start("write", {"Kat", "2"});
    Second->Result();
    Second->Start("unlock record", {"Kat", "1"});
    // Waits until the peer releases record 1, and returns true because the peer has written record
    // 2 in the meantime.
    EXPECT_TRUE(table.LockRecord(1));
    EXPECT_EQ(ReadNumbers(table), "1 2");
    Second->Result();
    table.ReadUnlockTable();
    table.UnlockRecord(1);

    // The peer still holds record 7, and its death frees it.
    Second->Kill();
    EXPECT_FALSE(table.LockRecord(7));
}

TEST_F(TableManager, LockingGivesUpAfterItsRetries) {
    TKarteiTableManager& table = Open();
    Peer("lock semaphore", {"Kat", "1024"});
    // A counter of one byte would wrap from 255 to 0 and never reach 300, so the call would not
    // return. Without a wait between the tries, the test stays short.
    Session->LockRetries = 300; // more than a byte can count
    Session->LockWait = 0;
    EXPECT_FALSE(table.LockSemaphore(1024));
    // Semaphores are numbered from 1 to 1024. Other numbers give false, not an error.
    EXPECT_FALSE(table.LockSemaphore(0));
    EXPECT_FALSE(table.LockSemaphore(1025));
    EXPECT_TRUE(table.LockSemaphore(1));
    EXPECT_TRUE(table.UnlockSemaphore(1));
}

// If a transaction changes many records, it soon locks all of them with a few locks, except those
// that others are editing.
TEST_F(TableManager, ATransactionReplacesManyRecordLocksByAFewLocks) {
    TKarteiTableManager& table = Open();
    Peer("lock record", {"Kat", "500"});
    table.LockRecord(700); // a user who is still typing after the transaction
    table.ReadUnlockTable();
    // Declared before the hook that counts in it, so that it outlives the hook.
    int locks = 0;
    const TFileCalls calls(
        [&](const TFileCall& call) {
            locks += call.Kind == TFileCall::Lock;
            return TFileCalls::Pass;
        },
        TFileCalls::WithReadsAndLocks);
    Database.StartTransaction({"Kat"});
    // Locks 1000 different records, the odd numbers up to 1999. One file lock for each of them
    // would exceed the limit below ten times over.
    for (int number = 1; number <= 2000; number += 2) {
        table.LockRecord(number);
        table.UnlockRecord(number);
    }
    EXPECT_LT(locks, 100);
    // Record 901 stays locked beyond the commit, like 700, which was locked before the transaction
    // began.
    table.LockRecord(901);
    EXPECT_EQ(EngineErrorOf([&] { table.LockRecord(500); }), KARTEI_RECLOCKFAILED);
    // 499 and 501 show that the gap left for the peer's record 500 is no wider than that record.
    for (const char* number : {"1", "499", "501", "700", "1999"})
        EXPECT_EQ(Peer("lock record", {"Kat", number}), "error 10258") << number;
    EXPECT_EQ(EngineErrorOf([&] { table.LockTable(); }), KARTEI_LOCKED);

    Database.CommitTransaction(false);
    // The commit frees the records that were unlocked during the transaction, but keeps 700 and
    // 901, which are still being edited.
    for (const char* number : {"1", "499", "1999"}) {
        EXPECT_EQ(Peer("lock record", {"Kat", number}), "done") << number;
        Peer("unlock record", {"Kat", number});
    }
    for (const char* number : {"700", "901"})
        EXPECT_EQ(Peer("lock record", {"Kat", number}), "error 10258") << number;
    table.UnlockRecord(901);
    table.UnlockRecord(700);
    Peer("unlock record", {"Kat", "500"});
    // The table can be locked only now that neither process holds a record.
    EXPECT_FALSE(table.LockTable());
}

// The transaction has locked all records, but nobody is editing them. Others can lock them when it
// ends.
TEST_F(TableManager, EditingWaitsForALargeTransaction) {
    TKarteiTableManager& table = Open();
    // The peer opens the table beforehand, so that only its record lock has to wait for the
    // transaction.
    Peer("open", {"Kat"});
    Database.StartTransaction({"Kat"});
    for (int number = 1; number <= 50; number += 2) {
        table.LockRecord(number);
        table.UnlockRecord(number);
    }
    // The transaction asked only for odd numbers, so 40 is locked merely because all records are.
    Second->Start("lock record", {"Kat", "40"});
    // The peer usually gives up after 150 ms. During a transaction, it waits until the transaction
    // ends.
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    EXPECT_FALSE(Second->HasResult());
    Database.CommitTransaction(false);
    EXPECT_EQ(Second->Result(), "done");
}

TEST_F(TableManager, TheTableLockKeepsOthersFromWriting) {
    TKarteiTableManager& table = Open();
    Peer("write", {"Kat", "1"});
    EXPECT_EQ(Peer("lock table", {"Kat"}), "done");
    EXPECT_EQ(EngineErrorOf([&] { table.LockTable(); }), KARTEI_LOCKED);
    EXPECT_EQ(EngineErrorOf([&] { table.LockRecord(5); }), KARTEI_RECLOCKFAILED);
    // The owner of the table lock doesn't block readers.
    EXPECT_EQ(ReadNumbers(table), "1");
    // The table lock keeps other writers away, but its owner can't write either while somebody is
    // reading.
    table.ReadLockTable();
    EXPECT_EQ(Peer("write", {"Kat", "2"}), "error 10227");
    table.ReadUnlockTable();
    EXPECT_EQ(Peer("write", {"Kat", "2"}), "done");
    Peer("unlock table", {"Kat"});

    // True because the peer has written 2 since this process last locked the table.
    EXPECT_TRUE(table.LockTable());
    EXPECT_FALSE(table.LockRecord(1)); // the table lock includes all records
    // This is accepted but has no effect: the table lock still covers the record, as the peer's
    // refusal shows.
    table.UnlockRecord(1);
    EXPECT_EQ(Peer("lock record", {"Kat", "1"}), "error 10258");
    table.UnlockTable();
    EXPECT_EQ(Peer("lock record", {"Kat", "1"}), "done");
    EXPECT_EQ(EngineErrorOf([&] { table.UnlockTable(); }), KARTEI_UNLOCKFAILED);
}

// Transactions

TEST_F(TableManager, ARollbackLeavesNoTrace) {
    TKarteiTableManager& table = Open();
    WriteNumber(table, 1);
    const std::string before = LoadTable();
    // An empty list of tables starts a transaction that includes Kat as well.
    for (const auto& tables : std::vector<std::vector<std::string>>{{}, {"Kat"}}) {
        Database.StartTransaction(tables);
        const int stamp = table.LastDataUpdateStamp();
        WriteNumber(table, 2);
        table.LockRecord(1);
        table.UnlockRecord(1);
        table.LockRecord(1); // the record is still locked, so this costs nothing
        table.UnlockRecord(1);
        EXPECT_EQ(ReadNumbers(table), "1 2");
        // Until the commit, others read the old contents and aren't kept from reading.
        EXPECT_EQ(Peer("read", {"Kat"}), "1");
        EXPECT_EQ(Peer("lock record", {"Kat", "1"}), "error 10258");
        Database.RollbackTransaction();
        // The stamp must change again, since what was read during the transaction no longer holds.
        EXPECT_NE(table.LastDataUpdateStamp(), stamp);
        EXPECT_EQ(LoadTable(), before);
        EXPECT_EQ(ReadNumbers(table), "1");
        EXPECT_EQ(Peer("lock record", {"Kat", "1"}), "done");
        Peer("unlock record", {"Kat", "1"});
    }
}

TEST_F(TableManager, AFailedCommitKeepsTheTransaction) {
    TKarteiTableManager& table = Open();
    Database.StartTransaction({"Kat"});
    WriteNumber(table, 1);
    {
        // The block ends the limit before the commit is tried again.
        const TDiskLimit disk(0);
        EXPECT_EQ(EngineErrorOf([&] { Database.CommitTransaction(false); }), KARTEI_WRITEERR);
    }
    // The changes and the locks are still there, so the caller can choose between another commit
    // and a rollback. The test takes both ways.
    EXPECT_TRUE(table.InTransaction());
    EXPECT_EQ(Peer("read", {"Kat"}), "");
    EXPECT_EQ(Peer("write", {"Kat", "7"}), "error 10227");
    Database.CommitTransaction(false);
    EXPECT_EQ(Peer("read", {"Kat"}), "1");

    Database.StartTransaction({"Kat"});
    WriteNumber(table, 2);
    {
        const TDiskLimit disk(0);
        EXPECT_EQ(EngineErrorOf([&] { Database.CommitTransaction(false); }), KARTEI_WRITEERR);
    }
    Database.RollbackTransaction();
    EXPECT_EQ(Peer("write", {"Kat", "7"}), "done");
    EXPECT_EQ(ReadNumbers(table), "1 7");
}

TEST_F(TableManager, ARecordThatCouldNotBeSavedIsGone) {
    TKarteiTableManager& table = Open();
    // Only half of the record fits on the disk.
    const std::int64_t size = table.DataFile().FileSize();
    for (const bool inTransaction : {false, true}) {
        // Without a transaction, WriteNumber itself fails and the commit isn't reached; with one,
        // the commit fails. The limit still holds during the rollback, which therefore can't count
        // on free space.
        const TDiskLimit disk(size + 20);
        if (inTransaction) Database.StartTransaction({"Kat"});
        EXPECT_EQ(EngineErrorOf([&] {
                      WriteNumber(table, 1);
                      Database.CommitTransaction(false);
                  }),
                  KARTEI_WRITEERR);
        Database.RollbackTransaction();
        EXPECT_EQ(std::filesystem::file_size(Folder / "Kat.dat"), size);
    }

    WriteNumber(table, 1);
    {
        const TDiskLimit disk(0);
        // The failed record must not linger in memory, or it would turn up again beside 3.
        EXPECT_EQ(EngineErrorOf([&] { WriteNumber(table, 2); }), KARTEI_WRITEERR);
    }
    EXPECT_EQ(ReadNumbers(table), "1");
    WriteNumber(table, 3);
    EXPECT_EQ(Peer("read", {"Kat"}), "1 3");
}

// Opening, creating, renaming

TEST_F(TableManager, OnlyAMissingIndexFileIsMadeAnew) {
    TKarteiTableManager& table = Open();
    WriteNumber(table, 1);
    EXPECT_FALSE(table.MissingIndex());
    Database.CloseTable(table);

    // An index file that another user has open isn't replaced.
    const std::string index = Load("Kat.idx");
    TKarteiEngineFile file(Engine.Files);
    file.FileName = Folder / "Kat.idx";
    // The index file exists but can't be opened. Treating that like a missing file would destroy
    // the index of the other user.
    file.Exclusive = true;
    file.OpenFile();
    EXPECT_EQ(EngineErrorOf([&] { Open(); }), KARTEI_OSEACCES);
    EXPECT_FALSE(Database.HasOpenTables());
    file.CloseFile();
    EXPECT_EQ(Load("Kat.idx"), index);

    // An index file that was cut short counts as missing.
    std::filesystem::resize_file(Folder / "Kat.idx", 25087);
    TKarteiTableManager& cut = Open();
    EXPECT_TRUE(cut.MissingIndex());
    Database.CloseTable(cut);
    std::filesystem::remove(Folder / "Kat.idx");
    TKarteiTableManager& removed = Open();
    EXPECT_TRUE(removed.MissingIndex());
    // The new file has the definitions of the primary index and the text index again, so nobody
    // has to define them anew.
    EXPECT_TRUE(removed.IndexFile().AutoPrimaryIndex());
    EXPECT_EQ(removed.IndexFile().GetIndexDefinition(TextIndexPos).IndexName, TextIndexName);
    EXPECT_EQ(Peer("open", {"Kat"}), "missing index"); // until another user has rebuilt the index
}

TEST_F(TableManager, AFileMarkedReadOnlyMakesTheTableReadOnly) {
    // One read-only file out of three is enough. The table then has no lock manager, and a
    // transaction leaves it out.
    std::filesystem::permissions(Folder / "Kat.blb", std::filesystem::perms::owner_read);
    TKarteiTableManager& table = Open();
    EXPECT_TRUE(table.ReadOnly);
    EXPECT_TRUE(table.MarkedReadOnly());
    EXPECT_EQ(table.TableLockManager(), nullptr);
    Database.StartTransaction({"Kat"});
    EXPECT_FALSE(table.InTransaction());
}

TEST_F(TableManager, AnIndexComesBackFromItsCopy) {
    std::filesystem::create_directory(Folder / "temp");
    TKarteiDatabaseManager& temp = Session->OpenDatabase("Temp", Folder / "temp", false, false);
    TKarteiTableManager& table = Database.OpenTable("Kat", {.Exclusive = true});
    WriteNumber(table, 1);
    table.InternalBackupIndex(temp);
    table.EmptyIndex();
    // With both flags false, the copy ends up in the table's own folder instead of temp. With both
    // true, as below, no copy remains.
    table.InternalRestoreIndex(temp, false, false);
    EXPECT_EQ(ReadNumbers(table), "1");
    EXPECT_FALSE(std::filesystem::exists(Folder / "temp/Kat.ibk"));
    EXPECT_EQ(Load("Kat.ibk"), Load("Kat.idx")); // the copy stays beside the table
    table.InternalRestoreIndex(Database, true, true);
    EXPECT_FALSE(std::filesystem::exists(Folder / "Kat.ibk"));

    table.EmptyTable();
    EXPECT_EQ(ReadNumbers(table), "");
    Database.CloseTable(table);
    // Opened without Exclusive this time, so that the peer can open the table as well.
    WriteNumber(Open(), 2);
    EXPECT_EQ(Peer("read", {"Kat"}), "2");
}

TEST_F(TableManager, ExclusiveChangesAreWrittenAtTheClose) {
    TKarteiTableManager& table = Database.OpenTable("Kat", {.Exclusive = true});
    // An exclusive table has no lock manager, as others can't even open it.
    EXPECT_EQ(table.TableLockManager(), nullptr);
    EXPECT_EQ(Peer("read", {"Kat"}), "error 11013");
    AddNumber(table, 1);
    // The peer can open the table from here on, and finds the number in the files.
    Database.CloseTable(table);
    EXPECT_EQ(Peer("read", {"Kat"}), "1");
}
