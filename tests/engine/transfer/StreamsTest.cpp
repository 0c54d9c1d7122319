/*
 * Checks that records saved to a byte stream come back, also in a table with other field types,
 * and that a cut or damaged stream is refused. Several tests save the same small table, change or
 * cut the bytes, and load them into a second table. An error gives the number of the record, 0
 * before the first one, and the position reached in the stream, counted from 1.
 */
#include "engine/transfer/Streams.h"
#include "Transfer.h"
#include "engine/cursor/FieldExpressions.h"

namespace kartei {
namespace {

class Streams : public Transfer {
protected:
    // Returns a stream with two records. The first one has the memo "Posten 31".
    TKarteiBytes SavedRunners() {
        TKarteiCursor& cursor = Make("Quelle", Runners(8, dtInteger));
        TestRecord record(cursor);
        // The BLOB is opened for the record buffer, so it is filled before the record is appended.
        cursor.OpenBlob(1, record.Set("Nr", 7).Set("Name", "Altdorf"), bmReadWrite);
        cursor.PutBlob(1, record, 0, "Posten 31", 9);
        cursor.AppendRecord(record);
        Import(cursor, ",8,Berg");
        return SaveToStream(cursor);
    }
    static TestTable Runners(int nameLength, int numberType) {
        return TestTable()
            .Field("Notiz", dtBlob, 0, subMemo)
            .Field("Nr", numberType, numberType == dtString ? 5 : 0)
            .Field("Name", dtString, nameLength);
    }
    static constexpr std::size_t FieldCountAt = 24;
};

TEST_F(Streams, EveryTypeComesBack) {
    TKarteiCursor& source = Make("Quelle", AllTypes());
    Import(source, AllValues);
    TKarteiCursor& copy = Make("Kopie", AllTypes());
    LoadFromStream(copy, SaveToStream(source));
    EXPECT_EQ(Export(copy), AllValues);
}

TEST_F(Streams, AreConvertedToOtherFieldTypesButRefusedIfTruncated) {
    const TKarteiBytes stream = SavedRunners();
    const std::tuple<int, int, const char*> targets[] = {
        {30, dtLargeInt, ",7,\"Altdorf\"\r\n,8,\"Berg\"\r\n"},
        {3, dtString, ",\"7\",\"Alt\"\r\n,\"8\",\"Ber\"\r\n"}};
    for (const auto& [length, type, expected] : targets) {
        TKarteiCursor& cursor = Make("Ziel" + std::to_string(length), Runners(length, type));
        LoadFromStream(cursor, stream);
        EXPECT_EQ(Export(cursor), expected);
        TestRecord record(cursor);
        cursor.SetToBegin();
        cursor.GetNextRecord(record);
        // The exported text leaves the column of the memo empty, so its content is read
        // separately.
        const TKarteiBytes memo = ReadBlobContent(cursor, cursor.GetFieldDefinition(1), record);
        EXPECT_EQ(std::string(memo.begin(), memo.end()), "Posten 31");

        int accepted = 0; // an empty stream, one with the fields only, and one with one record
        for (std::size_t size = 0; size < stream.size(); size++) {
            const TKarteiBytes cut(stream.begin(), stream.begin() + static_cast<int>(size));
            const int error = EngineErrorOf([&] { LoadFromStream(cursor, cut); });
            EXPECT_THAT(error, testing::AnyOf(0, KARTEI_LOADSTREAMERROR));
            accepted += error == 0;
        }
        EXPECT_EQ(accepted, 3);
        // The first record stays if the second one is incomplete.
        EXPECT_EQ(cursor.RecordCount(), 2 + 16);
    }
}

TEST_F(Streams, DamageIsReportedAndNeverReadPast) {
    const TKarteiBytes stream = SavedRunners();
    TKarteiCursor& cursor = Make("Ziel", Runners(8, dtFloat));
    const auto load = [&](std::size_t at, std::uint8_t value) {
        TKarteiBytes damaged = stream;
        damaged[at] = value;
        return PlaceOfError([&] { LoadFromStream(cursor, damaged); });
    };
    EXPECT_EQ(load(0, stream[0] + 1), "0:17 Invalid signature in stream data");
    // The count has two bytes with the low one first, so a 4 here turns 3 fields into 3 + 4 * 256
    // = 1027.
    EXPECT_EQ(load(FieldCountAt + 1, 4), "0:27 Invalid field count in stream data");
    EXPECT_EQ(load(FieldCountAt, 0), "0:27 Invalid field count in stream data");
    // The size of the memo ends with this byte. Its nine characters take 57 to 65, so 66, which is
    // damaged below, is the null flag of the next field.
    EXPECT_EQ(load(56, 0x80), "1:58 Invalid BLOB field size in stream data");
    // The results do not matter here: the damage may go unnoticed or give an engine error, but
    // another exception fails the test.
    for (std::size_t at = 16; at < stream.size(); at++)
        for (const std::uint8_t value : {0, 3, 8, 11, 255}) load(at, value);
    // After more failures than a cursor has BLOB handles, none may still be open.
    for (int i = 0; i < 300; i++) ASSERT_THAT(load(66, 2), testing::HasSubstr("NULL byte"));
}

TEST_F(Streams, RecordThatTheTableRefusesIsNamed) {
    TKarteiCursor& cursor = Make("Ziel", Runners(8, dtInteger).Primary({"Nr"}));
    Import(cursor, ",8");
    // The table already has the 8, so the second record of the stream is refused after the 7 was
    // added.
    EXPECT_EQ(PlaceOfError([&] { LoadFromStream(cursor, SavedRunners()); }), "2:0 ");
}

TEST_F(Streams, TheOldFormatWithoutHashesIsStillRead) {
    TKarteiCursor& cursor = Make("Ziel", TestTable().Field("Nr", dtInteger));
    TKarteiBytes stream = SaveToStream(cursor);
    // Keeps the first 24 bytes; the field count and the rest follow in the old layout. The stored
    // type is dtSmallInt, so 42 is also converted to the integer field.
    stream.resize(FieldCountAt);
    StoreValue<std::int64_t>(&stream[16], 40100);
    const std::uint8_t rest[] = {1, 0, dtSmallInt, 2, 0, 2, 'N', 'r', // the field
                                 5, 0, 0,          0, 9, 0, 0,   0,   rsActive, 1, 42, 0};
    stream.insert(stream.end(), std::begin(rest), std::end(rest));
    LoadFromStream(cursor, stream, smPopulate);
    TestRecord record(cursor);
    cursor.ReadRecordInto(1, record);
    EXPECT_EQ(record.Number("Nr"), 42);
    EXPECT_EQ(int(cursor.RecordHeader(record).ID), 9);
    // The old stream has no hash, so loading has to calculate it.
    EXPECT_TRUE(TMD5Digest(cursor.RecordHeader(record).Hash) == cursor.CalcRecordHash(record));
}

} // namespace
} // namespace kartei
