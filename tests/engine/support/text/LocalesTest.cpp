/*
 * Checks that the locale table is well formed, that names and numbers convert into each other, and
 * that the default formats follow from the locale number alone. The first test walks the whole
 * list, while the others compare fixed samples, so a change to the locale data can break them
 * without any change to the lookup code.
 */
#include "engine/support/text/Locales.h"

#include "base/Text.h"
#include "engine/support/text/LocaleSettings.h"
#include "engine/support/text/LocaleText.h"

#include <gtest/gtest.h>

#include <set>

using namespace kartei;

TEST(Locales, AreSortedByNameAfterTheStandardOne) {
    const std::vector<TKarteiLocale>& locales = GetLocales();
    EXPECT_EQ(locales.front().Name, "ANSI Standard");
    // The search for order starts at the second entry, because the standard locale stays in front
    // whatever its name.
    EXPECT_TRUE(std::is_sorted(locales.begin() + 1, locales.end(),
                               [](const auto& a, const auto& b) { return a.Name < b.Name; }));
    std::set<std::string> names;
    for (const TKarteiLocale& locale : locales) {
        EXPECT_TRUE(names.insert(locale.Name).second) << locale.Name;
        EXPECT_TRUE(IsValidLocaleID(locale.ID)) << locale.Name;
    }
}

TEST(Locales, NamesAndNumbers) {
    EXPECT_EQ(ConvertLocaleConstantToID("german (GERMANY)"), 1031);
    // 66567 is 65536 + 1031, the German number with a sort order above the low 16 bits, so an ID
    // must not be cut to 16 bits.
    EXPECT_EQ(ConvertLocaleConstantToID("German (German Phone Book)"), 66567);
    EXPECT_EQ(ConvertIDToLocaleConstant(2055), "German (Switzerland)");
    EXPECT_TRUE(IsValidLocaleConstant("ANSI Standard"));
    EXPECT_FALSE(IsValidLocaleConstant("Klingon"));
    // Unknown names and numbers do not throw: they give 0 and an empty text.
    EXPECT_EQ(ConvertLocaleConstantToID("Klingon"), 0);
    EXPECT_EQ(ConvertIDToLocaleConstant(99999), "");
}

TEST(LocaleSettings, DependOnTheLocaleAndNotOnThePC) {
    const TKarteiLocaleSettings plain = GetDefaultLocaleSettings(0);
    EXPECT_EQ(plain.ShortDateFormat, "yyyy-mm-dd");
    EXPECT_EQ(plain.LongMonthNames[11], "December");

    const TKarteiLocaleSettings german = GetDefaultLocaleSettings(1031);
    EXPECT_EQ(german.ShortDateFormat, "dd.MM.yyyy");
    EXPECT_EQ(german.LongDateFormat, "dddd, d. MMMM yyyy");
    EXPECT_EQ(german.DateSeparator, ".");
    EXPECT_EQ(german.ShortTimeFormat, "hh:mm");
    EXPECT_EQ(german.DecimalSeparator, ",");
    EXPECT_EQ(german.ThousandSeparator, ".");
    // The settings hold ANSI text, so anything beyond ASCII is converted before it is compared
    // with a UTF-8 literal.
    EXPECT_EQ(AnsiToUtf8(german.CurrencyString), "€");
    EXPECT_EQ(german.CurrencyFormat, 3);
    // Day names start with Sunday at index 0, and month names with January.
    EXPECT_EQ(german.LongDayNames[0], "Sonntag");
    EXPECT_EQ(AnsiToUtf8(german.LongMonthNames[2]), "März");

    const TKarteiLocaleSettings american = GetDefaultLocaleSettings(1033);
    EXPECT_EQ(american.ShortDateFormat, "M/d/yyyy");
    EXPECT_EQ(american.LongTimeFormat, "h:mm:ss AMPM");
    EXPECT_EQ(american.CurrencyString, "$");
    EXPECT_EQ(american.CurrencyFormat, 0);
}
