/*
 * Checks how a database manager opens, shares, renames and deletes tables, and how transactions
 * work across them. The tests act through Database on the fixture's folder, then look at the
 * files, the numbers stored in a table or the error code. Uses of a table are counted, so an
 * additional OpenTable needs its own CloseTable before the table is free. Where locks or
 * unfinished changes matter, a second process on the same folder shows what others see.
 */
#include "TestTables.h"
#include "support/engine/EngineFixture.h"
#include "support/engine/SecondProcess.h"

#include <gmock/gmock.h>

#include <fstream>

using namespace kartei;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class DatabaseManager : public EngineFixture {
protected:
    std::vector<std::string> Files() { return FileNamesOfFolder(Folder / ""); }
    std::unique_ptr<TSecondProcess> StartPeer() {
        auto peer = std::make_unique<TSecondProcess>();
        peer->Call("database", {Folder / ""});
        return peer;
    }
    std::string Read(const std::string& tableName) {
        TKarteiTableManager& table = Database.OpenTable(tableName, {});
        // The numbers are copied before the table is closed, since the reference may not be used
        // after that.
        const std::string numbers = ReadNumbers(table);
        Database.CloseTable(table);
        return numbers;
    }

    TKarteiDatabaseManager& Database = Session->OpenDatabase("WK", Folder / "", false, false);
};

} // namespace

// Upper and lower case, outer spaces and the extension don't distinguish tables: "Kat", " kat ",
// "KAT" and "kat.dat" are the same one. While it is in use, it can't be opened exclusively,
// deleted or created again.
TEST_F(DatabaseManager, ATableIsSharedOrExclusive) {
    CreateNumbers(Database, "Kat");
    const auto open = [&](const TKarteiDatabaseManager::TOpenMode& mode) {
        return EngineErrorOf([&] { Database.OpenTable("kat.dat", mode); });
    };
    TKarteiTableManager& shared = Database.OpenTable("Kat", {});
    EXPECT_EQ(&Database.OpenTable(" kat ", {}), &shared);
    EXPECT_EQ(shared.UseCount(), 2);
    EXPECT_EQ(open({.Exclusive = true}), KARTEI_OSEACCES);
    EXPECT_EQ(EngineErrorOf([&] { Database.DeleteTable("Kat"); }), KARTEI_OSEACCES);
    EXPECT_EQ(EngineErrorOf([&] { CreateNumbers(Database, "KAT"); }), KARTEI_OSEACCES);

    // A table that the engine itself has opened must stay open when its last user closes it.
    EXPECT_EQ(open({.SystemOpen = true}), 0);
    // These two calls end the two ordinary uses. The one made with SystemOpen remains, so
    // exclusive use is still refused.
    Database.CloseTable(shared);
    Database.CloseTable(shared);
    EXPECT_EQ(open({.Exclusive = true}), KARTEI_OSEACCES);
    // The last argument ends the use by the engine itself, and only then is the table closed.
    Database.CloseTable(shared, false, true);
    EXPECT_FALSE(Database.HasOpenTables());

    TKarteiTableManager& exclusive = Database.OpenTable("Kat", {.Exclusive = true});
    EXPECT_EQ(open({}), KARTEI_OSEACCES);
    EXPECT_EQ(open({.Exclusive = true}), KARTEI_OSEACCES);
    Database.CloseTable(exclusive);
    // A failed attempt must not leave an entry among the open tables.
    EXPECT_EQ(EngineErrorOf([&] { Database.OpenTable("Uhr", {}); }), KARTEI_OSENOENT);
    EXPECT_FALSE(Database.HasOpenTables());
}

TEST_F(DatabaseManager, KeptTablesStayOpen) {
    CreateNumbers(Database, "Kat");
    Database.KeepTablesOpen = true;
    Database.CloseTable(Database.OpenTable("Kat", {}));
    EXPECT_TRUE(Database.TableExists("Kat", true));
    // A table kept this way still blocks exclusive use, unlike the idle tables of the next test.
    // DeleteTable, however, closes it by itself.
    EXPECT_EQ(EngineErrorOf([&] { Database.OpenTable("Kat", {.Exclusive = true}); }),
              KARTEI_OSEACCES);
    Database.DeleteTable("Kat");
    EXPECT_FALSE(Database.TableExists("Kat"));
}

TEST_F(DatabaseManager, IdleTablesDoNotPreventExclusiveUse) {
    CreateNumbers(Database, "Kat");
    Session->KeepIdleTables = true;
    Database.CloseTable(Database.OpenTable("Kat", {}));
    EXPECT_TRUE(Database.HasOpenTables());
    // The idle table gives way to the exclusive use, and it isn't kept again after that.
    Database.CloseTable(Database.OpenTable("Kat", {.Exclusive = true}));
    EXPECT_FALSE(Database.HasOpenTables());

    TKarteiTableManager& used = Database.OpenTable("Kat", {});
    CreateNumbers(Database, "Uhr");
    Database.CloseTable(Database.OpenTable("Uhr", {}));
    Session->KeepIdleTables = false;
    // "Uhr" has no user and is closed, while "Kat" is still in use and must stay open.
    Session->CloseIdleTables();
    EXPECT_FALSE(Database.TableExists("Uhr", true));
    EXPECT_TRUE(Database.TableExists("Kat", true));
    Database.CloseTable(used);
    EXPECT_FALSE(Database.HasOpenTables());
}

TEST_F(DatabaseManager, TablesAreListedAndFoundByTheirNames) {
    CreateNumbers(Database, "Kat");
    // The name has a byte beyond ASCII, which must survive the listing and also be found in
    // another case. The extension is dropped from the list.
    CreateNumbers(Database, "L\xe4ufer.dat");
    EXPECT_THAT(Database.ListTableNames(), ElementsAre("Kat", "L\xe4ufer"));
    EXPECT_TRUE(Database.TableExists("l\xe4ufer"));
    // The second argument asks for open tables only, and "Kat" merely exists.
    EXPECT_FALSE(Database.TableExists("Kat", true));

    const std::string temp = Database.GetTempTableName();
    EXPECT_THAT(temp, testing::EndsWith(".dat"));
    EXPECT_NE(Database.GetTempTableName(), temp); // even if no table has the name yet
    CreateNumbers(Database, temp);
    EXPECT_TRUE(Database.TableExists(temp, false, true));

    TKarteiDatabaseManager& memory = Session->OpenDatabase("Memory", "", false, false);
    CreateNumbers(memory, "Liste");
    EXPECT_THAT(memory.ListTableNames(), ElementsAre("Liste"));
    // Nothing is closed in between: the second use must see what was written through the first.
    WriteNumber(memory.OpenTable("Liste", {}), 1);
    EXPECT_EQ(ReadNumbers(memory.OpenTable("Liste", {})), "1");
}

TEST_F(DatabaseManager, AFailedCreationLeavesNothing) {
    TKarteiTableDefinition definition = NumbersDefinition();
    definition.SecondaryIndexes.resize(1); // invalid, since the index has no name
    EXPECT_EQ(EngineErrorOf([&] { CreateNumbers(Database, "Kat", definition); }),
              KARTEI_INDEXNAMEREQUIRED);
    // Just the lock file of the database may remain, so whatever the attempt had created must be
    // removed.
    EXPECT_THAT(Files(), ElementsAre("kartei.lck"));

    definition = NumbersDefinition();
    // Encryption without a password is refused. The definition was built anew, so the nameless
    // index can't be the cause of this error.
    definition.Encrypted = true;
    EXPECT_EQ(EngineErrorOf([&] { CreateNumbers(Database, "Kat", definition); }),
              KARTEI_NOTSUFFTABLERIGHTS);
    EXPECT_THAT(Files(), ElementsAre("kartei.lck"));
}

TEST_F(DatabaseManager, TemporaryTablesGoWithTheirLastUse) {
    TKarteiTableManager& kept =
        Database.CreateTable("Temp", NumbersDefinition(), {.Temporary = true});
    WriteNumber(kept, 1);
    // An ordinary close keeps the temporary table, as the number read below proves. The close with
    // true as its second argument removes the files.
    Database.CloseTable(kept);
    TKarteiTableManager& table = Database.OpenTable("Temp", {.Exclusive = true, .Temporary = true});
    EXPECT_EQ(ReadNumbers(table), "1");
    Database.CloseTable(table, true);
    EXPECT_THAT(Files(), ElementsAre("kartei.lck"));
}

TEST_F(DatabaseManager, EncryptedTablesAskForTheirPassword) {
    TKarteiTableDefinition definition = NumbersDefinition();
    definition.Encrypted = true;
    definition.Password = "geheim";
    CreateNumbers(Database, "Kat", definition);
    WriteNumber(Database.OpenTable("Kat", {}), 1);
    EXPECT_EQ(Read("Kat"), "1");

    // The first session knows the password from creating the table. A new one doesn't, so without
    // a handler it can't open the table.
    TKarteiSessionManager& other = *StartSession();
    TKarteiDatabaseManager& database = other.OpenDatabase("WK", Folder / "", false, false);
    EXPECT_EQ(EngineErrorOf([&] { database.OpenTable("Kat", {}); }), KARTEI_NOTSUFFTABLERIGHTS);
    // The answers are taken from the back, so the wrong one comes first. The session must ask
    // again after it, and the empty list at the end proves that both were used.
    std::vector<std::string> answers = {"geheim", "falsch"};
    other.OnPassword = [&] {
        other.AddPassword(answers.back());
        answers.pop_back();
        return true;
    };
    EXPECT_EQ(ReadNumbers(database.OpenTable("Kat", {})), "1");
    EXPECT_THAT(answers, IsEmpty());
}

TEST_F(DatabaseManager, ATableIsRenamedWholeOrNotAtAll) {
    CreateNumbers(Database, "Kat");
    TKarteiTableManager& table = Database.OpenTable("Kat", {});
    WriteNumber(table, 1);
    EXPECT_EQ(EngineErrorOf([&] { Database.RenameTable("Kat", Database, "Neu"); }),
              KARTEI_OSEACCES);
    Database.CloseTable(table);

    EXPECT_EQ(EngineErrorOf([&] { Database.RenameTable("Uhr", Database, "Neu"); }),
              KARTEI_OSENOENT);
    // One file with the new name is enough to stop the renaming. The table must then still be
    // readable under its old name, with all its files.
    std::ofstream(Folder / "Neu.blb") << "in the way";
    EXPECT_EQ(EngineErrorOf([&] { Database.RenameTable("Kat", Database, "Neu"); }),
              KARTEI_OSEACCES);
    EXPECT_EQ(Read("Kat"), "1");
    std::filesystem::remove(Folder / "Neu.blb");
    Database.RenameTable("Kat", Database, "Neu");
    EXPECT_EQ(Read("Neu"), "1");

    std::ofstream(Folder / "Neu.bbk") << "an older copy";
    // With the last argument the files become a backup with extensions of their own, and an older
    // backup is replaced. The text written above has 13 bytes, so another size proves that it is
    // gone.
    Database.RenameTable("Neu", Database, "Neu", true);
    EXPECT_THAT(Files(), ElementsAre("Neu.bbk", "Neu.dbk", "Neu.ibk", "kartei.lck"));
    EXPECT_NE(std::filesystem::file_size(Folder / "Neu.bbk"), 13u);
}

// Transactions

TEST_F(DatabaseManager, OthersSeeAllOfATransactionOrNothing) {
    CreateNumbers(Database, "Kat");
    CreateNumbers(Database, "Uhr");
    const auto peer = StartPeer();
    TKarteiTableManager& kat = Database.OpenTable("Kat", {});
    TKarteiTableManager& uhr = Database.OpenTable("Uhr", {});
    int last = 0;
    for (const std::string tables : {"Kat Uhr", ""}) {
        // Each pass adds 50 records to each table, so the loop below waits for 50 and then for
        // 100.
        last += 50;
        peer->Start("write pairs", {tables, "50"});
        while (kat.DataFile().RecordCount() < last) {
            // Both tables are locked before the counts are compared. Otherwise the peer could
            // finish a transaction between the two counts, and they would differ without an error.
            kat.ReadLockTable();
            uhr.ReadLockTable();
            ASSERT_EQ(kat.DataFile().RecordCount(), uhr.DataFile().RecordCount());
            uhr.ReadUnlockTable();
            kat.ReadUnlockTable();
        }
        ASSERT_EQ(peer->Result(), "done");
    }
}

// The peer names the tables in the opposite order. If each process held one table and waited for
// the other, neither would finish; instead both must complete their 30 transactions, which gives
// 60 records.
TEST_F(DatabaseManager, TransactionsThatLockTablesInOppositeOrderTakeTurns) {
    CreateNumbers(Database, "Kat");
    CreateNumbers(Database, "Uhr");
    const auto peer = StartPeer();
    peer->Start("write pairs", {"Uhr Kat", "30"});
    TKarteiTableManager& kat = Database.OpenTable("Kat", {});
    for (int i = 0; i < 30; i++) {
        Database.StartTransaction({"Kat", "Uhr"});
        WriteNumber(kat, i);
        Database.CommitTransaction(false);
    }
    EXPECT_EQ(peer->Result(), "done");
    kat.ReadLockTable();
    EXPECT_EQ(kat.DataFile().RecordCount(), 60);
}

TEST_F(DatabaseManager, ATransactionOpensItsTables) {
    CreateNumbers(Database, "Kat");
    CreateNumbers(Database, "Uhr");
    std::vector<std::string> events;
    // The handler notes the event before it refuses, so the failed start on "Uhr" appears in the
    // list as well.
    Engine.Events.OnTransactionTrigger = [&](TKarteiTransactionType type, TKarteiDatabaseManager&,
                                             const std::vector<std::string>& tables) {
        events.push_back(std::to_string(type) + " " + tables.at(0));
        if (tables.at(0) == "Uhr") throw EError("refused");
    };
    // The same table may be named twice, even in another case. Tables that weren't open are opened
    // for the transaction and closed at its end.
    Database.StartTransaction({"Kat", "Uhr", "kat"});
    EXPECT_TRUE(Database.TableExists("Uhr", true));
    Database.CommitTransaction(false);
    EXPECT_FALSE(Database.HasOpenTables());

    // If the transaction can't start completely, it must end again.
    EXPECT_THROW(Database.StartTransaction({"Uhr"}), EError);
    EXPECT_EQ(EngineErrorOf([&] { Database.StartTransaction({"Kat", "Lauf"}); }), KARTEI_OSENOENT);
    EXPECT_FALSE(Database.InTransaction());
    EXPECT_FALSE(Database.HasOpenTables());
    // The start with the missing table "Lauf" isn't in the list, because it fails before the event
    // is raised.
    EXPECT_THAT(events, ElementsAre("0 Kat", "1 Kat", "0 Uhr"));
    // Another process can write, so the failed starts have also released their locks.
    EXPECT_EQ(StartPeer()->Call("write", {"Uhr", "1"}), "done");
}

TEST_F(DatabaseManager, TablesJoinATransactionOfTheWholeDatabase) {
    CreateNumbers(Database, "Kat");
    // Without a list of tables the transaction covers the whole database, including tables that
    // are opened later.
    Database.StartTransaction();
    TKarteiTableManager& table = Database.OpenTable("Kat", {});
    WriteNumber(table, 1);
    Database.CloseTable(table); // its changes are written at the end of the transaction
    // Inside the transaction its own change is visible, even after closing and opening the table
    // again. The peer still reads nothing.
    EXPECT_EQ(Read("Kat"), "1");
    const auto peer = StartPeer();
    EXPECT_EQ(peer->Call("read", {"Kat"}), "");
    // With false as its second argument the commit publishes the change but doesn't end the
    // transaction. The peer can read the 1 but can't write until CheckTransaction ends it.
    Database.CommitTransaction(false, false);
    EXPECT_EQ(peer->Call("read", {"Kat"}), "1");
    EXPECT_EQ(peer->Call("write", {"Kat", "2"}), "error 10227");
    EXPECT_TRUE(Database.InTransaction());
    Database.CheckTransaction();
    EXPECT_FALSE(Database.InTransaction());
    EXPECT_FALSE(Database.HasOpenTables());
    EXPECT_EQ(peer->Call("write", {"Kat", "2"}), "done");
}

TEST_F(DatabaseManager, AKilledProcessLeavesNothingBehind) {
    CreateNumbers(Database, "Kat");
    const auto peer = StartPeer();
    peer->Call("write", {"Kat", "1"});
    // The peer dies with a record locked and a transaction open, in which the 2 is not yet
    // committed.
    peer->Call("lock record", {"Kat", "1"});
    peer->Call("start", {"Kat"});
    peer->Call("write", {"Kat", "2"});
    peer->Kill();
    EXPECT_EQ(Read("Kat"), "1");
    Database.StartTransaction();
    TKarteiTableManager& table = Database.OpenTable("Kat", {});
    // Neither this lock nor the start of the transaction may be held up by what the dead process
    // had locked.
    table.LockRecord(1);
    WriteNumber(table, 3);
    Database.CommitTransaction(false);
    // The 2 is lost with its transaction, while the 1 had been written before it began.
    EXPECT_EQ(ReadNumbers(table), "1 3");
}
