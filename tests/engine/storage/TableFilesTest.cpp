/*
 * Compares the files of a table with the file format byte by byte, and tests how opening, checking
 * and repairing react to other content. WriteSmallTable produces a table through the engine, while
 * the functions for the expected files put together the same content from offsets alone. Other
 * tests alter the stored bytes, the password or the engine's signature and look at the error. The
 * last one does so with thousands of random damages.
 */
#include "TableFiles.h"

#include "engine/support/DateTime.h"

#include <gmock/gmock.h>

#include <random>

using namespace kartei;

namespace {

// The expected content of a file. All bytes that aren't set are zero.
class ExpectedFile {
public:
    explicit ExpectedFile(std::size_t size) : Bytes(size) {}

    template <class T>
    ExpectedFile& Put(std::size_t offset, T value) {
        // Asks at() for the last byte of the value and steps back from there, so a value that
        // reaches past the end throws instead of being written.
        std::memcpy(&Bytes.at(offset + sizeof value - 1) - sizeof value + 1, &value, sizeof value);
        return *this;
    }
    ExpectedFile& Text(std::size_t offset, std::string_view text) {
        Bytes[offset] = static_cast<std::uint8_t>(text.size());
        text.copy(reinterpret_cast<char*>(&Bytes[offset + 1]), text.size());
        return *this;
    }
    ExpectedFile& Digest(std::size_t offset, std::string_view text) {
        TMD5Digest digest;
        MD5String(text, digest);
        return Put(offset, digest);
    }
    void Encrypt(FakeTable& table, std::size_t offset, std::size_t size) {
        table.Encrypt(&Bytes.at(offset), size);
    }

    TBytes Bytes;
};

// Writes a table with "Name" VARCHAR(20) and "Bild" BLOB. It has one record, one page and one
// block.
void WriteSmallTable(TableFiles& table, bool encrypted) {
    table.AddField("Name", dtString, 20);
    table.AddField("Bild", dtBlob);
    table.Create(encrypted);

    TKarteiHeld<TKarteiRecord> record(table.Data.GetRecord(nullptr, 1));
    record->SetOriginalNumber(1);
    record->SetID(table.Data.GetNextRecordID());
    record->Buffer()[25] = 1;
    std::memcpy(record->Buffer() + 26, "Meier", 5);
    record.reset();
    table.Data.IncRecordCount();

    TKarteiHeld<TKarteiPage> page(table.Index.GetPage(nullptr, 0, 1));
    page->SetPageType(ptRootLeaf);
    int position = 0;
    // The literal contains zeros, so they can't mark its end; the page takes as many bytes as its
    // key size, which is 5 here.
    page->InsertKey("\1\x80\0\0\1", position);
    page->SetRecordNumber(position, 1);
    page.reset();
    table.Index.SetRootPageNumber(0, 1);

    TKarteiHeld<TKarteiBlock> block(table.Blob.GetBlock(nullptr, 1));
    block->SetSignature(table.Data.GetNextBlobSignature());
    block->SetTotalLength(3);
    block->PutBlockData(0, 3, "abc");
    block.reset();

    table.Flush();
    table.Close();
}

ExpectedFile ExpectedDataFile() {
    // A header of 512 bytes, two field definitions of 768 and one record of 56. The record
    // consists of 25 bytes in front, 1 + 21 for Name and 1 + 8 for Bild.
    ExpectedFile file(512 + 2 * 768 + 56);
    file.Put<std::int32_t>(0, 1).Put<std::uint8_t>(8, 6).Digest(9, "NOMUVP_YLK");
    // The 2 at offset 29 is one more than the number of records. The index and BLOB files have the
    // same there for their single page and block.
    file.Put<std::int32_t>(29, 2).Put<std::int32_t>(33, 1).Put<std::int32_t>(41, 1);
    file.Put<std::uint16_t>(45, 56).Put<std::uint16_t>(47, 2).Put<std::uint16_t>(49, 1);
    file.Put<std::int32_t>(51, 64).Put<std::int32_t>(55, 1).Put<std::int32_t>(59, 1024);
    file.Text(71, "Teilnehmer").Put<std::uint16_t>(193, 12);

    file.Put<std::uint16_t>(512, 1).Text(514, "Name").Put<std::uint8_t>(512 + 164, 1);
    file.Put<std::uint16_t>(512 + 166, 20).Put<std::uint16_t>(512 + 169, 21);
    file.Put<std::uint16_t>(512 + 172, 25);
    file.Put<std::uint16_t>(1280, 2).Text(1282, "Bild").Put<std::uint8_t>(1280 + 164, 3);
    file.Put<std::uint16_t>(1280 + 169, 8).Put<std::uint16_t>(1280 + 172, 47);

    file.Put<std::int32_t>(2048 + 1, 1).Put<std::int32_t>(2048 + 5, 1);
    // Text writes the length 5 at byte 25 of the record, and the flag then overwrites it. In the
    // other order, the 5 would remain.
    file.Text(2048 + 25, "Meier").Put<std::uint8_t>(2048 + 25, 1); // the null flag, then the text
    return file;
}

ExpectedFile ExpectedIndexFile() {
    // The page starts behind the header and 32 definitions: 512 + 32 * 768 = 25088. The
    // definitions take up this room even though only the primary index and the text index are in
    // use.
    ExpectedFile file(25088 + 1024);
    file.Put<std::int32_t>(0, 1).Put<std::uint8_t>(8, 6).Digest(9, "NOMUVP_YLK");
    file.Put<std::int32_t>(29, 2).Put<std::int32_t>(34, 1);
    file.Put<std::uint16_t>(512 + 61, 5).Put<std::uint8_t>(512 + 128, 1);
    file.Put<std::uint8_t>(512 + 130, 1).Put<std::uint16_t>(512 + 259, 65535);
    const std::size_t text = 512 + 31 * 768;
    file.Text(text, "Sys Text").Put<std::uint16_t>(text + 61, 68);
    file.Put<std::uint8_t>(text + 129, 3).Put<std::uint8_t>(text + 515, 1);

    // Page type and number of keys belong to the page header of 13 bytes, so the key starts at
    // 25101. It has no counts in front, because it isn't compressed.
    file.Put<std::uint8_t>(25088, 3).Put<std::uint16_t>(25089, 1);
    file.Put<std::uint8_t>(25101, 1).Put<std::uint8_t>(25102, 0x80).Put<std::uint8_t>(25105, 1);
    file.Put<std::int32_t>(25106, 1);
    return file;
}

ExpectedFile ExpectedBlobFile() {
    ExpectedFile file(512 + 64);
    file.Put<std::int32_t>(0, 1).Put<std::uint8_t>(8, 6).Digest(9, "NOMUVP_YLK");
    file.Put<std::int32_t>(29, 2);
    // A block has 18 bytes in front of its content, among them the length of its own part, 3, the
    // signature 1 and the total length 3.
    file.Put<std::uint16_t>(512 + 8, 3).Put<std::int32_t>(512 + 10, 1).Put<std::int32_t>(526, 3);
    file.Put(530, 'a').Put(531, 'b').Put(532, 'c');
    return file;
}

void ExpectSameBytes(TBytes found, const TBytes& expected) {
    // A failed ASSERT leaves only this function. Here it keeps the loop from running past the end
    // of the shorter content.
    ASSERT_EQ(found.size(), expected.size());
    for (std::size_t i = 0; i < found.size(); i++)
        ASSERT_EQ(int(found[i]), int(expected[i])) << "at byte " << i;
}

} // namespace

TEST(TableFiles, MatchTheTableFormatByteForByte) {
    for (const bool encrypted : {false, true}) {
        TableFiles table;
        WriteSmallTable(table, encrypted);
        ExpectedFile data = ExpectedDataFile();
        ExpectedFile index = ExpectedIndexFile();
        ExpectedFile blob = ExpectedBlobFile();
        if (encrypted) {
            // The header of the data file stays readable, since its check value is needed to find
            // out whether the password is right. In the other two files the header is encrypted,
            // too. Header, definitions and each block are encrypted as separate pieces.
            data.Put<std::uint8_t>(172, 1).Put(173, table.Table.CheckValue());
            data.Encrypt(table.Table, 512, 2 * 768);
            data.Encrypt(table.Table, 2048, 56);
            index.Encrypt(table.Table, 0, 512);
            index.Encrypt(table.Table, 512, 32 * 768);
            index.Encrypt(table.Table, 25088, 1024);
            blob.Encrypt(table.Table, 0, 512);
            blob.Encrypt(table.Table, 512, 64);
        }

        TBytes found = table.Load(table.Data);
        // The time of writing differs from run to run. It is therefore compared roughly with the
        // clock and then set to zero, as in the expected file.
        const double written = LoadValue<double>(&found[63]) + 693594.0;
        EXPECT_NEAR(written, Now(), 1.0 / 24);
        std::fill_n(found.begin() + 63, 8, 0);
        ExpectSameBytes(found, data.Bytes);
        ExpectSameBytes(table.Load(table.Index), index.Bytes);
        ExpectSameBytes(table.Load(table.Blob), blob.Bytes);
    }
}

TEST(TableFiles, OpenAgainWithTheirPasswordOnly) {
    TableFiles table;
    WriteSmallTable(table, true);
    table.Table.Password = "falsch";
    EXPECT_EQ(EngineErrorOf([&] { table.Data.OpenFile(); }), KARTEI_NOTSUFFTABLERIGHTS);
    // The failed attempt must not leave a file open when all three are opened below.
    table.Close();
    table.Table.Password = "geheim";
    table.Open();
    for (TKarteiBufferedFile* file : table.Files()) file->CheckHeader();
    const TKarteiHeld<TKarteiRecord> record(table.Data.GetRecord(nullptr, 1));
    EXPECT_STREQ(reinterpret_cast<char*>(record->Buffer() + 26), "Meier");
    EXPECT_EQ(record->ID(), 1);
    EXPECT_EQ(table.Data.GetFieldDefinitionByName("bild")->Offset, 47);
}

TEST(TableFiles, RefuseOtherVersionsAndSignatures) {
    // Version 6 is current: 5 counts as old, whereas 7 is refused like a foreign signature, whose
    // digest starts at offset 9.
    const struct {
        std::size_t Offset;
        std::uint8_t Value;
        int Error;
    } cases[] = {
        {8, 5, KARTEI_OLDVERSION}, {8, 7, KARTEI_BADSIGNATURE}, {9, 1, KARTEI_BADSIGNATURE}};
    for (const auto& c : cases) {
        TableFiles table;
        WriteSmallTable(table, false);
        for (TKarteiBufferedFile* file : table.Files()) {
            TBytes bytes = table.Load(*file);
            bytes[c.Offset] = c.Value;
            table.Store(*file, bytes);
            EXPECT_EQ(EngineErrorOf([&] { file->OpenFile(); }), c.Error);
            file->CloseFile();
        }
    }
}

TEST(TableFiles, WithTheDefaultSignatureOpenInEveryEngine) {
    TableFiles table;
    WriteSmallTable(table, false);
    table.Engine.Signature = "Anderes Programm";
    table.Open();
    table.Close();
    TableFiles other;
    other.Engine.Signature = "Anderes Programm";
    WriteSmallTable(other, false);
    other.Open();
    other.Close();
    // This works in one direction only: an engine with the default signature can't open a table
    // written with another one.
    other.Engine.Signature = TKarteiEngineSettings().Signature;
    EXPECT_EQ(EngineErrorOf([&] { other.Open(); }), KARTEI_BADSIGNATURE);
}

TEST(TableFiles, AreCutBackToTheirHeaders) {
    TableFiles table;
    WriteSmallTable(table, false);
    table.Open();
    for (TKarteiBufferedFile* file : table.Files()) {
        // The header is cleared first, since the cut depends on how many blocks it says are in
        // use. The buffers go before the cut, so that none of them can bring back a block behind
        // the new end.
        file->ClearHeader();
        file->FreeBuffers();
        file->TruncateBehindLastBlock();
        file->WriteHeader(false);
        EXPECT_EQ(file->IOBlocksUsed(), 0);
        EXPECT_EQ(file->GetSize(), file->HeaderSize());
    }
    EXPECT_EQ(table.Data.GetNextRecordID(), 1);
    EXPECT_EQ(table.Index.GetRootPageNumber(0), 0);
}

// Repairs the headers of the table's files. If this succeeds, checks that the engine accepts them.
static void MendedHeadersPass(TableFiles& table) {
    bool mended = true;
    const auto log = [&](const std::string& line) {
        // Damage that the repair gives up on may leave a header that fails the check.
        if (line.find("cannot be fixed") != std::string::npos) mended = false;
    };
    table.Open();
    for (TKarteiBufferedFile* file : table.Files()) file->RepairHeader(log, false);
    table.Index.ClearHeader(); // the repair of a whole table empties the index file, too
    if (!mended) return;
    for (TKarteiBufferedFile* file : table.Files())
        EXPECT_EQ(EngineErrorOf([&] { file->CheckHeader(); }), 0);
}

// After any damage by a disk or a crash, the table can be opened and read, or there is an engine
// error. The engine must never crash, hang or request gigabytes of memory.
TEST(TableFiles, DamageEndsWithAnEngineError) {
    TableFiles table;
    for (int i = 0; i < 5; i++) table.AddField("Feld" + std::to_string(i), dtString, 10 * i + 1);
    table.AddField("Bild", dtBlob);
    table.Create();
    TKarteiIndexDefinition byName;
    byName.IndexName = std::string_view("Name");
    // The key belongs to field 2, which has 11 characters: a flag, 12 bytes of data and 4 for the
    // record ID.
    byName.KeySize = 17;
    byName.KeyFieldCount = 1;
    byName.KeyFields[0] = 2;
    byName.KeyCompressionType = icFull;
    table.Index.AddSecondaryIndex(byName);
    for (int n = 1; n <= 20; n++) {
        TKarteiHeld<TKarteiRecord>(table.Data.GetRecord(nullptr, n))->SetID(n);
        const TKarteiHeld<TKarteiPage> page(table.Index.GetPage(nullptr, 1, n));
        page->SetPageType(n % 5 == 0 ? ptInner : ptLeaf);
        // InsertKey moves position on by one, so the loop has no step of its own. The numbers 10
        // to 29 all have two digits, which keeps the keys in ascending order.
        for (int position = 0; position < 20;) {
            const std::string key = "\1Name" + std::to_string(position + 10);
            page->InsertKey((key + std::string(17 - key.size(), 0)).data(), position);
            page->AdjustCompression(position, true);
        }
        TKarteiHeld<TKarteiBlock>(table.Blob.GetBlock(nullptr, n))->SetNextNumber(n + 1);
    }
    table.Index.SetRootPageNumber(1, 1);
    table.Flush();
    table.Close();
    const std::vector<TBytes> good = {table.Load(table.Data), table.Load(table.Index),
                                      table.Load(table.Blob)};

    std::mt19937 random(1);
    int harmless = 0;
    for (int run = 0; run < 3000; run++) {
        const std::size_t broken = random() % 3;
        TBytes bytes = good[broken];
        for (int i = 0; i < 3; i++) {
            // Half of the damage is in the header, where it has the worst effects.
            const std::size_t end = random() % 2 ? 200 : bytes.size();
            bytes[random() % end] = static_cast<std::uint8_t>(random());
        }
        if (random() % 10 == 0) bytes.resize(random() % bytes.size());
        TKarteiBufferedFile& file = *table.Files()[broken];
        // Keeps signature and version, since damage there would hide all other damage.
        if (bytes.size() > 25) std::copy_n(good[broken].begin() + 8, 17, bytes.begin() + 8);
        table.Store(file, bytes);

        // Called once with the headers checked and once without. In the second round, damage that
        // CheckHeader would refuse can get through to the records, pages and blocks.
        const auto use = [&](bool checked) {
            table.Open();
            if (checked)
                for (TKarteiBufferedFile* f : table.Files()) f->CheckHeader();
            for (int n = 1; n <= 20; n++) {
                const TKarteiHeld<TKarteiRecord> record(table.Data.GetRecord(nullptr, n));
                for (int i = 1; i <= table.Data.FieldCount(); i++) {
                    const auto* field = table.Data.GetFieldDefinitionByPos(i);
                    // The copy below has no bounds check of its own, so a field that reaches
                    // beyond the record must have been refused by then.
                    TBytes value(field->DataSize + 1);
                    std::memcpy(value.data(), record->Buffer() + field->Offset, value.size());
                }
                const TKarteiHeld<TKarteiPage> page(table.Index.GetPage(nullptr, 1, n));
                if (page->NumberOfKeys() > 0)
                    TBytes(page->GetKey(page->NumberOfKeys()),
                           page->GetKey(page->NumberOfKeys()) + page->KeySize());
                // Marks the page as changed, so that FlushBuffers below packs and writes it again.
                page->SetIsDirty(true);
                const TKarteiHeld<TKarteiBlock> block(table.Blob.GetBlock(nullptr, n));
                TBytes content(table.Blob.BufferSize());
                block->GetBlockData(0, table.Blob.BufferSize(), content.data());
                table.Blob.StoredLength(*block);
            }
            table.Index.FlushBuffers();
        };
        harmless += EngineErrorOf([&] { use(true); }) == 0;
        // An error can end the use at any point with files still open, so they are closed before
        // the next attempt.
        table.Close();
        EngineErrorOf([&] { use(false); });
        table.Close();

        EngineErrorOf([&] { MendedHeadersPass(table); });
        table.Close();
        table.Store(file, good[broken]);
    }
    // Both limits guard the test itself: with too few runs free of errors, hardly any damage would
    // get past the checks, and with too many, hardly any would be noticed.
    EXPECT_GT(harmless, 100);
    EXPECT_LT(harmless, 2500);
}
