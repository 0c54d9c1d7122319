/*
 * Cuts a text into words and lists them with their position or their count, and supplies the
 * default stop words and character sets. BuildWordList goes through the text once, and each
 * finished word passes the application's token filter before it is added. It doesn't call
 * TextIndexFilter, so a caller that wants the application to change the whole text first has to do
 * that itself.
 */
#include "engine/fulltext/WordLists.h"

#include <algorithm>

namespace kartei {

static const int MaxOccurrences = 65535;

std::vector<std::string> GetDefaultTextIndexStopWords() {
    return {"A",  "AN",   "AND", "BE",   "FOR", "HOW", "IN",   "IS",   "IT",    "OF",  "ON",
            "OR", "THAT", "THE", "THIS", "TO",  "WAS", "WHAT", "WHEN", "WHICH", "WHY", "WILL"};
}

static void AddRange(TKarteiCharSet& set, int first, int last) {
    // The counter is an int because a signed char can't count from 128 to 254.
    for (int c = first; c <= last; c++) set.Add(static_cast<char>(c));
}

TKarteiCharSet GetDefaultTextIndexSpaceChars() {
    TKarteiCharSet set = TextToCharSet("*+,-./:;<=>\\`");
    AddRange(set, 1, ' ');
    return set;
}

TKarteiCharSet GetDefaultTextIndexIncludeChars() {
    TKarteiCharSet set = TextToCharSet("0123456789_");
    AddRange(set, 'A', 'Z');
    AddRange(set, 'a', 'z');
    AddRange(set, 128, 254);
    return set;
}

// Asks the handler whether to include the word. If it doesn't set `include`, the previous word's
// answer applies.
static void TextIndexTokenFilter(const TKarteiEngineEvents& events, std::string_view tableName,
                                 std::string_view fieldName, std::string_view word, bool& include) {
    try {
        if (events.OnTextIndexTokenFilter)
            return events.OnTextIndexTokenFilter(tableName, fieldName, word, include);
    } catch (...) {
        // If the handler throws, the word is included.
    }
    include = true;
}

void BuildWordList(const TKarteiEngineEvents& events, std::string_view tableName,
                   std::string_view fieldName, std::string_view text, const TKarteiWordRules& rules,
                   TKarteiLocaleStringList& wordList) {
    wordList.Clear();
    std::string word;
    int position = 0;
    bool include = false;
    const auto endWord = [&] {
        if (word.empty()) return;
        TextIndexTokenFilter(events, tableName, fieldName, word, include);
        if (include) {
            // When counting, a new word starts at 0 and the next line raises it to 1. Otherwise it
            // keeps its position.
            auto& item = wordList[wordList.Add(word, rules.Occurrences ? 0 : position)];
            if (rules.Occurrences) item.Number = std::min(item.Number + 1, MaxOccurrences);
        }
        word.clear();
    };
    for (std::size_t i = 0; i < text.size(); i++) {
        // Tested before the space characters, because "*" is one of them by default and would end
        // the word.
        const bool isWildcard = text[i] == '*' && rules.PartialWords;
        if (!isWildcard && rules.SpaceChars.Contains(text[i])) {
            endWord();
        } else if (isWildcard || rules.IncludeChars.Contains(text[i])) {
            // The position is the index of the word's first kept character, so "be" in "to be"
            // gets 3.
            if (word.empty()) position = static_cast<int>(i);
            if (word.size() < MaxWordLength) word += text[i];
        }
    }
    endWord();
}

std::string TextIndexFilter(const TKarteiEngineEvents& events, std::string_view tableName,
                            std::string_view fieldName, std::string_view text) {
    std::string filtered(text);
    try {
        if (events.OnTextIndexFilter) events.OnTextIndexFilter(tableName, fieldName, filtered);
    } catch (...) {
        // The handler may have changed the text before it threw.
        filtered = text;
    }
    return filtered;
}

} // namespace kartei
