/*
 * Checks how the engine finds and repairs damage in the headers of a table's three files. The
 * fixture writes a sound table and closes it. The tests for damage then change bytes of a closed
 * file, open the files again and compare the lines that the repair logs. Tests with several cases
 * put the sound bytes back after each one, so that damage doesn't add up.
 */
#include "TableFiles.h"

#include <gmock/gmock.h>

using namespace kartei;
using testing::ElementsAre;

namespace {

// The data and index files start with a header of 512 bytes, followed by definitions of 768 bytes
// each. The index file begins with the primary index, so the same offset, 1280, leads to the
// second field and to the first secondary index.
const std::size_t SecondField = 512 + 768;
const std::size_t FirstIndex = 512 + 768;
const std::size_t TextIndex = 512 + 31 * 768;

// An undamaged table with the fields "Nr" INTEGER, "Name" VARCHAR(20) and "Notiz" MEMO. It has two
// records, one page, one block, and the secondary index "NachName".
class HeaderRepair : public testing::Test {
protected:
    TableFiles Files;
    std::vector<std::string> Log;

    HeaderRepair() {
        Files.AddField("Nr", dtInteger);
        Files.AddField("Name", dtString, 20);
        Files.AddField("Notiz", dtBlob).SubType = subMemo;
        Files.Create();
        Files.Index.AddSecondaryIndex(ByName());
        // Asking for a record, page or block by its number is enough to bring it into being. Each
        // holder is a temporary that ends with its statement, so nothing is held any more when
        // Flush and Close run.
        for (const int n : {1, 2}) TKarteiHeld<TKarteiRecord>(Files.Data.GetRecord(nullptr, n));
        TKarteiHeld<TKarteiPage>(Files.Index.GetPage(nullptr, 0, 1));
        TKarteiHeld<TKarteiBlock>(Files.Blob.GetBlock(nullptr, 1));
        Files.Flush();
        Files.Close();
    }
    static TKarteiIndexDefinition ByName() {
        TKarteiIndexDefinition index;
        index.IndexName = std::string_view("NachName");
        index.KeySize = 26;
        index.KeyFieldCount = 1;
        index.KeyFields[0] = 2;
        return index;
    }

    template <class T>
    void Damage(TKarteiBufferedFile& file, std::size_t offset, T value) {
        TBytes bytes = Files.Load(file);
        std::memcpy(&bytes[offset], &value, sizeof value);
        Files.Store(file, bytes);
    }
    // Returns the lines of a verification, followed by those of a repair. Afterwards, no damage may
    // be left.
    std::vector<std::string> Repair(TKarteiBufferedFile& file) {
        const auto log = [&](const std::string& line) { Log.push_back(line); };
        Files.Open();
        // With true the header is only verified, with false it is also repaired. Both runs return
        // false when they find damage, even if it gets fixed, so it takes the third run to show
        // that nothing is left.
        EXPECT_FALSE(file.RepairHeader(log, true));
        EXPECT_FALSE(file.RepairHeader(log, false));
        EXPECT_TRUE(file.RepairHeader(log, true));
        file.CheckHeader();
        Files.Close();
        return std::exchange(Log, {});
    }
};

} // namespace

TEST_F(HeaderRepair, FindsNothingInASoundTable) {
    Files.Open();
    for (TKarteiBufferedFile* file : Files.Files()) {
        file->CheckHeader();
        EXPECT_TRUE(
            file->RepairHeader([&](const std::string& line) { Log.push_back(line); }, true));
    }
    EXPECT_THAT(Log, ElementsAre());
}

TEST_F(HeaderRepair, RepairsFields) {
    struct TCase {
        std::size_t Offset;
        std::uint16_t Value;
        std::string Line;
    };
    // The low byte of a value is stored first: 0x3904 at the name gives the length 4 and the first
    // character '9', hence 9ame. The 2 at offset 164 changes the data type, for which the length
    // 20 is then wrong.
    const TCase cases[] = {
        {2, 0, "Invalid field name (blank) for field # 2 in table header"},
        {2, 0x3904, "Invalid field name (first character) for field 9ame in table header"},
        {2, 0x4e02, ""}, // "Na" is also a valid name
        {164, 2, "Invalid field length for field Name in table header"},
        {166, 600, "Invalid field length for field Name in table header (600)"},
        {168, 3, "Invalid field decimals for field Name in table header"},
        {172, 7, "Invalid field offset for field Name in table header"},
        {0, 9, "Invalid field number for field Name in table header"},
    };
    for (const TCase& c : cases) {
        const TBytes sound = Files.Load(Files.Data);
        Damage(Files.Data, SecondField + c.Offset, c.Value);
        if (!c.Line.empty()) {
            const auto lines = Repair(Files.Data);
            EXPECT_EQ(lines[0], c.Line);
            EXPECT_THAT(lines, testing::Contains(c.Line + ", error fixed"));
        }
        Files.Store(Files.Data, sound);
    }
}

TEST_F(HeaderRepair, GivesFieldsNewNames) {
    const auto nameAfter = [&](const TKarteiShortText<60>& damaged) {
        const TBytes sound = Files.Load(Files.Data);
        // The text brings its own length byte. A blank name is replaced by one with the field's
        // number, a leading digit gets an underscore in front, and NOTIZ gets a suffix because it
        // equals the third field's name apart from case.
        Damage(Files.Data, SecondField + 2, damaged);
        Files.Open();
        Files.Data.RepairHeader({}, false);
        const std::string name = Files.Data.GetFieldDefinitionByPos(2)->FieldName.Str();
        Files.Close();
        Files.Store(Files.Data, sound);
        return name;
    };
    EXPECT_EQ(nameAfter(std::string_view("  ")), "Repaired_Fld2");
    EXPECT_EQ(nameAfter(std::string_view("9ab")), "_9ab");
    EXPECT_EQ(nameAfter(std::string_view("NOTIZ")), "NOTIZ_2");
}

TEST_F(HeaderRepair, CountsRecordsByTheSizeOfTheFile) {
    TBytes bytes = Files.Load(Files.Data);
    const int length = LoadValue<std::uint16_t>(&bytes[45]);
    bytes.resize(bytes.size() + length / 2);
    Files.Store(Files.Data, bytes);
    // Offset 25 holds the next free record, and offset 29 is one higher than the number of
    // records. Neither 77 nor 9 fits the two whole records that remain once the half record at the
    // end is cut off.
    Damage<std::int32_t>(Files.Data, 25, 77);
    Damage<std::int32_t>(Files.Data, 29, 9);
    Files.Open();
    EXPECT_EQ(EngineErrorOf([&] { Files.Data.CheckHeader(); }), KARTEI_HEADERCORRUPT);
    Files.Close();
    EXPECT_THAT(
        Repair(Files.Data),
        ElementsAre("Physical records not aligned on even record size boundaries",
                    "Physical record count not correct", "Invalid next free record pointer",
                    "Physical records not aligned on even record size boundaries, error fixed",
                    "Physical record count not correct, error fixed",
                    "Invalid next free record pointer, error fixed"));
    EXPECT_EQ(Files.Load(Files.Data).size(), bytes.size() - length / 2);
}

TEST_F(HeaderRepair, RepairsTheBlobFile) {
    TBytes bytes = Files.Load(Files.Blob);
    // Two and a half blocks, or 160 bytes behind the header. The header still counts one block, so
    // its count is wrong without being damaged directly, and the repair keeps the two whole
    // blocks.
    bytes.resize(512 + 64 * 5 / 2);
    Files.Store(Files.Blob, bytes);
    Damage<std::int32_t>(Files.Blob, 25, -1);
    EXPECT_THAT(Repair(Files.Blob),
                ElementsAre("BLOB blocks not aligned on even block size boundaries",
                            "Physical BLOB block count not correct",
                            "Invalid free BLOB block pointer in header",
                            "BLOB blocks not aligned on even block size boundaries, error fixed",
                            "Physical BLOB block count not correct, error fixed",
                            "Invalid free BLOB block pointer in header, error fixed"));
    EXPECT_EQ(Files.Load(Files.Blob).size(), 512u + 2 * 64);
}

TEST_F(HeaderRepair, RepairsIndexes) {
    struct TCase {
        std::size_t Offset;
        std::uint16_t Value;
        std::string Line;
        std::string Repaired;
    };
    // The key fields are two-byte numbers from offset 259 on. So 261 is the second one, which the
    // repair examines although the key field count is 1. With the first one set to 0, no field is
    // left and the whole index goes.
    const TCase cases[] = {
        {FirstIndex, 0, "Invalid index name (blank) for index ", ", error fixed"},
        {FirstIndex + 1, 0x6139, "Invalid index name for index 9achName", ", error fixed"},
        {FirstIndex + 61, 30, "Invalid key size of 30 for index NachName", ", error fixed"},
        {FirstIndex + 130, 2, "Invalid key field count of 2 for index NachName", ", error fixed"},
        {FirstIndex + 261, 8, "Invalid field number 8 in index NachName",
         ", error fixed and field removed from index"},
        {FirstIndex + 259, 0, "Invalid key size of 0 for index NachName",
         ", error fixed and index removed"},
        {512 + 128, 0x100, "Invalid primary index definition", ", error fixed"},
        {TextIndex + 61, 60, "Invalid index definition for index Sys Text", ", error fixed"},
        {TextIndex + 259, 1, "Invalid field type INTEGER in index Sys Text",
         ", error fixed and field removed from index"},
    };
    for (const TCase& c : cases) {
        const TBytes sound = Files.Load(Files.Index);
        // A single byte is written here, because a two-byte value would change byte 129 of the
        // definition as well.
        if (c.Offset == 512 + 128)
            Damage<std::uint8_t>(Files.Index, c.Offset, 0);
        else
            Damage(Files.Index, c.Offset, c.Value);
        const auto lines = Repair(Files.Index);
        EXPECT_EQ(lines[0], c.Line);
        EXPECT_THAT(lines, testing::Contains(c.Line + c.Repaired));
        Files.Store(Files.Index, sound);
    }
}

TEST_F(HeaderRepair, ReportsInvalidPointersToPages) {
    // Only page 1 exists, so 2 can't be a free page. The root page numbers start at offset 34 with
    // 4 bytes each, which puts that of index 1 at 38.
    Damage<std::int32_t>(Files.Index, 25, 2);
    Damage<std::int32_t>(Files.Index, 34 + 4, -5);
    Files.Open();
    EXPECT_EQ(EngineErrorOf([&] { Files.Index.CheckHeader(); }), KARTEI_HEADERCORRUPT);
    Files.Index.RepairHeader([&](const std::string& line) { Log.push_back(line); }, false);
    EXPECT_THAT(Log, ElementsAre("Invalid free index page pointer, error fixed",
                                 "Invalid root page pointer for index NachName, error fixed"));
    Files.Index.ClearHeader(); // the repair of the table now does the same
    Files.Index.CheckHeader();
}
