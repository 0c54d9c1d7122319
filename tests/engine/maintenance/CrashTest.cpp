// The program dies while it puts new tables in the place of old ones. A complete table must be
// left: under its name or, when that has gone, under the names of the old files.

#include "support/engine/CursorTable.h"
#include "support/engine/SecondProcess.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <random>
#include <thread>

namespace kartei {
namespace {

namespace fs = std::filesystem;

const TPeerAction optimizeAction("optimizeForever", [](const TPeerArguments& arguments) {
    TKarteiEngineManager engine;
    engine.TempTablesInDatabase = true;
    engine.Initialize();
    TKarteiDatabaseManager& database =
        engine.StartSession().OpenDatabase("WK", arguments[0], false, false);
    for (bool suppressBackups = false;; suppressBackups = !suppressBackups) {
        TKarteiCursor& cursor = database.AddCursor(std::make_unique<TKarteiCursor>(database));
        cursor.SetTableName("Teiln");
        cursor.Exclusive = true;
        cursor.OptimizeTable("Name", suppressBackups);
        database.RemoveCursor(cursor);
    }
    return std::string();
});

// Renames the old files back when the table is missing.
void BringBack(const std::string& folder) {
    if (fs::exists(folder + "Teiln.dat")) return;
    const bool isBackup = !fs::exists(folder + "Teiln.dat~1");
    for (const char* extension : {"dat", "idx", "blb"}) {
        const std::string name = folder + "Teiln." + extension;
        const std::string oldName =
            isBackup ? folder + "Teiln." + extension[0] + "bk" : name + "~1";
        if (fs::exists(oldName)) fs::rename(oldName, name);
    }
}

TEST(Crash, LeavesOneCompleteTable) {
    TTempFolder folder;
    const int count = 100;
    {
        TKarteiEngineManager engine;
        engine.Initialize();
        TKarteiDatabaseManager& database =
            engine.StartSession().OpenDatabase("WK", folder / "", false, false);
        TKarteiCursor& cursor = database.AddCursor(std::make_unique<TKarteiCursor>(database));
        cursor.SetTableName("Teiln");
        cursor.Exclusive = true;
        cursor.CreateTable(TestTable()
                               .Field("Name", dtString, 20)
                               .Field("Notiz", dtBlob, 0, subMemo)
                               .Index("Name", {"Name"})
                               .Definition,
                           false, true);
        for (int i = 0; i < count; i++) {
            TestRecord record(cursor);
            record.Set("Name", std::to_string(i * 37 % count));
            cursor.OpenBlob(2, record, bmReadWrite);
            cursor.PutBlob(2, record, 0, "Notiz", 5);
            cursor.AppendRecord(record);
            cursor.ReleaseBlobHandles(record, fnCursor);
        }
        engine.Reset();
    }

    std::mt19937 random(1);
    for (int round = 0; round < 25; round++) {
        SCOPED_TRACE(round);
        TSecondProcess peer;
        peer.Start("optimizeForever", {folder / ""});
        std::this_thread::sleep_for(std::chrono::microseconds(20000 + random() % 30000));
        peer.Kill();
        BringBack(folder / "");

        TKarteiEngineManager engine;
        engine.Initialize();
        TKarteiDatabaseManager& database =
            engine.StartSession().OpenDatabase("WK", folder / "", false, false);
        TKarteiCursor& cursor = database.AddCursor(std::make_unique<TKarteiCursor>(database));
        cursor.SetTableName("Teiln");
        cursor.OpenCursor();
        ASSERT_EQ(cursor.IndexCount(), 1);
        EXPECT_TRUE(cursor.VerifyIndex(0, count) && cursor.VerifyIndex(1, count));
        TestRecord record(cursor);
        int read = 0;
        for (; cursor.GetNextRecord(record) == 0; read++) {
            EXPECT_EQ(cursor.OpenBlob(2, record, bmRead), 5);
            cursor.FreeBlob(2, record);
        }
        EXPECT_EQ(read, count);
        engine.Reset();
        for (const auto& entry : fs::directory_iterator(folder / ""))
            if (entry.path().string().find('~') != std::string::npos) fs::remove(entry.path());
    }
}

} // namespace
} // namespace kartei
