// A new table replaces an old one. If a step fails, there must still be one complete table with
// that name.

#include "engine/maintenance/TableSwap.h"

#include "support/engine/CursorTable.h"
#include "support/engine/DiskLimit.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <map>
#include <optional>

namespace kartei {
namespace {

namespace fs = std::filesystem;

// The parameter says whether the replaced table is kept as a backup.
class TableSwap : public testing::TestWithParam<bool> {
protected:
    // Creates a table with one record, whose value is also in the index and in a BLOB.
    void Create(const std::string& tableName, const std::string& value) {
        FDatabase.Create(tableName, TestTable()
                                        .Field("Name", dtString, 20)
                                        .Field("Notiz", dtBlob, 0, subMemo)
                                        .Index("Name", {"Name"}));
        TKarteiCursor& cursor = FDatabase.Open(tableName);
        TestRecord record(cursor);
        record.Set("Name", value);
        cursor.OpenBlob(2, record, bmReadWrite);
        cursor.PutBlob(2, record, 0, value.data(), static_cast<int>(value.size()));
        cursor.AppendRecord(record);
        // The files must be closed before the swap, since an open file makes it fail with
        // KARTEI_OSEACCES.
        cursor.CloseCursor();
    }
    // Finds the record through the index and compares its name with its memo. Because the value is
    // in all three files, a table put together from files of the old and the new one would be
    // noticed.
    std::string Read(const std::string& tableName) {
        TKarteiCursor& cursor = FDatabase.NewCursor(tableName);
        cursor.OpenCursor();
        TestRecord record(cursor);
        cursor.SetIndexName("Name");
        cursor.SetToBegin();
        EXPECT_EQ(cursor.GetNextRecord(record), 0);
        std::string memo(cursor.OpenBlob(2, record, bmRead), 0);
        cursor.GetBlob(2, record, 0, memo.data(), static_cast<int>(memo.size()));
        EXPECT_EQ(memo, record.Text("Name"));
        cursor.CloseCursor();
        return memo;
    }
    std::vector<std::string> Files() { return FileNamesOfFolder(FDatabase.File("")); }
    void Replace(bool keepBackup) {
        ReplaceTable(FDatabase.Database(), "Neu", FDatabase.Database(), "Alt", keepBackup);
    }

    TestDatabase FDatabase;
};

TEST_P(TableSwap, NewTableTakesThePlace) {
    Create("Alt", "alt");
    Create("Neu", "neu");
    Replace(GetParam());
    EXPECT_EQ(Read("Alt"), "neu");
    // No file of Neu may be left, nor any with a temporary name.
    std::vector<std::string> files{"Alt.blb", "Alt.dat", "Alt.idx", "kartei.lck"};
    if (GetParam())
        files = {"Alt.bbk", "Alt.blb", "Alt.dat", "Alt.dbk", "Alt.ibk", "Alt.idx", "kartei.lck"};
    EXPECT_EQ(Files(), files);
    if (!GetParam()) return;

    // The next backup replaces the present one.
    Create("Neu", "neuer");
    Replace(true);
    EXPECT_EQ(Files(), files);
    // A backup has the first letter of the extension followed by "bk", so Alt.dbk becomes B.dat.
    // Under the name B the backup can be opened like any table. It must contain "neu", which the
    // second swap replaced, and no longer "alt" from the first.
    for (const char* extension : {"dat", "idx", "blb"}) {
        const std::string backup = std::string(1, extension[0]) + "bk";
        fs::rename(FDatabase.File("Alt." + backup), FDatabase.File(std::string("B.") + extension));
    }
    EXPECT_EQ(Read("B"), "neu");
}

// The swap was interrupted by a crash, and the folder was copied without the journal.
TEST_P(TableSwap, WithoutItsJournalTheCompleteTableOpens) {
    for (const bool isNewComplete : {true, false}) {
        // The first three renames are always done, and steps adds one to five of the others. With
        // 1, just Alt.dat has been set aside. With 5, the new BLOB and index files are already in
        // place. Alt.dat itself is missing in each case, since the new data file still has the
        // name Alt~1.dat.
        for (int steps = 1; steps <= 5; steps++) {
            SCOPED_TRACE(steps);
            Create("Alt", "alt");
            Create("Neu", "neu");
            const std::pair<const char*, const char*> renames[] = {
                {"Neu.dat", "Alt~1.dat"}, {"Neu.idx", "Alt~1.idx"}, {"Neu.blb", "Alt~1.blb"},
                {"Alt.dat", "Alt.dat~2"}, {"Alt.idx", "Alt.idx~3"}, {"Alt.blb", "Alt.blb~4"},
                {"Alt~1.blb", "Alt.blb"}, {"Alt~1.idx", "Alt.idx"}};
            for (int i = 0; i < 3 + steps; i++)
                fs::rename(FDatabase.File(renames[i].first), FDatabase.File(renames[i].second));
            // Cutting the new data file short makes the new table incomplete, so opening must go
            // back to the old files, whatever names they have by then.
            if (!isNewComplete) fs::resize_file(FDatabase.File("Alt~1.dat"), 2000);
            EXPECT_EQ(Read("Alt"), isNewComplete ? "neu" : "alt");
            // Leftovers of this round could be taken for parts of the table in the next one.
            for (const std::string& file : Files())
                if (file.find('~') != std::string::npos) fs::remove(FDatabase.File(file));
            FDatabase.NewCursor("Alt").DeleteTable();
        }
    }
}

// Each of the files in turn can't be renamed, since it is open elsewhere or a folder has its name.
TEST_P(TableSwap, RefusedRenameLeavesTheOldTable) {
    Create("Alt", "alt");
    Create("Neu", "neu");
    const std::vector<std::string> before = Files();
    for (const char* name : {"Alt.dat", "Alt.idx", "Alt.blb", "Neu.dat", "Neu.idx", "Neu.blb"}) {
        SCOPED_TRACE(name);
        // The file is held open through the engine while the swap tries to rename it. It must be
        // closed again before Read() opens the tables.
        TKarteiEngineFile file(FDatabase.Engine.Files);
        file.FileName = FDatabase.File(name);
        file.OpenFile();
        EXPECT_EQ(EngineErrorOf([&] { Replace(GetParam()); }), KARTEI_OSEACCES);
        file.CloseFile();
        EXPECT_EQ(Files(), before);
        EXPECT_EQ(Read("Alt"), "alt");
        EXPECT_EQ(Read("Neu"), "neu");
    }
    // A folder with the name of a backup file is in the way only if a backup is wanted.
    for (const char* name : {"Alt.dbk", "Alt.ibk", "Alt.bbk"}) {
        if (!GetParam()) break;
        fs::create_directory(FDatabase.File(name));
        EXPECT_EQ(EngineErrorOf([&] { Replace(true); }), KARTEI_OSEACCES) << name;
        fs::remove(FDatabase.File(name));
        EXPECT_EQ(Files(), before);
        EXPECT_EQ(Read("Alt"), "alt");
    }
    // After all the refusals, the same swap must still succeed once nothing blocks it.
    Replace(GetParam());
    EXPECT_EQ(Read("Alt"), "neu");
}

TEST_P(TableSwap, NewTableComesFromAnotherFolder) {
    Create("Alt", "alt");
    TTempFolder folder;
    TKarteiDatabaseManager& other =
        FDatabase.Session().OpenDatabase("Temp", folder / "", false, false);
    Create("Neu", "neu");
    for (const char* name : {"Neu.dat", "Neu.idx", "Neu.blb"})
        fs::rename(FDatabase.File(name), folder / name);

    // Even a full disk must not change the old table.
    const std::vector<std::string> before = Files();
    {
        // The limit is one byte too small for the index file, so the new table can't be brought
        // over completely.
        const TDiskLimit limit(fs::file_size(folder / "Neu.idx") - 1);
        EXPECT_EQ(EngineErrorOf(
                      [&] { ReplaceTable(other, "Neu", FDatabase.Database(), "Alt", GetParam()); }),
                  KARTEI_WRITEERR);
    }
    EXPECT_EQ(Files(), before);
    EXPECT_EQ(Read("Alt"), "alt");

    ReplaceTable(other, "Neu", FDatabase.Database(), "Alt", GetParam());
    EXPECT_EQ(Read("Alt"), "neu");
    // The new table is moved and not copied, so its data file must be gone from the other folder.
    EXPECT_FALSE(fs::exists(folder / "Neu.dat"));
}

// Runs each test without and with a backup.
INSTANTIATE_TEST_SUITE_P(, TableSwap, testing::Bool());

} // namespace
} // namespace kartei
