/*
 * Checks how text is cut into a word list, and what remains when event handlers throw. Words
 * renders a list in its own order as "text@number ", so that whole lists compare as strings.
 */
#include "engine/fulltext/WordLists.h"

#include <gtest/gtest.h>

namespace kartei {
namespace {

std::string Words(std::string_view text, const TKarteiWordRules& rules = {},
                  const TKarteiEngineEvents& events = {}) {
    TKarteiLocaleStringList list(1031);
    BuildWordList(events, "Posten", "Lage", text, rules, list);
    std::string words;
    for (const auto& word : list) words += word.Text + "@" + std::to_string(word.Number) + " ";
    return words;
}

TEST(WordLists, CutsCountsAndPlacesWords) {
    EXPECT_EQ(Words(""), "");
    // The number is the offset of the first appearance. The later "nord" joins "Nord", and "gehts"
    // has lost its apostrophe.
    EXPECT_EQ(Words("Nord-Ost geht's (H\xF6h\xFF) nord"), "gehts@9 H\xF6h@17 Nord@0 Ost@5 ");
    EXPECT_EQ(Words("ab* c"), "ab@0 c@4 ");
    EXPECT_EQ(Words("ab* c", {.PartialWords = true}), "ab*@0 c@4 ");
    EXPECT_EQ(Words(std::string(70, 'x') + " y"), std::string(61, 'x') + "@0 y@71 ");
    std::string many = "b B ";
    for (int i = 0; i < 70000; i++) many += "a ";
    // Here the number is a count, which stops at 65535 for the 70000 words.
    EXPECT_EQ(Words(many, {.Occurrences = true}), "a@65535 b@2 ");
}

TEST(WordLists, HandlersThatThrowChangeNothing) {
    TKarteiEngineEvents events;
    events.OnTextIndexTokenFilter = [](auto, auto, std::string_view word, bool& include) {
        include = word == "ja";
        // Throws after include was set to false, yet the word has to stay.
        if (word == "kaputt") throw std::runtime_error("kaputt");
    };
    EXPECT_EQ(Words("ja nein kaputt", {}, events), "ja@0 kaputt@8 ");
    events.OnTextIndexFilter = [](auto, std::string_view field, std::string& text) {
        text = "anders";
        // The new text is already set at this point, but the caller must get the old one.
        if (field == "Name") throw std::runtime_error("kaputt");
    };
    EXPECT_EQ(TextIndexFilter(events, "Posten", "Lage", "so"), "anders");
    EXPECT_EQ(TextIndexFilter(events, "Posten", "Name", "so"), "so");
}

} // namespace
} // namespace kartei
