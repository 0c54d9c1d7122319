/*
 * Tests how ANSI texts are compared, converted in case and turned into sort bytes under a locale
 * ID, and how the sorted string list uses this. The literals here are UTF-8, so texts with accents
 * pass through `Ansi` or are written as byte escapes. Some tests check chosen pairs, while others
 * use random texts with a fixed seed. Indexes on disk depend on these orders, so a failing order
 * test calls for caution before its expected value is changed.
 */
#include "engine/support/text/LocaleText.h"

#include "base/Text.h"
#include "engine/support/errors/EngineError.h"
#include "engine/support/text/LocaleStringList.h"

#include <gmock/gmock.h>

#include <random>

using namespace kartei;
using testing::ElementsAre;

namespace {

// PhoneBook is 65536 + 1031, the German ID with another sort order.
const int German = 1031, PhoneBook = 66567, Swedish = 1053, Turkish = 1055, Czech = 1029,
          Danish = 1030, Hungarian = 1038, OldSpanish = 1034;

std::string Ansi(const char* text) {
    return Utf8ToAnsi(text);
}

std::string Upper(int locale, std::string text) {
    UpperCaseLocale(locale, text);
    return text;
}

std::string Lower(int locale, std::string text) {
    LowerCaseLocale(locale, text);
    return text;
}

} // namespace

TEST(LocaleText, NamesSortSymbolsDigitsLetters) {
    // The space sorts before the hyphen, and both before letters: "OL Nord", "OL-Süd", "OLG".
    // "äbten" follows "Abt" because "ä" counts as "a" and "e" comes after the end of the shorter
    // word. No two names may be equal, since std::sort would leave their order open.
    const std::vector<std::string> inOrder = {
        "",       " Ost",    "-Ost",    "1. FC",  "10. FC", "Abt",    "äbten",    "Müll", "Müll-Er",
        "muller", "Müllers", "OL Nord", "OL-Süd", "OLG",    "Straße", "strasser", "Zug"};
    std::vector<std::string> names = inOrder;
    std::reverse(names.begin(), names.end());
    std::sort(names.begin(), names.end(), [](const std::string& a, const std::string& b) {
        return CompareStringsLocale(German, Ansi(a.c_str()), Ansi(b.c_str()), false) < 0;
    });
    EXPECT_EQ(names, inOrder);
}

TEST(LocaleText, AccentsNeverCountAndCaseOnlyWhenAsked) {
    // Case decides only between texts with equal letters, and then the small letter comes first,
    // so "müller" is before "Muller". "René" is after "rene" for the same reason, as the accent
    // does not count.
    struct {
        const char* A;
        const char* B;
        int WithCase, WithoutCase;
    } const cases[] = {
        {"Müller", "Muller", 0, 0},  {"müller", "Muller", -1, 0},
        {"mullers", "Muller", 1, 1}, // letters are compared before their case
        {"Straße", "Strasse", 0, 0}, {"Co-Op", "Coop", -1, -1}, // a hyphen is never ignored
        {"René", "rene", 1, 0},
    };
    for (const auto& c : cases) {
        const std::string a = Ansi(c.A), b = Ansi(c.B);
        EXPECT_EQ(CompareStringsLocale(German, a, b, false), c.WithCase) << c.A;
        // Swapping the texts must turn the sign round, or sorting with this comparison would be
        // unreliable.
        EXPECT_EQ(CompareStringsLocale(German, b, a, false), -c.WithCase) << c.A;
        EXPECT_EQ(CompareStringsLocale(German, a, b, true), c.WithoutCase) << c.A;
    }
}

TEST(LocaleText, EachLocaleHasItsOrder) {
    EXPECT_LT(CompareStringsLocale(German, Ansi("Öberg"), "Ost", true), 0);
    // Swedish has "Ö" as a letter of its own after "Z", while German sorts it as "O", and the
    // phone book order as "oe".
    EXPECT_GT(CompareStringsLocale(Swedish, Ansi("Öberg"), "Zorn", true), 0);
    EXPECT_EQ(CompareStringsLocale(PhoneBook, Ansi("Müller"), "Mueller", true), 0);
}

// Index files are sorted in these orders. A changed order would damage all existing indexes.
TEST(LocaleText, OrdersNeverChange) {
    const char orders[] =
#include "engine/support/text/LetterOrders.inc"
        ;
    std::uint32_t digest = 0;
    // The multiplication makes the order of the values count as well. A result of -1 wraps round
    // in the unsigned digest, which is well defined.
    const auto add = [&](int value) { digest = digest * 31 + value; };
    for (const std::uint8_t byte : orders) add(byte);
    EXPECT_EQ(digest, 1569576257U) << "the table";

    // The C++ standard fixes the numbers of this generator for a given seed. The texts use them
    // without a distribution, whose results may differ between libraries.
    std::mt19937 random(1);
    // Most letters of the random texts come from this small set. Some pairs of them sort as one
    // letter in some languages, such as "ch" in Czech.
    const std::string common = Ansi("aAächCHlLl·zsßSoöØdDzZ- 1½\x01");
    const auto makeText = [&] {
        // A text has 0 to 5 characters. The rare letters outside the common set are 1 to 255, so
        // no text contains a zero byte.
        std::string text(random() % 6, ' ');
        for (char& letter : text)
            letter = static_cast<char>(random() % 10 ? common[random() % common.size()]
                                                     : random() % 255 + 1);
        return text;
    };
    digest = 0;
    for (const int locale : {German, PhoneBook, Swedish, Czech, Danish, Hungarian, OldSpanish}) {
        for (int i = 0; i < 20000; i++) {
            const std::string a = makeText(), b = makeText();
            // Odd rounds ignore case and even rounds respect it.
            add(CompareStringsLocale(locale, a, b, i % 2));
        }
    }
    EXPECT_EQ(digest, 439446996U) << "comparing by it";
}

TEST(LocaleText, WithoutALocaleTextsCompareByBytes) {
    EXPECT_EQ(CompareStringsLocale(0, "abc", "ABD", true), -1);
    EXPECT_EQ(CompareStringsLocale(0, "abc", "ABD", true, 2), 0);
    // "a" is 0x61 and "A" is 0x41, so small letters sort after capitals here, unlike in a locale.
    EXPECT_EQ(CompareStringsLocale(0, "abc", "ABD", false), 1);
    EXPECT_EQ(CompareStringsLocale(0, "abc", "abcd", false), -1);
    // "ä" is above 0x7F, so the bytes must be compared as unsigned.
    EXPECT_EQ(CompareStringsLocale(0, Ansi("ä"), "z", false), 1);
}

TEST(LocaleText, ComparingStopsAtTheGivenLength) {
    EXPECT_EQ(CompareStringsLocale(German, "Abcdef", "Abcxyz", false, 3), 0);
    // The limit does not pad the shorter text: "Ab" is compared with "Abc" and comes first.
    EXPECT_EQ(CompareStringsLocale(German, "Ab", "Abcxyz", false, 3), -1);
}

TEST(LocaleText, LongTextsCompareWhole) {
    // The only difference is behind 2000 equal letters, so it would be missed if just the
    // beginning were compared.
    const std::string common(2000, 'x');
    EXPECT_EQ(CompareStringsLocale(German, common + "a", common + "b", false), -1);
}

TEST(LocaleText, UnknownLocaleIsAnError) {
    EXPECT_TRUE(IsValidLocaleID(0));
    EXPECT_TRUE(IsValidLocaleID(German));
    EXPECT_TRUE(IsValidLocaleID(PhoneBook));
    EXPECT_FALSE(IsValidLocaleID(99999));
    EXPECT_FALSE(IsValidLocaleID(1024)); // the ID of the user's own locale
    try {
        CompareStringsLocale(99999, "a", "b", false);
        FAIL();
    } catch (const EKarteiEngineError& e) {
        EXPECT_EQ(e.ErrorCode, KARTEI_CANNOTLOADLDDRV);
    }
}

TEST(LocaleText, ChangingCaseKeepsTheLength) {
    // "ß" would need two capitals and "µ" has none in the ANSI code page, so both stay. The length
    // must not change.
    EXPECT_EQ(Upper(German, Ansi("Straße, öÿµ")), Ansi("STRAßE, ÖŸµ"));
    EXPECT_EQ(Lower(German, Ansi("ÄÖÜ Straße")), Ansi("äöü straße"));
    EXPECT_EQ(Upper(0, Ansi("öl")), Ansi("ÖL"));
}

TEST(LocaleText, SortBytesHaveTheOrderOfTheirTexts) {
    const std::string letters = Ansi("aAäbcChHsSzß -1");
    std::mt19937 random(1);
    for (const int locale : {German, Czech}) {
        int decided = 0;
        for (int i = 0; i < 20000; i++) {
            struct {
                std::string Text;
                std::uint8_t Bytes[6];
                std::size_t Length;
            } a, b;
            for (auto* each : {&a, &b}) {
                for (unsigned n = random() % 9; n > 0; n--)
                    each->Text += letters[random() % letters.size()];
                // The prefix holds at most 6 bytes, and the returned length tells how many are in
                // use.
                each->Length = MakeSortPrefix(locale, each->Text, each->Bytes);
            }
            const int order = std::memcmp(a.Bytes, b.Bytes, std::min(a.Length, b.Length));
            // Equal bytes decide nothing, because the texts may still differ behind the prefix or
            // in case. Only a full comparison can tell.
            if (order == 0) continue;
            decided++;
            // memcmp promises only the sign of its result, so it is reduced to -1 or 1 first.
            ASSERT_EQ(order < 0 ? -1 : 1, CompareStringsLocale(locale, a.Text, b.Text, false))
                << a.Text << " " << b.Text;
        }
        // Without this, sort bytes that never decide anything would pass the test.
        EXPECT_GT(decided, 5000);
    }
}

// PCs with different settings must use the same order for the indexes of a table.
TEST(LocaleText, FollowsTheTableAndNotThePC) {
    // The code page is shared by the whole program, so it must be restored for the tests that
    // follow.
    const int before = AnsiCodePage();
    for (const int codePage : {1250, 1252, 1254}) {
        SetAnsiCodePage(codePage);
        // The same byte is "è" in German, which sorts as "e" after "d", and "č" in Czech, which
        // sorts before "d". The locale must decide this, whatever code page is set.
        EXPECT_GT(CompareStringsLocale(German, "\xE8", "d", false), 0) << codePage; // "è"
        EXPECT_LT(CompareStringsLocale(Czech, "\xE8", "d", false), 0) << codePage;  // "č"
        EXPECT_EQ(Upper(Turkish, "izmir"), "\xDDZM\xDDR") << codePage;
        EXPECT_EQ(Upper(German, "izmir"), "IZMIR") << codePage;
    }
    SetAnsiCodePage(before);
}

TEST(LocaleText, CharMapNamesTheLowestAndHighestLetter) {
    const TKarteiLocaleCharMap plain = CharsInLocaleOrder(0);
    for (int i = 0; i < 256; ++i) EXPECT_EQ(plain[i], i);

    const TKarteiLocaleCharMap map = CharsInLocaleOrder(German);
    // Repeating the lowest and the highest character gives bounds for the texts that begin with
    // "M". Each "M" with one more character from 32 up must lie between them.
    const std::string low = "M" + std::string(5, static_cast<char>(map[32]));
    const std::string high = "M" + std::string(5, static_cast<char>(map[255]));
    for (int i = 32; i < 256; ++i) {
        const std::string text = std::string("M") + static_cast<char>(i);
        EXPECT_LE(CompareStringsLocale(German, low, text, false), 0) << i;
        EXPECT_GE(CompareStringsLocale(German, high, text, false), 0) << i;
    }
}

TEST(LocaleStringList, KeepsOneOfEqualWords) {
    TKarteiLocaleStringList list(German);
    list.Add("Zug", 1);
    list.Add(Ansi("Straße"), 2);
    // "STRASSE" equals "Straße" in this locale, so Add returns the index of the word already
    // there, and its number stays 2.
    EXPECT_EQ(list.Add("STRASSE", 3), 0U);
    std::vector<std::int32_t> numbers;
    for (const auto& item : list) numbers.push_back(item.Number);
    EXPECT_THAT(numbers, ElementsAre(2, 1));

    // Without a locale the words differ. "STRASSE" now comes first, because "T" is 0x54 and "t" is
    // 0x74.
    list.SetLocaleID(0);
    EXPECT_EQ(list.Add("STRASSE", 3), 0U);
    EXPECT_EQ(list.Count(), 3U);
}

TEST(LocaleStringList, FindsWordsByWildcardOrFirstLetters) {
    TKarteiLocaleStringList list(German);
    for (const char* word : {"abcdef", "coma", "com*", "ende"}) list.Add(word);

    std::size_t index;
    EXPECT_TRUE(list.FindUsingPartials("Computer", index));
    EXPECT_EQ(list[index].Text, "com*");
    // "coma" also sorts before "comz", so looking only at the nearest word is not enough to find
    // "com*".
    EXPECT_TRUE(list.FindUsingPartials("comz", index));
    EXPECT_FALSE(list.FindUsingPartials("co", index));

    index = 0;
    // Only the first three letters count, so "abcxyz" matches "abcdef". The index passed in is
    // where the search starts, and from 1 on there is no match.
    EXPECT_TRUE(list.FindPartial("abcxyz", index, 3));
    EXPECT_EQ(index, 0U);
    index = 1;
    EXPECT_FALSE(list.FindPartial("abcxyz", index, 3));

    EXPECT_FALSE(TKarteiLocaleStringList().Find("a", index));
    EXPECT_EQ(index, 0U);
}
