/*
 * Tests the functions that split, complete and compare file names, with names that need not exist
 * and with both kinds of slashes.
 */
#include "engine/files/PathNames.h"

#include <gtest/gtest.h>

using namespace kartei;

TEST(PathNames, Extensions) {
    // The dot belongs to the folder, so the file has no extension to remove.
    EXPECT_EQ(RemoveFileExtension("C:/wk.2024/Teiln"), "C:/wk.2024/Teiln");
    EXPECT_EQ(RemoveFileExtension("C:\\wk.2024\\Teiln.DAT"), "C:\\wk.2024\\Teiln");
    EXPECT_EQ(RemoveFileExtension("Teiln.DAT", ".dat"), "Teiln");
    EXPECT_EQ(RemoveFileExtension("Teiln.idx", ".dat"), "Teiln.idx");
    EXPECT_EQ(ExtractFileBaseName("C:\\wk\\Teiln.alt.dat", ".dat"), "Teiln.alt");

    EXPECT_EQ(ReplaceFileExtension(" Teiln.Dat ", ".dat", ".idx"), "Teiln.idx");
    // Only the given extension is replaced. Any other one counts as part of the name, and the new
    // one is appended.
    EXPECT_EQ(ReplaceFileExtension("Teiln.v2", ".dat", ".idx"), "Teiln.v2.idx");
    EXPECT_EQ(ReplaceFileExtension("Teiln", ".dat", ".idx"), "Teiln.idx");
}

TEST(PathNames, BothSlashes) {
    EXPECT_EQ(AddTrailingSlash(" wk "), "wk/");
    EXPECT_EQ(AddTrailingSlash("wk\\"), "wk\\");
    // An empty name stays empty, since a slash alone would mean the root folder.
    EXPECT_EQ(AddTrailingSlash(" "), "");
    EXPECT_EQ(ExtractFilePath("a\\b/c.dat"), "a\\b/");
    EXPECT_EQ(ExtractFilePath("c.dat"), "");
    EXPECT_TRUE(IsPathName("a\\b"));
    EXPECT_TRUE(IsPathName("D:"));
    EXPECT_FALSE(IsPathName("Wettkampf"));
    for (const char* name : {"Memory", "\\MEMORY\\", "//memory/"}) {
        EXPECT_TRUE(IsMemoryDatabase(name)) << name;
    }
    // Slashes around the word are ignored, but a folder of that name isn't the memory database.
    EXPECT_FALSE(IsMemoryDatabase("C:/Memory"));
}

TEST(PathNames, KeyIgnoresLetterCaseAndSlashes) {
    EXPECT_EQ(FileNameKey(" C:\\WK\\Läufer.DAT"), FileNameKey("c:/wk/LÄUFER.dat"));
    EXPECT_NE(FileNameKey("Läufer"), FileNameKey("Laufer"));
}
