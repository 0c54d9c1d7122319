/*
 * Checks that engine files survive being copied into another file and back, with and without
 * compression. CopyTo, CopyFrom and SkipFrom work at the current position of an open store file,
 * so that several copies can follow each other there, while CopyToFile and CopyFromFile take a
 * file name. Further tests look at the stored bytes, damage them to see which error comes, and
 * follow the progress reports.
 */
#include "engine/files/EngineFile.h"
#include "engine/support/errors/EngineError.h"
#include "support/engine/EngineErrorOf.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <random>

using namespace kartei;

namespace {

// Stands before the pieces of a compressed copy; the level is its last byte, at index 16.
const int MarkerSize = 17; // includes the compression level

// All files are in memory, since copies don't depend on where the files are.
struct TFiles {
    TKarteiFileRegistry Registry;

    // The new file stays open, with its position after the content. CopyTo must still copy it from
    // the beginning.
    std::unique_ptr<TKarteiEngineFile> Create(const std::string& name,
                                              const std::string& content = "") {
        auto file = std::make_unique<TKarteiEngineFile>(Registry);
        file->FileName = name;
        file->InMemory = true;
        file->CreateFile();
        file->Write(content.data(), static_cast<int>(content.size()));
        return file;
    }
};

std::string Content(TKarteiEngineFile& file) {
    std::string content(file.GetSize(), ' ');
    file.Seek(0);
    file.Read(content.data(), static_cast<int>(content.size()));
    return content;
}

// The count is also the seed, so equal sizes give equal bytes in each run. With only 20 different
// values, the bytes can be compressed.
std::string Bytes(int count) {
    std::minstd_rand random(count);
    std::string bytes(count, ' ');
    std::generate(bytes.begin(), bytes.end(), [&] { return static_cast<char>(random() % 20); });
    return bytes;
}

void Cut(TKarteiEngineFile& file, std::int64_t size) {
    file.Seek(size);
    file.Truncate();
}

class FileCopies : public testing::TestWithParam<std::tuple<int, int>> {
protected:
    // Original is made from Size, so Size must be declared before it.
    const int Size = std::get<0>(GetParam());
    const int Level = std::get<1>(GetParam());
    const std::string Original = Bytes(Size);
    TFiles Files;
};

// 65536 bytes still fit into one compressed piece, and 65537 need a second one. Level 0 stores the
// bytes uncompressed.
INSTANTIATE_TEST_SUITE_P(, FileCopies,
                         testing::Combine(testing::Values(0, 1, 65536, 65537, 200'000),
                                          testing::Values(0, 6)));

} // namespace

TEST_P(FileCopies, WholeFileThereAndBack) {
    Files.Create("a", Original)->CopyToFile("copy", Level);
    // For the smallest sizes the old text is longer than the original, so copying must also remove
    // the rest of it.
    const auto back = Files.Create("back", "more than was there before");
    back->CopyFromFile("copy");
    EXPECT_EQ(Content(*back), Original);
}

TEST_P(FileCopies, SecondOfTwoCopiesInAFileCanBeRead) {
    const auto store = Files.Create("store", "header");
    const std::string second = Bytes(1000);
    Files.Create("a", Original)->CopyTo(*store, Level);
    Files.Create("b", second)->CopyTo(*store, Level);
    store->WriteString("end");

    const auto back = Files.Create("back", "old");
    // The first copy begins after the 6 bytes of "header".
    store->Seek(6);
    // Takes the size of the original, not the space its copy needs, and must stop exactly where
    // the second copy begins.
    TKarteiEngineFile::SkipFrom(*store, Size);
    back->CopyFrom(*store, 1000);
    EXPECT_EQ(Content(*back), second);
    // Comes out right only if CopyFrom read not a byte beyond the second copy.
    EXPECT_EQ(store->ReadString(), "end");
    store->Seek(6);
    back->CopyFrom(*store, Size);
    EXPECT_EQ(Content(*back), Original);
}

TEST_P(FileCopies, CopyShortenedByAByteIsRefused) {
    const auto store = Files.Create("store");
    Files.Create("a", Original)->CopyTo(*store, Level);
    // An empty file copied without compression takes no bytes, so there is nothing to shorten.
    if (store->GetSize() == 0) return;
    Cut(*store, store->GetSize() - 1);

    const auto back = Files.Create("back");
    store->Seek(0);
    EXPECT_EQ(EngineErrorOf([&] { back->CopyFrom(*store, Size); }), KARTEI_READERR);
    store->Seek(0);
    EXPECT_EQ(EngineErrorOf([&] { TKarteiEngineFile::SkipFrom(*store, Size); }), KARTEI_READERR);
    // The creator holds the store alone, so it has to close before the copy can be read by name.
    store->CloseFile();
    // Without compression, a shorter copy is a valid copy of a shorter file.
    if (Level > 0) {
        EXPECT_EQ(EngineErrorOf([&] { back->CopyFromFile("store"); }), KARTEI_READERR);
    }
}

TEST(FileCopiesFormat, EachCompressedPieceBeginsWithItsLength) {
    TFiles files;
    const auto store = files.Create("store");
    files.Create("a", Bytes(65537))->CopyTo(*store, 6);
    const std::string copy = Content(*store);
    EXPECT_EQ(copy[16], 6);
    std::int32_t first = 0, second = 0;
    copy.copy(reinterpret_cast<char*>(&first), 4, MarkerSize);
    // The second length follows the first piece, at 17 + 4 + first. The sum below then leaves no
    // room for further bytes.
    copy.copy(reinterpret_cast<char*>(&second), 4, MarkerSize + 4 + first);
    EXPECT_EQ(copy.size(), static_cast<std::size_t>(MarkerSize + 4 + first + 4 + second));
}

TEST(FileCopiesFormat, DamagedPiecesAreRefused) {
    TFiles files;
    const auto store = files.Create("store");
    files.Create("a", Bytes(1000))->CopyTo(*store, 6);
    const auto back = files.Create("back");
    const auto readWith = [&](std::int32_t length) {
        store->Seek(MarkerSize);
        store->Write(&length, sizeof length);
        store->Seek(0);
        return EngineErrorOf([&] { back->CopyFrom(*store, 1000); });
    };
    std::int32_t length = 0;
    store->Seek(MarkerSize);
    store->Read(&length, sizeof length);
    // The true length must work first, otherwise the refusals below could have another cause.
    EXPECT_EQ(readWith(length), 0);
    for (const std::int32_t wrong : {0, -1, 131073}) EXPECT_EQ(readWith(wrong), KARTEI_READERR);
    // A length that is merely one too small gets past the check of its range and fails only when
    // the piece is decompressed.
    EXPECT_EQ(readWith(length - 1), KARTEI_UNCOMPRESS);
}

TEST(FileCopiesProgress, InSteps) {
    TFiles files;
    std::vector<int> reported;
    const auto report = [&](const std::string& name, int percent) {
        EXPECT_EQ(name, "a");
        reported.push_back(percent);
    };
    const auto store = files.Create("store");
    files.Create("a", Bytes(10 * 65536))->CopyTo(*store, 0, report, 25);
    // Each piece is 10 percent here. After 0, the values 10 and 20 are less than 25 further, so 30
    // is next, then 60 and 90. The end is reported even though it is only 10 further.
    EXPECT_THAT(reported, testing::ElementsAre(0, 30, 60, 90, 100));
    reported.clear();
    files.Create("a")->CopyTo(*store, 6, report, 1);
    EXPECT_THAT(reported, testing::ElementsAre(0, 100));
}
