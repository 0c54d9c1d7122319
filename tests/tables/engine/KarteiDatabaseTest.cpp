/*
 * Checks how TKarteiDatabase gets its name and folder, belongs to a session and runs transactions.
 * TTestClient stands for a table: it asks the default session for a database by name or path and
 * registers with it. A database that the test has named itself must be found that way, while for
 * other names the session supplies one. The tests therefore compare addresses to see which object
 * a client got.
 */
#include "EngineComponents.h"

#include <QDir>

using testing::ElementsAre;

class KarteiDatabase : public EngineComponents {};

TEST_F(KarteiDatabase, GivesAFolderAName) {
    TKarteiDatabase database;
    EXPECT_EQ(ErrorOf([&] { database.Open(); }), "Database name is missing");
    database.SetDatabaseName("Archiv");
    // Blanks around the folder, backslashes and the final slash are removed or converted, as the
    // next line shows.
    database.SetDirectory(" " + Path().replace('/', '\\') + " ");
    EXPECT_EQ(database.Directory() + "/", Path());
    // The name is found without regard to case, and the session returns the test's own object,
    // which the client opens.
    TTestClient table("ARCHIV");
    EXPECT_EQ(table.Database, &database);
    EXPECT_EQ(database.Handle()->Directory(), Folder / "");
    EXPECT_EQ(Session.GetDatabaseNames(), QStringList("Archiv"));

    const char* const isOpen = "Cannot perform this operation on an open database";
    EXPECT_EQ(ErrorOf([&] { database.SetDirectory("/"); }), isOpen);
    EXPECT_EQ(ErrorOf([&] { database.SetKeepTablesOpen(false); }), isOpen);
    database.SetDirectory(Path()); // the same value
}

TEST_F(KarteiDatabase, NamesAreUnique) {
    TKarteiDatabase first, second;
    first.SetDatabaseName("WK");
    EXPECT_EQ(ErrorOf([&] { second.SetDatabaseName("wk"); }), "Database name 'wk' already exists");
    EXPECT_EQ(ErrorOf([&] { second.SetDatabaseName("C:\\WK"); }),
              "Database name 'C:\\WK' is not valid");

    // While the client uses it, the session has a database of its own with this name, so the name
    // is taken. It is free again once the client has disconnected, and then the client gets the
    // database of the test.
    TTestClient table("Memory");
    EXPECT_EQ(ErrorOf([&] { second.SetDatabaseName("Memory"); }),
              "Database name 'Memory' already exists");
    table.Disconnect();
    second.SetDatabaseName("Memory");
    table.Open("Memory");
    EXPECT_EQ(table.Database, &second);
}

TEST_F(KarteiDatabase, OutlivesItsSession) {
    auto session = std::make_unique<TKarteiSession>();
    session->SetSessionName("Export");
    TKarteiDatabase database(*session);
    database.SetDatabaseName("WK");
    database.SetDirectory(Path());
    database.Open();
    // The database isn't destroyed with its session. It closes and moves to the default session,
    // where its name is found until SetSessionName moves it on.
    session.reset();
    EXPECT_FALSE(database.Connected());
    EXPECT_EQ(Session.FindDatabase("WK"), &database);
    Engine.OpenSession("Import");
    database.SetSessionName("Import");
    EXPECT_EQ(Session.FindDatabase("WK"), nullptr);
}

TEST_F(KarteiDatabase, TransactionsFireEventsAndCannotBeNested) {
    TTestClient table(Path());
    TKarteiDatabase& database = *table.Database;
    CreateTable(database, "Teiln");
    std::vector<std::string> log;
    // Adds \"+\" if a transaction is active during the event. The log below has none, so
    // OnStartTransaction comes before the transaction begins, and OnCommit and OnRollback come
    // after it has ended.
    const auto note = [&](const char* text) {
        return
            [&, text] { log.push_back(text + std::string(database.InTransaction() ? "+" : "")); };
    };
    database.OnStartTransaction = note("start");
    database.OnCommit = note("commit");
    database.OnRollback = note("rollback");

    const std::string name = "Database '" + database.DatabaseName().toStdString() + "' ";
    EXPECT_EQ(ErrorOf([&] { database.Commit(); }), name + "has no active transaction");
    database.StartTransaction({"Teiln"});
    EXPECT_TRUE(database.Handle()->RestrictedTransaction());
    EXPECT_EQ(ErrorOf([&] { database.StartTransaction(); }),
              name + "already has an active transaction");
    database.Commit();
    database.StartTransaction();
    database.Rollback();
    EXPECT_THAT(log, ElementsAre("start", "commit", "start", "rollback"));

    table.Disconnect();
    database.Close();
    EXPECT_EQ(ErrorOf([&] { database.StartTransaction(); }),
              "Cannot perform this operation on a closed database");
}

// Transactions are only for writing.
TEST_F(KarteiDatabase, NoTransactionWithoutRightsToWrite) {
    // Nothing creates this folder. The client can still open the database; only the start of the
    // transaction fails.
    TTestClient table(Path("fehlt"));
    EXPECT_EQ(kartei::EngineErrorOf([&] { table.Database->StartTransaction(); }),
              kartei::KARTEI_OSEACCES);
}
