// Two PCs work in one folder. SharedFolder.h explains how to run this on a real share.

#include "support/engine/SharedFolder.h"
#include "support/engine/User.h"

#include <gmock/gmock.h>

namespace kartei {
namespace {

using testing::ElementsAre;

// The parameter exchanges the roles of the two PCs.
class TwoPCs : public testing::TestWithParam<bool> {
protected:
    // Closes the table after creating it, so that a test starts with neither PC having it open.
    TwoPCs() {
        One.Create("Teiln", 3);
        One.Closed("Teiln");
        // Both users run in the same thread, so nobody could release a lock during a retry.
        // Without retries, a conflict is reported at once.
        for (TUser* user : {&One, &Other}) user->Database().Session().LockRetries = 0;
    }

    // Must stay before the users, as they are constructed with its paths and have to be destroyed
    // before it.
    TSharedFolder Folder;
    TUser One{GetParam() ? Folder.A : Folder.B};
    TUser Other{GetParam() ? Folder.B : Folder.A};
};

TEST_P(TwoPCs, EachSeesTheOthersWrites) {
    for (int nr = 1; nr <= 20; nr++) {
        // The PCs take turns: One writes the odd numbers and Other the even ones.
        TUser& writer = nr % 2 ? One : Other;
        TUser& reader = nr % 2 ? Other : One;
        const std::string name(1, static_cast<char>('a' + nr));
        writer.Put("Teiln", nr, name, 100 * nr);
        // Overwrites record 1 in each round, so the reader, who has seen its old name, would be
        // caught using a stale copy.
        writer.Put("Teiln", 1, name, 10);
        // Deletes 3, 8, 13 and 18, two of them from each PC.
        if (nr % 5 == 0) writer.Delete("Teiln", nr - 2);
        ASSERT_EQ(reader.NameOf("Teiln", 1), name);
        ASSERT_EQ(reader.Read("Teiln"), writer.Read("Teiln"));
    }
    Other.Closed("Teiln");
    EXPECT_TRUE(One.IsSound("Teiln"));
}

TEST_P(TwoPCs, RecordLocksHold) {
    TKarteiCursor& cursor = One.Open("Teiln");
    TestRecord record(cursor);
    cursor.SetToBegin();
    cursor.GetNextRecord(record);
    // The second argument asks for a lock on the record, which lasts until CancelRecord.
    cursor.GetCurrentRecord(record, true);
    EXPECT_EQ(EngineErrorOf([&] { Other.Put("Teiln", 1, "Zell", 1); }), KARTEI_RECLOCKFAILED);
    // A single locked record is enough to refuse a lock on the whole table.
    EXPECT_EQ(EngineErrorOf([&] { Other.Open("Teiln").LockTable(); }), KARTEI_LOCKED);
    // The other records stay free.
    Other.Put("Teiln", 2, "Zell", 1);
    cursor.CancelRecord();
    Other.Put("Teiln", 1, "Zell", 1);
    EXPECT_EQ(One.NameOf("Teiln", 1), "Zell");
}

TEST_P(TwoPCs, LocksOutlastAnotherUserOfTheSamePC) {
    One.Open("Teiln").LockTable();
    // This user lives for one statement, and closes its files while One still holds the lock. With
    // POSIX record locks, closing any descriptor of a file drops the locks that the process has on
    // it, so the engine must prevent that.
    TUser(One.Database().Directory()).Open("Teiln");
    EXPECT_FALSE(SysDeleteFile(One.Database().Directory() + "Teiln.dat"));
    EXPECT_EQ(EngineErrorOf([&] { Other.Put("Teiln", 1, "Zell", 1); }), KARTEI_RECLOCKFAILED);
    EXPECT_EQ(EngineErrorOf([&] { Other.Closed("Teiln").DeleteTable(); }), KARTEI_OSEACCES);
}

TEST_P(TwoPCs, AnOpenTableCannotBeDeletedRenamedOrOpenedExclusively) {
    One.Open("Teiln");
    // One has opened the table in shared mode, which already rules out whatever needs it
    // exclusively.
    EXPECT_EQ(EngineErrorOf([&] { Other.Open("Teiln", true); }), KARTEI_OSEACCES);
    EXPECT_EQ(EngineErrorOf([&] { Other.Closed("Teiln").DeleteTable(); }), KARTEI_OSEACCES);
    EXPECT_EQ(EngineErrorOf([&] { Other.Closed("Teiln").RenameTable("Neu"); }), KARTEI_OSEACCES);
    One.Closed("Teiln");
    One.Open("Teiln", true);
    // Now One has it exclusively, and even an ordinary opening is refused.
    EXPECT_EQ(EngineErrorOf([&] { Other.Open("Teiln"); }), KARTEI_OSEACCES);
    One.Put("Teiln", 1, "Zell", 1);
    One.Closed("Teiln");
    EXPECT_EQ(Other.NameOf("Teiln", 1), "Zell");
}

// Before each change, the other PC has looked for the table, and its system may have cached the
// result. The other PC must still see the change.
TEST_P(TwoPCs, EachSeesWhenTheOtherCreatesRenamesOrDeletesATable) {
    for (int round = 0; round < 2; round++) {
        SCOPED_TRACE(round);
        // Runs the steps once with temporary tables in the database folder and once without.
        One.Engine.TempTablesInDatabase = round == 0;
        // Lets each PC write a record that the other one reads. One closes the table at the end,
        // ready for the next step that replaces or renames its files.
        const auto expectAgreement = [&](const std::string& table, const std::string& name) {
            One.Put(table, 1, name, 700);
            EXPECT_EQ(Other.NameOf(table, 1), name);
            Other.Put(table, 2, name, 700);
            EXPECT_EQ(One.NameOf(table, 2), name);
            One.Closed(table);
            EXPECT_TRUE(Other.IsSound(table));
        };
        // Also holds in the second round, because the first one ends by deleting the table under
        // its new name.
        EXPECT_FALSE(Other.Database().TableExists("Kat"));
        One.Create("Kat", 3);
        EXPECT_TRUE(Other.Database().TableExists("Kat"));
        expectAgreement("Kat", "created");
        OptimizeTable(One.Closed("Kat"), "Name", false);
        expectAgreement("Kat", "optimised");
        EXPECT_TRUE(RepairTable(One.Closed("Kat"), false, false, true, false));
        expectAgreement("Kat", "repaired");
        EXPECT_FALSE(Other.Database().TableExists("Neu"));
        One.Closed("Kat").RenameTable("Neu");
        EXPECT_FALSE(Other.Database().TableExists("Kat"));
        expectAgreement("Neu", "renamed");
        One.Closed("Neu").DeleteTable();
        EXPECT_EQ(EngineErrorOf([&] { Other.Open("Neu"); }), KARTEI_OSENOENT);
        // Shows too that optimising and repairing have left no additional table behind.
        EXPECT_THAT(Other.Database().ListTableNames(), ElementsAre("Teiln"));
    }
}

// The suite has no prefix, so the tests end in /0 for false and /1 for true.
INSTANTIATE_TEST_SUITE_P(, TwoPCs, testing::Bool());

// The last user of the folder deletes the journal, and the next one creates it again.
TEST(TwoPCsInTurns, UseTheSameJournalAfterItWasCreatedAgain) {
    const TSharedFolder folder;
    // The user is gone after this statement, so the loop starts with a folder that nobody uses.
    TUser(folder.A).Create("Teiln", 0);
    for (int nr = 1; nr <= 6; nr++) {
        // Both users end with the round, and the next round starts from the other path.
        TUser first(nr % 2 ? folder.A : folder.B);
        TUser second(nr % 2 ? folder.B : folder.A);
        second.Put("Teiln", nr, "Zell", 1);
        // Needs the write of the other PC: "Zell" is read there and becomes "Zeller" here.
        first.Put("Teiln", nr, second.NameOf("Teiln", nr) + "er", 1);
        EXPECT_EQ(second.NameOf("Teiln", nr), "Zeller");
    }
}

} // namespace
} // namespace kartei
