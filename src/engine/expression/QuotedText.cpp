#include "engine/expression/QuotedText.h"

#include <algorithm>

namespace kartei {

std::string CollapseDoubledQuotes(char quote, std::string_view text) {
    const auto isQuote = [quote](char c) { return quote ? c == quote : c == '\'' || c == '"'; };
    std::string reversed;
    for (std::size_t i = text.size(); i > 0;) {
        const char c = text[--i];
        reversed += c;
        if (isQuote(c) && i > 0 && text[i - 1] == c) --i;
    }
    return {reversed.rbegin(), reversed.rend()};
}

std::string RemoveLineBreaks(std::string_view text) {
    std::string result(text);
    std::erase_if(result, [](char c) { return c == '\r' || c == '\n'; });
    return result;
}

std::string QuotedSQLStrOf(std::string_view text) {
    std::string result = "'";
    bool quoted = true;
    for (const char c : text) {
        const int code = static_cast<unsigned char>(c);
        if (code < ' ') {
            if (quoted) result += '\'';
            quoted = false;
            result += "+#" + std::to_string(code);
            continue;
        }
        if (!quoted) result += "+'";
        quoted = true;
        result += c;
        if (c == '\'') result += c;
    }
    if (quoted) result += '\'';
    return result;
}

} // namespace kartei
