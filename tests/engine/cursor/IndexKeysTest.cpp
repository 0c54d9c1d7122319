/*
 * Checks the order of index keys directly on their bytes, without adding records to a table.
 * KeyTable creates a table with one index and a TKarteiIndexKeys for it. A test fills a record in
 * memory, Key() turns it into key bytes, and Compare() returns -1, 0 or 1 as the index would order
 * them. This covers numbers, texts under a locale, the record ID behind equal values, the bounds
 * of a prefix, and decimals.
 */
#include "support/engine/CursorTable.h"

#include "engine/support/Decimals.h"

#include <gtest/gtest.h>

namespace kartei {
namespace {

using TKeyBytes = std::vector<std::uint8_t>;

// A table with one index. Key() returns a record's key in this index.
class KeyTable {
public:
    explicit KeyTable(const TestTable& table) {
        FDatabase.Create("T", table);
        FTable = &FDatabase.Database().OpenTable("T", {});
        // The keys are built for index 1, the only one of the table, so the table must be created
        // and opened first.
        Keys = std::make_unique<TKarteiIndexKeys>(*FTable, 1);
    }
    TestRecord Record() { return TestRecord(FTable->DataFile()); }
    TKeyBytes Key(TestRecord record) const {
        TKeyBytes key(Keys->KeySize());
        Keys->GetKeyValues(record, key.data());
        return key;
    }
    int Compare(const TKeyBytes& a, const TKeyBytes& b) const {
        return Keys->CompareKeys(a.data(), b.data());
    }

    std::unique_ptr<TKarteiIndexKeys> Keys;

private:
    TestDatabase FDatabase{true};
    TKarteiTableManager* FTable;
};

struct TOrderCase {
    int DataType;
    std::vector<double> Ascending;
};

TEST(IndexKeys, NumbersSortByValueWithNullFirst) {
    // The lists hold values that a plain comparison of the stored bytes could misplace. With the
    // low byte first, 256 is 00 01 and would come before 1, which is 01 00. Negative numbers would
    // come behind positive ones because of their sign bit.
    for (const TOrderCase& test : {
             TOrderCase{dtSmallInt, {-32768, -1, 0, 1, 256, 32767}},
             TOrderCase{dtWord, {0, 1, 256, 65535}},
             TOrderCase{dtInteger, {-2147483648.0, -70000, -1, 0, 1, 70000, 2147483647}},
             TOrderCase{dtDate, {1, 693594, 738000}},
             TOrderCase{dtTime, {0, 999, 86399999}},
             TOrderCase{dtLargeInt, {-9e15, -1, 0, 1, 5e9, 9e15}},
             TOrderCase{dtFloat, {-1e300, -2.5, -1e-300, 0, 1e-300, 2.5, 1e300}},
             TOrderCase{dtTimestamp, {0, 6.3e13}},
         }) {
        for (const bool descending : {false, true}) {
            KeyTable table(TestTable()
                               .Field("F", test.DataType)
                               .Index("I", {"F"}, {.Descending = descending}));
            // The first key comes from a record without a value, so the first comparison sets Null
            // against the lowest number.
            std::vector<TKeyBytes> keys{table.Key(table.Record())};
            for (const double value : test.Ascending)
                keys.push_back(table.Key(table.Record().Set("F", value)));
            // In a descending index the whole order turns round, including Null, which then comes
            // last.
            for (std::size_t i = 1; i < keys.size(); i++)
                EXPECT_EQ(table.Compare(keys[i - 1], keys[i]), descending ? 1 : -1)
                    << "type " << test.DataType << ", value " << i;
        }
    }
}

TEST(IndexKeys, NegativeZeroIsZero) {
    // Both zeros are equal as numbers but differ in the sign bit. If their keys differed, a search
    // for 0 would miss a stored -0.0.
    KeyTable table(TestTable().Field("F", dtFloat).Index("I", {"F"}));
    EXPECT_EQ(table.Key(table.Record().Set("F", -0.0)), table.Key(table.Record().Set("F", 0.0)));
}

TEST(IndexKeys, TextsCompareByTheLocale) {
    struct {
        const char* First;
        const char* Second;
        // Results with a case-sensitive index, a case-insensitive one, and one that compares bytes.
        int InOrder;
        int CaseIgnored;
        int ByBytes;
    } const cases[] = {
        {"Muller", "M\xFCller", 0, 0, -1},
        {"muller", "Muller", -1, 0, 1},
        {"Muller", "muller", 1, 0, -1},
        {"\xD6hri", "Zander", -1, -1, 1},
        {"Z", "a", 1, 1, -1},
        {"-a", "1", -1, -1, -1},
        {"9", "A", -1, -1, -1},
        {"", "a", -1, -1, -1},
        {"Meier", "Meierhans", -1, -1, -1},
    };
    // The expected 0 for "Muller" and "Müller" is the result for the texts alone. An index that
    // isn't unique goes on to compare the record ID, as the next test shows.
    const TestTable::TKind unique{.Unique = true};
    const TestTable::TKind noCase{.Unique = true, .CaseInsensitive = true};
    KeyTable locale(TestTable(1031).Field("F", dtString, 20).Index("I", {"F"}, unique));
    KeyTable ignoring(TestTable(1031).Field("F", dtString, 20).Index("I", {"F"}, noCase));
    // Locale 0 compares bytes: in "Öhri", 0xD6 is above the 0x5A of "Z", so it comes behind
    // "Zander", whereas locale 1031 sorts it before.
    KeyTable bytes(TestTable(0).Field("F", dtString, 20).Index("I", {"F"}, unique));
    const auto compare = [](KeyTable& table, const char* first, const char* second) {
        return table.Compare(table.Key(table.Record().Set("F", first)),
                             table.Key(table.Record().Set("F", second)));
    };
    for (const auto& test : cases) {
        EXPECT_EQ(compare(locale, test.First, test.Second), test.InOrder) << test.First;
        EXPECT_EQ(compare(ignoring, test.First, test.Second), test.CaseIgnored) << test.First;
        EXPECT_EQ(compare(bytes, test.First, test.Second), test.ByBytes) << test.First;
    }
}

TEST(IndexKeys, EqualValuesFollowTheRecordID) {
    KeyTable table(TestTable().Field("F", dtInteger).Index("I", {"F"}, {.Descending = true}));
    TestRecord first = table.Record().Set("F", 5);
    TestRecord second = first;
    // Puts the record ID into the header by hand, as these records are never added to the table.
    StoreValue<std::int32_t>(first.Buffer() + 5, 300);
    StoreValue<std::int32_t>(second.Buffer() + 5, 70000);
    // The index is descending, yet 300 comes before 70000: equal values follow the rising record
    // ID in either direction.
    EXPECT_EQ(table.Compare(table.Key(first), table.Key(second)), -1);
    // The prefix covers only the first field, so the record ID is left out and the keys are equal.
    EXPECT_EQ(table.Keys->CompareKeys(table.Key(first).data(), table.Key(second).data(),
                                      table.Keys->KeyPrefixLength(1)),
              0);
}

// The lowest and the highest key of a part must enclose exactly the keys that begin with it.
TEST(IndexKeys, LowAndHighKeyOfAPrefixEncloseExactlyItsKeys) {
    // The names lie inside and just outside the bounds of "Bach", including some with other cases,
    // high bytes and a space. "Bäch" is written as two literals because the "c" would otherwise be
    // read as another digit of the hexadecimal escape.
    const char* const names[] = {"",
                                 "Ba",
                                 "Bach",
                                 ("B\xE4"
                                  "ch"),
                                 "Bachmann",
                                 "BACHMAYER",
                                 "Bachz\xDFz\xFE",
                                 "Bad",
                                 "Bach 2"};
    for (const bool descending : {false, true}) {
        for (const int locale : {0, 1031}) {
            KeyTable table(TestTable(locale)
                               .Field("Name", dtString, 20)
                               .Field("Nr", dtInteger)
                               .Index("I", {"Name", "Nr"},
                                      {.CaseInsensitive = true, .Descending = descending}));
            // Fills the key behind its first length bytes once with the lowest and once with the
            // highest values. A stored key must lie between the two exactly if belongs says so for
            // its name.
            const auto check = [&](const char* part, int length, auto belongs) {
                const TKeyBytes key = table.Key(table.Record().Set("Name", part));
                TKeyBytes low = key, high = key;
                table.Keys->FillKeyLowValues(low.data(), length);
                table.Keys->FillKeyHighValues(high.data(), length);
                for (const char* name : names) {
                    // The smallest and the largest Nr must both stay inside, since the bounds have
                    // to hold for whatever follows the prefix.
                    for (const double nr : {-2147483648.0, 2147483647.0}) {
                        TestRecord record = table.Record().Set("Name", name).Set("Nr", nr);
                        StoreValue<std::int32_t>(record.Buffer() + 5, 1000);
                        const TKeyBytes stored = table.Key(record);
                        EXPECT_EQ(table.Compare(low, stored) <= 0 &&
                                      table.Compare(stored, high) <= 0,
                                  belongs(name))
                            << part << " " << name << " " << locale << descending;
                    }
                }
            };
            // Works out the expected answer from the texts and not from keys, so whether "Bäch"
            // belongs depends on the locale.
            const auto sameLetters = [&](std::string_view a, std::string_view b) {
                return CompareStringsLocale(locale, a, b, true) == 0;
            };
            // No whole field and four characters: "Bachmann" belongs, while "Ba" and "Bad" don't.
            check("Bach", table.Keys->KeyPrefixLength(0, 4),
                  [&](std::string_view name) { return sameLetters(name.substr(0, 4), "Bach"); });
            // One whole field: now "Bachmann" and "Bach 2" lie outside, because the complete name
            // must match.
            check("Bach", table.Keys->KeyPrefixLength(1),
                  [&](std::string_view name) { return sameLetters(name, "Bach"); });
        }
    }
}

TEST(IndexKeys, DecimalsSortByValue) {
    KeyTable table(TestTable().Field("F", dtBcd, 0, subNone, 2).Index("I", {"F"}));
    TKeyBytes last;
    // The values carry four decimal places, so -100 is -0.01 and 12'3400 is 12.34. Both fit the
    // two places of the field.
    for (const TKarteiCurrency value : {-15'0000LL, -1LL * 100, 0LL, 12'3400LL, 100'0000LL}) {
        TestRecord record = table.Record();
        const TKarteiBcd bcd = CurrencyToBcd(2, value);
        // The field is written directly: a flag byte of 1 for a value that isn't Null, and the
        // decimal number right behind it.
        std::uint8_t* field = record.Buffer() + RecordHeaderSize;
        *field = 1;
        StoreValue(field + 1, bcd);
        const TKeyBytes key = table.Key(record);
        // The first value has no predecessor to compare with.
        if (!last.empty()) {
            EXPECT_EQ(table.Compare(last, key), -1);
        }
        last = key;
    }
}

} // namespace
} // namespace kartei
