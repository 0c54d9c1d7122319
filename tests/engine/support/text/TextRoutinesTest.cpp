/*
 * Pins down the small text and byte helpers by their edge values: wildcard matching, name
 * comparison, strict integer parsing, tokens, character sets, byte counts, scrambling and GUID
 * texts. The tests share no state. Text beyond ASCII goes through Utf8ToAnsi first, since the name
 * comparison works on ANSI bytes.
 */
#include "engine/support/text/TextRoutines.h"

#include "base/Errors.h"
#include "base/Text.h"

#include <gtest/gtest.h>

using namespace kartei;

// Without SQL mode only * is special, so "a?c" and "a_c" are literal text. In SQL mode % and _
// take over, and the escape character makes the next one literal; at the end of a pattern it
// stands for itself. "abcbcd" against "a*bcd" needs a second attempt: the first "bc" is followed
// by b instead of d, so the star has to take more.
TEST(TextRoutines, WildcardMatch) {
    struct {
        const char* Value;
        const char* Pattern;
        bool SQLMode;
        bool Matches;
    } const cases[] = {
        {"Admin", "adm*", false, true}, {"Admin", "*", false, true},
        {"", "*", false, true},         {"", "", false, true},
        {"", "a", false, false},        {"abc", "a?c", false, false},
        {"abc", "a_c", false, false},   {"abc", "a_c", true, true},
        {"abc", "%c", true, true},      {"abcbcd", "a*bcd", false, true},
        {"abc", "*b", false, false},    {"abc", "abc*", false, true},
        {"a%b", "a\\%b", true, true},   {"axb", "a\\%b", true, false},
        {"a_b", "%\\_b", true, true},   {"axb", "%\\_b", true, false},
        {"a\\", "a\\", true, true},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(WildcardMatch(c.Value, c.Pattern, c.SQLMode, c.SQLMode ? '\\' : 0), c.Matches)
            << c.Value << " like " << c.Pattern;
    }
    // The last argument makes the match respect case, which it ignores otherwise.
    EXPECT_FALSE(WildcardMatch("Admin", "adm*", false, 0, true));
}

TEST(TextRoutines, WildcardMatchIsNeverSlow) {
    const std::string value(5000, 'a');
    std::string pattern;
    for (int i = 0; i < 40; ++i) pattern += "a*";
    // The final b fails for every way of sharing 5000 letters among 40 stars. A matcher that tried
    // all of them would practically never return; going back to the latest star alone is enough.
    EXPECT_FALSE(WildcardMatch(value, pattern + "b"));
}

TEST(TextRoutines, NamesCompareWithoutBlanksAndCase) {
    EXPECT_TRUE(SameName(" Teiln ", "TEILN"));
    EXPECT_TRUE(SameName(Utf8ToAnsi("Läufer"), Utf8ToAnsi("LÄUFER")));
    EXPECT_FALSE(SameName(Utf8ToAnsi("Läufer"), "Laufer"));
}

TEST(TextRoutines, Integers) {
    EXPECT_EQ(TextToInt("-2147483648"), INT32_MIN);
    EXPECT_EQ(TextToInt("+7"), 7);
    EXPECT_EQ(TextToInt64("9223372036854775807"), INT64_MAX);
    // Blanks, a lone or double sign, fractions and hexadecimal digits are errors, and so is
    // 2147483648, one more than the type holds.
    for (const char* text : {"", " 1", "1 ", "1.0", "+-1", "+", "2147483648", "0x1F"}) {
        EXPECT_THROW(TextToInt(text), EConvertError) << text;
    }
}

TEST(TextRoutines, ExtractTokenLeavesTheRest) {
    std::string_view text = "a;b;";
    EXPECT_EQ(ExtractToken(text, ';'), "a");
    EXPECT_EQ(ExtractToken(text, ';'), "b");
    // After the last separator the rest is empty, which gives an empty token and no error.
    EXPECT_EQ(ExtractToken(text, ';'), "");
    EXPECT_EQ(text, "");
}

TEST(TextRoutines, CharSetsBecomeSortedText) {
    // The second z disappears, and the order is that of unsigned bytes, with 0xFF last.
    EXPECT_EQ(CharSetToText(TextToCharSet("zA\xFF z")), " Az\xFF");
}

TEST(TextRoutines, ByteCounts) {
    EXPECT_EQ(CompareBytes("a\xFF", "aa", 2), 1);
    // With the flag set, 0xFF sorts before 'a', as a signed byte of -1 would.
    EXPECT_EQ(CompareBytes("a\xFF", "aa", 2, true), -1);
    const std::string same(300, '\0');
    // Both counts stop at 254, even though all 300 bytes qualify.
    EXPECT_EQ(CommonPrefixLength(same.data(), same.data(), 300), 254);
    EXPECT_EQ(CommonPrefixLength("abcd", "abxd", 4), 2);
    // The pointer is to the last byte, and the count runs backwards from there.
    EXPECT_EQ(TrailingZeroCount(&same[299], 300), 254);
    EXPECT_EQ(TrailingZeroCount(&"ab\0\0"[3], 4), 2);
    EXPECT_EQ(RoundUp(256, 256), 256);
    EXPECT_EQ(RoundUp(257, 256), 512);
    // The counter restarts at 1, so it becomes neither 0 nor negative.
    EXPECT_EQ(NextCounter(INT32_MAX), 1);
}

TEST(TextRoutines, ScramblingTwiceRestoresTheBytes) {
    std::string text(3, '\0');
    ScrambleBytes(text.data(), text.size(), 255, 0);
    EXPECT_EQ(text, std::string({'\xFF', '\xFF', '\xFF'}));
    ScrambleBytes(text.data(), text.size(), 255, 0);
    EXPECT_EQ(text, std::string(3, '\0'));
}

TEST(TextRoutines, GUIDTextsHaveTheirFormAndDiffer) {
    const std::string guid = NewGUIDText();
    EXPECT_TRUE(std::all_of(guid.begin(), guid.end(),
                            [](char c) { return std::strchr("{-}0123456789ABCDEF", c); }));
    // 32 digits, 4 hyphens and 2 braces make 38 characters.
    EXPECT_EQ(guid.size(), 38U);
    EXPECT_EQ(guid[0], '{');
    EXPECT_EQ(guid[24], '-');
    EXPECT_NE(guid, NewGUIDText());
}
