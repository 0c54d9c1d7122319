// INSERT, UPDATE and DELETE, and their transactions.

#include "QueryFixture.h"
#include "support/engine/FileCalls.h"
#include "support/engine/SecondProcess.h"
#include "support/engine/User.h"

namespace kartei {
namespace {

using DataChange = QueryFixture;

TEST_F(DataChange, InsertConvertsValuesAndFillsInTheRest) {
    Table("t", "id AUTOINC, n SMALLINT DEFAULT 7, d TIMESTAMP, m DECIMAL(10,2), s VARCHAR(3), "
               "b BOOLEAN, memo MEMO");
    // Columns that are not named get their default or NULL, so n becomes 7. The text is cut to the
    // three characters of its column.
    EXPECT_EQ(Run("INSERT INTO t (s) VALUES ('abcdef')"), 1);
    // NULL still lets id count on to 2, but for n it is a value and suppresses the default 7. The
    // sum 2.005 is rounded to 2.01, the empty string reads back as NULL, and 5 becomes True.
    Run("INSERT INTO t VALUES (NULL, NULL, '2024-05-01 10:30:00', 1.005 + 1, '', 5, 'a' + 'b')");
    // A number with a fraction loses it in an integer column, so 2.9 is stored as 2.
    Run("INSERT INTO t (n, d, memo) VALUES (?, ?, ?)", {2.9, "2024-05-02 08:00:00", nullptr});
    // In these texts, a comma separates columns, a bar separates rows, and a minus sign stands for
    // NULL.
    EXPECT_EQ(Rows("SELECT id, n, EXTRACT(HOUR FROM d), m, s, b, memo, LENGTH(memo) FROM t"),
              "1,7,-,-,abc,-,-,0|2,-,10,2.01,-,True,ab,2|3,2,8,-,-,-,-,0");
}

TEST_F(DataChange, Errors) {
    Table("t", "a INTEGER, b INTEGER NOT NULL, PRIMARY KEY (a)", {"1, 1"});
    Table("u", "c INTEGER");
    ExpectErrors({
        {"INSERT INTO t (a, b) VALUES (1)", "must match match the number of values"},
        {"INSERT INTO t SELECT a, b, 1 FROM t", "must match match the number of values"},
        {"INSERT INTO t (z) VALUES (1)", "Expected column name but instead found z"},
        {"INSERT INTO t VALUES (2, a)", "Expected column name but instead found a"},
        {"INSERT INTO t VALUES (2, 'x')", "but instead found 'x' in INSERT SQL statement"},
        {"INSERT INTO t VALUES (2, 1e30)",
         "type mismatch between column b and constant value 1e30 in INSERT statement"},
        {"UPDATE t SET c = 1 FROM t, u", "Only columns from the table being updated"},
        {"UPDATE t SET b = 1 FROM t RIGHT JOIN u ON a = c",
         "u table cannot be the target of a RIGHT OUTER JOIN"},
    });
    // These two statements fail on the data and not on their text, so the engine's error code is
    // compared. The key 1 is already taken, and b must not be NULL.
    EXPECT_EQ(EngineErrorOf([&] { Run("INSERT INTO t VALUES (1, 2)"); }), KARTEI_KEYVIOL);
    EXPECT_EQ(EngineErrorOf([&] { Run("UPDATE t SET b = NULL"); }), KARTEI_REQDERR);
    EXPECT_EQ(RunSql(DB.Database(1), "UPDATE t SET b = 2"), 1); // all locks are released
}

TEST_F(DataChange, NumberTooLargeForItsColumnIsRefused) {
    // The row holds the lowest SMALLINT and INTEGER values. The fraction of 65535.9 is dropped
    // before it could exceed the range of WORD.
    Table("t", "s SMALLINT, w WORD, i INTEGER", {"-32768, 65535.9, -2147483648"});
    // Values just outside a range must not wrap around: 32768 is one too many for SMALLINT, -32768
    // is negative for WORD, and 65535 + 1.5 is too large for it.
    ExpectErrors({
        {"INSERT INTO t (s) VALUES (32768)", "type mismatch between column s"},
        {"INSERT INTO t (i) VALUES (5000000000)", "type mismatch between column i"},
        {"INSERT INTO t (w) SELECT s FROM t", "type mismatch between column w"},
        {"UPDATE t SET w = w + 1.5", "type mismatch between column w"},
        {"SELECT s FROM t UNION SELECT w FROM t", "type mismatch between columns in UNION"},
    });
    EXPECT_EQ(Rows("SELECT * FROM t"), "-32768,65535,-2147483648");
}

TEST_F(DataChange, UpdateWritesColumnsOneAfterTheOther) {
    Table("t", "a INTEGER, b INTEGER, m MEMO, n MEMO", {"1, 2, 'long text', 'x'"});
    // Each assignment sees the results of those before it, so this does not swap a and b: a
    // becomes 2, and b then takes that 2. In the same way, n is built from the shortened m.
    Run("UPDATE t SET a = b, b = a, m = LEFT(m FOR 4), n = m + n");
    EXPECT_EQ(Rows("SELECT * FROM t"), "2,2,long,longx");
    Run("UPDATE t SET m = NULL");
    EXPECT_EQ(Rows("SELECT m, LENGTH(m), n FROM t"), "-,0,longx");
}

TEST_F(DataChange, MeetsEachRecordOnce) {
    Numbers("t", 5);
    Run("CREATE UNIQUE INDEX n ON t (n)");
    // The update moves records forward in the index that it may be reading. A record met twice
    // would end at 22 or more instead of 12 to 15.
    EXPECT_EQ(Run("UPDATE t SET n = n + 10 WHERE n > 1 COMMIT INTERVAL 2"), 4);
    EXPECT_EQ(Run("INSERT INTO t SELECT n + 100 FROM t WHERE n < 13"), 2);
    EXPECT_EQ(Rows("SELECT n FROM t"), "1|12|13|14|15|101|112");
    // The inner query must reflect the table before the first deletion. If 13 were already missing
    // from it, 14 would be kept; as it is, 13, 14 and 15 all go.
    EXPECT_EQ(Run("DELETE FROM t WHERE n - 1 IN (SELECT n FROM t)"), 3);
    EXPECT_EQ(Rows("SELECT n FROM t"), "1|12|101|112");
}

TEST_F(DataChange, JoinsUpdateARecordOncePerMatchButDeleteItOnce) {
    Table("u", "k INTEGER, n INTEGER", {"1, 10", "1, 20", "2, 5", "1, 30"});
    Table("v", "k INTEGER", {"2", "9"});
    // The results must not depend on whether the engine can use indexes for the joins.
    for (const bool withIndexes : {false, true}) {
        Run("DROP TABLE IF EXISTS t");
        Table("t", "k INTEGER, n INTEGER", {"1, 0", "2, 0", "3, 0", "3, 1", "3, 2"});
        if (withIndexes)
            for (const char* index : {"k ON t (k)", "n ON t (n)", "k ON u (k)"})
                Run(std::string("CREATE INDEX ") + index);
        // The first record matches three rows of u and adds up 10 + 20 + 30 to 60, although its n
        // is no longer 0 after the first step. With the one match for k = 2, this makes 4 changes.
        EXPECT_EQ(Run("UPDATE t SET n = t.n + u.n FROM t, u WHERE t.k = u.k AND t.n = 0"), 4);
        EXPECT_EQ(Rows("SELECT n FROM t"), "60|5|0|1|2");
        // For k = 3, the pairs 0-1, 0-2 and 1-2 match, but they concern only two records of t.
        EXPECT_EQ(Run("DELETE FROM t JOIN t other ON t.k = other.k WHERE t.n < other.n"), 2);
        EXPECT_EQ(Run("DELETE FROM t, u RIGHT JOIN v ON u.k = v.k WHERE t.n = u.n"), 1);
        EXPECT_EQ(Run("DELETE FROM t JOIN u ON t.k = u.k"), 1);
        EXPECT_EQ(Rows("SELECT * FROM t"), "3,2");
    }
}

TEST_F(DataChange, RunsAgainAlsoOnExclusiveTablesAndInMemory) {
    for (const std::string table : {"t", "Memory\\t"}) {
        Numbers(table, 4);
        {
            TestStatement remove(Database, "DELETE FROM " + table + " EXCLUSIVE WHERE n < ?");
            // The second run with the same limit finds nothing left to delete, and the third
            // removes the 2.
            for (const auto& [limit, count] : {std::pair(2, 1), std::pair(2, 0), std::pair(3, 1)}) {
                remove.Execute({limit});
                EXPECT_EQ(remove->Executed().RowsAffected, count);
            }
        }
        {
            TestStatement update(Database, "UPDATE " + table + " EXCLUSIVE SET n = POWER(n, ?)");
            EXPECT_NE(EngineErrorOf([&] { update.Execute({35}); }), 0); // too large for the value 4
            update.Execute({2});
        }
        // These are the squares of 3 and 4, so the failed run has left no trace in either value.
        EXPECT_EQ(Rows("SELECT * FROM " + table), "9|16");
    }
}

TEST_F(DataChange, TriggersSeeEachRowButNoResultTable) {
    Numbers("t", 3);
    std::string calls;
    DB.Engine.Events.OnTrigger = [&](TKarteiTriggerType type, auto&, TKarteiCursor& cursor,
                                     auto...) {
        calls += cursor.TableName() + std::to_string(type);
    };
    Run("INSERT INTO t SELECT MAX(n) + 1 FROM t");
    Run("UPDATE t SET n = 0 WHERE n > 2");
    Run("DELETE FROM t WHERE n = 1");
    // The two records above 2 give two pairs of calls for the UPDATE, the other statements one
    // pair each. The table that holds the result of MAX must not appear.
    EXPECT_EQ(calls, "t0t1t2t3t2t3t4t5");
}

// The statement changes 20 numbers to negative ones, and is interrupted at the 11th.
class Interrupted : public QueryFixture {
protected:
    Interrupted() { Numbers("t", 20); }

    void Fail(const std::string& commit) {
        EXPECT_NE(ErrorOf("UPDATE t SET n = IF(n = 11 THEN 1e30 ELSE -1.0) " + commit), "");
    }
    int Cancel(const std::string& commit) {
        TestStatement update(Database, "UPDATE t SET n = -1 " + commit);
        // Ten of 20 records are 50 percent, so the statement stops at the 11th, at the same place
        // as in Fail.
        update->OnAbortProgress = [](int percent, bool& abort) { abort = percent > 50; };
        update.Execute();
        return update->Executed().RowsAffected;
    }
    const char* const Changed = "SELECT COUNT(*) FROM t WHERE n < 0";
};

TEST_F(Interrupted, ErrorUndoesAllSinceTheLastInterval) {
    // The error comes after ten changes. With an interval of 4, the first 8 are committed and the
    // last two undone; with 0, all ten are kept.
    for (const auto& [commit, kept] : std::vector<TCase>{
             {"", "0"}, {"COMMIT INTERVAL 4", "8"}, {"COMMIT INTERVAL 0 FLUSH", "10"}}) {
        Fail(commit);
        EXPECT_FALSE(Database.InTransaction());
        EXPECT_EQ(Rows(Changed), kept);
        EXPECT_EQ(RowsOfOtherUser(Changed), kept);
    }
}

TEST_F(Interrupted, CancelUndoesAllSinceTheLastInterval) {
    EXPECT_EQ(Cancel(""), 0);
    EXPECT_EQ(Rows(Changed), "0");
    DB.Engine.MaxDataBufferCount = 7;
    // Without a COMMIT clause, the buffer limit acts like an interval of 7: seven changes are
    // committed, and the next three are undone.
    EXPECT_EQ(Cancel(""), 7);
    EXPECT_EQ(RowsOfOtherUser(Changed), "7");
    EXPECT_FALSE(Database.InTransaction());
}

TEST_F(Interrupted, CallersTransactionStaysOpen) {
    DB.Engine.MaxDataBufferCount = 7;
    Run("START TRANSACTION");
    // In a transaction of the caller, the statement undoes nothing itself, and the buffer limit
    // commits nothing either, as the rollback to 0 shows.
    Fail("");
    EXPECT_EQ(Rows(Changed), "10");
    Run("ROLLBACK");
    EXPECT_EQ(Rows(Changed), "0");

    Run("START TRANSACTION");
    // An explicit interval does commit within the caller's transaction. Afterwards, ROLLBACK can
    // only take back the 9th and 10th change.
    EXPECT_EQ(Cancel("COMMIT INTERVAL 4"), 10);
    EXPECT_EQ(Rows(Changed), "10");
    Run("ROLLBACK");
    EXPECT_EQ(Rows(Changed), "8");
}

TEST_F(Interrupted, FailingCommitIsRolledBack) {
    TestStatement remove(Database, "DELETE FROM t WHERE n > 5");
    {
        // Every write to a file fails while this object exists, so the block ends before the
        // statement is run again.
        const TFileCalls disk([](const TFileCall& call) {
            return call.Kind == TFileCall::Write ? TFileCalls::Fail : TFileCalls::Pass;
        });
        EXPECT_NE(EngineErrorOf([&] { remove.Execute(); }), 0);
    }
    EXPECT_FALSE(Database.InTransaction());
    EXPECT_EQ(Rows("SELECT COUNT(*) FROM t"), "20");
    remove.Execute();
    EXPECT_EQ(RowsOfOtherUser("SELECT COUNT(*) FROM t"), "5");
}

TEST_F(Interrupted, RecordThatAnotherUserEditsIsNotChanged) {
    TKarteiCursor& other = DB.Open("t", 1);
    TestRecord record(other);
    other.SetToRecordNumber(11);
    other.GetCurrentRecord(record);
    other.GetCurrentRecord(record, true);
    for (const char* sql : {"UPDATE t SET n = -1", "DELETE FROM t"})
        EXPECT_EQ(EngineErrorOf([&] { Run(sql); }), KARTEI_RECLOCKFAILED);
    // This is the sum of 1 to 20: the ten changes made before the locked record are undone as
    // well.
    EXPECT_EQ(Rows("SELECT SUM(n) FROM t"), "210");
}

TEST_F(Interrupted, IntervalFreesItsRecordsButNotTheTable) {
    DB.Engine.WriteLockTimeout = DB.Engine.TransLockTimeout = 1;
    TKarteiCursor& other = DB.Open("t", 1);
    TestStatement update(Database, "UPDATE t SET n = -1 COMMIT INTERVAL 4");
    update->OnAbortProgress = [&](int percent, bool&) {
        // At 50 percent, two intervals with 8 records are finished, while records 9 and 10 belong
        // to the open one.
        if (percent != 50) return;
        EXPECT_EQ(RowsOfOtherUser(Changed), "8");
        EXPECT_EQ(EngineErrorOf([&] { other.RecordAccess(8).Run(); }), 0);
        EXPECT_EQ(EngineErrorOf([&] { other.RecordAccess(9).Run(); }), KARTEI_RECLOCKFAILED);
        // The table itself stays closed to changes by others between the intervals.
        EXPECT_NE(EngineErrorOf([&] { RunSql(DB.Database(1), "INSERT INTO t VALUES (0)"); }), 0);
    };
    update.Execute();
    EXPECT_EQ(RowsOfOtherUser(Changed), "20");
}

const TPeerAction updateAction("update", [](const TPeerArguments& arguments) {
    TUser user(arguments[0]);
    TestStatement update(user.Database(), "UPDATE t SET n = -1 COMMIT INTERVAL 4");
    update->OnAbortProgress = [](int percent, bool&) {
        // _Exit runs no destructors, so the process cannot roll back or close anything on its way
        // out.
        if (percent > 50) std::_Exit(9);
    };
    update.Execute();
    return "alive";
});

TEST_F(Interrupted, KillingTheProcessKeepsTheFinishedIntervals) {
    Run("CREATE INDEX n ON t (n)");
    TSecondProcess peer;
    EXPECT_THROW(peer.Call("update", {DB.File("")}), std::runtime_error); // the process has ended
    EXPECT_EQ(Rows(Changed), "8");
    // The killed process must not leave locks behind that would stop this update.
    EXPECT_EQ(Run("UPDATE t SET n = 0"), 20);
    TKarteiCursor& table = DB.NewCursor("t");
    table.Exclusive = true;
    EXPECT_TRUE(RepairTable(table, true));
}

} // namespace
} // namespace kartei
