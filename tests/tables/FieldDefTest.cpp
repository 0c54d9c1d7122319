/*
 * Checks ToFieldValue, which turns any QVariant into the value that a field of a given type keeps.
 * One table pairs given values with the kept result, and two more hold values that must be
 * refused. A value that cannot be read as the type gives EConvertError, and a number outside the
 * type's range gives EDatabaseError.
 */
#include "tables/dataset/FieldDef.h"

#include "base/Errors.h"

#include <gtest/gtest.h>

#include <QDateTime>
#include <QTimeZone>

TEST(FieldDef, ConvertsValuesThatFitTheField) {
    const QDateTime noon(QDate(2024, 6, 1), QTime(12, 0));
    struct TValueCase {
        TFieldDef Field;
        QVariant Given;
        QVariant Kept;
    };
    // 12.6 is rounded to 13, and empty text or an invalid date becomes null. Text is cut by
    // characters, not by UTF-16 units: four times u with a combining mark gives three letters at
    // length 3, and the emoji counts as one of two although it takes two units.
    const TValueCase cases[] = {
        {{"", ftInteger}, "12", 12},
        {{"", ftInteger}, 12.6, 13},
        {{"", ftInteger}, true, 1},
        {{"", ftInteger}, "", QVariant()},
        {{"", ftFloat}, "12.5", 12.5},
        {{"", ftBoolean}, "TRUE", true},
        {{"", ftBoolean}, 0, false},
        {{"", ftString}, 12.5, "12.5"},
        {{"", ftString}, false, "False"},
        {{"", ftString, 3}, QString("u\u0308u\u0308u\u0308u\u0308"), "üüü"},
        {{"", ftString, 2}, QString::fromUtf8("a😀b"), QString::fromUtf8("a😀")},
        {{"", ftFixedChar, 4}, "ab   ", "ab  "},
        {{"", ftDate}, noon, noon.date()},
        {{"", ftDate}, QDate(), QVariant()},
        {{"", ftTime}, "12:00:00", noon.time()},
        {{"", ftDateTime}, ValueAsText(noon), noon},
        {{"", ftDateTime}, noon.toUTC(), noon},
        {{"", ftDateTime}, noon.date(), noon.date().startOfDay()},
    };
    for (const TValueCase& c : cases) {
        const QVariant kept = ToFieldValue(c.Field, c.Given);
        EXPECT_EQ(kept, c.Kept) << ValueAsText(c.Given).toStdString();
        // QVariant compares numbers of different types by value, so 13.0 would pass as 13 without
        // this check.
        EXPECT_EQ(kept.typeId(), c.Kept.typeId()) << ValueAsText(c.Given).toStdString();
    }
}

TEST(FieldDef, RefusesValuesThatDoNotFitTheType) {
    const std::pair<TFieldType, QVariant> wrong[] = {
        {ftInteger, "x7"},         {ftInteger, "1,5"},
        {ftFloat, "12,5"},         {ftFloat, "nan"},
        {ftBoolean, "ja"},         {ftDate, "31.1.2024"},
        {ftDateTime, QTime(1, 2)}, {ftInteger, QDate(2024, 1, 1)},
    };
    for (const auto& [type, value] : wrong) {
        EXPECT_THROW(ToFieldValue({"", type}, value), EConvertError)
            << ValueAsText(value).toStdString();
    }
    // Each number lies just outside its type: Smallint ends at 32767, Word starts at 0, Integer
    // ends at 2147483647, and 1e19 is above the 64-bit limit of about 9.22e18.
    const std::pair<TFieldType, QVariant> tooLarge[] = {
        {ftSmallint, 32768}, {ftWord, -1}, {ftInteger, Q_INT64_C(2147483648)}, {ftLargeint, 1e19}};
    for (const auto& [type, value] : tooLarge) {
        EXPECT_THROW(ToFieldValue({"", type}, value), EDatabaseError)
            << ValueAsText(value).toStdString();
    }
}
