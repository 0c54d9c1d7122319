/*
 * Cuts delimited text into tokens, one for each NextToken call, and raises import errors that
 * point at the current token. FTokenPos and FPos enclose that token, and both its text and the
 * error messages are taken from this range. Line breaks are tokens of their own, so the caller
 * decides what ends a record and keeps the line count up to date.
 */
#include "engine/transfer/ImportParser.h"

#include "engine/expression/QuotedText.h"
#include "engine/support/errors/EngineError.h"

namespace kartei {

// At returns 0 past the end, so the end of the text counts as a line end too.
static bool EndsLine(char c) {
    return c == 0 || c == '\r' || c == '\n';
}

static bool IsQuote(char c) {
    return c == '\'' || c == '"';
}

// Leaves FCurLine alone, so that line numbers run on when a file is parsed in several chunks.
void TKarteiImportParser::SetExpression(std::string_view text) {
    FText = text;
    FPos = FTokenPos = FLinePos = 0;
}

TKarteiImportParser::TToken TKarteiImportParser::NextToken() {
    while (At(FPos) == ' ') FPos++;
    FTokenPos = FPos;
    const char first = At(FPos);
    if (first == 0) {
        if (FText.find_first_not_of('\0', FPos) != std::string_view::npos) InvalidExpressionError();
        return tkEnd;
    }
    FPos++;
    if (IsQuote(first)) {
        SkipQuoted(first);
        return tkValue;
    }
    if (first == '\r') return tkCarriageReturn;
    if (first == '\n') return tkLineFeed;
    if (first == FFieldDelimiter) return tkDelimiter;
    while (!EndsLine(At(FPos)) && At(FPos) != FFieldDelimiter) FPos++;
    return tkValue;
}

// Leaves FPos after the closing quote. In 'it''s' the quote after t is followed by another one, so
// the loop steps over both and ends at the last quote.
void TKarteiImportParser::SkipQuoted(char quote) {
    for (; !EndsLine(At(FPos)); FPos++)
        if (At(FPos) == quote && At(++FPos) != quote) return;
    FPos--;
    ExpectedTokenError(quote);
}

std::string TKarteiImportParser::TokenAsString() const {
    const std::string_view token = TokenLiteralString();
    if (token.size() < 2 || !IsQuote(token[0])) return CollapseDoubledQuotes(0, token);
    return CollapseDoubledQuotes(token[0], token.substr(1, token.size() - 2));
}

void TKarteiImportParser::IncLine() {
    FCurLine++;
    FLinePos = FPos;
}

void TKarteiImportParser::ExpectedTokenError(char expected) const {
    if (EndsLine(At(FTokenPos))) InvalidError(std::string("Missing ") + expected);
    InvalidError(std::string("Expected ") + expected + " but instead found " +
                 std::string(TokenLiteralString()));
}

void TKarteiImportParser::InvalidExpressionError() const {
    InvalidError("Invalid expression " + std::string(TokenLiteralString()) + " found ");
}

void TKarteiImportParser::InvalidError(const std::string& message) const {
    // The column counts from 1: with a line start at 20, a token at 24 is in column 5.
    RaiseError(KARTEI_IMPORTERROR, {.TableName = FErrorTableName,
                                    .Message = message + " in import data",
                                    .Line = FCurLine,
                                    .Column = static_cast<int>(FTokenPos - FLinePos) + 1});
}

} // namespace kartei
