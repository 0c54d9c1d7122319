// Writes a table "Alt" in the format of versions 1.00 to 3.00, byte by byte.
//
// Its fields are Nr (a counter), RecordID (a text), Geld (BCD), Zeit (timestamp), Notiz and Bild
// (BLOBs). The primary index sorts by Nr, and the index "Name" by the text in descending order. The
// second of the four records is deleted. Record n has the text "Name n", the amount n times 1.25,
// and the BLOBs of Memo(n) and Picture(n).
#pragma once

#include "engine/support/Decimals.h"
#include "support/engine/CursorTable.h"

namespace kartei {

// Builds the three files as strings in memory, so that a test can change bytes before Save or
// compare them later. The layout depends on the version, which the upgrade tests run from 0 to 5:
// below 3 the definitions of fields and indexes are shorter, below 4 a record holds no BLOB
// signatures, and below 5 default texts are local and amounts are integers.
class TOldTable {
public:
    static constexpr int Records = 4;
    // A block has a head of 18 bytes and up to 482 bytes of content. The memos have more than 1000
    // characters and take three blocks; the pictures of the four records fit into one.
    static constexpr int BlockSize = 500;
    static std::string Memo(int n) { return "Wort" + std::to_string(n) + " Posten " + Picture(9); }
    static std::string Picture(int n) {
        std::string text;
        for (int i = 0; i < 60 * n; i++) text += std::to_string(i % 97);
        return text;
    }

    std::string Data, Index, Blobs;

    explicit TOldTable(int version) : FVersion(version) {
        // The order matters: the fields fix the offsets and the record length, which the records
        // need. The head is filled in afterwards, because it holds the last signature and the
        // reference behind the last block.
        WriteFields();
        for (int n = 1; n <= Records; n++) WriteRecord(n);
        Put<std::int32_t>(Data, 4, BlockSize);
        Put<std::uint8_t>(Data, 8, version);
        Put<std::int32_t>(Data, 9, 2);
        Put<std::int32_t>(Data, 13, Records + 1);
        Put<std::int32_t>(Data, 17, Records);
        Put<std::uint16_t>(Data, 21, FRecordLength);
        Put<std::uint16_t>(Data, 23, FOffsets.size());
        Put<std::uint16_t>(Data, 25, 2);
        // The upgrade tests expect this text, 1031 and 7 back as description, locale ID and major
        // version of the user.
        PutText(Data, 35, "Startliste");
        Put<std::uint16_t>(Data, 103, 1031);
        Put<std::uint16_t>(Data, 107, 7);
        Put<std::int32_t>(Data, 112, FSignature);
        Put<std::int32_t>(Blobs, 8, Reference(FBlocks + 1));
        WriteIndexes();
    }
    void Save(const TestDatabase& database) const {
        std::ofstream(database.File("Alt.dat"), std::ios::binary) << Data;
        std::ofstream(database.File("Alt.blb"), std::ios::binary) << Blobs;
        if (!Index.empty()) std::ofstream(database.File("Alt.idx"), std::ios::binary) << Index;
    }

private:
    // Overwrites bytes in place and extends a file that is too short with zeros, so the parts can
    // be written in any order.
    static void PutBytes(std::string& file, std::size_t at, std::string_view bytes) {
        file.resize(std::max(file.size(), at + bytes.size()));
        file.replace(at, bytes.size(), bytes);
    }
    // T sets how many bytes are written, whatever type the number has. They are in the byte order
    // of the machine.
    template <class T>
    static void Put(std::string& file, std::size_t at, auto number) {
        const T value = static_cast<T>(number);
        PutBytes(file, at, {reinterpret_cast<const char*>(&value), sizeof value});
    }
    static void PutText(std::string& file, std::size_t at, const std::string& text) {
        PutBytes(file, at, char(text.size()) + text);
    }

    void WriteFields() {
        const bool isLocal = FVersion < 5;
        Data.resize(127);
        WriteField("Nr", dtInteger, subAutoInc, 4);
        WriteField("RecordID", dtString, subNone, 11);
        WriteField("Geld", dtBcd, subNone, isLocal ? 8 : 34, isLocal ? "2,5" : "2.5");
        WriteField("Zeit", dtTimestamp, subNone, 8, isLocal ? "now" : "CURRENT_TIMESTAMP",
                   isLocal ? "3.7.1999 9:05" : "1999-07-03 09:05");
        WriteField("Notiz", dtBlob, subMemo, FVersion < 4 ? 4 : 8);
        WriteField("Bild", dtBlob, 23, FVersion < 4 ? 4 : 8);
    }
    void WriteField(const char* name, int type, int subType, int size, const char* defaultText = "",
                    const char* minimum = "") {
        const bool isShort = FVersion < 3;
        std::string field(isShort ? 265 : 768, 0);
        // This is the offset of the null flag. The value follows it, hence size + 1 below. Before
        // version 4 the fields start at 9, 14, 26, 35, 44 and 49, and the record has 54 bytes.
        FOffsets.push_back(FRecordLength);
        Put<std::uint16_t>(field, 0, FOffsets.size());
        PutText(field, 2, name);
        Put<std::uint8_t>(field, 84, type);
        Put<std::uint8_t>(field, 85, subType);
        Put<std::uint8_t>(field, 86, type == dtString ? size - 1 : 0);
        Put<std::uint8_t>(field, 87, type == dtBcd ? 2 : 0);
        Put<std::uint16_t>(field, isShort ? 88 : 90, FRecordLength);
        PutText(field, isShort ? 92 : 94, minimum);
        PutText(field, isShort ? 194 : 196, defaultText);
        FRecordLength += size + 1;
        Data += field;
    }

    // Byte 0 marks the deleted record. Zeit is not written, so its flag stays 0 and the field is
    // null.
    void WriteRecord(int n) {
        std::string record(FRecordLength, 0);
        record[0] = n == 2;
        Put<std::int32_t>(record, 1, n == 2 ? 0 : n);
        Put<std::int32_t>(record, 5, n);
        Put<std::int32_t>(record, FOffsets[0] + 1, n); // the null flag wasn't set
        PutBytes(record, FOffsets[1], "\1Name " + std::to_string(n));
        record[FOffsets[2]] = 1;
        // Both forms hold n times 1.25. Record 3 gets the integer 3752, or from version 5 on the
        // BCD number of 37500 ten-thousandths, which is 3.75.
        if (FVersion < 5)
            Put<std::int64_t>(record, FOffsets[2] + 1, n * 1250 + 2);
        else
            Put<TKarteiBcd>(record, FOffsets[2] + 1, CurrencyToBcd(2, n * 12500));
        WriteBlob(record, FOffsets[4], Memo(n));
        WriteBlob(record, FOffsets[5], Picture(n));
        Data += record;
    }
    // Blocks count from 1. Before version 5 a reference is the position in the file, so block 3 is
    // 512 + 2 * 500 = 1512; later it is just 3.
    int Reference(int block) const { return FVersion < 5 ? 512 + (block - 1) * BlockSize : block; }
    void WriteBlob(std::string& record, int offset, const std::string& content) {
        record[offset] = 1;
        Put<std::int32_t>(record, offset + 1, Reference(FBlocks + 1));
        if (FVersion >= 4) Put<std::int32_t>(record, offset + 5, ++FSignature);
        for (std::size_t done = 0; done < content.size(); done += BlockSize - 18) {
            const std::string piece = content.substr(done, BlockSize - 18);
            const bool isLast = done + piece.size() == content.size();
            std::string block(BlockSize, 0);
            // FBlocks counts the blocks already written, so the current one has the number FBlocks
            // + 1, the one before it FBlocks and the next one FBlocks + 2. A 0 ends the chain on
            // either side.
            Put<std::int32_t>(block, 0, done == 0 ? 0 : Reference(FBlocks));
            Put<std::int32_t>(block, 4, isLast ? 0 : Reference(FBlocks + 2));
            Put<std::uint16_t>(block, 8, piece.size());
            Put<std::int32_t>(block, 10, done == 0 ? FSignature : 0);
            Put<std::int32_t>(block, 14, done == 0 ? content.size() : 0);
            PutBytes(block, 18, piece);
            PutBytes(Blobs, 512 + FBlocks++ * BlockSize, block);
        }
    }

    void WriteIndexes() {
        const bool isShort = FVersion < 3;
        Index.resize(isShort ? 2560 : 4096);
        Index[13] = 1;
        for (int i = 0; i <= 1; i++) {
            // The second definition starts at 90 or 134. Its field number is 2, which is the text;
            // no keys are written.
            const int at = 14 + i * (isShort ? 76 : 120);
            PutText(Index, at, i == 0 ? "" : "Name");
            Index[at + 31] = i == 0 ? 5 : 16;
            Index[at + (isShort ? 32 : 33)] = i == 1;
            Index[at + (isShort ? 34 : 35)] = i == 0;
            Index[at + (isShort ? 35 : 37)] = 1;
            Put<std::uint16_t>(Index, at + (isShort ? 36 : 54), i + 1);
        }
        if (FVersion == 5) WriteTextIndex();
    }
    // Adds a full-text index of Notiz with the stop word POSTEN. Its settings are on the second
    // page.
    void WriteTextIndex() {
        Index[3891] = 1;
        Put<std::uint16_t>(Index, 3908, 5);
        Put<std::int32_t>(Index, 3950, 2);
        std::string page(4096, 0);
        page[0] = 4;
        Put<std::int32_t>(page, 13, 1);
        // Each part follows its length: 6 bytes for the stop word, then two sets of 32 bytes with
        // one bit for each of 256 characters. The first set holds just the blank, as character 32
        // is bit 0 of byte 4, and the second holds them all.
        Put<std::int32_t>(page, 17, 6);
        PutBytes(page, 21, "POSTEN");
        Put<std::int32_t>(page, 27, 32);
        page[31 + ' ' / 8] = 1;
        Put<std::int32_t>(page, 63, 32);
        PutBytes(page, 67, std::string(32, '\xFF'));
        PutBytes(Index, 2 * 4096, page);
    }

    const int FVersion;
    std::vector<int> FOffsets;
    // Starts with the 9 bytes before the first field: the deletion flag and two numbers of 4
    // bytes.
    int FRecordLength = 9;
    int FBlocks = 0;
    int FSignature = 0;
};

} // namespace kartei
