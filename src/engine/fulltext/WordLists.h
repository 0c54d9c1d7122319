// What a word is, for the full-text index and for searches.
#pragma once

#include "engine/session/EngineEvents.h"
#include "engine/support/text/LocaleStringList.h"
#include "engine/support/text/TextRoutines.h"

namespace kartei {

inline constexpr std::size_t MaxWordLength = 61; // what follows is dropped

std::vector<std::string> GetDefaultTextIndexStopWords();
TKarteiCharSet GetDefaultTextIndexSpaceChars();
TKarteiCharSet GetDefaultTextIndexIncludeChars();

// Space characters end a word, include characters are a part of it, all others are dropped.
struct TKarteiWordRules {
    TKarteiCharSet SpaceChars = GetDefaultTextIndexSpaceChars();
    TKarteiCharSet IncludeChars = GetDefaultTextIndexIncludeChars();
    bool Occurrences = false;  // a word's number counts it, up to 65535; else it is its first place
    bool PartialWords = false; // "*" is a part of words
};

// The names are for the application's hooks. What these raise counts as if they weren't there.

// Stop words are in the list too.
void BuildWordList(const TKarteiEngineEvents& events, std::string_view tableName,
                   std::string_view fieldName, std::string_view text, const TKarteiWordRules& rules,
                   TKarteiLocaleStringList& wordList);
// The text of a field as the application wants it read.
std::string TextIndexFilter(const TKarteiEngineEvents& events, std::string_view tableName,
                            std::string_view fieldName, std::string_view text);

} // namespace kartei
