// Writes that fail halfway, because files can't grow. Afterwards, the table must be as before.

#include "engine/maintenance/IndexCheck.h"
#include "support/engine/CursorTable.h"
#include "support/engine/DiskLimit.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <random>

namespace kartei {
namespace {

// Exclusive opens the table for one user alone, and Transaction puts each round into a
// transaction. Shared does neither.
enum TUse { Shared, Exclusive, Transaction };

class FullDisk : public testing::TestWithParam<TUse> {
protected:
    void SetUp() override {
        FDatabase.Create("T", TestTable(1031, 1024)
                                  .Field("Nr", dtInteger)
                                  .Field("Name", dtString, 100)
                                  .Field("Notiz", dtBlob, 0, subMemo)
                                  .Index("Nr", {"Nr"}, {.Unique = true})
                                  .Index("Name", {"Name"})
                                  .Index("NameNr", {"Name", "Nr"}));
        FCursor = &FDatabase.Open("T", 0, GetParam() == Exclusive);
    }
    // The length is at most longest - 1, so a name from RandomText(99) fits into its field of 100
    // characters.
    std::string RandomText(int longest) {
        return std::string(FRandom() % longest, static_cast<char>('a' + FRandom() % 26));
    }
    std::uintmax_t LargestFile() {
        std::uintmax_t size = 0;
        for (const char* extension : {".dat", ".idx", ".blb"})
            size = std::max(size, std::filesystem::file_size(FDatabase.File("T") + extension));
        return size;
    }

    // Adds, changes or deletes a record. Returns false if the table refuses it.
    bool WriteSomething() {
        TestRecord record(*FCursor);
        const unsigned what = FRandom() % 10;
        // 0 to 6 add a record, 7 and 8 change one, and 9 deletes one. An empty table always gets a
        // new record.
        const bool isNew = FMemos.empty() || what < 7;
        // A number is used up even if adding its record fails, so no Nr is ever given out twice.
        const int nr =
            isNew ? ++FLastNr : std::next(FMemos.begin(), FRandom() % FMemos.size())->first;
        const std::string memo = RandomText(2000);
        record.Set("Nr", nr);
        // Compares Nr and therefore needs the index "Nr" to be active. The test selects it at the
        // start, and CheckTable does so after each round.
        if (!isNew && !FCursor->Find(false, record, 1, false, 0, record)) return false;
        const int error = EngineErrorOf([&] {
            if (what == 9 && !isNew) {
                FCursor->DeleteRecord(record);
                FMemos.erase(nr);
                return;
            }
            if (!isNew) FCursor->GetCurrentRecord(record, true);
            record.Set("Name", RandomText(99));
            FCursor->OpenBlob(3, record, bmReadWrite);
            // Without this, a memo shorter than the old one would keep the old one's end.
            FCursor->TruncateBlob(3, record, 0);
            FCursor->PutBlob(3, record, 0, memo.data(), static_cast<int>(memo.size()));
            isNew ? FCursor->AppendRecord(record) : FCursor->ModifyRecord(record);
            // Reached only if the table has accepted the write. An engine error leaves the lambda
            // earlier, and FMemos keeps the old content.
            FMemos[nr] = memo;
        });
        // Done after a failure too, so that neither blob handles nor a begun change reach into the
        // next write.
        FCursor->ReleaseBlobHandles(record, fnCursor);
        FCursor->CancelRecord();
        return error == 0;
    }

    void CheckTable(TKarteiCursor& cursor) {
        cursor.Refresh();
        cursor.SetIndexName("Nr");
        cursor.SetToBegin();
        TestRecord record(cursor);
        // The map is sorted by Nr like the active index, so both can be walked in step.
        for (const auto& [nr, memo] : FMemos) {
            ASSERT_EQ(cursor.GetNextRecord(record), 0);
            ASSERT_EQ(record.Number("Nr"), nr);
            // OpenBlob returns the length of the memo, which gives the string its size before
            // GetBlob fills it.
            std::string text(cursor.OpenBlob(3, record, bmRead), 0);
            cursor.GetBlob(3, record, 0, text.data(), static_cast<int>(text.size()));
            cursor.FreeBlob(3, record);
            ASSERT_EQ(text, memo) << nr;
        }
        ASSERT_EQ(cursor.GetNextRecord(record), KARTEI_EOF);
        ASSERT_EQ(cursor.TotalRecordCount(), static_cast<int>(FMemos.size()));
        for (int pos = 0; pos <= cursor.IndexCount(); pos++)
            ASSERT_TRUE(VerifyIndex(cursor, pos, cursor.TotalRecordCount())) << pos;
    }

    TestDatabase FDatabase;
    TKarteiCursor* FCursor = nullptr;
    std::mt19937 FRandom{1};
    int FLastNr = 0;                   // the expected content of the table, by Nr
    std::map<int, std::string> FMemos; // what the table must hold, by Nr
};

TEST_P(FullDisk, FailedWriteLeavesNothingBehind) {
    FCursor->SetIndexName("Nr");
    for (int round = 0; round < 60; round++) {
        if (GetParam() == Transaction) FDatabase.Database().StartTransaction();
        std::map<int, std::string> before = FMemos;
        int failures = 0;
        {
            // Lets no file grow more than 3999 bytes beyond the largest one. Memos of up to 1999
            // bytes soon reach that. The limit's life ends with the block, before the table is
            // checked.
            const TDiskLimit limit(LargestFile() + FRandom() % 4000);
            for (unsigned i = FRandom() % 60; i > 0 && failures < 3; i--)
                failures += !WriteSomething();
            // If the commit fails, the whole round is undone, so the expected content goes back to
            // the copy made at its start.
            if (GetParam() == Transaction &&
                EngineErrorOf([&] { FDatabase.Database().CommitTransaction(false); })) {
                FDatabase.Database().RollbackTransaction();
                FMemos = std::move(before);
            }
            // Closing may fail under the limit, and the error is ignored here. The table is closed
            // again once the limit is gone.
            if (GetParam() == Exclusive) EngineErrorOf([&] { FCursor->CloseCursor(); });
        }
        if (GetParam() == Exclusive) { // if closing fails, no data are lost
            FCursor->CloseCursor();
            FCursor->Exclusive = true;
            FCursor->OpenCursor();
        }
        CheckTable(*FCursor);
        // A failed ASSERT in CheckTable only leaves CheckTable, so the test has to ask for it in
        // order to stop.
        if (HasFatalFailure()) FAIL() << "round " << round;
    }
    FCursor->CloseCursor();
    CheckTable(FDatabase.Open("T", 1));
}

std::string NameOf(const testing::TestParamInfo<TUse>& info) {
    // The parameter is used as the position in this list, so the names must keep the order of
    // TUse.
    const char* const names[] = {"Shared", "Exclusive", "Transaction"};
    return names[info.param];
}
INSTANTIATE_TEST_SUITE_P(, FullDisk, testing::Values(Shared, Exclusive, Transaction), NameOf);

} // namespace
} // namespace kartei
