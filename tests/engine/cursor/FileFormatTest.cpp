// Compares the format of the files with the example in docs/table-files.md.

#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

namespace kartei {
namespace {

// Writes the example files of table-files.md. There, a line such as "Kat.dat: 2128 bytes" stands
// above each file's bytes.
void WriteExample(const TestDatabase& db) {
    std::ifstream page(QV_SOURCE_DIR "/docs/table-files.md");
    std::string fileName, bytes;
    const auto write = [&] {
        if (!fileName.empty()) std::ofstream(db.File(fileName), std::ios::binary) << bytes;
    };
    for (std::string line; std::getline(page, line);) {
        if (!line.starts_with("    ")) continue;
        std::istringstream words(line);
        std::string first;
        words >> first;
        first.pop_back();
        if (first.starts_with("Kat.")) {
            write();
            std::size_t size = 0;
            words >> size;
            fileName = first;
            bytes.assign(size, '\0');
            continue;
        }
        std::size_t position = std::stoul(first, nullptr, 16);
        for (int byte; words >> std::hex >> byte;) bytes.at(position++) = static_cast<char>(byte);
    }
    write();
}

} // namespace

TEST(FileFormat, TheDocumentedExampleCanBeOpenedAsATable) {
    TestDatabase db;
    WriteExample(db);
    TKarteiCursor& cursor = db.Open("Kat");
    cursor.SetIndexName("ByKurz");
    TestRecord record(cursor);
    std::string classes;
    cursor.SetToBegin();
    while (cursor.GetNextRecord(record) == 0)
        classes += record.Text("Kurz") + ' ' + std::to_string(int(record.Number("Nr"))) + ' ';
    EXPECT_EQ(classes, "D21 2 H21 1 ");
}

} // namespace kartei
