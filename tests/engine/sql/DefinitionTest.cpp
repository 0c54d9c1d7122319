// CREATE and ALTER TABLE, CREATE and DROP INDEX.
#include "SqlFixture.h"
#include "engine/cursor/TextIndex.h"
#include "support/engine/SecondProcess.h"

namespace kartei {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Runs statements that define tables and indexes, and compares the result as text. The fixture's
// Run executes a statement, ErrorOf gives its error code, and Structure, Rows and Files show what
// is there afterwards. In a structure, the columns come first, then the primary key in
// parentheses, then the other indexes, with "!" for a unique index and "-" for a descending field.
// In rows, "|" separates records and "-" stands for NULL. Many tests go through a list of cases
// and start from the same three runners.
class SqlDefinition : public SqlFixture {};

TEST_F(SqlDefinition, CreatesKeysFromColumnsAndClauses) {
    // The name is longer than allowed. The last case expects substr(10), which leaves 60 of the 70
    // characters.
    const std::string name(70, 'n');
    // Without a PRIMARY KEY, the first UNIQUE column supplies the primary key. With one, the
    // UNIQUE column gets an index of its own, even if it comes first.
    const std::pair<std::string, std::string> cases[] = {
        {"a INT", "a INTEGER"},
        {"a INT UNIQUE, b INT UNIQUE", "a INTEGER, b INTEGER / (a) / b!(b)"},
        {"a INT UNIQUE, b INT PRIMARY KEY", "a INTEGER, b INTEGER / (b) / a!(a)"},
        {"a INT UNIQUE, b INT, PRIMARY KEY (B DESC, recordid)",
         "a INTEGER, b INTEGER / (b-,RecordID) / a!(a)"},
        {name + " INT PRIMARY KEY", name.substr(10) + " INTEGER / (" + name.substr(10) + ")"},
    };
    for (const auto& [columns, structure] : cases) {
        Run("CREATE TABLE t (" + columns + ")");
        EXPECT_EQ(Structure(), structure);
        Run("DROP TABLE t");
    }
}

TEST_F(SqlDefinition, RefusedTablesLeaveNoFile) {
    std::string columns = "a INT", keys = "a";
    // With the column "a" that is already there, this makes one column more than the limit. The
    // next line does the same for the key.
    for (int i = 0; i < MaxFieldCount; i++) columns += ", c" + std::to_string(i) + " INT";
    for (int i = 0; i < MaxKeyFieldCount; i++) keys += ", a";
    const std::pair<std::string, int> cases[] = {
        {"", KARTEI_FLDLIMIT},
        {columns, KARTEI_FLDLIMIT},
        {"a INT, A INT", KARTEI_SQLPARSE},
        {"a INT, PRIMARY KEY (b)", KARTEI_SQLPARSE},
        {"a INT, PRIMARY KEY (" + keys + ")", KARTEI_SQLPARSE},
        {"a INT PRIMARY KEY, b INT PRIMARY KEY", KARTEI_SQLPARSE},
        {"a INT DEFAULT 'x'", KARTEI_INVALIDVCHKSTRUCT},
        {"a MEMO PRIMARY KEY", KARTEI_SEARCHCOLREQD},
        {"a INT TEXT INDEX (a)", KARTEI_SEARCHCOLREQD},
        {"a INT INDEX PAGE SIZE 2147483647", KARTEI_INDEXLIMIT},
        {"a INT BLOB BLOCK SIZE 0", KARTEI_BLOBLIMIT},
    };
    // Cuts the definition for the message, as one of them has a very long list of columns.
    for (const auto& [definition, error] : cases)
        EXPECT_EQ(ErrorOf("CREATE TABLE t (" + definition + ")"), error)
            << definition.substr(0, 50);
    EXPECT_TRUE(Files().empty());
}

TEST_F(SqlDefinition, EndlessTextsAreCutOrRefused) {
    // A length of 70000 doesn't fit in 16 bits, which end at 65535, so a length cut to 16 bits
    // would show up here.
    const std::string text(70000, 'x'), quoted = "'" + text + "'";
    // A password is refused instead of cut, unlike the texts in the next statement.
    EXPECT_EQ(ErrorOf("CREATE TABLE t (a MEMO ENCRYPTED WITH " + quoted + ")"),
              KARTEI_INVALIDPASSWORD);
    Run("CREATE TABLE " + text + " (" + text + " VARCHAR(5) DESCRIPTION " + quoted + " DEFAULT " +
        quoted + " TEXT INDEX (" + text + ") STOP WORDS " + quoted + " SPACE CHARS " + quoted +
        " DESCRIPTION " + quoted + ")");
    Run("CREATE INDEX " + text + " ON " + text + " (" + text + ")");
    Fill(text, "a");
    // The full name must still find the index that was created under the cut name.
    Run("DROP INDEX " + text + "." + text);
    EXPECT_EQ(Structure(text), text.substr(0, MaxNameLength) + " VARCHAR(5)");
    EXPECT_EQ(Rows(text), "a");
}

TEST_F(SqlDefinition, CreatingKeepsAnExistingTable) {
    CreateRunners();
    // "T" finds the existing "t", so the case of a table name doesn't matter.
    EXPECT_EQ(ErrorOf("CREATE TABLE T (a INT)"), KARTEI_TABLEEXISTS);
    Run("CREATE TABLE IF NOT EXISTS T (a INT)");
    EXPECT_EQ(Rows(), Runners);
}

TEST_F(SqlDefinition, AlteringKeepsTheValues) {
    const std::string plain = "Nr INTEGER, Name VARCHAR(10), Club WORD";
    // The actions take effect one after the other. Dropping and adding Club gives a new column
    // without the old values, and of several primary keys the last one counts. A position behind
    // the end, such as 9, appends the column. A new primary key also changes the order of the
    // rows: by Club descending and Name, Bert with 9 comes before Anna and Carl with 7. LAST
    // AUTOINC 10 makes 11 the first new ID.
    const struct {
        std::string Actions, Structure, Rows;
    } cases[] = {
        {"ADD Leg INT AT 1", "Leg INTEGER, " + plain, "-,3,Carl,7|-,1,Anna,7|-,2,Bert,9"},
        {"ADD Leg INT AT 9", plain + ", Leg INTEGER", "3,Carl,7,-|1,Anna,7,-|2,Bert,9,-"},
        {"DROP Name", "Nr INTEGER, Club WORD", "3,7|1,7|2,9"},
        {"DROP Club, ADD Club WORD", plain, "3,Carl,-|1,Anna,-|2,Bert,-"},
        {"REDEFINE Nr AT 3", "Name VARCHAR(10), Club WORD, Nr INTEGER",
         "Carl,7,3|Anna,7,1|Bert,9,2"},
        {"REDEFINE Nr Bib VARCHAR(4), REDEFINE Name CHARCASE UPPER",
         "Bib VARCHAR(4), Name VARCHAR(10), Club WORD", "3,CARL,7|1,ANNA,7|2,BERT,9"},
        {"REDEFINE Nr Bib INT PRIMARY KEY, REDEFINE Name UNIQUE",
         "Bib INTEGER, Name VARCHAR(10), Club WORD / (Bib) / Name!(Name)",
         "1,Anna,7|2,Bert,9|3,Carl,7"},
        {"ADD PRIMARY KEY (Nr), DROP PRIMARY KEY, ADD PRIMARY KEY (Club DESC, Name)",
         plain + " / (Club-,Name)", "2,Bert,9|1,Anna,7|3,Carl,7"},
        {"ADD ID AUTOINC AT 1 PRIMARY KEY, DROP Name, DROP Club LAST AUTOINC 10",
         "ID AUTOINC, Nr INTEGER / (ID)", "11,3|12,1|13,2"},
    };
    for (const auto& [actions, structure, rows] : cases) {
        CreateRunners();
        Run("ALTER TABLE t " + actions);
        EXPECT_EQ(Structure(), structure) << actions;
        EXPECT_EQ(Rows(), rows) << actions;
        Run("DROP TABLE t");
    }
}

TEST_F(SqlDefinition, IndexesFollowTheirColumns) {
    CreateRunners();
    Run("CREATE INDEX Name ON t (Name)");
    // Leg goes to position 1 and is then pushed to 2 by Club. The index Name exists already, and
    // UNIQUE changes it instead of adding a second one.
    Run("ALTER TABLE t ADD Leg INT AT 1, REDEFINE Club AT 1, REDEFINE Name UNIQUE NOBACKUP");
    EXPECT_EQ(Structure(), "Club WORD, Leg INTEGER, Nr INTEGER, Name VARCHAR(10) / Name!(Name)");
    // NOBACKUP leaves just the two files of the table. Without it, the next ALTER TABLE keeps the
    // two old ones as well.
    EXPECT_EQ(Files().size(), 2u);
    Run("ALTER TABLE t DROP Leg");
    EXPECT_EQ(Files().size(), 4u) << "the old table stays as a backup";
}

TEST_F(SqlDefinition, AlteringChangesOnlyTheOptionsWritten) {
    // Sets as many options as possible, so that an ALTER TABLE that forgets one of them is
    // noticed.
    Run("CREATE TABLE t (a MEMO DESCRIPTION 'Text' NOT NULL, n AUTOINC TEXT INDEX (a) STOP WORDS "
        "'UND' DESCRIPTION 'Old' INDEX PAGE SIZE 8192 LOCALE CODE 1031 ENCRYPTED WITH 'p' "
        "USER MINOR VERSION 4 LAST AUTOINC 40)");
    Run("ALTER TABLE t REDEFINE a NULLABLE TEXT INDEX (a) SPACE CHARS ' ' USER MAJOR VERSION 2");
    Read("t", [](TKarteiCursor& table) {
        EXPECT_FALSE(table.GetFieldDefinition(1).Required);
        EXPECT_EQ(table.GetFieldDefinition(1).Description.Str(), "Text");
        // Of these values, just the major version 2 comes from the ALTER TABLE. The others must
        // have survived from the CREATE TABLE.
        EXPECT_EQ(std::tuple(table.Description(), table.IndexPageSize(), table.LocaleID(),
                             table.Password(), table.UserMajorVersion(), table.UserMinorVersion(),
                             table.LastAutoIncID()),
                  std::tuple("Old", 8192, 1031, "p", 2, 4, 40));
        EXPECT_THAT(table.TextIndex().Settings().StopWords, ElementsAre("UND"));
        EXPECT_EQ(CharSetToText(table.TextIndex().Settings().SpaceChars), " ");
    });
    // An empty column list switches the text index off, whereas leaving out the clause would keep
    // it.
    Run("ALTER TABLE t TEXT INDEX () ENCRYPTED WITH ''");
    EXPECT_FALSE(Read(
        "t",
        [](TKarteiCursor& table) {
            return table.Encrypted() || table.TextIndex().IsTextIndexField(1);
        },
        1));
}

TEST_F(SqlDefinition, WhatFailsOrIsSkippedLeavesTheFilesAlone) {
    CreateRunners();
    Run("ALTER TABLE t ADD PRIMARY KEY (Nr) NOBACKUP");
    Run("CREATE INDEX i ON t (Name)");
    // Taken after the setup, as the state that the statements below must leave behind.
    const auto files = Files();
    // Code 0 marks statements that are skipped without an error. Several others fail because of
    // the rows: two runners share Club 7, a new column is NULL in each record and so can't be
    // unique or NOT NULL, and the numbers 1 and 3 break the minimum and the maximum of 2. Name
    // can't be dropped while index i uses it.
    const std::pair<const char*, int> cases[] = {
        {"ALTER TABLE t", 0},
        {"ALTER TABLE IF EXISTS u ADD a INT", 0},
        {"ALTER TABLE t ADD IF NOT EXISTS Club INT UNIQUE, REDEFINE IF EXISTS x INT, DROP IF "
         "EXISTS x",
         0},
        {"CREATE UNIQUE INDEX IF NOT EXISTS I ON t (Club)", 0},
        {"DROP INDEX IF EXISTS t.x", 0},
        {"ALTER TABLE u ADD a INT", KARTEI_OSENOENT},
        {"ALTER TABLE t DROP Club, DROP x", KARTEI_SQLPARSE},
        {"ALTER TABLE t DROP Name", KARTEI_INVALIDIDXDESC},
        {"ALTER TABLE t REDEFINE Club Nr INT", KARTEI_INVALIDFIELDNAME},
        {"ALTER TABLE t REDEFINE PRIMARY KEY (Club)", KARTEI_KEYVIOL},
        {"ALTER TABLE t ADD a INT UNIQUE", KARTEI_KEYVIOL},
        {"CREATE UNIQUE INDEX k ON t (Club)", KARTEI_KEYVIOL},
        {"ALTER TABLE t ADD a INT NOT NULL", KARTEI_REQDERR},
        {"ALTER TABLE t REDEFINE Nr INT MINIMUM 2", KARTEI_MINVALERR},
        {"ALTER TABLE t REDEFINE Nr INT MAXIMUM 2", KARTEI_MAXVALERR},
        {"CREATE INDEX i ON t (Club)", KARTEI_INDEXEXISTS},
        {"DROP INDEX t.x", KARTEI_INVALIDINDEXNAME},
    };
    for (const auto& [sql, error] : cases) {
        EXPECT_EQ(ErrorOf(sql), error) << sql;
        // Compares after each statement, so the message names the one that left something behind.
        EXPECT_TRUE(Files() == files) << sql;
    }
}

TEST_F(SqlDefinition, MistakesAboutColumnsShowWhenPreparing) {
    CreateRunners();
    Run("ALTER TABLE t ADD PRIMARY KEY (Nr)");
    // Columns are counted from 1: "club" follows the 18 characters of "ALTER TABLE t ADD ".
    const std::pair<const char*, const char*> cases[] = {
        {"ALTER TABLE t ADD club INT",
         "Duplicate club column not allowed in ALTER TABLE SQL statement at line 1, column 19"},
        {"ALTER TABLE t ADD PRIMARY KEY (Name)",
         "Cannot REDEFINE an existing primary index using the ADD keyword in ALTER TABLE SQL "
         "statement at line 1, column 19"},
        {"CREATE INDEX i ON t (Nr, x)", "Expected column name but instead found x in CREATE INDEX "
                                        "SQL statement at line 1, column 26"},
    };
    for (const auto& [sql, message] : cases) {
        // Constructing the statement is enough to get the error, as Execute isn't called. The text
        // is captured under its own name because lambdas can't capture structured bindings before
        // C++20.
        const auto prepare = [&, text = sql] { TestStatement statement(Database(), text); };
        EXPECT_THAT(prepare, testing::ThrowsMessage<EKarteiEngineError>(HasSubstr(message)));
    }
}

TEST_F(SqlDefinition, PreparedStatementsUseTheTableAsItIsWhenExecuted) {
    CreateRunners();
    // Prepared while the table still has Nr, but executed after Nr has gone.
    TestStatement alter(Database(), "ALTER TABLE t ADD Leg INT AT 1");
    TestStatement index(Database(), "CREATE INDEX i ON t (Club)");
    Run("ALTER TABLE t DROP Nr");
    alter.Execute();
    // The first execution has added Leg, so the second finds a duplicate column.
    EXPECT_EQ(EngineErrorOf([&] { alter.Execute(); }), KARTEI_SQLPARSE);
    Run("ALTER TABLE t REDEFINE Club AT 1");
    // Club was the third column at preparation and is the first one now. The index must follow the
    // name and not the old position.
    index.Execute();
    EXPECT_EQ(Structure(), "Club WORD, Leg INTEGER, Name VARCHAR(10) / i(Club)");
    EXPECT_EQ(Rows(), "7,-,Carl|7,-,Anna|9,-,Bert");
}

TEST_F(SqlDefinition, TheHandlerDecidesAboutLosses) {
    for (const char* sql :
         {"CREATE UNIQUE INDEX Club ON t (Club)", "ALTER TABLE t REDEFINE Club UNIQUE"}) {
        CreateRunners();
        TestStatement statement(Database(), sql);
        bool agrees = false;
        std::vector<std::string> losses;
        int percent = 0;
        statement->OnProgress = [&](int done) { percent = done; };
        // Called when a record can't be kept. The value of proceed decides whether the statement
        // goes on without it or gives up.
        statement->OnDataLost = [&](TDataLossCause cause, const std::string& index, bool& proceed,
                                    bool&) {
            EXPECT_EQ(cause, dlKeyViolation);
            losses.push_back(index);
            proceed = agrees;
        };
        // The error code is ignored, since what counts after a refusal is that the rows are
        // unchanged.
        EngineErrorOf([&] { statement.Execute(); });
        EXPECT_EQ(Rows(), Runners);
        agrees = true;
        // Reset so that the 100 at the end must come from the second run.
        percent = 0;
        statement.Execute();
        // Carl and Anna both have Club 7. Carl comes first and stays, and Anna is lost.
        EXPECT_EQ(Rows(), "3,Carl,7|2,Bert,9");
        // One entry from the refused run and one from the accepted run, as a single record is in
        // the way.
        EXPECT_THAT(losses, ElementsAre("Club", "Club"));
        EXPECT_EQ(percent, 100);
        Run("DROP TABLE t");
    }
}

TEST_F(SqlDefinition, DropsIndexes) {
    Run("CREATE TABLE t (a INT PRIMARY KEY, b INT UNIQUE, c INT UNIQUE)");
    Run("DROP INDEX t.B");
    // Removes the primary key, which goes by the name "primary" in any case. The same statement
    // then finds none and is skipped.
    Run("DROP INDEX IF EXISTS t.primary");
    Run("DROP INDEX IF EXISTS t.PRIMARY");
    EXPECT_EQ(Structure(), "a INTEGER, b INTEGER, c INTEGER / c!(c)");
}

const TPeerAction openAction("openTable", [](const TPeerArguments& arguments) {
    // Static, so that the engine and its open table outlive the call. The peer process thus keeps
    // the table in use after it has returned the rows.
    static TKarteiEngineManager engine;
    engine.Initialize();
    TKarteiDatabaseManager& database =
        engine.StartSession().OpenDatabase("WK", arguments[0], false, false);
    TKarteiCursor& cursor = database.AddCursor(std::make_unique<TKarteiCursor>(database));
    cursor.SetTableName("t");
    cursor.OpenCursor();
    return RowsOf(cursor);
});

TEST_F(SqlDefinition, ATableThatIsInUseStaysAsItIs) {
    CreateRunners();
    Run("CREATE INDEX i ON t (Nr)");
    const auto files = Files();
    // These statements have to replace, rename or delete files, so they must be refused while the
    // table is open, and change nothing.
    const auto tryAll = [&] {
        for (const char* sql : {"ALTER TABLE t DROP Club", "CREATE INDEX k ON t (Name)",
                                "DROP INDEX t.i", "EMPTY TABLE t", "OPTIMIZE TABLE t",
                                "REPAIR TABLE t", "DROP TABLE t", "RENAME TABLE t TO u"})
            EXPECT_EQ(ErrorOf(sql), KARTEI_OSEACCES) << sql;
        EXPECT_TRUE(Files() == files);
    };
    // Tries the statements inside the callback, while Read still has the table open in this
    // process.
    Read("t", [&](TKarteiCursor&) { tryAll(); });
    // An exclusive opening by the same program must block them too.
    TKarteiCursor& exclusive = FDatabase.Open("t", 0, true);
    tryAll();
    Database().RemoveCursor(exclusive);
    {
        // The peer ends with this block and releases the table, which the last ALTER TABLE needs.
        TSecondProcess peer;
        ASSERT_EQ(peer.Call("openTable", {FDatabase.File("")}), Runners);
        tryAll();
        // The index exists, so the statement is skipped and doesn't need the table for itself.
        EXPECT_EQ(ErrorOf("CREATE INDEX IF NOT EXISTS i ON t (Nr)"), 0);
    }
    Run("ALTER TABLE t DROP Club");
    EXPECT_EQ(Rows(), "3,Carl|1,Anna|2,Bert");
}

} // namespace
} // namespace kartei
