/*
 * Converts values between types inside a single buffer: ConvertDataValue reads the source type
 * from it and writes the target type over it, so a text can be sent there and back without a
 * second buffer. The tests cover the range of each type, the influence of the locale, rounding,
 * cutting, and the zero that a failed conversion leaves behind. The last test does the same
 * between two tokens with AssignExprValue, where the value is not bound to the size of that
 * buffer.
 */
#include "engine/expression/ValueConversions.h"

#include "engine/support/DateTime.h"
#include "engine/support/Decimals.h"

#include <gtest/gtest.h>

namespace kartei {
namespace {

constexpr int German = 1031, American = 1033;

// Holds one value of changing type. Get and Put copy the bytes, which avoids reading the character
// array through a pointer of another type.
struct TBuffer {
    char Data[ValueBufferSize] = {};

    TBuffer() = default;
    // Copies at most one character less than the buffer holds, so the zero at the end remains.
    explicit TBuffer(std::string_view text) { text.copy(Data, sizeof Data - 1); }
    template <class T>
    T Get() const {
        T value;
        std::memcpy(&value, Data, sizeof value);
        return value;
    }
    template <class T>
    void Put(T value) {
        std::memcpy(Data, &value, sizeof value);
    }
};

constexpr TKarteiValueType TextType{dtString, ValueBufferSize};

TEST(ValueConversions, TextsThereAndBack) {
    const struct {
        TKarteiValueType Type;
        // Back differs from Text where a value wraps or is normalized. 70000 - 65536 gives 4464 as
        // SmallInt, -1 becomes 65535 as Word, and the hour 7 is printed as 07.
        const char *Text, *Back;
    } rows[] = {
        {{dtDate, 4}, "2024-02-29", "2024-02-29"},
        {{dtTime, 4}, "7:05:09.250", "07:05:09.250"},
        {{dtTimestamp, 8}, "2024-02-29 23:59", "2024-02-29 23:59"},
        {{dtBoolean, 2}, "true", "True"},
        {{dtSmallInt, 2}, "70000", "4464"},
        {{dtWord, 2}, "-1", "65535"},
        {{dtInteger, 4}, "-2147483648", "-2147483648"},
        {{dtLargeInt, 8}, "9223372036854775807", "9223372036854775807"},
        {{dtFloat, 8}, "1.5", "1.5"},
    };
    // All rows must give the same result for each locale, including the decimal point of 1.5 under
    // German.
    for (const int locale : {0, German, American}) {
        for (const auto& row : rows) {
            SCOPED_TRACE(row.Text);
            TBuffer buffer{row.Text};
            EXPECT_TRUE(ConvertDataValue(TextType, buffer.Data, row.Type, locale));
            EXPECT_TRUE(ConvertDataValue(row.Type, buffer.Data, TextType, locale));
            EXPECT_STREQ(buffer.Data, row.Back);
        }
    }
}

TEST(ValueConversions, OnlyBcdTextsFollowTheLocale) {
    const TKarteiValueType bcd{dtBcd, sizeof(TKarteiBcd), 2};
    const struct {
        int Locale;
        const char *Good, *Bad;
    } rows[] = {
        {German, "-12,50", "-12.50"}, {American, "-12.50", "-12,50"}, {0, "-12.50", "-12,50"}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.Locale);
        TBuffer buffer{row.Good};
        EXPECT_TRUE(ConvertDataValue(TextType, buffer.Data, bcd, row.Locale));
        // Currency counts in ten-thousandths, so -12.50 is -125000.
        EXPECT_EQ(BcdToCurrency(buffer.Get<TKarteiBcd>()), -125000);
        EXPECT_TRUE(ConvertDataValue(bcd, buffer.Data, TextType, row.Locale));
        EXPECT_STREQ(buffer.Data, row.Good);
        // The other locale's decimal sign makes the conversion fail instead of being skipped,
        // which would have changed the amount.
        buffer = TBuffer{row.Bad};
        EXPECT_FALSE(ConvertDataValue(TextType, buffer.Data, bcd, row.Locale));
        EXPECT_EQ(buffer.Get<std::int64_t>(), 0);
    }
}

TEST(ValueConversions, FailedConversionsStoreZero) {
    TBuffer buffer{"2024-02-30"};
    EXPECT_FALSE(ConvertDataValue(TextType, buffer.Data, {dtDate, 4}, 0));
    // The zero of a date is DayNumberOfZero, which need not be the number 0.
    EXPECT_EQ(buffer.Get<std::int32_t>(), DayNumberOfZero);
    buffer = TBuffer{"5000000000"};
    // Too large for 32 bits, and refused. A SmallInt, by contrast, wraps in the first test.
    EXPECT_FALSE(ConvertDataValue(TextType, buffer.Data, {dtInteger, 4}, 0));
    EXPECT_EQ(buffer.Get<std::int32_t>(), 0);
    buffer.Put(1e300);
    EXPECT_FALSE(ConvertDataValue({dtFloat, 8}, buffer.Data, {dtLargeInt, 8}, 0));
    EXPECT_EQ(buffer.Get<std::int64_t>(), 0);
    buffer.Put(std::int64_t(1) << 60);
    EXPECT_FALSE(ConvertDataValue({dtLargeInt, 8}, buffer.Data, {dtBcd, 34, 2}, 0));
    buffer.Put(std::int32_t(5));
    // There is no such conversion.
    EXPECT_FALSE(ConvertDataValue({dtDate, 4}, buffer.Data, {dtInteger, 4}, 0));
    EXPECT_EQ(buffer.Get<std::int32_t>(), 0);
}

TEST(ValueConversions, Numbers) {
    TBuffer buffer;
    buffer.Put(std::int32_t(5));
    EXPECT_TRUE(ConvertDataValue({dtInteger, 4}, buffer.Data, {dtBoolean, 2}, 0));
    // TRUE is stored as -1 in two bytes, whatever non-zero number it came from. Converted back to
    // a number it gives 1, so the original 5 is lost.
    EXPECT_EQ(buffer.Get<std::int16_t>(), -1);
    EXPECT_TRUE(ConvertDataValue({dtBoolean, 2}, buffer.Data, {dtLargeInt, 8}, 0));
    EXPECT_EQ(buffer.Get<std::int64_t>(), 1);
    buffer.Put(-0.00005); // rounds half to even
    EXPECT_TRUE(ConvertDataValue({dtFloat, 8}, buffer.Data, {dtBcd, 34, 4}, 0));
    // -0.00005 is -0.5 ten-thousandths, exactly between -1 and 0, and the even neighbour is 0.
    EXPECT_EQ(BcdToCurrency(buffer.Get<TKarteiBcd>()), 0);
    // -27000 ten-thousandths are -2.70. The conversion to SmallInt drops the decimals without
    // rounding, which gives -2 and not -3.
    buffer.Put(CurrencyToBcd(2, -27000));
    EXPECT_TRUE(ConvertDataValue({dtBcd, 34, 2}, buffer.Data, {dtSmallInt, 2}, 0));
    EXPECT_EQ(buffer.Get<std::int16_t>(), -2);
}

TEST(ValueConversions, TextsAndBytesAreCut) {
    TBuffer buffer{"abcdef"};
    // The target size of 4 includes the closing zero, which leaves room for three letters. Cutting
    // still counts as success.
    EXPECT_TRUE(ConvertDataValue({dtString, 7}, buffer.Data, {dtString, 4}, 0));
    EXPECT_STREQ(buffer.Data, "abc");
    buffer = TBuffer{"abcdef"};
    EXPECT_TRUE(ConvertDataValue({dtBytes, 6}, buffer.Data, {dtString, 4}, 0));
    EXPECT_STREQ(buffer.Data, "abc");
}

TEST(ValueConversions, LongTextsAreAssignedWhole) {
    TKarteiExprToken source, result;
    source.DataType = dtString;
    // The only digit that matters stands at the very end, so a text cut on the way would give 0
    // instead of 7.
    source.SetText(std::string(5000, '0') + "7");
    result.SetType(dtInteger, subNone, 4);
    AssignExprValue(result, source, 0);
    EXPECT_FALSE(result.IsNull);
    EXPECT_EQ(result.Value.Get<std::int32_t>(), 7);
    result.SetType(dtBlob, subMemo, 8);
    AssignExprValue(result, source, 0);
    EXPECT_EQ(result.Value.Text(), source.Value.Text());
    // The size grows from the 8 set above to 5001 characters and the closing zero.
    EXPECT_EQ(result.DataSize(), 5002);
}

} // namespace
} // namespace kartei
