// Damages each number in the headers of a table's three files in turn. Using the table must not
// increase the damage, and a repair must restore everything that is still in the files.

#include "engine/storage/TableFormats.h"
#include "support/engine/User.h"

#include <gmock/gmock.h>

namespace kartei {
namespace {

// A table's files are saved once while they are sound, and each test case overwrites one number of
// a header with several wrong values. For each value, the test appends records, reads the table,
// repairs it and reads it again. Appending and reading may fail, but only with an error that
// reports corruption, and a refused record must leave the files as they were. After the repair,
// the old records and the accepted new ones must all be there.
struct TNumber {
    const char* Name;
    const char* File;
    std::size_t Offset;
    std::size_t Size;
    // Stays true for the entries that leave it out. With false, the repair must refuse the table
    // and not touch its files.
    bool CanBeMended = true;
};

void PrintTo(const TNumber& number, std::ostream* out) {
    *out << number.Name;
}

// Yields the first four members of a TNumber. Offset and size come from the header's struct, so
// the table below follows a change of the format.
#define NUMBER(file, header, name) #name, file, offsetof(header, name), sizeof(header::name)

const TNumber Numbers[] = {
    {NUMBER("Teiln.dat", TKarteiDataHeader, NextFreeRecord)},
    {NUMBER("Teiln.dat", TKarteiDataHeader, NextEndingRecord)},
    {NUMBER("Teiln.dat", TKarteiDataHeader, LastRecordID)},
    {NUMBER("Teiln.dat", TKarteiDataHeader, LastAutoIncID)},
    {NUMBER("Teiln.dat", TKarteiDataHeader, RecordCount)},
    {NUMBER("Teiln.dat", TKarteiDataHeader, RecordLength)},
    {NUMBER("Teiln.dat", TKarteiDataHeader, FieldCount), false},
    {NUMBER("Teiln.dat", TKarteiDataHeader, BlobFieldCount)},
    {NUMBER("Teiln.dat", TKarteiDataHeader, BlobBlockSize)},
    {NUMBER("Teiln.dat", TKarteiDataHeader, LastBlobSignature)},
    {NUMBER("Teiln.dat", TKarteiDataHeader, IndexPageSize)},
    {NUMBER("Teiln.idx", TKarteiIndexHeader, NextFreePage)},
    {NUMBER("Teiln.idx", TKarteiIndexHeader, NextEndingPage)},
    {NUMBER("Teiln.idx", TKarteiIndexHeader, IndexCount)},
    {"PrimaryRootPage", "Teiln.idx", offsetof(TKarteiIndexHeader, RootPages), 4},
    {"SecondaryRootPage", "Teiln.idx", offsetof(TKarteiIndexHeader, RootPages) + 8, 4},
    {NUMBER("Teiln.blb", TKarteiBlobHeader, NextFreeBlock)},
    {NUMBER("Teiln.blb", TKarteiBlobHeader, NextEndingBlock)},
};

// The errors by which the engine may refuse a damaged table. Any other error fails the test.
const int Corruption[] = {KARTEI_HEADERCORRUPT, KARTEI_FILECORRUPT, KARTEI_INDEXCORRUPT,
                          KARTEI_MEMOCORRUPT};

class HeaderNumbers : public testing::TestWithParam<TNumber> {
protected:
    HeaderNumbers() {
        {
            TUser user(Folder / "");
            user.BlobBlockSize = 256; // different from the size that a repair would assume
            user.Create("Teiln", 8);
            Text = user.Read("Teiln");
        }
        // Has to come after the block above, which ends the user, so that the files are complete.
        SoundFiles = FilesOfFolder(Folder / "");
    }

    // The number is copied into 32 bits, so Size may be 4 at most, and smaller numbers need the
    // zero that sound starts with. A sound value of 8 gives 0, 1, BlockHeaderSize, 7, 0x1070F0 and
    // -2. The sound value itself is removed, as it would be no damage.
    std::vector<std::int32_t> WrongValues() const {
        std::int32_t sound = 0;
        std::memcpy(&sound, &SoundFiles.at(GetParam().File)[GetParam().Offset], GetParam().Size);
        std::vector<std::int32_t> values = {0, 1, BlockHeaderSize, sound - 1, 0x1070F0, -2};
        std::erase(values, sound);
        return values;
    }
    // Starts from the sound files each time, so the damage of one value never adds to that of the
    // next, and earlier repairs are overwritten.
    void Store(std::int32_t value) const {
        auto files = SoundFiles;
        std::memcpy(&files[GetParam().File][GetParam().Offset], &value, GetParam().Size);
        for (const auto& [name, bytes] : files)
            std::ofstream(Folder / name, std::ios::binary) << bytes;
    }
    // Returns the records that the table has accepted, in the format of Read.
    std::string Post(TUser& user) const {
        std::string posted;
        for (int nr = 20; nr < 25; nr++) {
            const auto before = FilesOfFolder(Folder / "");
            const int error = EngineErrorOf([&] { user.Put("Teiln", nr, "Zell", 300); });
            if (error == 0) {
                // Put has written a memo of 300 times the first letter of the name, and this is
                // how Read shows it.
                posted += std::to_string(nr) + "Zell" + std::string(300, 'Z') + " ";
                continue;
            }
            EXPECT_THAT(Corruption, testing::Contains(error));
            EXPECT_TRUE(FilesOfFolder(Folder / "") == before);
        }
        // An end such as 0x1070F0, which is 1077488, would make a file grow to more than a
        // megabyte if it were believed.
        for (const auto& [name, bytes] : SoundFiles)
            EXPECT_LT(std::filesystem::file_size(Folder / name), bytes.size() + 20000) << name;
        return posted;
    }

    TTempFolder Folder;
    std::string Text;
    std::map<std::string, std::string> SoundFiles;
};

TEST_P(HeaderNumbers, WrongNumberLosesNoRecords) {
    for (const std::int32_t value : WrongValues()) {
        SCOPED_TRACE(value);
        Store(value);
        TUser user(Folder / "");
        const std::string text = Text + Post(user);
        // Reading may report the corruption, but if it succeeds, it must not leave out or change a
        // record silently.
        const int readError = EngineErrorOf([&] { EXPECT_TRUE(user.Read("Teiln") == text); });
        if (readError) EXPECT_THAT(Corruption, testing::Contains(readError));

        const auto before = FilesOfFolder(Folder / "");
        const int error =
            EngineErrorOf([&] { RepairTable(user.Closed("Teiln"), false, false, false, false); });
        if (!GetParam().CanBeMended) {
            EXPECT_EQ(error, KARTEI_HEADERCORRUPT);
            EXPECT_TRUE(FilesOfFolder(Folder / "") == before);
            continue;
        }
        EXPECT_EQ(error, 0);
        // An engine error while reading becomes a number that is compared with 0, so it fails this
        // check and the other values are still tried.
        EXPECT_EQ(EngineErrorOf([&] {
                      EXPECT_TRUE(user.Read("Teiln") == text);
                      EXPECT_TRUE(user.IsSound("Teiln"));
                  }),
                  0);
    }
}

INSTANTIATE_TEST_SUITE_P(, HeaderNumbers, testing::ValuesIn(Numbers),
                         [](const auto& info) { return info.param.Name; });

// The first user already knows the table when a second one appends a record and the end of the
// memo file is damaged. The next Put must notice the wrong end, whether it is too small or far too
// large, before it writes anything.
TEST(HeaderOfAnotherPC, IsCheckedBeforeTheFileGrows) {
    for (const std::int32_t end : {3, 1 << 20}) {
        SCOPED_TRACE(end);
        const TTempFolder folder;
        TUser user(folder / "");
        user.Create("Teiln", 8);
        TUser(folder / "").Put("Teiln", 9, "Zell", 10);
        // A std::fstream opens for reading and writing by default and so keeps the other bytes.
        // The temporary object closes the file at the end of the statement, before the files are
        // read below.
        std::fstream(folder / "Teiln.blb")
            .seekp(offsetof(TKarteiBlobHeader, NextEndingBlock))
            .write(reinterpret_cast<const char*>(&end), sizeof end);
        const auto before = FilesOfFolder(folder / "");
        EXPECT_EQ(EngineErrorOf([&] { user.Put("Teiln", 10, "Zell", 10); }), KARTEI_MEMOCORRUPT);
        EXPECT_TRUE(FilesOfFolder(folder / "") == before);
    }
}

} // namespace
} // namespace kartei
