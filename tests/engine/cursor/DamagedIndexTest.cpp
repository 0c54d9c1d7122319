/*
 * Builds a table with a number index and a compressed text index and keeps the bytes of both files
 * in memory. Each round damages a copy of the index, writes both files back, then reads, appends
 * and deletes through the same cursor. The cursor must be closed while the files are replaced. An
 * EKarteiEngineError is an accepted end of a round, but reading past the limits fails the test.
 */
#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

#include <fstream>
#include <random>
#include <sstream>

namespace kartei {
namespace {

// A failing disk or a lost connection can leave any bytes in an index. Using such a table may end
// in an engine error, but it must end.
TEST(DamagedIndex, CannotCauseAnEndlessLoopOrACrash) {
    TestDatabase database;
    database.Create("T", TestTable(0, 1024)
                             .Field("Nr", dtInteger)
                             .Field("Name", dtString, 40)
                             .Index("Nr", {"Nr"}, {.Unique = true})
                             .Index("Name", {"Name"}, {.Compression = icFull}));
    TKarteiCursor& cursor = database.Open("T");
    for (int nr = 1; nr <= 300; nr++) {
        // 301 is 7 * 43, so only 43 different names arise: 1 and 44 both give "Name 7". The index
        // on Name thus holds many equal keys.
        const std::string name = "Name " + std::to_string(nr * 7 % 301);
        cursor.AppendRecord(TestRecord(cursor).Set("Nr", nr).Set("Name", name));
    }
    cursor.CloseCursor();
    const auto load = [&](const char* name) {
        std::ostringstream bytes;
        bytes << std::ifstream(database.File(name), std::ios::binary).rdbuf();
        return bytes.str();
    };
    const std::string data = load("T.dat"), index = load("T.idx");

    // The fixed seed gives the same sequence of random numbers in each run, so that a failing
    // round can be repeated.
    std::mt19937 random(11);
    int errors = 0;
    for (int round = 0; round < 400; round++) {
        std::string damaged = index;
        for (auto i = random() % 3 + 1; i > 0; i--) {
            // Half of the damage is in the headers of pages, where it has the worst effects.
            const std::size_t page = random() % ((index.size() - IndexHeaderSize) / 1024);
            const std::size_t offset = random() % (random() % 2 ? PageHeaderSize : 1024);
            damaged[IndexHeaderSize + page * 1024 + offset] = static_cast<char>(random());
        }
        // The data file is restored too, because the round before may have changed it. Both
        // temporary streams are closed at the end of their statements, before OpenCursor reads the
        // files.
        std::ofstream(database.File("T.dat"), std::ios::binary) << data;
        std::ofstream(database.File("T.idx"), std::ios::binary) << damaged;
        try {
            cursor.OpenCursor();
            TestRecord record(cursor);
            for (const int indexPos : {1, 2, 0}) {
                cursor.SetIndexPos(indexPos);
                cursor.SetToBegin();
                // The count runs on into the backward loop, so 1500 limits both directions
                // together. The table has 300 records, which leaves room for entries that damage
                // makes appear twice.
                int count = 0;
                while (cursor.GetNextRecord(record) == 0) ASSERT_LE(++count, 1000);
                cursor.SetToRecordNumber(200);
                while (cursor.GetPriorRecord(record) == 0) ASSERT_LE(++count, 1500);
            }
            for (int nr = 400; nr < 420; nr++)
                cursor.AppendRecord(TestRecord(cursor).Set("Nr", nr).Set("Name", "neu"));
            for (int i = 0; i < 40; i++) cursor.DeleteRecord(cursor.CurrentRecordBuffer());
        } catch (const EKarteiEngineError& e) {
            errors++;
        }
        cursor.CloseCursor();
    }
    // If few rounds failed, the damage would hardly reach the code that reads the index, and the
    // test would prove little.
    EXPECT_GT(errors, 50);
}

} // namespace
} // namespace kartei
