// The statement object: its properties, parameters, plan, databases and transactions.
#include "SqlFixture.h"
#include "base/Text.h"
#include "engine/sql/statement/LocalStatement.h"

namespace kartei {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Gives these tests their own suite name. LeftOutWindows.cpp lists some of them as "SqlStatement."
// and the test name, so renaming a test or this class means changing that list, too.
class SqlStatement : public SqlFixture {};

TEST_F(SqlStatement, KnowsItsTypeAndTableAndReportsRowsToTheTrigger) {
    CreateRunners();
    std::vector<std::tuple<int, std::string, int>> reported;
    FDatabase.Engine.Events.OnSQLTrigger = [&](TKarteiDatabaseManager&, int type,
                                               std::string_view sql, double, int rows) {
        // The tuple stores the text as a std::string, so it stays valid after the call, when the
        // string_view may not.
        reported.emplace_back(type, sql, rows);
    };
    TestStatement statement(Database(), "EMPTY TABLE " + Quoted("t.dat"));
    // The table name is known after preparing, without folder and extension. Preparing alone must
    // not change the table, as the next line checks.
    EXPECT_EQ(statement->Prepared().TableName, "t");
    EXPECT_EQ(Rows(), Runners);
    statement->PrepareStatement("empty table t; ");
    // A statement without a result set returns no cursor. The second run uses the same preparation
    // and finds the table empty, so it reports 0 rows after 3. The trigger gets the text exactly
    // as written, with its semicolon and blank.
    EXPECT_EQ(statement.Execute(), nullptr);
    statement.Execute();
    EXPECT_THAT(reported, ElementsAre(std::tuple(7, "empty table t; ", 3),
                                      std::tuple(7, "empty table t; ", 0)));
    statement->PrepareStatement("START TRANSACTION");
    EXPECT_EQ(statement->Prepared().StatementType, sqStartTransaction);
    EXPECT_EQ(statement->Prepared().TableName, "");
    // There is no result to save, since the statement is not a query.
    EXPECT_EQ(EngineErrorOf([&] { statement->SaveResultToTable("", "u"); }), KARTEI_SQLEXEC);
}

TEST_F(SqlStatement, AfterAMistakeNothingIsPrepared) {
    CreateRunners();
    for (const char* wrong : {"DELETE FROM t WHERE Nr = ? AND", "ALTER TABLE t DROP x"}) {
        // Begins with a valid statement that would do harm: if it survived the failed preparation,
        // Execute would drop the table, and the last check would notice.
        TestStatement statement(Database(), "DROP TABLE t");
        EXPECT_EQ(EngineErrorOf([&] { statement->PrepareStatement(wrong); }), KARTEI_SQLPARSE);
        EXPECT_TRUE(statement->GetStatementParameters().Fields.empty());
        EXPECT_EQ(EngineErrorOf([&] { statement.Execute({1}); }), KARTEI_SQLEXEC);
    }
    EXPECT_EQ(Rows(), Runners);
}

TEST_F(SqlStatement, ParametersKeepTheirValuesAndLongOnesTravelAsBlobs) {
    TKarteiLocalStatement statement(Database());
    // The statement is merely parsed, so the table t does not have to exist.
    statement.ParseStatement("INSERT INTO t VALUES (?, ?, ?, ?, ?, ?, ?)");
    // 512 characters are the most that still travel as VARCHAR. The text of 600 becomes a MEMO and
    // goes into the blobs.
    const std::string longest(512, 'a'), tooLong(600, 'b');
    const TKarteiBytes bytes = {1, 0, 2, 0};
    const TKarteiParamRecord given = TestParams({7, longest, tooLong, "", bytes, nullptr, "c  "});
    const auto& tokens = statement.ConstantParameters();
    // The values go from the record into the tokens here. Below, GetStatementParameters builds a
    // new record from the tokens, so both directions are covered.
    for (std::size_t i = 0; i < tokens.size(); i++) given.Get(i, *tokens[i]);
    EXPECT_EQ(tokens[0]->Value.Get<std::int32_t>(), 7);
    EXPECT_EQ(tokens[1]->Value.Text(), longest);
    EXPECT_EQ(tokens[2]->Value.Text(), tooLong);
    // 600 characters and the zero byte at the end.
    EXPECT_EQ(tokens[2]->DataSize(), 601);
    // The blanks at the end are dropped from the value, but the size stays, so the field below is
    // still VARCHAR(3).
    EXPECT_EQ(tokens[6]->Value.Text(), "c");

    const TKarteiParamRecord record = statement.GetStatementParameters();
    std::vector<std::string> fields;
    // The byte at the offset of a field tells whether it has a value; zero means null. Fields are
    // numbered from 1, but their names from 0. The empty text turns out as null, just like
    // nullptr, which has no type either.
    for (const TKarteiFieldDefinition& field : record.Fields)
        fields.push_back(std::to_string(field.FieldNum) + " " + field.FieldName.Str() + " " +
                         FieldTypeText(field.DataType, field.SubType, field.DataSize, 0) +
                         (record.Data[field.Offset] ? "" : " null"));
    EXPECT_THAT(fields, ElementsAre("1 Param_0 INTEGER", "2 Param_1 VARCHAR(512)", "3 Param_2 MEMO",
                                    "4 Param_3 VARCHAR(0) null", "5 Param_4 BLOB",
                                    "6 Param_5  null", "7 Param_6 VARCHAR(3)"));
    // The blobs are in the order of their parameters, and zero bytes inside them survive.
    EXPECT_THAT(record.Blobs, ElementsAre(TKarteiBytes(600, 'b'), bytes));
}

TEST_F(SqlStatement, ATextOfFixedLengthKeepsItsBlanks) {
    TKarteiLocalStatement statement(Database());
    statement.ParseStatement("DELETE FROM t WHERE a = ?");
    TKarteiExprToken& parameter = *statement.ConstantParameters().at(0);
    parameter.SetType(dtString, subFixedChar, 0);
    parameter.IsNull = false;
    parameter.SetText("a ");
    // The bytes are the mark for a value, the two characters with the blank kept, and the zero at
    // the end. The empty text below leaves the mark at 0 and is therefore null.
    EXPECT_THAT(statement.GetStatementParameters().Data, ElementsAre(1, 'a', ' ', 0));
    parameter.SetText("");
    EXPECT_THAT(statement.GetStatementParameters().Data, ElementsAre(0, 0));
}

TEST(ParamRecord, ReadsNothingOutsideOfItself) {
    TKarteiExprToken token;
    TKarteiParamRecord record = TestParams({TKarteiBytes(9, 1), 5});
    // Now the blob is one byte shorter than the record says, and the next line cuts off the last
    // byte of the number. Reading either must raise an error instead of running past the end.
    record.Blobs[0].pop_back();
    record.Data.pop_back();
    EXPECT_EQ(EngineErrorOf([&] { record.Get(0, token); }), KARTEI_OUTOFRANGE);
    EXPECT_EQ(EngineErrorOf([&] { record.Get(1, token); }), KARTEI_OUTOFRANGE);
    // Texts of 500 characters are short enough to stay in the record instead of becoming blobs, so
    // 200 of them add up to more than 100,000 bytes, too much for one record.
    EXPECT_EQ(EngineErrorOf([] { TestParams(std::vector<TestParam>(200, std::string(500, 'a'))); }),
              KARTEI_RECTOOBIG);
}

TEST_F(SqlStatement, ThePlanShowsTheStatementAndItsAffectedRows) {
    CreateRunners();
    TestStatement statement(Database(), "EMPTY\nTABLE t \r\n");
    // The second argument asks for the plan.
    statement->ExecuteStatement({}, true);
    const std::string rule = std::string(80, '=') + "\r\n";
    // The duration differs from run to run, hence the regular expression. The plan turns "\n" into
    // "\r\n" and drops the blank and the line break at the end of the statement.
    EXPECT_THAT(statement->Executed().PlanText,
                testing::MatchesRegex(rule + "SQL statement \\(Executed with 4.51 Build 1\\)\r\n" +
                                      rule + "\r\nEMPTY\r\nTABLE t\r\n\r\n" + rule +
                                      ">>>>> 3 rows affected in [0-9.]+ seconds\r\n" + rule));
    // A run without a plan also clears the text of the run before.
    statement.Execute();
    EXPECT_EQ(statement->Executed().PlanText, "");
}

TEST(SqlPlan, BreaksLongLinesOutsideOfQuotes) {
    // Lines may have 80 characters. The word with " abc" has exactly 80 and stays whole, while "
    // abcd" makes 81 and breaks after the blank. A break is also possible after a hyphen, but not
    // inside quotes or a word, even if these are longer than a line. Line breaks in the text start
    // the count anew.
    const std::string word(76, 'w'), quoted = "'" + word + " and more'";
    const std::pair<std::string, std::string> cases[] = {
        {word + " abc", word + " abc"},
        {word + " abcd", word + " \r\nabcd"},
        {word + ",a-bcd", word + ",a-\r\nbcd"},
        {word + word + " a", word + word + " \r\na"},
        {"a " + quoted + " b", "a \r\n" + quoted + " \r\nb"},
        {word + "\r\n\r\na " + word, word + "\r\n\r\na " + word},
    };
    for (const auto& [line, wrapped] : cases) {
        TKarteiPlan plan;
        plan.Start(true);
        plan.AddPlanLine(line);
        EXPECT_EQ(plan.Text(), wrapped + "\r\n");
    }
}

// Databases

TEST_F(SqlStatement, ReachesTablesInOtherFoldersAndInMemory) {
    const std::string folder = FOther / "Läufe";
    std::filesystem::create_directory(folder);
    // The engine takes file names in the ANSI code page, whereas the test itself uses UTF-8 for
    // the same folder.
    Run("CREATE TABLE \"" + Utf8ToAnsi(folder) + "\"\\a (x INT)");
    Run("CREATE TABLE Memory\\b (x INT)");
    // The name of the in-memory database is also understood in capitals and with a backslash
    // before it.
    Run("RENAME TABLE \"\\MEMORY\\b\" TO c");
    EXPECT_TRUE(std::filesystem::exists(folder + "/a.dat"));
    EXPECT_TRUE(Files().empty());

    TKarteiDatabaseManager& memory = FDatabase.Session().OpenDatabase("Memory", "", false, false);
    // Just the opening in the line above counts, so the statements before have released the
    // database again.
    EXPECT_EQ(memory.UseCount, 1);
    RunSql(memory, "RENAME TABLE c TO d");
    EXPECT_THAT(memory.ListTableNames(), ElementsAre("d"));
}

TEST_F(SqlStatement, IsClosedTogetherWithItsDatabase) {
    TKarteiSessionManager& session = FDatabase.Engine.StartSession();
    TKarteiDatabaseManager& database = session.OpenDatabase("A", FOther / "", false, false);
    CreateStatementManager(database).PrepareStatement("DROP TABLE t");
    // This statement also needs the in-memory database. Nobody closes the two statements here;
    // closing their database has to do it and release everything they opened.
    CreateStatementManager(database).PrepareStatement("DROP TABLE Memory\\t");
    session.CloseDatabase(database);
    EXPECT_FALSE(session.HasOpenDirectories());
}

// The address sanitizer finds errors here.
TEST_F(SqlStatement, ASessionEndsWhileStatementsHoldEachOthersDatabases) {
    TKarteiSessionManager& session = FDatabase.Engine.StartSession();
    TKarteiDatabaseManager& folder = session.OpenDatabase("A", FOther / "", false, false);
    TKarteiDatabaseManager& memory = session.OpenDatabase("Memory", "", false, false);
    CreateStatementManager(folder).PrepareStatement("DROP TABLE Memory\\t");
    CreateStatementManager(folder).PrepareStatement("COMMIT");
    // Closes the circle: a statement of each database now refers to the other one. Whichever
    // database is closed first is still in use by a statement of the second.
    CreateStatementManager(memory).PrepareStatement("DROP TABLE \"" + FOther / "t" + '"');
    session.CloseDatabase(folder);
    session.CloseDatabase(memory);
    FDatabase.Engine.CloseSession(session);
}

// Transactions

TEST_F(SqlStatement, TransactionsCommitAndRollBack) {
    CreateRunners();
    const std::string name = Database().ProperDatabaseName();
    for (const char* sql : {"COMMIT", "ROLLBACK"})
        EXPECT_THAT(MessageOf(sql),
                    HasSubstr("No transaction in progress for " + name + " database"));
    Run("START TRANSACTION");
    EXPECT_THAT(MessageOf("START TRANSACTION"),
                HasSubstr("Transaction already in progress for " + name + " database"));
    Fill("t", "4,Dora,1");
    // The failed second START has left the first transaction running, so there is something to
    // roll back.
    Run("ROLLBACK WORK");
    EXPECT_EQ(Rows(), Runners);

    Run("START TRANSACTION");
    Fill("t", "5,Emil,1");
    // The other session does not see the new record until the transaction is committed.
    EXPECT_EQ(Rows("t", 1), Runners);
    Run("COMMIT FLUSH");
    EXPECT_EQ(Rows("t", 1), Runners + std::string("|5,Emil,1"));
}

TEST_F(SqlStatement, ALimitedTransactionLeavesOtherTablesOut) {
    CreateRunners();
    Run("CREATE TABLE u (a INT)");
    // One missing table makes the whole statement fail. No transaction stays open, or the next
    // START would fail.
    EXPECT_EQ(ErrorOf("START TRANSACTION WITH t, missing"), KARTEI_OSENOENT);
    Run("START TRANSACTION WITH t");
    Fill("t", "4,Dora,1");
    // The table u is not in the list, so its record is written at once and outlasts the rollback.
    Fill("u", "1");
    Run("ROLLBACK");
    EXPECT_EQ(Rows(), Runners);
    EXPECT_EQ(Rows("u"), "1");
}

TEST_F(SqlStatement, StatementsOnAWholeTableCommitTheTransactionFirst) {
    Run("CREATE TABLE t (a INT)");
    for (const char* sql : {"CREATE INDEX i ON t (a)", "DROP INDEX IF EXISTS t.i",
                            "ALTER TABLE t DESCRIPTION 'x'", "OPTIMIZE TABLE t", "EMPTY TABLE t"}) {
        // The cases share one table, so each starts by removing the record of the one before.
        Run("EMPTY TABLE t");
        Run("START TRANSACTION");
        Fill("t", "1");
        // The mistake is found while parsing, before the commit that a statement on the whole
        // table would cause. The record must therefore still be invisible to the other session.
        EXPECT_EQ(ErrorOf("ALTER TABLE t DROP x"), KARTEI_SQLPARSE);
        EXPECT_EQ(Rows("t", 1), "") << "a mistake commits nothing";
        const int rows = Run(sql);
        EXPECT_FALSE(Database().InTransaction()) << sql;
        // After EMPTY TABLE the record is gone, so the count of 1 has to prove that it was there.
        // For statements that keep the record, the other session must see it.
        EXPECT_TRUE(rows == 1 || Rows("t", 1) == "1") << sql;
    }
}

} // namespace
} // namespace kartei
