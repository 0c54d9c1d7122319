/*
 * Exercises the index definitions of an index file: adding, refusing, deleting and reading them
 * back. Each test starts with a table that has an automatic primary index at position 0 and no
 * secondary index; secondary indexes then take the positions from 1 on.
 */
#include "TableFiles.h"

#include <gtest/gtest.h>

using namespace kartei;

namespace {

class IndexFile : public testing::Test {
protected:
    TableFiles Files;

    IndexFile() {
        Files.AddField("Nr", dtInteger);
        Files.AddField("Bild", dtBlob);
        Files.Create();
    }
    static TKarteiIndexDefinition Index(std::string_view name, int fieldNum = 1) {
        TKarteiIndexDefinition index;
        index.IndexName = name;
        // A flag byte, 4 bytes for the INTEGER and 4 for the record ID.
        index.KeySize = 9;
        index.KeyFieldCount = 1;
        index.KeyFields[0] = static_cast<std::uint16_t>(fieldNum);
        return index;
    }
    int ErrorOfAdding(const TKarteiIndexDefinition& index) {
        return EngineErrorOf([&] { Files.Index.AddSecondaryIndex(index); });
    }
};

} // namespace

TEST_F(IndexFile, RefusesIndexesThatCannotBe) {
    EXPECT_EQ(ErrorOfAdding(Index("NachNr")), 0);
    EXPECT_EQ(ErrorOfAdding(Index(" nachnr ")), KARTEI_INVALIDINDEXNAME);
    // A blank at the end and the case of letters don't make a new name, whereas a blank at the
    // start is refused as invalid.
    EXPECT_EQ(ErrorOfAdding(Index("nachnr ")), KARTEI_INDEXEXISTS);
    EXPECT_EQ(ErrorOfAdding(Index("")), KARTEI_INDEXNAMEREQUIRED);
    EXPECT_EQ(ErrorOfAdding(Index("1Nr")), KARTEI_INVALIDINDEXNAME);
    EXPECT_EQ(ErrorOfAdding(Index("NachBild", 2)), KARTEI_SEARCHCOLREQD);
    TKarteiIndexDefinition tooMany = Index("Alle");
    tooMany.KeyFieldCount = 129;
    EXPECT_EQ(ErrorOfAdding(tooMany), KARTEI_INDEXLIMIT);
    // The refused definitions took no position, so these 29 bring the total from 1 to the limit of
    // 30.
    for (int i = 2; i <= 30; i++) EXPECT_EQ(ErrorOfAdding(Index("I" + std::to_string(i))), 0);
    EXPECT_EQ(ErrorOfAdding(Index("I31")), KARTEI_INDEXLIMIT);
}

TEST_F(IndexFile, ADefinedPrimaryIndexReplacesTheAutomaticOne) {
    EXPECT_TRUE(Files.Index.AutoPrimaryIndex());
    // The given name is dropped, and the index becomes unique without being defined so.
    Files.Index.AddPrimaryIndex(Index("Name zählt nicht"));
    EXPECT_FALSE(Files.Index.AutoPrimaryIndex());
    EXPECT_TRUE(Files.Index.GetIndexDefinition(0).IndexName.Empty());
    EXPECT_TRUE(Files.Index.GetIndexDefinition(0).KeyUnique);
    EXPECT_EQ(EngineErrorOf([&] { Files.Index.AddPrimaryIndex(Index("")); }),
              KARTEI_PRIMARYKEYREDEFINE);
    Files.Index.DeleteIndex(0, true);
    EXPECT_TRUE(Files.Index.AutoPrimaryIndex());
}

TEST_F(IndexFile, ClosesTheGapOfADeletedIndex) {
    for (int i = 1; i <= 30; i++) {
        Files.Index.AddSecondaryIndex(Index("I" + std::to_string(i)));
        Files.Index.SetRootPageNumber(i, 100 + i);
    }
    // The indexes behind the deleted one move down together with their root pages: I4 arrives at
    // position 3 with page 104, and position 30 becomes empty. IndexCount leaves out the primary
    // index, hence 29.
    Files.Index.DeleteIndex(3, true);
    EXPECT_EQ(Files.Index.IndexCount(), 29);
    EXPECT_EQ(Files.Index.GetIndexDefinition(29).IndexName, "I30");
    EXPECT_EQ(Files.Index.GetRootPageNumber(3), 104);
    EXPECT_EQ(Files.Index.GetRootPageNumber(30), 0);
    EXPECT_TRUE(Files.Index.GetIndexDefinition(30).IndexName.Empty());
    EXPECT_FALSE(Files.Index.IndexExists("I3"));
    EXPECT_TRUE(Files.Index.IndexExists("i4"));
}

TEST_F(IndexFile, KeepsItsDefinitions) {
    Files.Index.AddSecondaryIndex(Index("NachNr"));
    Files.Flush();
    Files.Close();
    Files.Open();
    EXPECT_EQ(Files.Index.GetIndexDefinition(1).IndexName, "NachNr");
    EXPECT_EQ(Files.Index.GetNextFreePageNumber(), 1);
    Files.Index.SetRootPageNumber(1, 1); // invalid, since there is no page yet
    EXPECT_EQ(EngineErrorOf([&] { Files.Index.CheckHeader(); }), KARTEI_HEADERCORRUPT);
}
