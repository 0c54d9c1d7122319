// Matches texts with wildcard patterns.
#pragma once

#include <cstddef>
#include <string_view>

namespace kartei {

struct TKarteiWildcards {
    char AnyRun;  // stands for any number of characters
    char AnyChar; // stands for any single character; 0 if there is none
    char Escape;  // the character behind it stands for itself; 0 if there is none
};

// Returns whether the whole value matches. isEqual(a, b) must compare two characters.
template <class TSame>
bool MatchPattern(std::string_view value, std::string_view pattern,
                  const TKarteiWildcards& wildcards, TSame isEqual) {
    // After a mismatch, the last AnyRun takes one more character, and the rest of the pattern is
    // tried again. Earlier wildcards never need another try.
    std::size_t v = 0, p = 0;
    std::size_t runPattern = std::string_view::npos, runValue = 0;
    while (v < value.size()) {
        const bool escaped =
            wildcards.Escape && p + 1 < pattern.size() && pattern[p] == wildcards.Escape;
        const std::size_t c = p + escaped;
        const auto isWildcard = [&](char wildcard) {
            return wildcard && !escaped && pattern[c] == wildcard;
        };
        if (c < pattern.size() && isWildcard(wildcards.AnyRun)) {
            runPattern = ++p;
            runValue = v;
        } else if (c < pattern.size() &&
                   (isWildcard(wildcards.AnyChar) || isEqual(value[v], pattern[c]))) {
            p = c + 1;
            ++v;
        } else if (runPattern != std::string_view::npos) {
            p = runPattern;
            v = ++runValue;
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of(wildcards.AnyRun, p) == std::string_view::npos;
}

} // namespace kartei
