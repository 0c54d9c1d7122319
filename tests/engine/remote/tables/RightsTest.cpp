// What users with certain rights can do, and what a manipulated client can't do.

#include "RemoteTable.h"
#include "engine/expression/ExprPacking.h"
#include "engine/filter/CursorConditions.h"
#include "engine/filter/ExpressionFilter.h"
#include "engine/transfer/CachedUpdates.h"
#include "engine/transfer/Streams.h"

#include <filesystem>

namespace kartei {
namespace {

using TCursor = TKarteiCursor;

// One kind of change, with the right that it needs. IsOpen tells whether the cursor must be opened
// before Work runs; the other changes start with a closed cursor.
struct TChange {
    TDatabaseRight Right;
    bool IsOpen;
    std::function<void(TCursor&)> Work;
};

// The parameter is the one right that the user has besides reading.
class RemoteRights : public RemoteTable, public testing::WithParamInterface<TDatabaseRight> {
protected:
    // Maps the path of each table file to its content, so that two snapshots show whether a change
    // has touched anything. Other files in the folder are left out.
    std::map<std::string, std::string> Tables() const {
        std::map<std::string, std::string> files;
        for (const auto& entry : std::filesystem::directory_iterator(S.DatabaseFolder())) {
            const std::string extension = entry.path().extension();
            if (extension == ".dat" || extension == ".idx" || extension == ".blb")
                files[entry.path()] = ContentOfFile(entry.path());
        }
        return files;
    }

    // Sends a block with one record through the call that belongs to the right. The record depends
    // on the right, so the three kinds of block use different ones. A refusal leaves this function
    // as an exception and is caught by the test.
    static void Block(TCursor& cursor, TDatabaseRight right) {
        TestRecord record = Goto(cursor, 9 + right);
        TKarteiKey bookmark;
        cursor.GetBookmark(bookmark);
        std::uint8_t params[64] = {1, std::uint8_t(60 + right)};
        EXPECT_EQ(right == drInsert   ? cursor.AddRecordBlock(params, record, bookmark)
                  : right == drUpdate ? cursor.UpdateRecordBlock(params, record, bookmark)
                                      : cursor.DeleteRecordBlock(1, record, bookmark),
                  1);
    }

    // The allowed changes of one run add up in the same table, so their order matters. EmptyTable
    // comes after the other deletions, which must still find their records, and DeleteTable is
    // last because nothing could be opened after it.
    static std::vector<TChange> Changes() {
        // The list outlives this function, so the change that adds the index holds its own copy of
        // this definition.
        TKarteiIndexDefinition index = Structure().SecondaryIndexes[0];
        index.IndexName = "Zweiter";
        return {
            {drInsert, true, [](TCursor& c) { Append(c, 40); }},
            {drInsert, true, [](TCursor& c) { Block(c, drInsert); }},
            {drInsert, true, [](TCursor& c) { LoadFromStream(c, {}); }},
            {drUpdate, true, [](TCursor& c) { c.ModifyRecord(Goto(c, 1).Set("Name", "x")); }},
            {drUpdate, true, [](TCursor& c) { Block(c, drUpdate); }},
            {drDelete, true, [](TCursor& c) { c.DeleteRecord(Goto(c, 2)); }},
            {drDelete, true, [](TCursor& c) { Block(c, drDelete); }},
            {drCreate, true, [](TCursor& c) { CopyTable(c, "", "Kopie", true, true); }},
            {drCreate, true, [=](TCursor& c) { c.AddSecondaryIndex(index, false); }},
            {drDrop, true, [](TCursor& c) { c.DeleteIndex("Name"); }},
            {drDrop, true, [](TCursor& c) { c.DeleteAllIndexes(); }},
            {drAlter, false, [](TCursor& c) { AlterTable(c, Structure(), true); }},
            {drMaintain, false, [](TCursor& c) { RepairTable(c, false); }},
            {drMaintain, false, [](TCursor& c) { UpgradeTable(c); }},
            {drMaintain, false, [](TCursor& c) { OptimizeTable(c, "", true); }},
            {drDelete, true, [](TCursor& c) { c.EmptyTable(); }},
            {drCreate, false,
             [](TCursor& c) {
                 // The cursor arrives with the name "Teiln", which already exists, so the new
                 // table needs another one.
                 c.SetTableName("Neu");
                 CreateTable(c, Structure(), false, false);
             }},
            {drRename, false, [](TCursor& c) { c.RenameTable("Anders"); }},
            {drDrop, false, [](TCursor& c) { c.DeleteTable(); }},
        };
    }
};

// Tries each change with a user who has one additional right. If the change works, its right must
// be the user's; if it is refused, it must be another, and the files must be as before. With
// drInsert, for example, the first three changes work and the others fail.
TEST_P(RemoteRights, AllowExactlyTheirRequests) {
    S.AddUser("Eva", RightsOf(drRead, GetParam()));
    TKarteiDatabaseManager& database = Database("Eva");
    for (int i = 0; const TChange& change : Changes()) {
        // A failure shows the position in the list, counted from 0: 7 is CopyTable.
        SCOPED_TRACE(i++);
        const auto before = Tables();
        TCursor& cursor = NewCursor(database);
        cursor.Exclusive = true;
        if (change.IsOpen) cursor.OpenCursor();
        try {
            change.Work(cursor);
            EXPECT_EQ(change.Right, GetParam());
        } catch (const EKarteiEngineError& e) {
            EXPECT_NE(change.Right, GetParam()) << e.what();
            EXPECT_EQ(e.ErrorCode, KARTEI_REMOTENOTAUTH);
            EXPECT_EQ(e.Names.UserName + " " + e.Names.DatabaseName, "Eva WK");
        }
        // The cursor is removed before the files are compared, and also because the next change
        // needs the table exclusively.
        database.RemoveCursor(cursor);
        // EXPECT_TRUE keeps the binary contents of the files out of the failure message.
        if (change.Right != GetParam()) EXPECT_TRUE(Tables() == before);
    }
}

// drRead stands for a user with no additional right, for whom all changes must fail.
INSTANTIATE_TEST_SUITE_P(Each, RemoteRights,
                         testing::Values(drRead, drInsert, drUpdate, drDelete, drCreate, drAlter,
                                         drDrop, drRename, drMaintain));

TEST_F(RemoteTable, ReaderHasAReadOnlyTableAndNeverHearsOfTheFolder) {
    S.AddUser("Eva", RightsOf(drRead));
    S.AddUser("Max", RightsOf(drInsert));
    // Without the right to read, the database appears not to exist, even though Max may insert.
    EXPECT_EQ(EngineErrorOf([&] { Database("Max"); }), KARTEI_REMOTENODB);
    TKarteiDatabaseManager& database = Database("Eva");
    EXPECT_THAT(database.ListTableNames(), testing::ElementsAre("Teiln"));
    TCursor& cursor = Open(database);
    EXPECT_TRUE(cursor.ReadOnly);
    EXPECT_EQ(cursor.GetFieldDefinition(1).FieldDatabaseOrigin, "WK");
    // EngineErrorOf gives just the code, but here the name inside the error matters: it must be
    // that of the database, not its folder.
    try {
        Open(database, true);
        ADD_FAILURE();
    } catch (const EKarteiEngineError& e) {
        EXPECT_EQ(e.Names.DatabaseName, "WK");
    }
}

TEST_F(RemoteTable, TablesAreCopiedOnlyToDatabasesWhereTheUserMayCreate) {
    S.AddUser("Eva", RightsOf(drRead, drCreate));
    S.Configuration().AddDatabase("Archiv", "", S.Folder / "Archiv/");
    S.Configuration().AddDatabaseUser("Archiv", "Eva", RightsOf(drRead));
    TCursor& cursor = Open(Database("Eva"));
    const auto copyTo = [&](const std::string& database) {
        return EngineErrorOf([&] { CopyTable(cursor, database, "Kopie", true, true); });
    };
    // The path names the folder of "Archiv", but a client must use the name of the database, so
    // the path counts as unknown.
    EXPECT_EQ(copyTo(S.Folder / "Archiv/"), KARTEI_REMOTENODB);
    EXPECT_EQ(copyTo("Archiv"), KARTEI_REMOTENOTAUTH);
    // Eva stays connected, so the changed rights must take effect in her running session.
    S.Configuration().ModifyDatabaseUser("Archiv", "Eva", RightsOf(drRead, drCreate));
    for (const char* name : {"Archiv", "Memory"}) {
        EXPECT_EQ(copyTo(name), 0);
        EXPECT_TRUE(cursor.Session().OpenDatabase(name, "", false, false).TableExists("Kopie"));
    }
}

TEST_F(RemoteTable, CachedUpdatesNeedTheRightForEachKindOfChange) {
    S.AddUser("Eva", RightsOf(drRead, drInsert));
    TCursor& cursor = Open(Database("Eva"));
    TCursor& copy = GetCachedUpdatesCursor(cursor);
    Append(copy, 31);
    // The first batch holds just an insertion, which Eva may do, so the table grows to 31 records.
    ApplyCachedUpdatesToCursor(copy, cursor);
    PopulateCachedUpdates(cursor);
    Append(copy, 32);
    copy.DeleteRecord(Goto(copy, 1));
    // The second batch mixes an allowed insertion with a forbidden deletion. It must fail as a
    // whole: the count below stays at 31, where an insertion left behind would make it 32.
    EXPECT_EQ(EngineErrorOf([&] { ApplyCachedUpdatesToCursor(copy, cursor); }),
              KARTEI_REMOTENOTAUTH);
    EXPECT_EQ(StoredCount(), 31);
}

TEST_F(RemoteTable, RequestsThatMakeNoSenseAreRefused) {
    const int refused = KARTEI_REMOTEINVREQUEST;
    // The raw peer sends its requests without a client's cursor in between, so the server itself
    // has to refuse them.
    TRawPeer peer(S);
    peer.Open();
    peer.Call(REQUEST_OPENDATADIR, "WK", false);
    peer.Call(REQUEST_CREATECURSOR, peer.Reply.Get<int>());
    const int id = peer.Reply.Get<int>();
    EXPECT_EQ(peer.Call(REQUEST_SETTOBEGIN, id), refused); // the cursor is closed
    // The explicit length keeps the zero byte in the name, where a plain literal would end before
    // it.
    EXPECT_EQ(peer.Call(REQUEST_RENAMETABLE, id, "Teiln", std::string("x.lck\0", 6)), refused);
    for (const bool hasManyFields : {true, false}) {
        TKarteiTableDefinition table = Structure();
        // Each pass makes one list too long, first the fields and then the indexes. The added
        // items are blank, but the code expected is that of a refused request, not of a faulty
        // definition.
        hasManyFields ? table.Fields.resize(1025) : table.SecondaryIndexes.resize(31);
        const auto pack = [&](TKarteiPacker& out) {
            PackTableSettings(out, table);
            PackTableStructure(out.Pack(false), table);
        };
        EXPECT_EQ(peer.Call(REQUEST_CREATETABLE, id, "Neu", false, pack), refused);
    }
    // The parts of the path before the name don't lead elsewhere: the last call of this test finds
    // "Teiln" open.
    ASSERT_EQ(peer.Call(REQUEST_OPENCURSOR, id, "../WK/Teiln", false, false), 0);
    EXPECT_EQ(peer.Call(REQUEST_READFIRSTRECORDBLOCK, id, INT32_MAX), refused);
    EXPECT_EQ(peer.Call(REQUEST_READFIRSTRECORDBLOCK, id, -1), refused);
    // A number beyond the last record is a valid request, unlike the impossible block sizes above.
    EXPECT_EQ(peer.Call(REQUEST_SETTORECNO, id, INT32_MAX), 0);
    EXPECT_EQ(peer.Call(REQUEST_SETTOBOOKMARK, id, "1", false, false), KARTEI_UNCOMPRESS);
    EXPECT_EQ(peer.Call(REQUEST_DELETETABLE, id, "Teiln"), KARTEI_TABLEOPEN);
}

// Returns the sizes of the reply's items, such as "4 1".
std::string Sizes(TKarteiUnpacker reply) {
    // The reply is taken by value, so the caller can still read its items from the first one on.
    std::string text;
    while (reply.RemainingSize() > 0)
        text += (text.empty() ? "" : " ") + std::to_string(reply.NextItem().size());
    return text;
}

// Plays clients of several versions from 4.3 to 4.37 and checks the number and sizes of the items
// they get. The minor versions lie on both sides of each limit: 3 and 5 are below 6, 10 is between
// 6 and 11, and 22 and 37 are above 17.
TEST_F(RemoteTable, OlderClientsGetTheItemsOfTheirVersion) {
    TCursor& local = Open(Local);
    // A local filter serves to parse the condition. The reference points into that filter, so the
    // local cursor stays open during the loop.
    const TKarteiExprToken& condition =
        static_cast<TKarteiExpressionFilter&>(local.FindFilter(AddFilter(local, "Nr > 20")))
            .FilterTokens();
    // These ten items are the cursor state, which ends the reply to an activated filter and comes
    // before the last item when a cursor is opened.
    const std::string state = "4 4 4 4 4 8 4 5 1 1";
    for (const int minor : {3, 5, 10, 22, 37}) {
        SCOPED_TRACE(minor);
        TRawPeer peer(S, MainPort, Version(4, minor));
        peer.Open();
        minor < 17 ? peer.Call(REQUEST_OPENDATADIR, "WK")
                   : peer.Call(REQUEST_OPENDATADIR, "WK", false);
        ASSERT_EQ(Sizes(peer.Reply), "4 1");
        peer.Call(REQUEST_CREATECURSOR, peer.Reply.Get<int>());
        const int id = peer.Reply.Get<int>();
        peer.Call(REQUEST_OPENCURSOR, id, "Teiln", false, false);
        EXPECT_EQ(Sizes(peer.Reply), std::string("1 1 512 ") + (minor < 16 ? "" : "0 ") +
                                         "768 768 768 512 768 768 768 512 " + state + " 1");

        // Clients up to 4.5 number the tokens differently, so the tree must be packed in the
        // numbering that the server expects from them.
        const auto tree = SizedBlock(PackExprTokens(
            &condition, minor <= 5 ? TKarteiExprNumbering::Legacy : TKarteiExprNumbering::Current));
        minor < 11 ? peer.Call(REQUEST_ADDEXPRFILTER, id, tree, true, false, std::uint8_t(0), true)
                   : peer.Call(REQUEST_ADDEXPRFILTER, id, tree, true, false, true);
        ASSERT_EQ(Sizes(peer.Reply), "4 1");
        peer.Call(REQUEST_ACTIVATEFILTER, id, TKarteiBytes(5), true, false, peer.Reply.Get<int>());
        EXPECT_EQ(Sizes(peer.Reply), (minor < 6 ? "" : "8 ") + state);
        // From 4.6 on, a number of 8 bytes precedes the state and must be taken out first.
        if (minor >= 6) peer.Reply.Get<double>();
        // The records 21 to 30 pass "Nr > 20", so the server has understood the tree in either
        // numbering.
        EXPECT_EQ(peer.Reply.Get<TKarteiCursorState>().RecordCount, 10);
    }
}

} // namespace
} // namespace kartei
