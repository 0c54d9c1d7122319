/*
 * Parses SQL texts and compares the outcome with tables of expected results: a text dump of the
 * parsed statement if it is accepted, or the place and wording of the first mistake if it is
 * refused. Most checks go through ErrorOf, which turns a parse error into text so that both
 * outcomes can be compared as strings. The accepted statements serve twice, since another test
 * cuts them off at each character and leaves out single words. The remaining tests cover places
 * within a script, the text and owner of inner queries, and the limits on nesting and on the
 * number of tables.
 */
#include "engine/sql/parser/StatementParser.h"
#include "StatementDump.h"
#include "engine/sql/statement/LocalStatement.h"
#include "support/engine/CursorTable.h"

#include <gmock/gmock.h>

namespace kartei {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

struct TCase {
    // In Refused, this text holds one ^ that is taken out before parsing; in Accepted, it is
    // parsed as it stands.
    const char* Sql;
    // In Accepted, this is the whole dump and must be equal. In Refused, it is only the start of
    // the message, so a row may stop after the words that matter.
    const char* Expected;
};

// The number after a join kind is the place of the joined table in the table list, counted from 1:
// "left 5" means e in tables(a, b, c, d, e). In group and order, # marks a column given by its
// number instead of its name. FULL is no join kind here: in "t FULL JOIN u" it becomes the
// correlation name of t, and the join is an inner one. A new row is also cut into pieces by the
// test for incomplete statements.
const TCase Accepted[] = {
    // SELECT
    {"select * from t", "SELECT all fields(*) tables(t)"},
    {"SELECT * FROM t; 'garbage", "SELECT all fields(*) tables(t)"},
    {"SELECT @@IDENTITY", "SELECT identity"},
    {"SELECT ALL DISTINCT a AS x, b y, t.c, t.*, a + 1 [z z] INTO Memory\\r FROM [t.dat]",
     "SELECT table=Memory\\r distinct fields(a as x, b as y, t.c, t.*, [a + 1 [z z]] as z z) "
     "tables(t)"},
    {"SELECT COUNT(*) FROM t", "SELECT fields(count *) tables(t)"},
    {"SELECT SUM(t.a) s, RUNSUM(a), MIN(a), MAX(a), AVG(a + 1), STDDEV(a) FROM t",
     "SELECT fields(sum t.a as s, runsum a, min a, max a, avg [AVG(a + 1)], stddev a) tables(t)"},
    {"SELECT LIST(a), LIST(a, ';' + '-') FROM t",
     "SELECT fields(list a separator=,, list a separator=;-) tables(t)"},
    {"SELECT -SUM(a) + ABS(MAX(b)) FROM t",
     "SELECT fields([-SUM(a) + ABS(MAX(b))] aggregated) hidden(sum a, max b) tables(t)"},
    {"SELECT a FROM t AS x EXCLUSIVE, \"/wk/u.dat\" [WHERE], Memory\\v, \"/wk/\"\\w",
     "SELECT fields(a) tables(t as x exclusive, u in /wk/ as WHERE, v in memory, w in /wk/) "
     "joined"},
    {"SELECT a FROM a JOIN b ON a.x = b.x INNER JOIN c y EXCLUSIVE ON y.z = ?",
     "SELECT fields(a) tables(a, b, c as y exclusive) joined joins(inner 2 on[a.x = b.x], "
     "inner 3 on[y.z = ?])"},
    {"SELECT a FROM ((a LEFT JOIN b ON p) RIGHT OUTER JOIN c ON q), d LEFT OUTER JOIN e ON r",
     "SELECT fields(a) tables(a, b, c, d, e) joined joins(left 2 on[p], right 3 on[q], "
     "left 5 on[r])"},
    {"SELECT a FROM t FULL JOIN u ON p",
     "SELECT fields(a) tables(t as FULL, u) joined joins(inner 2 on[p])"},
    {"SELECT a FROM t WHERE a > 1 GROUP BY t.a, 2 HAVING b ORDER BY 2 DESC, a ASCENDING, "
     "b DESCENDING NOCASE TOP 5 LOCALE CODE 1031 ENCRYPTED WITH '' NOJOINOPTIMIZE "
     "JOINOPTIMIZECOSTS NOWHEREJOINS",
     "SELECT fields(a) tables(t) where[a > 1] group(t.a, #2) having[b] order(#2 desc, a, b desc) "
     "nocase top=5 nojoinoptimize costs nowherejoins locale=1031 password=''"},
    {"SELECT a FROM t UNION ALL SELECT b FROM u TOP 2 ORDER BY 1 TOP 3",
     "SELECT fields(a) tables(t) order(#1) top=3 merge(UNION ALL SELECT fields(b) tables(u) "
     "top=2)"},
    {"(SELECT a FROM t) UNION (SELECT b FROM u) EXCEPT DISTINCT SELECT c FROM v INTERSECT ALL "
     "SELECT d FROM w",
     "SELECT fields(a) tables(t) merge(UNION SELECT fields(b) tables(u), EXCEPT SELECT fields(c) "
     "tables(v), INTERSECT ALL SELECT fields(d) tables(w))"},
    {"SELECT a FROM t WHERE a IN (SELECT b FROM t) TOP 1",
     "SELECT fields(a) tables(t) where[a IN SELECT b FROM t] top=1 sub(IN SELECT fields(b) "
     "tables(t) autoorder(#1))"},
    {"DELETE FROM t WHERE a IN (SELECT b FROM u UNION SELECT c FROM v ORDER BY b DESC)",
     "DELETE tables(t) where[a IN SELECT b FROM u UNION SELECT c FROM v ORDER BY b DESC] "
     "sub(IN SELECT fields(b) tables(u) order(b desc) merge(UNION SELECT fields(c) tables(v)))"},

    // INSERT, UPDATE, DELETE
    {"INSERT INTO t VALUES (1, 'a' +\r\n'b', ?)", "INSERT tables(t) set(*) values(1, 'a' +'b', ?)"},
    {"INSERT INTO t x EXCLUSIVE (a, x.b) SELECT x, y FROM u COMMIT INTERVAL 10 FLUSH",
     "INSERT tables(t as x exclusive) set(a, x.b) interval=10 flush sub(INSERTED SELECT "
     "fields(x, y) tables(u))"},
    {"INSERT INTO t (SELECT * FROM u)",
     "INSERT tables(t) set(*) sub(INSERTED SELECT all fields(*) tables(u))"},
    {"INSERT INTO t (a) (SELECT b FROM u)",
     "INSERT tables(t) set(a) sub(INSERTED SELECT fields(b) tables(u))"},
    {"INSERT INTO t SELECT a FROM u UNION SELECT a FROM v COMMIT FLUSH",
     "INSERT tables(t) set(*) flush sub(INSERTED SELECT fields(a) tables(u) merge(UNION SELECT "
     "fields(a) tables(v)))"},
    {"UPDATE t SET a = u.b, c = ? FROM [T.DAT], u WHERE t.k = u.k COMMIT INTERVAL 5 NOWHEREJOINS",
     "UPDATE tables(t, u) joined set(a, c) values(u.b, ?) where[t.k = u.k] interval=5 "
     "nowherejoins"},
    {"UPDATE t x SET a = 1 FROM t AS X EXCLUSIVE JOIN u ON p",
     "UPDATE tables(t as x exclusive, u) joined joins(inner 2 on[p]) set(a) values(1)"},
    {"DELETE FROM t, u COMMIT FLUSH NOJOINOPTIMIZE JOINOPTIMIZECOSTS",
     "DELETE tables(t, u) joined flush nojoinoptimize costs"},

    // CREATE and ALTER
    {"CREATE TABLE IF NOT EXISTS t (a INTEGER, PRIMARY KEY (a) COMPRESS FULL DESCRIPTION 'x' "
     "LAST AUTOINC 100)",
     "CREATE ifnotexists table=t columns(a INTEGER) indexes(primary on(a) compress=3) "
     "description='x' autoinc=100"},
    {"CREATE TABLE t (a INTEGER, DESCRIPTION 'x')",
     "CREATE table=t columns(a INTEGER) description='x'"},
    {"CREATE TABLE t (a VARCHAR(9) DESCRIPTION 'x' NOT NULL UNIQUE DEFAULT 'it''s' MIN -1.5 "
     "MAXIMUM +2 CHARCASE UPPER COMPRESS 6, [b c] DATE NULLABLE PRIMARY KEY DEFAULT CURRENT_DATE)",
     "CREATE table=t columns(a VARCHAR(9) description='x' required=1 default='it's' min='-1.5' "
     "max='+2' case=2 compress=6, b c DATE required=0 default='CURRENT_DATE') "
     "indexes(a on(a) unique, primary on(b c))"},
    {"CREATE TABLE t (a MEMO, CONSTRAINT k UNIQUE NOCASE PRIMARY KEY (a DESC, b ASC) COMPRESS "
     "TRAILBYTE NOKEYSTATS TEXT INDEX (a) STOP WORDS 'a b' + ' c' SPACE CHARS #9 || '.' INCLUDE "
     "CHARS 'x' INDEX PAGE SIZE 8192 BLOB BLOCK SIZE 64 LOCALE \"German (Germany)\" ENCRYPTED WITH "
     "'p' USER MINOR VERSION 2 USER MAJOR VERSION 65535)",
     "CREATE table=t columns(a MEMO) indexes(primary on(a desc, b) unique nocase compress=2 "
     "nostats) text on(a) stop words(a, b, c) space='\t.' include='x' page=8192 block=64 "
     "locale=1031 password='p' major=65535 minor=2"},
    {"CREATE INDEX i ON t (a)", "CREATEINDEX table=t indexes(i on(a))"},
    {"CREATE UNIQUE NOCASE INDEX IF NOT EXISTS i ON t (a DESC, b) COMPRESS DUPBYTE NOKEYSTATS",
     "CREATEINDEX ifnotexists table=t indexes(i on(a desc, b) unique nocase compress=1 nostats)"},
    {"CREATE NOCASE INDEX i ON t (a)", "CREATEINDEX table=t indexes(i on(a) nocase)"},
    {"ALTER TABLE t ADD c INTEGER AT 2, DROP COLUMN d, REDEFINE e f VARCHAR(10)",
     "ALTER table=t columns(c INTEGER at=2, drop d, redefine e new=f VARCHAR(10))"},
    {"ALTER TABLE IF EXISTS t ADD COLUMN IF NOT EXISTS c WORD, REDEFINE COLUMN IF EXISTS e AT 1 "
     "NOT NULL, DROP IF EXISTS d TEXT INDEX () NOBACKUP",
     "ALTER ifexists table=t columns(ifnotexists c WORD, redefine ifexists e at=1 required=1, "
     "drop ifexists d) text nobackup"},
    {"ALTER TABLE t DROP CONSTRAINT k PRIMARY KEY, ADD PRIMARY KEY (a), REDEFINE NOCASE PRIMARY "
     "KEY (b), REDEFINE c UNIQUE",
     "ALTER table=t columns(redefine c) indexes(drop primary, primary on(a), redefine primary "
     "on(b) nocase, redefine c on(c) unique)"},
    {"ALTER TABLE t", "ALTER table=t"},

    // The others
    {"EMPTY TABLE IF EXISTS t", "EMPTY ifexists table=t"},
    {"VERIFY TABLE t", "VERIFY table=t"},
    {"UPGRADE TABLE t", "UPGRADE table=t"},
    {"-- gone\nDROP /* for good */ TABLE [IF]", "DROP table=IF"},
    {"OPTIMIZE TABLE t ON i NOBACKUP", "OPTIMIZE table=t index=i nobackup"},
    {"REPAIR TABLE t FORCEINDEXREBUILD", "REPAIR table=t rebuild"},
    {"RENAME TABLE IF EXISTS t TO u", "RENAME ifexists table=t to=u"},
    {"DROP INDEX IF EXISTS t.i", "DROPINDEX ifexists table=t index=i"},
    {"EXPORT TABLE t TO \"x.txt\" WITH HEADERS",
     "EXPORT table=t file=x.txt headers format[,|.|yyyy-mm-dd|hh:mm:ss.zzz ampm]"},
    {"IMPORT TABLE t EXCLUSIVE FROM [x.txt] DELIMITER 'ab' COLUMNS (a, [b c]) DATE 'd.m.y' TIME "
     "'h:n' DECIMAL #44",
     "IMPORT table=t exclusive file=x.txt columns(a, b c) format[a|,|d.m.y|h:n]"},
    {"START TRANSACTION", "START"},
    {"START TRANSACTION WITH t, u", "START with(t, u)"},
    {"COMMIT WORK FLUSH", "COMMIT flush"},
    {"ROLLBACK WORK;", "ROLLBACK"},
};

// A message begins with "Missing" where the text ends too early, and the mark then stands behind
// the last character. Otherwise it begins with "Expected" or names the fault, and the mark stands
// before the offending word. Some numbers are chosen to catch a silent overflow: 4294967301 is 2
// to the 32nd plus 5 and would pass as length 5 in 32 bits, and 65537 would pass as column 1 in 16
// bits.
const TCase Refused[] = {
    // "^" marks the position of the error.
    {"^", "Missing SELECT, INSERT, UPDATE, DELETE, CREATE, ALTER, DROP, RENAME, EMPTY, OPTIMIZE, "
          "EXPORT, IMPORT, VERIFY, REPAIR, UPGRADE, START, ROLLBACK, or COMMIT in SQL statement"},
    {"^[SELECT] a", "Expected SELECT, INSERT, UPDATE,"},
    {"CREATE ^VIEW", "Expected TABLE, INDEX, UNIQUE, or NOCASE but instead found VIEW in SQL"},
    {"DROP ^t", "Expected TABLE or INDEX but instead found t in SQL statement"},
    {"EMPTY ^t", "Expected TABLE but"},
    {"START^", "Missing TRANSACTION in SQL statement"},
    {"(^DELETE FROM t)", "Expected SELECT but"},
    {"drop table^", "Missing table name in DROP TABLE SQL statement"},
    {"DROP TABLE ^\"\"", "Expected table name but"},
    {"DROP TABLE ^\"/wk/\"", "Expected table name but"},
    {"DROP TABLE t ^IF EXISTS", "Expected end of statement but instead found IF"},
    {"DROP TABLE IF ^t", "Expected EXISTS but"},

    {"SELECT a FROM t WHERE^", "Missing expression in SELECT SQL statement"},
    {"SELECT a, b ^WHERE x", "Expected FROM but instead found WHERE in SELECT SQL statement"},
    {"SELECT a t^", "Missing FROM"},
    {"SELECT TOP ^5 * FROM t", "Expected FROM but"},
    {"SELECT a AS ^5 FROM t", "Expected column name but instead found 5"},
    {"SELECT @^IDENTITY", "Expected @ but"},
    {"INSERT INTO t SELECT ^@@IDENTITY", "Invalid expression @ found"},
    {"SELECT ^SUM(AVG(b)) FROM t", "Invalid nesting of aggregate functions"},
    {"SELECT SUM(b) + ^c FROM t", "Invalid use of non-aggregated column in expression"},
    {"SELECT LIST(a, ^b) FROM t", "Expected column name"},
    {"SELECT * FROM t AS ^5", "Expected table correlation name but"},
    {"SELECT * FROM u, ^t, v T", "Duplicate table or table correlation name T"},
    {"SELECT * FROM (a, b^)", "Expected end of statement but instead found )"},
    {"SELECT * FROM (a^", "Missing )"},
    {"SELECT * FROM (a JOIN b ON p ^WHERE q", "Expected ) but"},
    {"SELECT * FROM t JOIN u ON c ^FULL", "Invalid expression FULL found"},
    {"SELECT * FROM t LEFT OUTER ^u", "Expected JOIN but"},
    {"SELECT * FROM t JOIN u x ^WHERE p", "Expected ON but"},
    {"SELECT * FROM t JOIN u ON a IN (^SELECT a FROM v)", "Invalid expression SELECT"},
    {"SELECT * FROM t GROUP ^a", "Expected BY but"},
    {"SELECT * FROM t GROUP BY a HAVING a = ^?", "Invalid expression ?"},
    {"SELECT * FROM t ORDER BY ^'x'", "Expected "},
    {"SELECT * FROM t ORDER BY ^65537", "Expected column number but"},
    {"SELECT * FROM t TOP ^x", "Expected Integer but"},
    {"SELECT * FROM t TOP ^99999999999999999999", "Expected Integer up to 2147483647 but"},
    {"SELECT * FROM t TOP 1 ^ORDER BY a", "Expected end of statement"},
    {"SELECT * FROM t LOCALE CODE ^7777", "Expected locale code but"},
    {"SELECT * FROM t LOCALE ^Klingon", "Expected locale constant but"},
    {"SELECT * FROM t ENCRYPTED WITH ^p", "Expected String but"},
    {"SELECT * FROM t ORDER BY a ^UNION SELECT * FROM u",
     "Expected end of statement but instead found UNION in SELECT SQL statement"},
    {"(SELECT a FROM t ^UNION SELECT b FROM u)", "Expected ) but"},
    {"SELECT a FROM t UNION ^DELETE FROM t", "Expected SELECT but instead found DELETE"},
    {"SELECT a FROM t UNION SELECT a ^INTO r FROM t", "Invalid expression INTO"},
    {"SELECT a FROM t WHERE a IN (SELECT a ^INTO r FROM t)", "Invalid expression INTO"},

    {"INSERT ^t", "Expected INTO but"},
    {"INSERT INTO t (a) ^SET", "Expected VALUES or SELECT but"},
    {"INSERT INTO t (^1) VALUES (1)", "Expected column name but"},
    {"INSERT INTO t VALUES (u^.x)", "Invalid expression ."},
    {"INSERT INTO t (SELECT * FROM u^", "Missing ) in INSERT SQL statement"},
    {"INSERT INTO t VALUES (1) COMMIT^", "Missing INTERVAL and/or FLUSH"},
    {"UPDATE t x ^WHERE", "Expected SET but instead found WHERE in UPDATE SQL statement"},
    {"UPDATE t SET a ^1", "Expected = but"},
    {"UPDATE t SET a = 1 FROM ^u WHERE p",
     "Expected UPDATE table name but instead found u WHERE in"},
    {"UPDATE t x SET a = 1 FROM t ^y", "Expected UPDATE table correlation name but"},
    {"DELETE FROM ^t, t", "Duplicate table or table correlation name t in DELETE"},
    {"DELETE FROM t WHERE a IN (SELECT a FROM u) ^x",
     "Expected end of statement but instead found x in DELETE SQL statement"},

    {"CREATE TABLE t (a INTEGER^", "Missing ) in CREATE TABLE SQL statement"},
    {"CREATE TABLE t (a ^STRING)", "Expected SQL data type but"},
    {"CREATE TABLE t (a INTEGER, PRIMARY KEY (a)^, DESCRIPTION 'x')", "Expected ) but"},
    {"CREATE TABLE t (a INTEGER NOT ^EMPTY)", "Expected NULL but"},
    {"CREATE TABLE t (a INTEGER DEFAULT 1 ^NOT NULL)", "Expected ) but"},
    {"CREATE TABLE t (a INTEGER DEFAULT ^b)", "Expected default expression but"},
    {"CREATE TABLE t (a INTEGER MIN ^NULL)", "Expected minimum expression but"},
    {"CREATE TABLE t (a INTEGER MAX -^", "Missing maximum expression"},
    {"CREATE TABLE t (a CHAR(5) CHARCASE ^MIXED)", "Expected UPPER, LOWER, or NOCHANGE but"},
    {"CREATE TABLE t (a CHAR(^4294967301))", "Length argument must be greater than 0"},
    {"CREATE TABLE t (a MEMO COMPRESS ^256)", "Expected Integer up to 255 but"},
    {"CREATE TABLE t (a MEMO TEXT INDEX (a) STOP WORDS ^5)", "Expected "},
    {"CREATE TABLE t (a MEMO USER ^VERSION 1)", "Expected MAJOR or MINOR but"},
    {"CREATE TABLE t (a MEMO USER MAJOR VERSION ^70000)", "Expected Integer up to 65535 but"},
    {"CREATE TABLE t (a MEMO USER MAJOR VERSION 1 USER MINOR VERSION 1 ^USER", "Expected ) but"},
    {"CREATE UNIQUE ^i ON t (a)", "Expected INDEX but instead found i in CREATE UNIQUE SQL"},
    {"CREATE INDEX i ON t (^)", "Expected expression but"},
    {"CREATE INDEX i ON t (a) COMPRESS ^ZIP", "Expected FULL, DUPBYTE, TRAILBYTE, or NONE but"},
    {"ALTER TABLE t ADD c INTEGER, ^e INTEGER", "Expected end of statement but instead found e"},
    {"ALTER TABLE t REDEFINE a VARCHR^", "Missing SQL data type"},
    {"EXPORT TABLE t TO ^'x.txt'", "Expected file name but instead found 'x.txt' in EXPORT TABLE"},
    {"EXPORT TABLE t TO x DELIMITER ^5", "Expected "},
    {"EXPORT TABLE t TO x DELIMITER ^''", "Expected character constant but"},
    {"IMPORT TABLE t FROM x DATE ^d", "Expected date format string but"},
    {"DROP INDEX t.^", "Missing index name"},
    {"ROLLBACK ^FLUSH", "Expected end of statement"},
};

// The count is a copy that runs down to zero, so zero or a negative count gives an empty text.
// Appending in place keeps 100000 repetitions cheap.
std::string Repeat(const std::string& text, int count) {
    std::string all;
    while (count-- > 0) all += text;
    return all;
}

// Each test gets its own fixture, but all parses within a test share one statement object.
// Anything that a refused statement left behind would therefore disturb the next one.
class StatementParser : public testing::Test {
protected:
    // Returns "line:column message", or an empty text if the statement is accepted.
    std::string ErrorOf(const std::string& sql, int line = 1, int column = 1) {
        // Only the engine's own exception is turned into text. Any other exception leaves this
        // method and fails the test, which is what the test with incomplete statements relies on.
        try {
            FStatement.ParseStatement(sql, line, column);
            return "";
        } catch (const EKarteiEngineError& e) {
            // These checks do not end the method, so the caller still gets the message to compare.
            EXPECT_EQ(e.ErrorCode, KARTEI_SQLPARSE) << sql;
            // Parameters that were read before the mistake must be gone again, for example after
            // "INSERT INTO t VALUES (1, ?" with its missing parenthesis.
            EXPECT_TRUE(FStatement.ConstantParameters().empty());
            return std::to_string(e.Names.Line) + ":" + std::to_string(e.Names.Column) + " " +
                   e.Names.Message;
        }
    }

    TestDatabase FDatabase;
    // This member must stay below FDatabase, because it is built from that database and has to be
    // destroyed before it.
    TKarteiLocalStatement FStatement{FDatabase.Database()};
};

TEST_F(StatementParser, ReadsEveryStatement) {
    for (const auto& [sql, dump] : Accepted) {
        const std::string error = ErrorOf(sql);
        // An accepted text is parsed a second time to get the result for the dump, so the same
        // object must also cope with repeated parsing. If the text is refused, the error takes the
        // place of the dump and shows up in the failure report.
        EXPECT_EQ(error.empty() ? DumpStatement(FStatement.ParseStatement(sql)) : error, dump)
            << sql;
    }
}

TEST_F(StatementParser, NamesTheFirstMistakeAndItsPlace) {
    for (const auto& [marked, message] : Refused) {
        std::string sql = marked;
        // Each row needs its mark: without one, find returns npos and the erase below throws
        // std::out_of_range.
        const std::size_t place = sql.find('^');
        sql.erase(place, 1);
        // The index of the mark counts from 0 and columns count from 1. "DROP ^t" has its mark at
        // index 5, so "DROP t" must report "1:6 " followed by the message. The blank after the
        // column keeps 1:6 from matching 1:60.
        EXPECT_THAT(ErrorOf(sql), StartsWith("1:" + std::to_string(place + 1) + " " + message))
            << marked;
    }
}

TEST_F(StatementParser, CountsPlacesWithinAScript) {
    // The start column counts on the first line only: t is the sixth character, and 20 + 5 gives
    // 25.
    EXPECT_THAT(ErrorOf("DROP t", 7, 20), StartsWith("7:25 "));
    // The pair \r\n counts as one line break, so the lines are 7, 8 and 9. Columns begin again at
    // 1 on each new line, and column 3 is the first of the two equal names, not the second.
    EXPECT_THAT(ErrorOf("DELETE\r\nFROM u,\n  t, t", 7, 20), StartsWith("9:3 Duplicate"));
}

TEST_F(StatementParser, InnerQueriesKeepTheirTextsAndOwnTheirColumns) {
    // The references below all lead into this result of FStatement, so nothing else may be parsed
    // before the last check.
    const TKarteiQueryManager& query =
        FStatement.ParseStatement("SELECT a FROM t WHERE a IN (SELECT b FROM u WHERE c = ?) AND d "
                                  "= ? UNION SELECT e FROM v ");
    const TKarteiQueryManager& sub = *query.SubQueries.at(0);
    const TKarteiQueryManager& merged = *query.MergeQueries.at(0);
    // The text of an inner query excludes the parentheses around it, and that of a merged query
    // excludes the blank at the end of the statement.
    EXPECT_EQ(sub.StatementText, "SELECT b FROM u WHERE c = ?");
    EXPECT_EQ(merged.StatementText, "SELECT e FROM v");
    // A column belongs to the query in which it is written, so e must point to the merged query
    // and not to the outer one.
    EXPECT_EQ(merged.ResultFields[0]->ExpressionTokens->SourceObject, &merged);
    // The statement keeps one list for the parameters of all its queries, in the order of the
    // text: "c = ?" from the inner query comes first, then "d = ?" from the outer one.
    const auto& parameters = FStatement.ConstantParameters();
    // This has to be an ASSERT, since the lines below would otherwise read past the end of a
    // shorter list.
    ASSERT_EQ(parameters.size(), 2u);
    EXPECT_EQ(parameters[0]->SourceObject, &sub);
    EXPECT_EQ(parameters[1]->SourceObject, &query);
}

// An incomplete statement may cause a syntax error, but no other exception. In a build with
// sanitizers, this test also finds invalid memory accesses.
TEST_F(StatementParser, SurvivesStatementsThatAreCutOffOrLackAWord) {
    for (const TCase& accepted : Accepted) {
        const std::string sql = accepted.Sql;
        // The cuts run from the empty text up to the statement without its last character; the
        // whole statement is left to ReadsEveryStatement.
        for (std::size_t end = 0; end < sql.size(); end++) {
            // The result is ignored because a shortened text may well be valid, as "DELETE FROM t"
            // is. The checks inside ErrorOf still apply.
            ErrorOf(sql.substr(0, end));
            // At each blank, the word behind it is left out: "DELETE FROM t, u" becomes "DELETE t,
            // u" at its first blank. Behind the last blank, find returns npos, and std::min turns
            // this into the length, since substr would throw for a start beyond the end.
            if (sql[end] == ' ')
                ErrorOf(sql.substr(0, end) +
                        sql.substr(std::min(sql.find(' ', end + 1), sql.size())));
        }
    }
}

TEST_F(StatementParser, RefusesWhatIsNestedOrJoinedWithoutEnd) {
    // This is far more than the limits allow. A parser that called itself once per level without a
    // limit could use up the stack here.
    const int many = 100000;
    // Each repetition leaves its parenthesis open and so puts the next query one level deeper.
    const std::string inner = "SELECT a FROM t WHERE a IN (";
    std::string tables = "DELETE FROM t";
    // Together with t, this makes one table more than allowed: t and t0 to t127 are 129. The names
    // differ, so that the check for duplicates cannot answer first.
    for (int i = 0; i < MaxSourceTableCount; i++) tables += ", t" + std::to_string(i);
    // Parentheses around tables are read to their end, hence "Missing table name" and no complaint
    // about depth. A plain chain of additions does count as nesting, even without parentheses. The
    // CASE row needs only 60 levels, but a parser that copied the operand for each of the two WHEN
    // parts would double its work at every level.
    const std::pair<std::string, const char*> cases[] = {
        {Repeat("(", many), "Expected SELECT"},
        {"SELECT * FROM " + Repeat("(", many), "Missing table name"},
        {"SELECT " + Repeat("(", many), "Expression is nested too deeply"},
        {"UPDATE t SET a = 1" + Repeat(" + 1", many), "Expression is nested too deeply"},
        {"SELECT " + Repeat("CASE ", 60) + "a" + Repeat(" WHEN 1 THEN 2 WHEN 3 THEN 4 END", 60),
         "Expression is nested too deeply"},
        {Repeat(inner, many), "Query is nested too deeply"},
        {Repeat("SELECT a FROM t UNION " + inner, many), "Query is nested too deeply"},
        {tables, "Maximum number of tables (128) exceeded"},
    };
    // The place is not checked here, so the message may stand anywhere in the text.
    for (const auto& [sql, message] : cases) EXPECT_THAT(ErrorOf(sql), HasSubstr(message));

    // The innermost SELECT is a level of its own, so one repetition less than the limit gives
    // exactly the deepest query that is still accepted.
    const int deepest = MaxQueryNesting - 1;
    EXPECT_EQ(ErrorOf(Repeat(inner, deepest) + "SELECT a FROM t" + Repeat(")", deepest)), "");
    // Merged queries stand side by side and do not count as nesting, so 5001 of them are accepted.
    // The refused UNION above fails because of its IN queries.
    EXPECT_EQ(ErrorOf("SELECT a FROM t" + Repeat(" UNION SELECT a FROM t", 5000)), "");
}

} // namespace
} // namespace kartei
