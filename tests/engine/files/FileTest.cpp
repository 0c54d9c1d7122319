/*
 * Runs each test on a file in memory and on one on the disk through their common interface, with
 * the offset given in each call. SetUp leaves the file open for one user, and TearDown closes it
 * as often as it is still open, so tests may end with any number of users.
 */
#include "engine/files/File.h"

#include "support/engine/TempFolder.h"

#include <gtest/gtest.h>

#include <memory>

using namespace kartei;

namespace {

const std::int64_t Top = INT64_MAX;

// Files in memory must behave like files on the disk.
class FileTest : public testing::TestWithParam<bool> {
protected:
    void SetUp() override {
        if (GetParam())
            File = std::make_unique<TKarteiMemoryFile>("a.dat");
        else
            File = std::make_unique<TKarteiPhysicalFile>(Folder / "a.dat");
        ASSERT_EQ(File->CreateNew(), 0);
    }
    void TearDown() override {
        while (File->UseCount() > 0) File->Close();
    }

    TTempFolder Folder;
    std::unique_ptr<TKarteiFile> File;
};

INSTANTIATE_TEST_SUITE_P(, FileTest, testing::Bool(),
                         [](const auto& info) { return info.param ? "Memory" : "Disk"; });

} // namespace

TEST_P(FileTest, GapsAreZero) {
    // The file is empty so far, so everything before offset 70,000 becomes a gap. The 'x' in the
    // buffer shows that the zeros were really read.
    EXPECT_EQ(File->Write(70'000, "0123456789", 10), 10);
    EXPECT_EQ(File->Size(), 70'010);
    char buffer[50] = "x";
    EXPECT_EQ(File->Read(0, buffer, 50), 50);
    EXPECT_EQ(std::string(buffer, 50), std::string(50, '\0'));
    // Begins 10 bytes before the text and ends with the file, after 20 of the 50 bytes.
    EXPECT_EQ(File->Read(69'990, buffer, 50), 20);
    EXPECT_EQ(std::string(buffer + 10, 10), "0123456789");
    EXPECT_EQ(File->Read(70'010, buffer, 50), 0);

    // Bytes that were cut off must not reappear.
    EXPECT_TRUE(File->SetSize(70'005));
    EXPECT_TRUE(File->SetSize(70'010));
    EXPECT_EQ(File->Read(70'000, buffer, 50), 10);
    EXPECT_EQ(std::string(buffer, 10), std::string("01234\0\0\0\0\0", 10));
}

TEST_P(FileTest, RegionsExcludeEachOther) {
    EXPECT_TRUE(File->Lock(10, 10));
    EXPECT_TRUE(File->Lock(20, 10));
    EXPECT_FALSE(File->Lock(15, 10)); // overlaps both locked regions
    EXPECT_FALSE(File->Lock(10, 1));
    EXPECT_FALSE(File->Lock(19, 1));
    EXPECT_FALSE(File->Lock(5, 100));
    EXPECT_TRUE(File->Lock(9, 1));
    // A region is found by its first byte; 11 only lies inside it.
    EXPECT_FALSE(File->Unlock(11));
    EXPECT_TRUE(File->Unlock(10));
    EXPECT_FALSE(File->Unlock(10));
    EXPECT_TRUE(File->Lock(10, 10));

    EXPECT_TRUE(File->Lock(Top - 1, 1));
    // Top - 1 is the last byte that can be locked. A region also must not cover SysOpenByte, run
    // past Top or begin below 0.
    EXPECT_FALSE(File->Lock(Top, 1));
    EXPECT_FALSE(File->Lock(SysOpenByte - 1, 2));
    EXPECT_FALSE(File->Lock(Top - 5, 10));
    EXPECT_FALSE(File->Lock(-1, 1));
}

TEST_P(FileTest, LastCloseReleasesRegions) {
    EXPECT_EQ(File->Open(), 0);
    EXPECT_TRUE(File->Lock(10, 10));
    File->Close();
    // One user is left, so the region is still locked.
    EXPECT_FALSE(File->Lock(10, 10));
    File->Close();
    EXPECT_EQ(File->Open(), 0);
    EXPECT_TRUE(File->Lock(10, 10));
}
