// EMPTY, OPTIMIZE, VERIFY, REPAIR, UPGRADE, RENAME, DROP, EXPORT and IMPORT TABLE.
#include "SqlFixture.h"
#include "engine/transfer/OldTable.h"
#include "support/engine/Damage.h"

namespace kartei {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

// The helpers run a statement with callbacks attached and return what these collected. They also
// fail the test if the statement reported no progress.
class SqlMaintenance : public SqlFixture {
protected:
    std::vector<std::string> LogOf(const std::string& sql) {
        // The log and the counter stand before the statement, so they are destroyed after it and
        // the callbacks cannot outlive what they refer to.
        std::vector<std::string> log;
        int steps = 0;
        TestStatement statement(Database(), sql);
        statement->OnLog = [&](const std::string& line) { log.push_back(line); };
        statement->OnSteppedProgress = [&](const std::string&, int) { steps++; };
        statement.Execute();
        EXPECT_GT(steps, 0) << sql;
        return log;
    }
    int RowsWithProgress(const std::string& sql) {
        // Keeps the latest percentage, so the last report has to be 100, whatever came before it.
        int percent = 0;
        TestStatement statement(Database(), sql);
        statement->OnProgress = [&](int done) { percent = done; };
        statement.Execute();
        EXPECT_EQ(percent, 100) << sql;
        return statement->Executed().RowsAffected;
    }
};

TEST_F(SqlMaintenance, AMissingTableIsAnErrorWithoutIfExists) {
    // The second text is the clause that the statement needs after the table name, so that the
    // missing table is the sole mistake.
    const std::pair<std::string, std::string> cases[] = {{"EMPTY", ""},
                                                         {"OPTIMIZE", ""},
                                                         {"VERIFY", ""},
                                                         {"REPAIR", ""},
                                                         {"UPGRADE", ""},
                                                         {"DROP", ""},
                                                         {"RENAME", " TO u"},
                                                         {"EXPORT", " TO " + Quoted("x")},
                                                         {"IMPORT", " FROM " + Quoted("x")}};
    for (const auto& [word, rest] : cases) {
        EXPECT_EQ(ErrorOf(word + " TABLE t" + rest), KARTEI_OSENOENT) << word;
        EXPECT_EQ(ErrorOf(word + " TABLE IF EXISTS t" + rest), 0) << word;
    }
    // The text file x would lie in the same folder, so this also shows that the failed exports
    // left no file behind.
    EXPECT_TRUE(Files().empty());
}

TEST_F(SqlMaintenance, OptimizesAndEmpties) {
    CreateRunners();
    Run("CREATE INDEX i ON t (Name DESC)");
    EXPECT_EQ(RowsWithProgress("OPTIMIZE TABLE t ON i NOBACKUP"), 3);
    EXPECT_EQ(Files().size(), 2u);
    EXPECT_EQ(Read("t",
                   [](TKarteiCursor& table) {
                       // The natural order is the order in which the records are stored. It was 3,
                       // 1, 2 before; OPTIMIZE with the index i sorts by descending name, which
                       // gives Carl, Bert, Anna.
                       table.SetIndexPos(NaturalOrderPos);
                       return RowsOf(table);
                   }),
              "3,Carl,7|2,Bert,9|1,Anna,7");
    EXPECT_EQ(Run("EMPTY TABLE t"), 3);
    EXPECT_EQ(Rows(), "");
}

TEST_F(SqlMaintenance, RenamesOnlyWithinItsDatabaseAndOverNothing) {
    CreateRunners();
    Run("CREATE TABLE taken (a INT)");
    EXPECT_NE(ErrorOf("RENAME TABLE t TO taken"), 0);
    // The target lies in the in-memory database, and renaming does not move a table to another
    // database.
    EXPECT_EQ(ErrorOf("RENAME TABLE t TO Memory\\u"), KARTEI_SQLEXEC);
    // A full path with its extension is accepted as long as it leads to the same folder; the table
    // is then called u.
    Run("RENAME TABLE t TO " + Quoted("u.dat"));
    EXPECT_EQ(Rows("u"), Runners);
    EXPECT_EQ(Structure("taken"), "a INTEGER");
    Run("DROP TABLE taken");
    EXPECT_THAT(Database().ListTableNames(), ElementsAre("u"));
}

TEST_F(SqlMaintenance, VerifyingTellsWhatRepairingMends) {
    CreateRunners();
    // The number of log lines for a sound table is the yardstick: damage must add lines, and a
    // repair must bring the number back.
    const std::size_t soundLines = LogOf("VERIFY TABLE t").size();
    // Two records now carry the same ID. The copy of the files has to be taken after this step, as
    // it is compared with the state after verifying.
    TDamage(FDatabase, "t").Record(2).Put<std::int32_t>(5, 1); // the ID of the first record
    const auto damaged = Files();
    std::vector<std::string> log;
    // LogOf cannot be used here: this VERIFY ends with an exception, and the lines logged until
    // then would be lost with it.
    TestStatement verify(Database(), "VERIFY TABLE t");
    verify->OnLog = [&](const std::string& line) { log.push_back(line); };
    EXPECT_EQ(EngineErrorOf([&] { verify.Execute(); }), KARTEI_SQLEXEC);
    EXPECT_GT(log.size(), soundLines);
    EXPECT_TRUE(Files() == damaged);
    EXPECT_THAT(LogOf("REPAIR TABLE t FORCEINDEXREBUILD"),
                Contains(HasSubstr("Repair of table t completed")));
    EXPECT_EQ(LogOf("VERIFY TABLE t").size(), soundLines);
    EXPECT_THAT(Rows(), HasSubstr("1,Anna,7"));
}

TEST_F(SqlMaintenance, UpgradesAnOldTable) {
    TOldTable(5).Save(FDatabase);
    EXPECT_THAT(LogOf("UPGRADE TABLE Alt"), Contains(HasSubstr("records of Alt upgraded")));
    EXPECT_THAT(Rows("Alt"), HasSubstr("Name 4"));
}

TEST_F(SqlMaintenance, ExportedTextComesBack) {
    // Both tables have the same columns, so the text exported from t fits into u.
    const std::string columns = " (Name VARCHAR(10), Fee FLOAT, Born DATE, Start TIME)";
    Run("CREATE TABLE t" + columns);
    Run("CREATE TABLE u" + columns);
    Fill("t", "Anna,2.5,2001-02-03,01:05:09.000 PM|Bert,,,");
    // The expected rows call Rows() while the array is built, so t must be filled before this
    // point. In the last case just two columns travel, in the order of the clause and regardless
    // of case; the others arrive as null, shown as "-".
    const struct {
        std::string Clauses, Text, Rows;
    } cases[] = {
        {"", "\"Anna\",2.5,2001-02-03,01:05:09.000 PM\r\n\"Bert\",,,\r\n", Rows()},
        {"DELIMITER ';' WITH HEADERS DATE 'dd.mm.yyyy' TIME 'hh:nn:ss' DECIMAL ','",
         "Name;Fee;Born;Start\r\n\"Anna\";2,5;03.02.2001;13:05:09\r\n\"Bert\";;;\r\n", Rows()},
        {"DELIMITER #9 COLUMNS (fee, Name)", "2.5\t\"Anna\"\r\n\t\"Bert\"\r\n",
         "Anna,2.5,-,-|Bert,-,-,-"},
    };
    for (const auto& [clauses, text, rows] : cases) {
        // The clauses follow the closing quote without a blank, which the parser accepts.
        EXPECT_EQ(RowsWithProgress("EXPORT TABLE t TO " + Quoted("x.txt") + clauses), 2);
        EXPECT_EQ(ContentOfFile(FDatabase.File("x.txt")), text);
        // The import needs the same clauses as the export, or it would read the separators and
        // dates wrongly.
        EXPECT_EQ(RowsWithProgress("IMPORT TABLE u FROM " + Quoted("x.txt") + clauses), 2);
        EXPECT_EQ(Rows("u"), rows);
        // An import adds to what is there, so u is emptied for the next case.
        Run("EMPTY TABLE u");
    }
}

TEST_F(SqlMaintenance, TransfersShareTheTableUnlessTheyAreExclusive) {
    CreateRunners();
    // A second session keeps t open until the test ends. This blocks the exclusive export but not
    // the shared transfers below.
    FDatabase.Open("t", 1);
    EXPECT_EQ(ErrorOf("EXPORT TABLE t EXCLUSIVE TO " + Quoted("x.txt")), KARTEI_OSEACCES);
    EXPECT_EQ(ErrorOf("EXPORT TABLE t TO " + Quoted("x.txt") + " COLUMNS (x)"), KARTEI_OUTOFRANGE);
    EXPECT_EQ(Run("EXPORT TABLE t TO " + Quoted("x.txt")), 3);
    EXPECT_EQ(Run("IMPORT TABLE t FROM " + Quoted("x.txt")), 3);
}

TEST_F(SqlMaintenance, AnImportKeepsTheRecordsBeforeItsError) {
    CreateRunners();
    // "five" does not fit the INTEGER column Nr. Dora comes before it and stays, while Finn comes
    // after it and is not read any more.
    EXPECT_EQ(EngineErrorOf([&] { Fill("t", "4,Dora,1|five,Emil,1|6,Finn,1"); }),
              KARTEI_IMPORTERROR);
    EXPECT_EQ(Rows(), Runners + std::string("|4,Dora,1"));
    // The failed import must have closed its table, too.
    EXPECT_FALSE(Database().HasOpenTables());
}

} // namespace
} // namespace kartei
