// The results of queries: their columns, live results and copies, INTO tables, and errors of
// preparing.

#include "QueryFixture.h"
#include "engine/filter/CursorConditions.h"

namespace kartei {
namespace {

// Checks what a query returns: the names and definitions of its columns, the errors of preparing
// it, and how the result relates to its source tables. A live result passes edits on to the table,
// while a canned one is a copy; several tests go through the same steps with both. The constructor
// gives each test fresh tables, in which the index on b has another order (10, 20, 30) than the
// records. Results written INTO a table are read back with a second query.
class Result : public QueryFixture {
protected:
    Result() {
        Table("t", "a INTEGER NOT NULL DEFAULT 4 MIN 1, b INTEGER, s VARCHAR(5), m MEMO",
              {"1, 30, 'x', 'one'", "2, 10, 'y', NULL", "3, 20, 'z', NULL"});
        Table("u", "a INTEGER, c INTEGER", {"1, 5"});
        Run("CREATE INDEX b ON t (b)");
    }
    std::string Names(const std::string& sql) {
        return FieldNamesOf(*TestStatement(Database, sql)->ResultCursor());
    }
};

std::string Repeated(const std::string& item, int count) {
    // The item is there once even if the count is 0. Repeated("a", 3) gives a,a,a.
    std::string list = item;
    while (--count > 0) list += "," + item;
    return list;
}

TEST_F(Result, ColumnNames) {
    // The alias lostxy with this tail has 64 characters. The result keeps the last 60, so xy and
    // the tail remain. The second column has the same name by then, and its suffix _1 pushes out
    // the xy: 58 + 2 = 60.
    const std::string tail(58, 'n');
    // Names that differ only in case, like a and A, count as equal and get a suffix. The names in
    // brackets belong to hidden columns, such as the count for an average. The number at the end
    // of a Sys__ name is the column's position.
    for (const auto& [sql, names] : std::vector<TCase>{
             {"SELECT * FROM u, t", "a,c,a_1,b,s,m"},
             {"SELECT x.*, A, a + 1, 2, RecordID FROM u x",
              "a,c,A_1,Expression,Expression_1,RecordID_1"},
             {"SELECT a AS lostxy" + tail + ", b xy" + tail + " FROM t",
              "xy" + tail + "," + tail + "_1"},
             {"SELECT SUM(a), COUNT(*), LIST(s + s), MIN(b) + 1 FROM t",
              "Sum Of a,Count Of *,List of Expr,Expression,[Min Of b]"},
             {"SELECT a, AVG(b), STDDEV(b + 1) FROM t GROUP BY a",
              "a,Average Of b,StdDev Of Expr,[Sys__Avg__Count4],[Sys__StdDev__Count5],"
              "[Sys__StdDev__Sum6]"},
             {"SELECT a FROM t INTERSECT SELECT a FROM u", "a,[Sys__Intersect__Mark2]"},
         })
        EXPECT_EQ(Names(sql), names);
}

TEST_F(Result, CannedColumnsKnowTheirOriginButNotItsRules) {
    // No row of t has 5 in a, so the join returns NULL for a column that is NOT NULL in t. The
    // result can only hold it if it does not take over that rule.
    TestStatement select(Database, "SELECT t.a AS k, REPEAT(s, 200) FROM u LEFT JOIN t ON c = t.a");
    EXPECT_EQ(RowsOf(*select.Execute()), "-,-");
    const TKarteiFieldDefinition& field = select->ResultCursor()->GetFieldDefinition(1);
    EXPECT_EQ(field.FieldOrigin.Str(), "t.a");
    EXPECT_TRUE(field.Default.Empty());
    // 200 repetitions of a VARCHAR(5) could take 1000 characters, but the column ends at 512.
    EXPECT_EQ(+select->ResultCursor()->GetFieldDefinition(2).Length, 512);
}

TEST_F(Result, Errors) {
    // The star stands for the 2 columns of u, and AVG adds a hidden count to its own column, so
    // 513 of either make 1026 columns. ErrorOf() returns an empty text if nothing is thrown, so a
    // statement that is accepted fails its case.
    ExpectErrors({
        {"SELECT z FROM t", "Expected column name but instead found z in SELECT SQL statement at "
                            "line 1, column 8"},
        {"SELECT v.* FROM t", "Expected column name but instead found v.*"},
        {"SELECT COUNT(v.*) FROM t", "Expected column name but instead found v.*"},
        {"SELECT * AS x FROM t", "Invalid use of column correlation name x"},
        {"SELECT NULL FROM t", "Invalid column expression"},
        {"SELECT a, SUM(b) FROM t", "the necessary GROUP BY clause is missing"},
        {"SELECT COUNT(*) FROM t HAVING COUNT(*) > 1", "A GROUP BY clause must exist"},
        {"SELECT a FROM t GROUP BY a HAVING COUNT(*) > 1", "HAVING clause not found in source"},
        {"SELECT a FROM t GROUP BY a HAVING b > 1", "Expected column name but instead found b"},
        {"SELECT a FROM t WHERE s", "Expected Boolean expression"},
        {"SELECT a FROM t WHERE a IN (SELECT AVG(c) + 1 FROM u)", "cannot be more than 1"},
        {"SELECT a FROM t WHERE a IN (SELECT s FROM t)", "but instead found SELECT s FROM t"},
        {"SELECT a FROM t UNION SELECT * FROM u", "EXCEPT operation must match"},
        {"SELECT a, b FROM t UNION SELECT a FROM u", "EXCEPT operation must match"},
        {"SELECT a FROM t UNION SELECT s FROM t", "but instead found s"},
        {"SELECT m FROM t UNION SELECT m FROM t", "without the ALL clause"},
        {"SELECT s FROM t UNION ALL SELECT m FROM t", "Expected Memo, Graphic, or BLOB"},
        {"SELECT a FROM t ORDER BY 2", "Expected column number but instead found 2"},
        {"SELECT a + 1 FROM t ORDER BY 0", "Expected column name but instead found 0"},
        {"SELECT a FROM t ORDER BY b", "Expected column name but instead found b"},
        {"SELECT m FROM t ORDER BY m", "Invalid ORDER BY BLOB column name"},
        {"SELECT m FROM t GROUP BY 1", "Invalid GROUP BY BLOB column number"},
        {"SELECT SUM(a) FROM t GROUP BY 1", "Expected column number"},
        {"SELECT DISTINCT * FROM t", "Invalid DISTINCT BLOB column"},
        {"SELECT * FROM t JOIN u ON c = 1", "JOIN clause expression for table u is invalid"},
        {"SELECT * FROM t JOIN u ON u.a = v.a JOIN u v ON v.a = t.a",
         "Table correlation name v in JOIN clause expression is invalid"},
        {"SELECT " + Repeated("*", 513) + " FROM u", "Maximum number of columns (1024) exceeded"},
        {"SELECT " + Repeated("AVG(a)", 513) + " FROM u", "Maximum number of columns (1024)"},
        {"SELECT a FROM t GROUP BY " + Repeated("a", 129), "GROUP BY columns (128) exceeded"},
        {"SELECT a FROM t ORDER BY " + Repeated("a", 1025), "ORDER BY columns (1024) exceeded"},
    });
}

TEST_F(Result, QueriesWorkUpToTheLimits) {
    std::string tables = "u", condition = "u.a = 1";
    // Adds 127 tables to u, which makes 128.
    for (int i = 1; i < 128; i++)
        tables += " RIGHT JOIN u v" + std::to_string(i) + " ON u.a = v" + std::to_string(i) + ".a";
    // Each round doubles the condition, up to 4096 comparisons.
    for (int i = 0; i < 12; i++) condition = "(" + condition + ") AND (" + condition + ")";
    // GROUP BY has exactly 128 columns here, and 512 stars for 2 columns each make exactly 1024.
    // The 130 columns in ORDER BY show that its limit is not that of GROUP BY.
    ExpectRows({
        {"SELECT 1, a FROM t GROUP BY " + Repeated("1", 127) + ", a", "1,1|1,2|1,3"},
        {"SELECT b FROM t ORDER BY " + Repeated("b", 130), "10|20|30"},
        {"SELECT " + Repeated("*", 512) + " FROM u", Repeated("1,5", 512)},
        {"SELECT u.c FROM " + tables + " WHERE " + condition, "5"},
    });
}

TEST_F(Result, IsLiveOnlyWhenSimple) {
    // The second check shows that even a simple query returns a copy unless a live result is
    // requested. ORDER BY b fits the index from the constructor.
    for (const char* sql :
         {"SELECT * FROM t", "SELECT s, a + 1 FROM t WHERE b > 1", "SELECT b FROM t ORDER BY b",
          "SELECT s FROM t WHERE b > 1 LOCALE CODE 1031"}) {
        EXPECT_TRUE(TestStatement(Database, sql, true)->Prepared().IsLiveResult) << sql;
        EXPECT_FALSE(TestStatement(Database, sql)->Prepared().IsLiveResult) << sql;
    }
    // The request for a live result is not an error here: preparing succeeds, but gives a copy.
    // ORDER BY b DESC is among these queries, as the index on b is ascending.
    for (const char* sql :
         {"SELECT DISTINCT a FROM t", "SELECT * FROM t, u", "SELECT MAX(b) FROM t",
          "SELECT a FROM t GROUP BY a", "SELECT b FROM t ORDER BY b DESC", "SELECT m + s FROM t",
          "SELECT b + 1 FROM t ORDER BY 1", "SELECT * FROM t TOP 1", "SELECT * INTO v FROM t",
          "SELECT a FROM t UNION SELECT a FROM u", "SELECT a FROM t WHERE a IN (SELECT a FROM u)"})
        EXPECT_FALSE(TestStatement(Database, sql, true)->Prepared().IsLiveResult) << sql;
}

TEST_F(Result, LiveOneIsEditedInPlaceAndCannedOneIsACopy) {
    // The copy has to come first. The live round changes t itself, and after it the copy would
    // start with 25 in place of 10.
    for (const bool live : {false, true}) {
        TestStatement select(Database, "SELECT b AS n, b * 2, s FROM t WHERE a > ? ORDER BY b",
                             live);
        TKarteiCursor& result = *select.Execute({1});
        EXPECT_EQ(RowsOf(result), "10,20,y|20,40,z");
        TKarteiBytes record(result.RecordSize());
        result.SetToBegin();
        result.GetNextRecord(record.data());
        result.GetCurrentRecord(record.data(), true);
        const std::int32_t value = 25;
        result.PutField(1, record.data(), &value);
        result.ModifyRecord(record.data());
        // With 25, the row moves behind the one with 20 in both results. The live one computes b *
        // 2 again and gets 50, while the copy keeps the 20 it has stored.
        EXPECT_EQ(RowsOf(result), live ? "20,40,z|25,50,y" : "20,40,z|25,20,y");
        EXPECT_EQ(RowsOfOtherUser("SELECT b FROM t"), live ? "30|25|20" : "30|10|20");

        // The next run must ignore the range and filter that the user has set.
        result.SetRange(false, record.data(), 1, record.data(), 1);
        // No row has this text, so a filter that stayed active would leave the next result empty.
        result.ActivateFilter(AddFilter(result, "s = 'none'"));
        // The copy is filled again from the unchanged table, so its 25 is gone and 10 is back.
        EXPECT_EQ(RowsOf(*select.Execute({0})),
                  live ? "20,40,z|25,50,y|30,60,x" : "10,20,y|20,40,z|30,60,x");
    }
}

TEST_F(Result, TemporaryTablesGoWithTheStatement) {
    Rows("SELECT a, m FROM t WHERE a IN (SELECT a + 1 FROM u) EXCEPT ALL SELECT a, m FROM t");
    // The statement has already been destroyed inside Rows(), so files of its intermediate results
    // would be left over here.
    for (const std::string& name : FileNamesOfFolder(DB.Session().PrivateDirectory()))
        EXPECT_THAT(name, testing::StartsWith("kartei."));
}

TEST_F(Result, IntoReplacesATable) {
    // The table u exists with other columns, which are replaced along with its rows.
    Run("SELECT b, m, AVG(a) AS n INTO u FROM t GROUP BY b");
    EXPECT_EQ(RowsOfOtherUser("SELECT * FROM u"), "10,-,2|20,-,3|30,one,1");
    TKarteiCursor& table = DB.NewCursor("u");
    table.Exclusive = true;
    EXPECT_TRUE(RepairTable(table, true));

    // 7 is selected once for each of the three rows, and UNION keeps one of them.
    Run("SELECT a INTO Memory\\v FROM t UNION SELECT 7 FROM t");
    EXPECT_EQ(Rows("SELECT * FROM Memory\\v"), "1|2|3|7");
}

TEST_F(Result, IntoKeepsTheOldTableWhenPreparingFails) {
    // The statements fail because of an unknown table, a target that is also the source, and a
    // column name that is not accepted. The old u must not be removed before such checks have
    // passed.
    for (const char* sql : {"SELECT LASTAUTOINC('none') INTO u FROM t", "SELECT a INTO u FROM u",
                            "SELECT a AS [1] INTO u FROM t"}) {
        EXPECT_NE(ErrorOf(sql), "") << sql;
        EXPECT_EQ(Rows("SELECT * FROM u"), "1,5") << sql;
    }
}

TEST_F(Result, LeavesATransactionOpen) {
    Run("START TRANSACTION");
    Run("DELETE FROM t WHERE a > 1");
    EXPECT_EQ(Rows("SELECT a FROM t UNION SELECT c FROM u"), "1|5");
    // Neither this query nor the one before may end the transaction. A commit would make the
    // deletion permanent, and ROLLBACK could not bring back 2 and 3. The new table v is not part
    // of the transaction and outlives it.
    Run("SELECT a INTO v FROM t UNION SELECT c FROM u");
    Run("ROLLBACK");
    ExpectRows({{"SELECT a FROM t", "1|2|3"}, {"SELECT * FROM v", "1|5"}});
}

TEST_F(Result, TakesNoPartInALaterTransaction) {
    {
        // The first run creates v before the transaction, the second refills it within. If v took
        // part, ROLLBACK would restore 1, 2 and 3. The block destroys the statement before v is
        // read.
        TestStatement select(Database, "SELECT a INTO v FROM t WHERE a > ?");
        select.Execute({0});
        Run("START TRANSACTION");
        select.Execute({1});
        Run("ROLLBACK");
    }
    EXPECT_EQ(Rows("SELECT * FROM v"), "2|3");
}

TEST_F(Result, EncryptedOneNeedsItsPassword) {
    Run("SELECT s INTO v FROM t ENCRYPTED WITH 'geheim'");
    // Creating the table does not give the session its password, so even its creator cannot read
    // it yet.
    EXPECT_EQ(EngineErrorOf([&] { Rows("SELECT * FROM v"); }), KARTEI_NOTSUFFTABLERIGHTS);
    DB.Session().AddPassword("geheim");
    EXPECT_EQ(Rows("SELECT * FROM v"), "x|y|z");
}

TEST_F(Result, IsSavedAsATable) {
    // The second round saves over the v of the first. The condition leaves the records 1 and 3,
    // and RecordID has to keep these numbers, although a copy has just two records.
    for (const bool live : {false, true}) {
        TestStatement select(Database, "SELECT RecordID, b, a + 1, m FROM t WHERE b > 10", live);
        select.Execute();
        select->SaveResultToTable(DB.File(""), "v");
        EXPECT_EQ(Rows("SELECT * FROM v"), "1,30,2,one|3,20,4,-") << live;
    }
}

} // namespace
} // namespace kartei
