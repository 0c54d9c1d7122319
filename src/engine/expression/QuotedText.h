// Quotes in the source texts of expressions and statements.
#pragma once

#include <string>
#include <string_view>

namespace kartei {

// Two equal quotes in a row become one: single or double ones as given, both kinds for 0. Works
// from the end, so three quotes leave two.
std::string CollapseDoubledQuotes(char quote, std::string_view text);

std::string RemoveLineBreaks(std::string_view text);

// The text as it stands in a statement; control characters become codes: 'a'+#13+#10+'b'.
std::string QuotedSQLStrOf(std::string_view text);

} // namespace kartei
