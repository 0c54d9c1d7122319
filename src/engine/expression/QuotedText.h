// Functions for string literals in expressions and SQL statements.
#pragma once

#include <string>
#include <string_view>

namespace kartei {

// Replaces each pair of equal quotes by one quote: three quotes become two. If `quote` is 0, does
// this for single and double quotes.
std::string CollapseDoubledQuotes(char quote, std::string_view text);

std::string RemoveLineBreaks(std::string_view text);

// Returns the text as a literal of a statement, with control characters as codes: 'a'+#13+#10+'b'.
std::string QuotedSQLStrOf(std::string_view text);

} // namespace kartei
