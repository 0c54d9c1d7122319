// Runs the tests of tables and queries again, with the default session as the client of a server.

#include "support/LeftOut.h"
#include "tables/engine/EngineTables.h"

namespace {

const bool throughServer = kartei::TestDatabase::ThroughServer = true;

const TLeftOut leftOut = {
    // These tests need a folder.
    "KarteiTable.IsNamedByFolderAndName", "KarteiTable.KeepsItsDatabaseAsLongAsNeeded",
    "KarteiTable.NeedsAnExistingFolder",
    // While the server waits for the client's filter, it handles only requests for BLOBs.
    "KarteiTableSearch.AFilterMaySearchTheSameFile"};

class RemoteTables : public EngineTables {
protected:
    RemoteTables() {
        Session.SetRemoteTrace(true);
        Session.OnRemoteTrace = [this](const TTraceRecord& record) {
            Requests += record.EventType == kartei::teRequest;
        };
    }
    ~RemoteTables() override { Session.OnRemoteTrace = nullptr; }

    int Requests = 0;
};

TEST_F(RemoteTables, ADatabaseCanHaveAnotherNameOnTheServer) {
    CreateRunners();
    TKarteiDatabase database;
    database.SetDatabaseName("Heute");
    database.SetRemoteDatabase(" \\WK/ ");
    TKarteiTable table("Heute", "Teiln");
    table.Open();
    EXPECT_EQ(table.RecordCount(), 3);
    EXPECT_EQ(table.FullTableName(), "WK/Teiln");
    EXPECT_NE(ErrorOf([&] { database.SetRemoteDatabase("Archiv"); }), "");
    EXPECT_EQ(CodeOf([] { TKarteiTable("Archiv", "Teiln").Open(); }), kartei::KARTEI_REMOTENODB);
}

TEST_F(RemoteTables, ReadingAllRecordsTakesFewRequestsAndABookmarkNoSearch) {
    TKarteiTable& table = CreateRunners();
    for (int nr = 4; nr <= 100; ++nr) AddRecord(table, {nr, "Name"});
    table.SetRemoteReadSize(50);
    table.SetRemoteReadSize(0); // invalid, so it is ignored
    table.First();
    Requests = 0;
    std::vector<TBookmark> bookmarks;
    for (; !table.Eof(); table.Next()) {
        bookmarks.push_back(table.GetBookmark());
        EXPECT_EQ(table.RecNo(), table.Fields(0).AsInteger());
    }
    EXPECT_EQ(std::exchange(Requests, 0), 2);
    table.GotoBookmark(bookmarks[9]);
    EXPECT_EQ(table.Fields(0).AsInteger(), 10);
    EXPECT_EQ(Requests, 2);
}

} // namespace
