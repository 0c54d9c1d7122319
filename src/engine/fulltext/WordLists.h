// Splits texts into words, for the full-text index and for searches.
#pragma once

#include "engine/session/EngineEvents.h"
#include "engine/support/text/LocaleStringList.h"
#include "engine/support/text/TextRoutines.h"

namespace kartei {

inline constexpr std::size_t MaxWordLength = 61; // further characters are dropped

std::vector<std::string> GetDefaultTextIndexStopWords();
TKarteiCharSet GetDefaultTextIndexSpaceChars();
TKarteiCharSet GetDefaultTextIndexIncludeChars();

// Space characters end a word, include characters are a part of it, all others are dropped.
struct TKarteiWordRules {
    TKarteiCharSet SpaceChars = GetDefaultTextIndexSpaceChars();
    TKarteiCharSet IncludeChars = GetDefaultTextIndexIncludeChars();
    bool Occurrences = false;  // stores how often a word occurs, not its position
    bool PartialWords = false; // "*" is a part of words
};

// Both functions call event handlers of the application, and ignore the handlers' exceptions.

// The list includes stop words.
void BuildWordList(const TKarteiEngineEvents& events, std::string_view tableName,
                   std::string_view fieldName, std::string_view text, const TKarteiWordRules& rules,
                   TKarteiLocaleStringList& wordList);
// Returns the text of a field after the application's handler has changed it.
std::string TextIndexFilter(const TKarteiEngineEvents& events, std::string_view tableName,
                            std::string_view fieldName, std::string_view text);

} // namespace kartei
