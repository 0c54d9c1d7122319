// Splits delimited text into values, delimiters and line breaks.
#pragma once

#include <string>
#include <string_view>

namespace kartei {

class TKarteiImportParser {
public:
    enum TToken { tkEnd, tkValue, tkDelimiter, tkCarriageReturn, tkLineFeed };

    // Errors are KARTEI_IMPORTERROR, with errorTableName and the token's line and column.
    TKarteiImportParser(char fieldDelimiter, std::string errorTableName)
        : FFieldDelimiter(fieldDelimiter), FErrorTableName(std::move(errorTableName)) {}

    // Sets the next lines to split. `text` must end with a whole line, and exist until it is
    // parsed.
    void SetExpression(std::string_view text);

    // Ignores blanks before a value, but not after it. A value may be in single or double quotes,
    // but not across lines. A zero byte is an error unless only zeros follow.
    TToken NextToken();
    std::string_view TokenLiteralString() const {
        return FText.substr(FTokenPos, FPos - FTokenPos);
    }
    std::string TokenAsString() const; // without quotes; doubled ones become single
    void IncLine();                    // call after each line feed
    int Line() const { return FCurLine; }

    [[noreturn]] void ExpectedTokenError(char expected) const;
    [[noreturn]] void InvalidExpressionError() const;
    [[noreturn]] void InvalidError(const std::string& message) const;

private:
    char At(std::size_t pos) const { return pos < FText.size() ? FText[pos] : 0; }
    void SkipQuoted(char quote);

    const char FFieldDelimiter;
    const std::string FErrorTableName;
    std::string_view FText;
    std::size_t FPos = 0;
    std::size_t FTokenPos = 0;
    std::size_t FLinePos = 0;
    int FCurLine = 1;
};

} // namespace kartei
