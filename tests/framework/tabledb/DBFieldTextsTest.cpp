/*
 * Checks how texts turn into integer, time and currency values of fields. The fixture opens a
 * table in memory and appends one record that isn't posted, so each conversion overwrites the same
 * fields and every case starts from what the previous one left. One test also changes the user
 * locale, which the destructor puts back for the tests that follow.
 */
#include "framework/tabledb/DBFieldTexts.h"

#include "platform/system/System.h"
#include "support/framework/Print.h"
#include "tables/memory/MemTable.h"

#include <gtest/gtest.h>

namespace {

class DBFieldTexts : public testing::Test {
protected:
    DBFieldTexts() {
        Table.Open();
        Table.Append();
    }
    ~DBFieldTexts() { SetUserLocaleForTests(before_); }
    static void SetDecimalSeparator(const QString& separator) {
        UserLocale locale = GetUserLocale();
        locale.DecimalSeparator = separator;
        SetUserLocaleForTests(locale);
    }
    QVariant Value(const QString& name) { return Table.FieldByName(name).Value(); }

    TMemTable Table{"Teiln", {{"Nr", ftInteger}, {"Zeit", ftInteger}, {"Betrag", ftCurrency}}};

private:
    // Read while the fixture is constructed, before a test body can change the separator.
    UserLocale before_ = GetUserLocale();
};

} // namespace

TEST_F(DBFieldTexts, Integers) {
    // Text that isn't a number gives 0, but empty text gives no value at all.
    const std::pair<const char*, QVariant> cases[] = {{"17", 17}, {"x7", 0}, {"", {}}};
    for (const auto& [text, value] : cases) {
        SetIntFeldFromStr(Table, "Nr", text);
        EXPECT_EQ(Value("Nr"), value) << text;
    }
}

// Imports read all lines with the same format object.
TEST_F(DBFieldTexts, InvalidTimesDoNotKeepTheFormerValue) {
    TWKZeit format;
    format.Init(1234, MMMSS);
    // Times count hundredths of a second: 62:03 is 62 * 60 + 3 = 3723 seconds, so 372300. Invalid
    // texts come after valid ones, so a value left over in the field or in the format would be
    // noticed.
    const std::pair<const char*, int> cases[] = {
        {"62:03", 372300}, {"abc", Zeit::Keine}, {"0:01", 100}, {"", Zeit::Keine}};
    for (const auto& [text, value] : cases) {
        SetZeitFeldFromStr(Table, "Zeit", text, format);
        EXPECT_EQ(Value("Zeit"), value) << text;
    }
}

TEST_F(DBFieldTexts, AmountsAcceptBothSeparators) {
    const struct {
        const char* Text;
        QVariant Value;
    } cases[] = {
        {"12,50", 12.5}, {"12.50", 12.5}, {"\"12,50\"", 12.5}, {"-3", -3.0},
        {"abc", {}},     {"", {}},        {"1.234,50", {}},
    };
    for (const char* separator : {".", ","}) {
        SetDecimalSeparator(separator);
        for (const auto& [text, value] : cases) {
            SetCurrencyFieldFromText(Table, "Betrag", text, false);
            EXPECT_EQ(Value("Betrag"), value) << text << separator;
            SetCurrencyFieldFromText(Table, "Betrag", text, true);
            // With true as last argument, texts without a valid amount give 0 instead of null.
            EXPECT_EQ(Value("Betrag"), value.isNull() ? QVariant(0.0) : value) << text << separator;
        }
    }
}
