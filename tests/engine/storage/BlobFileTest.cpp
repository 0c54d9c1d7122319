/*
 * Checks that a block of a blob file rejects reads, writes and lengths beyond its bounds, and that
 * a blob buffer gets its content back after compression.
 */
#include "TableFiles.h"
#include "engine/storage/BlobBuffer.h"

#include <gmock/gmock.h>

using namespace kartei;

TEST(BlobFile, ABlockRefusesDataBeyondItsSize) {
    TableFiles table;
    table.AddField("Bild", dtBlob);
    table.Create(false, 1024, 64);
    // 46 of the block's 64 bytes can hold data.
    const int room = 64 - 18;
    const std::string text(100, 'x');
    std::string found(100, ' ');
    const TKarteiHeld<TKarteiBlock> block(table.Blob.GetBlock(nullptr, 1));
    EXPECT_EQ(block->PutBlockData(0, room, text.data()), room);
    EXPECT_EQ(EngineErrorOf([&] { block->PutBlockData(0, room + 1, text.data()); }),
              KARTEI_INVALIDBLOBLEN);
    // The length would fit, but from offset 1 it ends one byte too late.
    EXPECT_EQ(EngineErrorOf([&] { block->PutBlockData(1, room, text.data()); }),
              KARTEI_INVALIDBLOBLEN);
    EXPECT_EQ(EngineErrorOf([&] { block->GetBlockData(0, room + 1, found.data()); }),
              KARTEI_INVALIDBLOBLEN);
    block->TruncateBlockData(10);
    // A longer read returns just the 10 bytes that are left, and truncating can't extend them
    // again.
    EXPECT_EQ(block->GetBlockData(0, room, found.data()), 10);
    EXPECT_EQ(EngineErrorOf([&] { block->TruncateBlockData(room); }), KARTEI_INVALIDBLOBLEN);

    // The blob now claims 47 bytes, more than its single block can hold.
    block->SetTotalLength(room + 1);
    EXPECT_EQ(EngineErrorOf([&] { table.Blob.StoredLength(*block); }), KARTEI_MEMOCORRUPT);
}

TEST(BlobFile, ContentsAreCompressedWhereTheFieldSaysSo) {
    TableFiles table;
    for (const int level : {0, 6}) {
        TKarteiFieldDefinition field;
        field.Compression = static_cast<std::uint8_t>(level);
        TKarteiBlobBuffer blob(field);
        const TKarteiBytes content(1000, 'x');
        blob.Buffer = content;
        blob.CompressBuffer(table.Engine);
        // Level 0 must leave the size at 1000, level 6 must reduce it.
        EXPECT_EQ(blob.Size() < 1000, level > 0);
        blob.DecompressBuffer(table.Engine);
        EXPECT_EQ(blob.Buffer, content);
    }
}
