// Results of SELECT that can't be compared with SQLite.

#include "QueryFixture.h"

namespace kartei {
namespace {

using Select = QueryFixture;

// Group 1 has just NULLs, group 2 a single record, group 3 a NULL among its texts and group 4 the
// same text twice.
TEST_F(Select, AggregatesOfFewValues) {
    Table("t", "g INTEGER, n INTEGER, f FLOAT, s VARCHAR(3)",
          {"1, NULL, NULL, NULL", "1, NULL, NULL, NULL", "2, 7, 2.5, 'a'", "3, 1, 0.1, NULL",
           "3, 2, 0.1, 'b'", "3, 2, 0.1, 'c'", "4, -5, 2, 'd'", "4, -3, 4, 'd'"});
    const std::string all =
        "COUNT(*), COUNT(n), SUM(n), MIN(n), MAX(n), AVG(n), STDDEV(f), LIST(s)";
    // Without GROUP BY, no records still give one row, with GROUP BY none. SUM of nothing is 0,
    // but MIN, MAX and AVG are NULL. AVG of integers drops the fraction: group 3 has 5 / 3 = 1.
    // STDDEV divides by the count less one: 2 and 4 give the root of 2, a single value 0. RUNSUM
    // adds up in the order of the result, so with g DESC it goes -8, -8 + 5 = -3, -3 + 7 = 4. A
    // NULL text joined with 'x' is 'x', hence "xbxcx".
    ExpectRows({
        {"SELECT 5, " + all + " FROM t WHERE g = 0", "5,0,0,-,-,-,-,-,-"},
        {"SELECT g, " + all + " FROM t WHERE g = 0 GROUP BY g", ""},
        {"SELECT g, " + all + " FROM t GROUP BY g",
         "1,2,0,-,-,-,-,-,-|2,1,1,7,7,7,7,0,a|3,3,3,5,1,2,1,0,b,c|"
         "4,2,2,-8,-5,-3,-4,1.4142135623731,d,d"},
        {"SELECT LIST(s, '; '), LIST(s + 'x', '') FROM t WHERE g = 3", "b; c,xbxcx"},
        {"SELECT g, RUNSUM(n), RUNSUM(n) * 2 FROM t GROUP BY g", "1,-,-|2,7,14|3,12,24|4,4,8"},
        {"SELECT g, RUNSUM(n) FROM t GROUP BY g ORDER BY g DESC", "4,-8|3,-3|2,4|1,4"},
        {"SELECT AVG(f) a, RUNSUM(g), g FROM t WHERE g > 1 GROUP BY g ORDER BY a DESC",
         "3,8,4|2.5,10,2|0.1,19,3"},
    });
}

TEST_F(Select, AggregatesKeepTheirTypes) {
    Table("t", "d DATE, c TIME, m DECIMAL(10,2), w SMALLINT, s VARCHAR(3) LOCALE CODE 1031");
    for (int i = 0; i < 30; i++) {
        Run("INSERT INTO t VALUES ('2024-05-01', '22:00:00', 0.1, 30000, 'B')");
        Run("INSERT INTO t VALUES ('2024-05-03', '23:00:00', 0.25, 30002, 'a')");
    }
    // The sum of w, 30 * (30000 + 30002) = 1800060, is far beyond a SMALLINT. The average of m is
    // 0.175 and is rounded to the two decimals of its column. Locale 1031 sorts 'a' before 'B',
    // locale 0 the other way round.
    ExpectRows({
        {"SELECT AVG(d), AVG(c), MAX(c) FROM t", "2024-05-02,22:30:00,23:00:00"},
        {"SELECT SUM(m), AVG(m), MIN(m), SUM(w), AVG(w) FROM t", "10.5,0.18,0.1,1800060,30001"},
        {"SELECT MIN(s), MAX(s) FROM t", "a,B"},
        {"SELECT MIN(s), MAX(s) FROM t LOCALE CODE 0", "B,a"},
    });
}

TEST_F(Select, MinAndMaxIgnoreNullAlsoWithAnIndex) {
    Table("t", "a INTEGER, b INTEGER, c INTEGER", {"NULL, NULL, NULL", "7, 7, NULL", "2, 2, NULL"});
    for (const char* index : {"a ON t (a)", "b ON t (b DESC)", "c ON t (c)"})
        Run(std::string("CREATE INDEX ") + index);
    // The condition b < 7 excludes the record with the highest a, so the last entry of the index
    // on a would be a wrong answer for MAX(a). Column c has nothing but NULLs, so its minimum is
    // NULL. In the last query 2 + 2 isn't above 4 and the sum of NULLs doesn't count either, which
    // leaves one record.
    ExpectRows({{"SELECT MIN(a) FROM t", "2"},
                {"SELECT MAX(a) FROM t WHERE b < 7", "2"},
                {"SELECT MIN(b) FROM t", "2"},
                {"SELECT MAX(b) FROM t", "7"},
                {"SELECT MIN(c) FROM t", "-"},
                {"SELECT COUNT(*) FROM t WHERE a + b > 4", "1"}});
}

TEST_F(Select, HavingSeesTheFinishedColumns) {
    Table("t", "g INTEGER, n FLOAT", {"1, 1", "1, 4", "2, 4", "3, 1", "3, 1", "3, 2"});
    // Group 1 has an average of exactly 2.5 and fails the first condition. SUM(n + g) is 7, 6 and
    // 13 for the three groups, so one passes, and the 1 is added to its column but not to the
    // value in HAVING. In the last query groups 1 and 2 pass before TOP takes the first in
    // descending order.
    ExpectRows({
        {"SELECT g, AVG(n) FROM t GROUP BY g HAVING AVG(n) > 2.5", "2,4"},
        {"SELECT g, SUM(n + g) + 1 FROM t GROUP BY g HAVING SUM(n + g) BETWEEN 7 AND 9", "1,8"},
        {"SELECT COUNT(*), g FROM t GROUP BY g HAVING g > 2", "3,3"},
        {"SELECT g, MAX(n) m FROM t GROUP BY g HAVING m = 4 ORDER BY g DESC TOP 1", "2,4"},
    });
}

TEST_F(Select, TheRowLimitAppliesToRowsReadOrToCompleteGroups) {
    Table("t", "g INTEGER, n INTEGER", {"2, 1", "2, 2", "1, 3", "3, 4", "1, 5"});
    // With a limit of 2, a plain query stops after two records. This happens before sorting and
    // before DISTINCT: the first two records have n = 1 and 2 and the same g. Aggregates read all
    // five records, and with GROUP BY the limit then cuts the finished groups, so group 3 is
    // missing but 3 + 5 = 8 is complete.
    for (const auto& [sql, rows] : std::vector<TCase>{
             {"SELECT n FROM t", "1|2"},
             {"SELECT n FROM t ORDER BY n DESC", "2|1"},
             {"SELECT DISTINCT g FROM t", "2"},
             {"SELECT SUM(n) FROM t", "15"},
             {"SELECT g, SUM(n) FROM t GROUP BY g", "1,8|2,3"},
         }) {
        TestStatement select(Database, sql);
        select->MaxNumOfRows = 2;
        EXPECT_EQ(RowsOf(*select.Execute()), rows) << sql;
    }
}

TEST_F(Select, Order) {
    Table("t", "k INTEGER, x INTEGER, s VARCHAR(2), PRIMARY KEY (k DESC)",
          {"1, 5, 'b'", "2, 1, 'A'", "3, 3, 'a'", "4, 3, 'B'"});
    // Without ORDER BY, the key column alone comes in the order of the descending primary key, but
    // x comes in the order of insertion. Equal values keep the order of insertion: of the two
    // records with x = 3, TOP 2 takes k = 3, and with NOCASE 'b' stays before 'B'.
    ExpectRows({
        {"SELECT k FROM t", "4|3|2|1"},
        {"SELECT x FROM t", "5|1|3|3"},
        {"SELECT x, k FROM t ORDER BY x TOP 2", "1,2|3,3"},
        {"SELECT s FROM t ORDER BY s", "A|B|a|b"},
        {"SELECT s FROM t ORDER BY s NOCASE", "A|a|b|B"},
        {"SELECT x AS y, s FROM t ORDER BY t.x DESC, s", "5,b|3,B|3,a|1,A"},
        {"SELECT DISTINCT x FROM t ORDER BY 1 DESC TOP 2", "5|3"},
        {"SELECT x FROM t TOP 0", ""},
    });
}

// An index is sorted by the locale of its table. These queries have another locale, so they can't
// use the index.
TEST_F(Select, TextsCompareByTheLocaleOfTheQuery) {
    Table("t", "s VARCHAR(2)", {"'B'", "'a'", "'c'"});
    // The empty text stands for the round without an index. In the table's own order 'B' comes
    // before 'a', so reading the index would give B as the minimum, and both B and a for s < 'b'.
    for (const char* index : {"", "CREATE INDEX s ON t (s)"}) {
        if (*index) Run(index);
        for (const auto& [sql, rows] :
             std::vector<TCase>{{"SELECT s FROM t WHERE s < 'b'", "a"},
                                {"SELECT s FROM t ORDER BY s TOP 2", "a|B"},
                                {"SELECT MIN(s) FROM t", "a"}}) {
            TestStatement select(Database, sql + " LOCALE CODE 1031", true);
            EXPECT_EQ(RowsOf(*select.Execute()), rows) << sql << index;
        }
    }
}

// A decimal has fewer bytes in an index key than in its record. A comparison mustn't read more
// bytes than the key has, because the page's memory may end there.
TEST_F(Select, ConditionOnAnIndexedDecimalStaysWithinTheKey) {
    Table("t", "d DECIMAL(9, 2)", {"1.25", "2.25"});
    Run("CREATE INDEX d ON t (d)");
    EXPECT_EQ(Rows("SELECT d FROM t WHERE d = 2.25"), "2.25");
}

TEST_F(Select, SetOperationsWithDuplicates) {
    Table("two", "x INTEGER", {"1", "1", "2"});
    Table("one", "x SMALLINT", {"1", "3"});
    const struct {
        const char *Operation, *TwoFirst, *OneFirst;
    } cases[] = {
        {"UNION", "1|2|3", "1|2|3"}, {"UNION ALL", "1|1|1|2|3", "1|1|1|2|3"},
        {"INTERSECT", "1", "1"},     {"INTERSECT ALL", "1", "1"},
        {"EXCEPT", "2", "3"},        {"EXCEPT ALL", "1|2", "3"},
    };
    // The ALL forms count duplicates: 1 is in the first table twice and in the second once, so
    // INTERSECT ALL keeps one and EXCEPT ALL leaves 2 - 1 = 1 of them. The columns differ in type,
    // INTEGER and SMALLINT, but equal numbers still match.
    for (const auto& [operation, twoFirst, oneFirst] : cases) {
        const std::string middle = std::string(" ") + operation + " SELECT x FROM ";
        ExpectRows({{"SELECT x FROM two" + middle + "one ORDER BY 1", twoFirst},
                    {"SELECT x FROM one" + middle + "two ORDER BY 1", oneFirst}});
    }
    // The operations run from left to right without precedence: {1, 2} united with {1, 3} is {1,
    // 2, 3}, and the last INTERSECT leaves 1 and 3. If INTERSECT came first, 2 would remain. A
    // text column must be wide enough for both sides, or 'abc' would be cut to 'a'. In the last
    // query the average is 1, so 1 + 1 equals the count of 2 and nothing is left.
    ExpectRows({
        {"SELECT x FROM two INTERSECT ALL SELECT x FROM two", "1|1|2"},
        {"SELECT x FROM two INTERSECT SELECT x FROM two UNION SELECT x FROM one "
         "INTERSECT SELECT x FROM one",
         "1|3"},
        {"SELECT x FROM one UNION SELECT x FROM two ORDER BY x DESC TOP 2", "3|2"},
        {"SELECT 'a' FROM one UNION SELECT 'abc' FROM one", "a|abc"},
        {"SELECT AVG(x) + 1 FROM two EXCEPT SELECT COUNT(*) FROM one", ""},
    });
}

TEST_F(Select, DistinctAndUnionKeepOneOfEqualRows) {
    Table("t", "f FLOAT, m DECIMAL(10,1), n DECIMAL(10,3), s VARCHAR(9)",
          {"1, 1.5, 1.5, 'abcdef'", "-1, 1.5, 1.125, 'ab'"});
    // -1 * 0 is a negative zero, whose bytes differ from those of 0, yet both rows must count as
    // equal. In the UNION 1.5 matches although the scales differ, and 1.125 keeps its three
    // decimals.
    ExpectRows({{"SELECT DISTINCT f * 0, LEFT(s FOR 2) FROM t", "0,ab"},
                {"SELECT m FROM t UNION SELECT n FROM t", "1.5|1.125"}});
}

TEST_F(Select, Blobs) {
    const std::string text(3000, 'x');
    Table("t", "g INTEGER, m MEMO", {"1, 'one'", "2, NULL"});
    Run("INSERT INTO t VALUES (1, ?)", {text});
    // A memo that is neither grouped nor aggregated shows the value of the group's first record.
    // Set operations don't compare the contents of memos: the two rows with 'other' remove both
    // rows with g = 1, whatever their text.
    ExpectRows({
        {"SELECT * FROM t ORDER BY g TOP 2", "1,one|1," + text},
        {"SELECT g, m + '!', LENGTH(m) FROM t WHERE m LIKE 'o%'", "1,one!,3"},
        {"SELECT g, m, COUNT(m), LIST(m) FROM t GROUP BY g", "1,one,2,one," + text + "|2,-,0,-"},
        {"SELECT * FROM t WHERE g = 2 UNION ALL SELECT * FROM t WHERE g = 1",
         "2,-|1,one|1," + text},
        {"SELECT * FROM t EXCEPT ALL SELECT g, CAST('other' AS MEMO) FROM t WHERE g = 1", "2,-"},
    });
}

TEST_F(Select, OuterJoinLeavesAllColumnsBlank) {
    Table("a", "k INTEGER", {"1", "2", "3"});
    Table("b", "k INTEGER, s VARCHAR(3), m MEMO", {"1, 'x', 'first'", "3, 'y', 'last'"});
    const std::string rows = "1,x,first,1|2,-,-,-|3,y,last,2";
    // Record 2 of a has no partner, so even RecordID is NULL there. The second query swaps the
    // tables and the direction of the join and must give the same rows.
    ExpectRows({{"SELECT a.k, s, m, b.RecordID FROM a LEFT JOIN b ON a.k = b.k", rows},
                {"SELECT a.k, s, m, b.RecordID FROM b RIGHT JOIN a ON a.k = b.k", rows}});
}

TEST_F(Select, ConditionsCanUseUpperCaseAndTextSearch) {
    Table("a", "s VARCHAR(9)", {"'Alt'", "'neu'", "'See'"});
    Table("b", "s VARCHAR(9), m MEMO TEXT INDEX (m)", {"'ALT', 'am see'", "'Neu', 'im Wald'"});
    for (const char* index : {"", "CREATE NOCASE INDEX s ON b (s)"}) {
        if (*index) Run(index);
        // The index ignores case, but a plain comparison must not: 'Alt' and 'ALT' differ with and
        // without it. The text search does ignore case and finds 'See' in 'am see'. An asterisk in
        // a comparison is an ordinary character, so 'A*' matches nothing.
        ExpectRows({
            {"SELECT b.s FROM a, b WHERE UPPER(a.s) = UPPER(b.s) NOJOINOPTIMIZE", "ALT|Neu"},
            {"SELECT b.s FROM a, b WHERE a.s = b.s", ""},
            {"SELECT s FROM a WHERE UPPER(s) NOT IN (SELECT UPPER(s) FROM b)", "See"},
            {"SELECT s FROM b WHERE TEXTSEARCH('wald' IN m)", "Neu"},
            {"SELECT a.s, b.s FROM a JOIN b ON TEXTSEARCH(a.s IN b.m)", "See,ALT"},
            {"SELECT s FROM b WHERE s = 'A*'", ""},
        });
    }
}

TEST_F(Select, RunsAgainWithOtherParametersAndRecords) {
    Table("a", "k INTEGER, d DATE", {"1, '2024-01-01'", "2, '2024-06-01'"});
    Table("b", "k INTEGER, s VARCHAR(5)", {"1, 'x'", "2, 'y'", "2, 'z'"});
    Run("CREATE INDEX k ON b (k)");
    TestStatement select(
        Database, "SELECT a.k, COUNT(*) FROM a JOIN b ON a.k = b.k AND s <> ? WHERE d < ? AND "
                  "a.k IN (SELECT k FROM b WHERE k + ? > 1) GROUP BY 1 UNION SELECT k, 0 FROM a");
    // The types of the parameters are known before the first execution, derived from the
    // expressions around them.
    const TKarteiParamRecord described = select->GetStatementParameters();
    ASSERT_EQ(described.Fields.size(), 3u);
    EXPECT_EQ(described.Fields[0].DataType, dtString);
    EXPECT_EQ(described.Fields[1].DataType, dtDate);
    EXPECT_EQ(described.Fields[2].DataType, dtInteger);

    EXPECT_EQ(RowsOf(*select.Execute({"y", "2025-01-01", 0})), "1,0|2,1|2,0");
    // 0.5 keeps its fraction although the parameter is described as an integer: 1 + 0.5 > 1 lets k
    // = 1 into the subquery, which 1 + 0 wouldn't.
    EXPECT_EQ(RowsOf(*select.Execute({"none", "2024-02-01", 0.5})), "1,1|1,0|2,0");
    RunSql(DB.Database(1), "UPDATE b SET k = 1");
    RunSql(DB.Database(1), "DELETE FROM a WHERE k = 2");
    // Execute without values uses the previous ones again. All three records of b now have k = 1
    // and none has the text 'none', so the count is 3.
    EXPECT_EQ(RowsOf(*select.Execute()), "1,3|1,0");
    EXPECT_EQ(select->Executed().RowsAffected, 2);
}

TEST_F(Select, ReportsProgressAndCanBeCancelled) {
    Numbers("t", 100);
    std::vector<int> reported;
    const auto run = [&](const char* sql, int cancelAt) -> std::string {
        TestStatement select(Database, sql);
        reported.clear();
        select->OnAbortProgress = [&](int percent, bool& abort) {
            reported.push_back(percent);
            abort = percent == cancelAt;
        };
        TKarteiCursor* const result = select.Execute();
        return result ? RowsOf(*result) : "none";
    };
    DB.Session().Progress = 4;
    // Progress = 4 gives four reports for a run, at 25, 50, 75 and 100 percent. 0 is never among
    // them, so cancelAt = 0 means that nothing is cancelled.
    EXPECT_EQ(run("SELECT n FROM t WHERE n MOD 40 = 0", 0), "40|80");
    EXPECT_THAT(reported, testing::ElementsAre(25, 50, 75, 100));
    EXPECT_EQ(run("SELECT n FROM t WHERE n MOD 40 = 0", 50), "40");
    EXPECT_THAT(reported, testing::ElementsAre(25, 50));
    // A cancelled query keeps the rows it has found, but an unfinished sum is dropped rather than
    // shown as a result. If the subquery is cancelled, the main query doesn't start and Execute
    // returns null.
    EXPECT_EQ(run("SELECT SUM(n) FROM t", 50), "");
    EXPECT_EQ(run("SELECT n FROM t WHERE n IN (SELECT n + 1 FROM t)", 50), "none");
}

TEST_F(Select, MissesNoRecordWhileOthersDelete) {
    Numbers("t", 20);
    Run("CREATE INDEX n ON t (n)");
    TestStatement select(Database, "SELECT COUNT(*), SUM(n) FROM t WHERE n > 0");
    // Each of the 20 records stands for 5 percent, so percent / 5 is the n of the current one. The
    // sum of 1 to 20 is 210, which shows that no later record was skipped.
    select->OnAbortProgress = [&](int percent, bool&) {
        Run("DELETE FROM t WHERE n = ?", {percent / 5}); // deletes the record that was just read
    };
    EXPECT_EQ(RowsOf(*select.Execute()), "20,210");
}

TEST_F(Select, IdentityIsTheLastAutoIncNumber) {
    Table("t", "id AUTOINC, n INTEGER", {"NULL, 1", "NULL, 2"});
    Table("u", "id AUTOINC", {"40"});
    // LASTAUTOINC asks for one table, while @@IDENTITY gives the latest number of any table, here
    // the 40 that was set explicitly in u.
    ExpectRows({{"SELECT id, LASTAUTOINC('t') FROM t", "1,2|2,2"}, {"SELECT @@IDENTITY", "40"}});
}

} // namespace
} // namespace kartei
