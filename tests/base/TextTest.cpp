#include "base/Text.h"

#include <gtest/gtest.h>

TEST(Text, EveryByteIsRestoredAfterConversionToUnicode) {
    std::string all;
    for (int i = 0; i < 256; ++i) all += static_cast<char>(i);
    for (int page : {874, 1250, 1251, 1252, 1253, 1254, 1255, 1256, 1257, 1258}) {
        const std::u16string text = AnsiToUnicode(all, page);
        EXPECT_TRUE(FitsAnsi(text, page)) << page;
        EXPECT_EQ(UnicodeToAnsi(text, page), all) << page;
    }
}

TEST(Text, LettersOutsideTheCodePageAreReplacedBySimilarOnes) {
    const struct {
        int page;
        const char16_t* text;
        const char* ansi;
    } cases[] = {
        {1252, u"Jürgen 5 €", "J\xFCrgen 5 \x80"},
        {1252, u"Dvořák Łódź ğış",
         "Dvor\xE1k L\xF3"
         "dz gis"},
        {1250, u"Dvořák", "Dvo\xF8\xE1k"},
        {1251, u"Ölstraße Æ", "Olstrasse AE"},
        {1252, u"Nguyễn Ǆ", "Nguy\xEAn D\x8E"},
        {1258, u"ễ", "\xEA\xDE"}, // a letter with its tone mark
        // Some systems write the accents in file names as separate characters.
        {1252, u"Ju\u0308rgen q\u0301", "J\xFCrgen q"},
        {1252, u"a 漢字 😀b", "a  b"},
        {1252,
         u"1\u202F000 \u2212"
         u"5",
         "1\xA0"
         "000 -5"},
    };
    for (const auto& c : cases) EXPECT_EQ(UnicodeToAnsi(c.text, c.page), c.ansi) << c.ansi;
    EXPECT_TRUE(FitsAnsi(u"Jürgen €", 1252));
    EXPECT_FALSE(FitsAnsi(u"Dvořák", 1252));
}

// Names are written in Latin letters as in the passports of their countries.
TEST(Text, CyrillicAndGreekNamesAreTransliterated) {
    const struct {
        const char16_t* text;
        const char* latin;
    } cases[] = {
        {u"Жуков Юрий", "Zhukov Iurii"},
        {u"ЖУКОВ Щ", "ZHUKOV Shch"},
        {u"Олександр Їжак", "Oleksandr Izhak"},
        {u"Παπαδόπουλος", "Papadopoulos"},
        {u"Σταύρος Ευθυμίου", "Stavros Efthymiou"},
        {u"ΜΠΑΚΟΓΙΑΝΝΗΣ Άγγελος", "BAKOGIANNIS Angelos"},
        {u"Λάμπρος", "Lampros"},
    };
    for (const auto& c : cases) EXPECT_EQ(UnicodeToAnsi(c.text, 1252), c.latin);
    EXPECT_EQ(UnicodeToAnsi(u"Жук", 1251), "\xC6\xF3\xEA"); // a code page that has these letters
}

TEST(Text, Utf8) {
    const std::string good = "a\xC3\xBC\xE2\x82\xAC\xF0\x9F\x98\x80z";
    EXPECT_EQ(Utf8ToUnicode(good), u"aü€😀z");
    EXPECT_EQ(UnicodeToUtf8(u"aü€😀z"), good);

    const struct {
        const char* utf8;
        const char16_t* text;
    } broken[] = {
        {"a\xFCz", u"a\uFFFDz"},                           // 8-bit text, not UTF-8
        {"a\xE2\x82", u"a\uFFFD"},                         // cut off
        {"a\xE2\x82z", u"a\uFFFDz"},                       // a letter within the sequence
        {"\xC0\xAF", u"\uFFFD\uFFFD"},                     // overlong
        {"\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD"},           // surrogate
        {"\xF4\x90\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD"}, // beyond the last Unicode character
    };
    for (const auto& c : broken) EXPECT_EQ(Utf8ToUnicode(c.utf8), c.text) << c.utf8;

    const char16_t half[] = {0xD83D, 'z', 0xDE00, 0};
    EXPECT_EQ(UnicodeToUtf8(half), "\xEF\xBF\xBDz\xEF\xBF\xBD");
}

TEST(Text, ConversionsUseTheSetCodePageByDefault) {
    SetAnsiCodePage(1250);
    EXPECT_EQ(AnsiToUtf8("\xF8"), "ř");
    SetAnsiCodePage(65001); // not an 8-bit page
    EXPECT_EQ(AnsiCodePage(), 1252);
    EXPECT_EQ(Utf8ToAnsi("ø"), "\xF8");
}
