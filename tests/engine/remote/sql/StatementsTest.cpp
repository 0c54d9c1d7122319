/*
 * Runs SQL statements through a server and checks rights, transactions, lost replies, the log and
 * old clients. Most tests compare what a client is told with what Admin then reads from the same
 * tables, so a wrong effect shows even if the error code is right. Where the client's own classes
 * would hide the exchange, a test sends raw requests with TRawPeer or cuts the connection with
 * TTestLine.
 */
#include "RemoteSql.h"

#include "engine/sql/remote/SqlItems.h"

namespace kartei {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// The order of the statements matters, since each one works on what the previous ones left. The
// insert and the update give the numbers 2, 3 and 4, the delete removes 2, and the import brings
// back what EMPTY TABLE removed. RENAME needs the table Neu, and the last DROP needs its new name.
TEST_F(RemoteSql, EachStatementNeedsItsRight) {
    const std::pair<const char*, TDatabaseRight> statements[] = {
        {"INSERT INTO Teiln VALUES (3, 'Au')", drInsert},
        {"UPDATE Teiln SET Nr = Nr + 1", drUpdate},
        {"DELETE FROM Teiln WHERE Nr = 2", drDelete},
        {"EXPORT TABLE Teiln TO \"t.txt\"", drRead},
        {"EMPTY TABLE Teiln", drDelete},
        {"IMPORT TABLE Teiln FROM \"t.txt\"", drInsert},
        {"CREATE TABLE Neu (Nr INTEGER)", drCreate},
        {"SELECT Nr INTO Neu FROM Teiln", drCreate},
        {"CREATE INDEX Nr ON Teiln (Nr)", drCreate},
        {"DROP INDEX Teiln.Nr", drDrop},
        {"ALTER TABLE Teiln ADD Zeit INTEGER", drAlter},
        {"OPTIMIZE TABLE Teiln", drMaintain},
        {"VERIFY TABLE Teiln", drMaintain},
        {"REPAIR TABLE Teiln", drMaintain},
        {"UPGRADE TABLE Teiln", drMaintain},
        {"RENAME TABLE Neu TO Alt", drRename},
        {"DROP TABLE Alt", drDrop},
    };
    for (const auto& [sql, right] : statements) {
        const auto before = std::pair(Rows(Admin), Admin.ListTableNames());
        // A user without drRead can't be tested, because UserWith adds this right.
        if (right != drRead)
            EXPECT_EQ(ErrorOf(UserWith(AdminRights & ~RightsOf(right)), sql), 11288) << sql;
        // A refused statement must leave both the rows and the list of tables as they were.
        EXPECT_EQ(std::pair(Rows(Admin), Admin.ListTableNames()), before) << sql;
        EXPECT_EQ(ErrorOf(UserWith(RightsOf(right)), sql), 0) << sql;
    }
    EXPECT_EQ(Rows(Admin), "3,Altdorf,-|4,Au,-");
}

TEST_F(RemoteSql, AResultGrantsNoFurtherRightsOnTheDatabase) {
    // Temporary files now go to the folder of the database, so the rights on a result are tested
    // with its files beside the real tables.
    S.Configure([&](auto& settings) { settings.TemporaryDirectory = S.DatabaseFolder(); });
    const auto append = [](TestStatement& query) {
        TKarteiCursor& result = *query.Execute();
        return EngineErrorOf([&] { result.AppendRecord(TestRecord(result).Set("Nr", 9)); });
    };
    TKarteiDatabaseManager& reader = UserWith(0);
    // The first result is a copy, which its owner may change. The second is live and writes to
    // Teiln itself, so it needs the rights on the table.
    TestStatement copied(reader, "SELECT * FROM Teiln"), live(reader, "SELECT * FROM Teiln", true);
    EXPECT_EQ(append(copied), 0);
    EXPECT_NE(append(live), 0);
    EXPECT_EQ(EngineErrorOf([&] { copied->SaveResultToTable("", "Neu"); }), 11288);
    EXPECT_THAT([&] { RunSql(reader, "SELECT * INTO Neu FROM Teiln"); },
                testing::ThrowsMessage<EKarteiEngineError>(
                    HasSubstr("'Eva0' is not authorized to perform this operation with the "
                              "database 'WK'")));
    EXPECT_EQ(ErrorOf(reader, "DELETE FROM Teiln"), 11288);
    // Only the handle that the reader opened is valid. The following numbers up to 4 must not lead
    // to a database that the server opened for the statements above.
    for (int handle = reader.RemoteID + 1; handle < 5; ++handle) {
        auto& remote = *reader.Session().Remote();
        EXPECT_EQ(EngineErrorOf([&] { remote.Call(REQUEST_CREATECURSOR, handle); }), 11308);
    }

    TKarteiDatabaseManager& creator = UserWith(RightsOf(drCreate));
    {
        TestStatement into(creator, "SELECT * INTO Neu FROM Teiln");
        // The right to create Neu doesn't include appending to it through the result of SELECT
        // INTO.
        EXPECT_NE(append(into), 0);
        EXPECT_EQ(ErrorOf(creator, "DELETE FROM Teiln"), 11288);
    }
    TestStatement saved(creator, "SELECT Name FROM Teiln");
    saved.Execute();
    saved->SaveResultToTable("", "Namen");
    EXPECT_EQ(Rows(Admin, "SELECT * FROM Namen"), "Berg|Altdorf");
    EXPECT_EQ(Rows(Admin, "SELECT * FROM Neu"), Teams);
    EXPECT_EQ(Rows(Admin), Teams);
}

TEST_F(RemoteSql, OtherDatabasesAreReachedOnlyByNameAndWithRights) {
    S.Configuration().AddDatabase("Archiv", "", S.Folder / "Archiv");
    RunSql(Admin, "SELECT * INTO Archiv\\Alt FROM Teiln");
    TKarteiDatabaseManager& user = UserWith(AdminRights);
    // Without rights on Archiv the user gets 11294, the same code that the administrator gets
    // below for paths, and not 11288 as for a missing right.
    EXPECT_EQ(ErrorOf(user, "SELECT * FROM Archiv\\Alt"), 11294);
    // The first two lead to the real folder of Archiv. A client must name the database instead.
    for (const std::string& path : {S.Folder / "Archiv", std::string("../Archiv"), std::string(),
                                    std::string("Remote_Query")})
        EXPECT_EQ(ErrorOf(Admin, "SELECT * FROM \"" + path + "/Alt\""), 11294) << path;

    // The entry for * also applies to the user whose connection is already open: from here on the
    // errors are about single rights.
    S.Configuration().AddDatabaseUser("Archiv", "*", RightsOf(drRead, drUpdate));
    EXPECT_EQ(ErrorOf(user, "INSERT INTO Archiv\\Alt SELECT * FROM Teiln"), 11288);
    EXPECT_EQ(ErrorOf(user, "DROP TABLE \"\\Archiv\\Alt\""), 11288);
    {
        TestStatement live(user, "SELECT Name, Nr * 2 Doppelt FROM Archiv\\Alt WHERE Nr > ?", true);
        TKarteiCursor& result = *live.Execute({1});
        EXPECT_EQ(RowsOf(result), "Altdorf,4");
        EXPECT_EQ(result.GetFieldDefinitionByPos(1).FieldDatabaseOrigin, "Archiv");
        TestRecord record(result);
        result.SetToBegin();
        result.GetNextRecord(record);
        result.GetCurrentRecord(record, true);
        // The right to update is enough to change a record through the live result, although one
        // of its columns is calculated. The change must arrive in Archiv\Alt.
        result.ModifyRecord(record.Set("Name", "Au"));
    }
    EXPECT_EQ(Rows(Admin, "SELECT * FROM Archiv\\Alt"), "1,Berg|2,Au");

    RunSql(user, "SELECT Nr INTO Memory\\Nummern FROM WK\\Teiln");
    EXPECT_EQ(Rows(Open(user.Session(), "Memory"), "SELECT * FROM Nummern"), "1|2");
}

TEST_F(RemoteSql, TheClientKnowsWhetherATransactionIsOpen) {
    S.ClearLog();
    RunSql(Admin, "START TRANSACTION WITH Teiln");
    // The transaction was started by a statement, not by StartTransaction, so the client must
    // learn about it from the server's reply.
    EXPECT_TRUE(Admin.RestrictedTransaction());
    RunSql(Admin, "DELETE FROM Teiln");
    RunSql(Admin, "ROLLBACK");
    EXPECT_FALSE(Admin.InTransaction());
    RunSql(Admin, "START TRANSACTION");
    RunSql(Admin, "COMMIT");
    EXPECT_THAT(S.Log(),
                ElementsAre("Restricted transaction started [START TRANSACTION WITH Teiln]",
                            "Transaction rolled back [ROLLBACK]",
                            "Transaction started [START TRANSACTION]",
                            "Transaction committed [COMMIT]"));
    EXPECT_EQ(Rows(Admin), Teams);

    RunSql(Admin, "CREATE TABLE Memory\\Kurz (Nr INTEGER)");
    Admin.StartTransaction();
    // Unlike DROP TABLE in WK, dropping a table in Memory leaves the transaction of WK open.
    RunSql(Admin, "DROP TABLE Memory\\Kurz");
    RunSql(Admin, "DROP TABLE IF EXISTS Fehlt");
    EXPECT_TRUE(Admin.InTransaction());
    // DROP TABLE commits the transaction before it looks for the table.
    EXPECT_NE(ErrorOf(Admin, "DROP TABLE Fehlt"), 0);
    // The statement failed, but the client must still notice that its transaction has ended.
    EXPECT_FALSE(Admin.InTransaction());
}

TEST_F(RemoteSql, ALostReplyNeitherRepeatsAStatementNorKeepsTablesOpen) {
    TTestLine line(S);
    TKarteiDatabaseManager& database = Open(S.Client(line.Settings()));
    line.CutAfter(REQUEST_EXECUTESTMT);
    EXPECT_EQ(ErrorOf(database, "UPDATE Teiln SET Nr = Nr + 10"), 11276);
    line.CutAfter(REQUEST_PREPARESTMT);
    EXPECT_EQ(EngineErrorOf([&] { TestStatement(database, "SELECT * FROM Teiln", true); }), 11276);
    // Each number has grown by 10 once. If the client had sent the update again after the lost
    // reply, they would be 21 and 22.
    EXPECT_EQ(RowsOf(*TestStatement(database, "SELECT * FROM Teiln", true).Execute()),
              "11,Berg|12,Altdorf");
    line.CutAfter(REQUEST_EXECUTESTMT);
    EXPECT_EQ(ErrorOf(database, "START TRANSACTION"), 11276);
    // The client doesn't know that a transaction was started. The server must have ended it, or
    // Admin wouldn't see the deletion.
    RunSql(database, "DELETE FROM Teiln WHERE Nr = 11");
    EXPECT_EQ(Rows(Admin), "12,Altdorf");

    for (const auto code : {REQUEST_PREPARESTMT, REQUEST_EXECUTESTMT}) {
        // A reply that is one byte short is an error, for the preparation as well as for the
        // execution.
        line.ChangeReply(code, [](TKarteiBytes& body) { body.pop_back(); });
        EXPECT_EQ(ErrorOf(database, "SELECT * FROM Teiln"), KARTEI_UNCOMPRESS);
    }
    // Dropping the table fails while it is open somewhere, so this shows that no cut or damaged
    // reply left a cursor behind.
    EXPECT_EQ(ErrorOf(Admin, "DROP TABLE Teiln"), 0);
}

TEST_F(RemoteSql, TheServerStopsInsideAnEndlessJoin) {
    std::string sql = "SELECT COUNT(*) FROM Teiln";
    // Joins 51 tables of two rows each without a condition, which makes 2^51 combinations.
    for (int i = 0; i < 50; i++) sql += ", Teiln t" + std::to_string(i);
    TRawPeer peer(S);
    ASSERT_EQ(peer.Open(), 0);
    ASSERT_EQ(peer.Call(REQUEST_OPENDATADIR, "WK", false), 0);
    ASSERT_EQ(peer.Call(REQUEST_CREATESTMT, peer.Reply.Get<int>()), 0);
    const int statement = peer.Reply.Get<int>();
    // A syntax error must leave the statement usable, because the next request prepares it again.
    EXPECT_EQ(peer.Call(REQUEST_PREPARESTMT, statement,
                        TKarteiPrepareItems{"SELECT\n FROM ,", false, -1, INT32_MAX, INT32_MAX}),
              KARTEI_SQLPARSE);
    ASSERT_EQ(peer.Call(REQUEST_PREPARESTMT, statement, TKarteiPrepareItems{sql}), 0);

    // The server reports its progress at the first row of the first table, and the client lets it
    // continue. The join is so large that it never gets to the second row.
    ASSERT_EQ(peer.Call(REQUEST_EXECUTESTMT, statement, std::uint16_t(0),
                        TKarteiExecuteItems{.SendProgress = true}),
              KARTEI_REMOTECALLBACK);
    // Send doesn't wait for a reply, so the server can be stopped while the join is running.
    peer.Send(REQUEST_CALLBACKRESPONSE, false);
    S.Server().StopMainServer();
    EXPECT_EQ(peer.Receive(), TRawPeer::Closed);
}

// If the end of a password is clear, only the password is replaced. With unbalanced quotes it
// isn't, so the rest after ENCRYPTED is hidden. The word inside a string literal hides nothing.
TEST_F(RemoteSql, TheLogHoldsNoPasswords) {
    const std::pair<const char*, const char*> cases[] = {
        {"CREATE TABLE Teiln (a INTEGER ENCRYPTED WITH 'ge''heim')", "WITH ********)]"},
        {"SELECT x INTO y FROM Teiln encrypted /* ' */ with\n'heim' z", "with\n******** z]"},
        {"CREATE TABLE t (a INTEGER ENCRYPTED 'geheim')", "ENCRYPTED ********)]"},
        {"CREATE TABLE t (a INTEGER ENCRYPTED WITH geheim)", "WITH ********)]"},
        {"CREATE TABLE t (a INTEGER ENCRYPTED WITH 'geheim)", "ENCRYPTED ********]"},
        {"CREATE TABLE t (a CHAR(1) DEFAULT 'x ENCRYPTED WITH 'geheim')", "ENCRYPTED ********]"},
        {"SELECT 'ENCRYPTED' FROM Fehlt", "[SELECT 'ENCRYPTED' FROM Fehlt]"},
    };
    for (const auto& [sql, logged] : cases) {
        S.ClearLog();
        EXPECT_NE(ErrorOf(Admin, sql), 0);
        // Each password contains "hei", even the one with a doubled quote, so finding these
        // letters means that a part of it was logged.
        EXPECT_THAT(S.Log(), ElementsAre(testing::AllOf(HasSubstr(logged), Not(HasSubstr("hei")))));
    }
}

TEST_F(RemoteSql, OldClientsGetOnlyWhatTheyKnow) {
    const std::string sql = "DELETE FROM Teiln WHERE Nr = ?";
    for (const int hundredths : {3, 5, 10, 22, 37, 47}) {
        TRawPeer peer(S, MainPort, Version(4, hundredths));
        ASSERT_EQ(peer.Open(), 0);
        ASSERT_EQ(peer.Call(REQUEST_OPENDATADIR, "WK", Since(Version(4, 17), false)), 0);
        ASSERT_EQ(peer.Call(REQUEST_CREATESTMT, peer.Reply.Get<int>()), 0);
        const int statement = peer.Reply.Get<int>();
        // The values marked with Since depend on the client's version, so the request has a
        // different length for 4.03 than for 4.10.
        ASSERT_EQ(peer.Call(REQUEST_PREPARESTMT, statement, int(sql.size()), sql, false, -1,
                            Since(Version(4, 9), 1), Since(Version(4, 9), 1)),
                  0);
        std::vector<std::string> items;
        while (peer.Reply.RemainingSize() > 0) items.push_back(peer.Reply.Get<std::string>());
        // Version 4.03 gets 5 items, 4.05 to 4.37 get 6, and 4.47 gets 8. An item too many would
        // shift everything that an old client reads after it.
        ASSERT_EQ(items.size(), hundredths == 3 ? 5u : hundredths < 47 ? 6u : 8u);
        EXPECT_EQ(items[0] + items[1] + items[2] + items[3], std::string("\4\0\0\0", 4));
        if (hundredths > 3) EXPECT_EQ(items[4], std::string("\1\0\0\0", 4));
        EXPECT_EQ(items.back(), "Teiln");

        ASSERT_EQ(peer.Call(REQUEST_EXECUTESTMT, statement, std::uint16_t(0),
                            Since(Version(4, 11), false), false, false, false),
                  0);
        peer.Reply.Get<double, int>();
        // Nothing may follow the two values, since the client wouldn't read it.
        EXPECT_EQ(peer.Reply.RemainingSize(), 0u);
        EXPECT_EQ(peer.Call(REQUEST_EXECUTESTMT, statement, std::uint16_t(1025)), 11308);
    }
}

} // namespace
} // namespace kartei
