/*
 * Tests how field values become index keys, how sizes follow from a field's type, subtype and
 * length, how types are written in SQL, and which texts are accepted as values. Keys are compared
 * as std::string, which compares unsigned bytes, so their order must come from the bytes alone.
 * The helpers build a field definition first and let the engine compute its sizes before a key is
 * made from it.
 */
#include "engine/support/FieldValues.h"

#include "base/Text.h"
#include "engine/support/Decimals.h"

#include <gtest/gtest.h>

#include <limits>

using namespace kartei;

namespace {

TKarteiFieldDefinition Field(TKarteiDataType type, int length = 0,
                             TKarteiSubType subType = subNone) {
    TKarteiFieldDefinition field;
    field.DataType = type;
    field.SubType = subType;
    field.Length = static_cast<std::uint16_t>(length);
    // The size depends on type, subtype and length, so these must be set before.
    ComputeDataSize(field);
    return field;
}

template <typename TValue>
std::string Key(TKarteiDataType type, TValue value) {
    const TKarteiFieldDefinition field = Field(type);
    // The extra byte is for the 1 that stands before the value in a key.
    std::string key(1 + static_cast<std::size_t>(KeyDataSize(field)), '\1');
    BuildKeyValue(field, &value, key.data(), false, 0);
    return key;
}

template <typename TValue>
void ExpectSorted(TKarteiDataType type, std::initializer_list<TValue> values) {
    // The empty string sorts before each key, so the first value passes and each later one must be
    // greater than the one before.
    std::string last;
    for (const TValue value : values) {
        const std::string key = Key(type, value);
        EXPECT_LT(last, key) << +value;
        last = key;
    }
}

} // namespace

TEST(FieldValues, KeysOfNumbersSortAsTheNumbers) {
    // 255 and 256 are 0x00FF and 0x0100, which sort correctly only if the high byte comes first.
    // Negative numbers also need a changed sign bit to sort before 0.
    ExpectSorted<std::int16_t>(dtSmallInt, {INT16_MIN, -256, -1, 0, 1, 255, 256, INT16_MAX});
    ExpectSorted<std::uint16_t>(dtWord, {0, 1, 255, 256, UINT16_MAX});
    ExpectSorted<std::int32_t>(dtInteger, {INT32_MIN, -65536, -1, 0, 1, 65535, 65536, INT32_MAX});
    ExpectSorted<std::int64_t>(dtLargeInt, {INT64_MIN, -1, 0, 1, INT64_MAX});
    const double infinity = std::numeric_limits<double>::infinity();
    ExpectSorted<double>(
        dtFloat, {-infinity, -1e300, -1.5, -1, -1e-300, 0, 1e-300, 1, 1.5, 1e300, infinity});
    // The two zeros are equal as numbers but differ in their sign bit. Different keys would keep a
    // search for one from finding the other.
    EXPECT_EQ(Key(dtFloat, -0.0), Key(dtFloat, 0.0));
    // -1 is FFFFFFFF, and with the sign bit inverted it becomes 7FFFFFFF, just below 80000000, the
    // key of 0.
    EXPECT_EQ(Key(dtInteger, std::int32_t(-1)), "\1\x7F\xFF\xFF\xFF");

    std::string last;
    for (const TKarteiCurrency value : {INT64_MIN, TKarteiCurrency(-10001), TKarteiCurrency(-1),
                                        TKarteiCurrency(0), TKarteiCurrency(1), INT64_MAX}) {
        const std::string key = Key(dtBcd, CurrencyToBcd(4, value));
        EXPECT_LT(last, key) << value;
        last = key;
    }
    // A zero has one key, whatever number of decimal places it was made with.
    EXPECT_EQ(Key(dtBcd, TKarteiBcd()), Key(dtBcd, CurrencyToBcd(2, 0)));
}

TEST(FieldValues, KeysOfTextsEndWithZeros) {
    const TKarteiFieldDefinition field = Field(dtString, 5);
    // The key has the leading byte, five characters and a terminating zero. It is filled with ones
    // so that a zero missing at the end is noticed.
    std::string key(7, '\1');
    // Ignoring case turns FC into DC and "b" into "B". What follows the zero in the record, here
    // "xyz", must not reach the key, or equal texts would get different keys.
    BuildKeyValue(field,
                  "\xFC"
                  "b\0xyz",
                  key.data(), true, 1031);
    EXPECT_EQ(key, std::string("\1\xDC"
                               "B\0\0\0\0",
                               7));
    // A damaged record may have a text without a terminating zero.
    BuildKeyValue(field, "abcdef", key.data(), false, 0);
    EXPECT_EQ(key, "\1abcdef");
}

TEST(FieldValues, SizesOfTheTypes) {
    // One byte is added for the terminating zero, also for wide characters: 20 * 2 + 1 = 41. A
    // GUID in braces has 38 characters, so it needs 39 bytes.
    EXPECT_EQ(+Field(dtString, 20).DataSize, 21);
    EXPECT_EQ(+Field(dtString, 20, subWideChar).DataSize, 41);
    EXPECT_EQ(+Field(dtBlob).DataSize, 8);
    EXPECT_EQ(+Field(dtBcd).DataSize, 34);
    EXPECT_EQ(KeyDataSize(Field(dtBcd)), 8);
    EXPECT_EQ(+Field(dtVarBytes, 16).DataSize, 16);
    EXPECT_EQ(MaxDataSize(dtString, subGUID), 39);
}

TEST(FieldValues, TypeWords) {
    // The third argument is the data size, so the length shown for a text is one less, without the
    // terminating zero. For bytes the size is shown as it is.
    EXPECT_EQ(FieldTypeText(dtString, subNone, 21, 0), "VARCHAR(20)");
    EXPECT_EQ(FieldTypeText(dtString, subFixedChar, 21, 0), "CHAR(20)");
    EXPECT_EQ(FieldTypeText(dtBcd, subNone, 34, 2), "DECIMAL(0,2)");
    EXPECT_EQ(FieldTypeText(dtInteger, subAutoInc, 4, 0), "AUTOINC");
    EXPECT_EQ(FieldTypeText(dtBytes, subNone, 16, 0), "BYTES(16)");
    EXPECT_EQ(FieldTypeText(13, 0, 0, 0), "");
}

TEST(FieldValues, TextsThatFitTheType) {
    // The numbers lie at or just beyond the limits of their types. 2024 is a leap year and 2023 is
    // not. A timestamp accepts a date with a time or a time alone, while a time refuses
    // CURRENT_DATE.
    struct {
        int Type;
        const char* Text;
        bool Valid;
    } const cases[] = {
        {dtBlob, "", true},
        {dtBlob, "x", false},
        {dtString, "x", true},
        {dtBoolean, "true", true},
        {dtBoolean, "1", false},
        {dtSmallInt, "-32768", true},
        {dtSmallInt, "70000", false},
        {dtWord, "65535", true},
        {dtWord, "-1", false},
        {dtInteger, "2147483648", false},
        {dtLargeInt, "-9223372036854775808", true},
        {dtFloat, "1.5E3", true},
        {dtFloat, "1,5", false},
        {dtBcd, "-12.345", true},
        {dtDate, "current_date", true},
        {dtDate, "2023-02-29", false},
        {dtTime, "10:00 pm", true},
        {dtTime, "CURRENT_DATE", false},
        {dtTimestamp, "CURRENT_TIME", true},
        {dtTimestamp, "2024-02-29 23:59", true},
        {dtTimestamp, "23:59", true},
        {dtTimestamp, "2024-02-29 24:00", false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(IsValidValueText(c.Text, c.Type), c.Valid) << c.Type << " " << c.Text;
    }
}
