#include "framework/formats/ReportValues.h"
#include "framework/formats/RptFontStyle.h"
#include "platform/system/System.h"

#include <gtest/gtest.h>

namespace {

const QVariant Null;

// Tests the euro sign behind the number, as in Germany, and in front.
class Amounts : public testing::Test {
protected:
    Amounts() { Use(3); }
    ~Amounts() override { SetUserLocaleForTests(old_); }
    static void Use(int currencyFormat) {
        UserLocale german = GetUserLocale();
        german.DecimalSeparator = ",";
        german.ThousandSeparator = ".";
        german.CurrencyString = "€";
        german.CurrencyFormat = currencyFormat;
        german.CurrencyDecimals = 2;
        SetUserLocaleForTests(german);
    }

private:
    const UserLocale old_ = GetUserLocale();
};

} // namespace

TEST(ReportValues, Integers) {
    struct {
        QVariant Value;
        const char* Positive;
        const char* All;
        const char* Year;
    } const cases[] = {
        {Null, "", "", ""},
        {0, "", "0", "00"},
        {-3, "", "-3", ""},
        {7, "7", "7", "07"},
        {2005, "2005", "2005", "05"},
        {1999, "1999", "1999", "99"},
        {qint64(5000000000), "5000000000", "5000000000", "00"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(IntFeldToRptStr(c.Value), c.Positive) << c.All;
        EXPECT_EQ(IntFeldToRptStrNull(c.Value), c.All) << c.All;
        EXPECT_EQ(Int2FeldToRptStr(c.Value), c.Year) << c.All;
    }
    EXPECT_EQ(Int2FeldToRptStrEx(1234, false), "1234");
    EXPECT_EQ(VarToRptIntStr(3, false, true, false), "+3");
    EXPECT_EQ(VarToRptIntStr(0, true, true, false), "0");
    EXPECT_EQ(VarToRptIntStr(-3, true, true, false), "");
}

TEST_F(Amounts, HaveTheCurrencyOfTheSystem) {
    EXPECT_EQ(BetragFeldToRptStr(0), "0,00 €");
    EXPECT_EQ(BetragFeldToRptStr(Null), "");
    EXPECT_EQ(BetragFeldToRptStr(12345.5), "12.345,50 €");
    EXPECT_EQ(BetragFeldToRptStr(-12.0), "-12,00 €");
    EXPECT_EQ(ZahlFeldToRptStr(0.0, false, true), "");
    EXPECT_EQ(ZahlFeldToRptStr(12345.5, false, false), "12345,50");
    Use(0);
    EXPECT_EQ(BetragFeldToRptStr(8), "€8,00");
}

TEST_F(Amounts, RoundHalvesUp) {
    EXPECT_EQ(FloatFeldToRptStr(2.675, 2), "2,68");
    EXPECT_EQ(FloatFeldToRptStr(0.5, 0), "1");
    EXPECT_EQ(FloatFeldToRptStr(-0.001, 2), "0,00");
    EXPECT_EQ(FloatFeldToRptStr(Null, 2), "");
}

TEST(ReportValues, Flags) {
    struct {
        QVariant Value;
        const char *Sex, *Letter, *Yes, *X, *ZeroX;
    } const cases[] = {
        {Null, "X_Mixed", "B", "", "", "0"},
        {true, "M_Male", "M", "J_Yes", "X", "X"},
        {false, "W_Female", "F", "N_No", "", "0"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(GeschlechtFeldToRptStr(c.Value), c.Sex);
        EXPECT_EQ(GeschlechtFeldToKuerzel(c.Value), c.Letter);
        EXPECT_EQ(BoolFeldToRptStr(c.Value, true), c.Yes);
        EXPECT_EQ(BoolFeldToX(c.Value), c.X);
        EXPECT_EQ(BoolFeldTo0X(c.Value), c.ZeroX);
    }
}

TEST(RptFontStyle, MarksAreRemovedFromTheText) {
    const auto parse = [](QString text) {
        const TFontStyles styles = ParseRptFontStyle(text);
        return std::pair(styles, text);
    };
    EXPECT_EQ(parse(RptMark::Bold + QString(RptMark::Underline) + "Altdorf"),
              std::pair(fsBold | fsUnderline, QString("Altdorf")));
    EXPECT_EQ(parse(QString(QChar(0)) + QChar(7) + RptMark::StrikeOut),
              std::pair(TFontStyles(fsStrikeOut), QString()));
    EXPECT_EQ(parse("\t\1x"), std::pair(TFontStyles(), QString("\t\1x")));
}
