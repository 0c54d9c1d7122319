// Another PC keeps writing into a table that is replaced several times. None of the written records
// may be lost with an old table.

#include "support/engine/SecondProcess.h"
#include "support/engine/User.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

namespace kartei {
namespace {

// Appends ascending numbers from 1 for the given milliseconds, and returns the last one.
const TPeerAction appendAction("appendNumbers", [](const TPeerArguments& arguments) {
    TKarteiEngineManager engine;
    engine.Initialize();
    TKarteiDatabaseManager& database =
        engine.StartSession().OpenDatabase("WK", arguments[0], false, false);
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::milliseconds(std::stoi(arguments[1]));
    int last = 0;
    while (std::chrono::steady_clock::now() < end) {
        TKarteiCursor& cursor = database.AddCursor(std::make_unique<TKarteiCursor>(database));
        cursor.SetTableName("Teiln");
        // Opens the table anew for each record, as it may have been replaced since the last one.
        // The number goes up only after the record has been accepted. If 7 fails, last stays 6 and
        // the next round tries 7 again, so the numbers have no gaps.
        const auto append = [&] {
            cursor.OpenCursor();
            cursor.AppendRecord(TestRecord(cursor).Set("Nr", last + 1));
            last++;
        };
        const int error = EngineErrorOf(append);
        // These two errors are expected while the other process holds or exchanges the files. Any
        // other one ends the action.
        if (error && error != KARTEI_OSEACCES && error != KARTEI_OSENOENT) RaiseError(error);
        database.RemoveCursor(cursor);
    }
    return std::to_string(last);
});

TEST(OtherUsers, LoseNothingWhenTheTableIsReplaced) {
    TestDatabase database;
    database.Create("Teiln", TestTable().Field("Nr", dtInteger).Index("Nr", {"Nr"}));
    TSecondProcess peer;
    peer.Start("appendNumbers", {database.File(""), "1500"});
    int replaced = 0;
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(1500);
    while (std::chrono::steady_clock::now() < end) {
        // Changes after each success, so both places for the new table get their turn. A refused
        // attempt is repeated with the same setting.
        database.Engine.TempTablesInDatabase = replaced % 2 == 0;
        TKarteiCursor& cursor = database.NewCursor("Teiln");
        cursor.Exclusive = true;
        const int error = EngineErrorOf([&] { OptimizeTable(cursor, "Nr", true); });
        if (error == 0) replaced++;
        EXPECT_TRUE(error == 0 || error == KARTEI_OSEACCES) << error;
        database.Database().RemoveCursor(cursor);
    }
    const int last = std::stoi(peer.Result());
    TKarteiCursor& cursor = database.Open("Teiln");
    cursor.SetIndexName("Nr");
    cursor.SetToBegin();
    TestRecord record(cursor);
    // Each number up to last was reported as written, so a missing one was lost with an old table.
    for (int nr = 1; nr <= last; nr++) {
        ASSERT_EQ(cursor.GetNextRecord(record), 0) << nr;
        ASSERT_EQ(record.Number("Nr"), nr);
    }
    // If either side had achieved nothing, the check above would prove nothing.
    EXPECT_GT(replaced, 0);
    EXPECT_GT(last, 0);
}

TEST(OtherUsers, BuildTablesOfOneNameInOnePrivateFolder) {
    const TTempFolder privateFolder;
    const auto work = [&](const std::string& name) {
        const TTempFolder folder;
        TUser user(folder / "");
        user.Database().Session().SetPrivateDirectory(privateFolder / "");
        user.Create("Teiln", 0);
        user.Put("Teiln", 1, name, 1);
        for (int round = 0; round < 15; round++) {
            ASSERT_EQ(EngineErrorOf([&] { OptimizeTable(user.Closed("Teiln"), "Nr", true); }), 0);
            // Every thread uses its own letter for name and memo, so "a" must read "1aa ". Another
            // letter would come from a table that a different thread has built in the shared
            // folder.
            ASSERT_EQ(user.Read("Teiln"), "1" + name + name + " ");
        }
    };
    // Declared last, so its destructor joins the threads before work and privateFolder, which they
    // use, are destroyed.
    std::vector<std::jthread> threads;
    for (const char* name : {"a", "b", "c", "d", "e", "f"}) threads.emplace_back(work, name);
}

} // namespace
} // namespace kartei
