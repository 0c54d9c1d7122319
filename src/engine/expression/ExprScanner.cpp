/*
 * Turns expression text into tokens on demand, keeping just the current one. NextToken skips
 * blanks and comments, records the start in FCurrent and lets ScanToken move FPos behind the
 * token; the checks and text accessors then work on FToken and the characters between those two
 * positions. SetExpression must come first and leaves tcEnd as the current token until NextToken
 * is called. Failed expectations throw through RaiseExprError with the line and column of a mark.
 */
#include "engine/expression/ExprScanner.h"

#include "engine/expression/QuotedText.h"
#include "engine/support/errors/EngineError.h"
#include "engine/support/text/LocaleText.h"
#include "engine/support/text/TextRoutines.h"

namespace kartei {

namespace {

// Zero isn't blank, because CharAt returns it at the end of the text and skipping it would run
// past the end. Where char is signed, bytes from 128 up are negative and aren't blanks either.
bool IsBlankChar(char c) {
    return c >= 1 && c <= ' ';
}

bool IsNameChar(char c) {
    return IsIdentChar(c) || IsSpecialNameChar(c);
}

} // namespace

void TKarteiExprErrorInfo::RaiseExprError(const std::string& message, int line, int column) const {
    RaiseError(ErrorCode, {.TableName = ErrorTableName,
                           .DatabaseName = ErrorDBName,
                           .Message = message + " in " + ErrorContext,
                           .Line = line,
                           .Column = column});
}

std::string JoinChoices(std::span<const char* const> choices) {
    std::string text;
    for (std::size_t i = 0; i < choices.size(); ++i) {
        // Two choices give "a, or b"; a single one stands alone.
        if (i > 0) text += i + 1 < choices.size() ? ", " : ", or ";
        text += choices[i];
    }
    return text;
}

void TKarteiExprScanner::SetExpression(std::string_view text, int lineOffset, int columnOffset) {
    // Cutting at the first zero lets the scan functions take a zero from CharAt as the end of the
    // text.
    FExpression = text.substr(0, text.find('\0'));
    FToken = tcEnd;
    FPos = FLastEnd = FExpressionStart = FLineStart = 0;
    FLine = lineOffset;
    FColumnOffset = columnOffset;
    FCurrent = FSaved = {0, lineOffset, columnOffset};
}

char TKarteiExprScanner::NextToken() {
    // Taken before blanks and comments are skipped, so that TextSince and ExpressionAsString end
    // right behind the previous token.
    FLastEnd = FPos;
    SkipBlanksAndComments();
    MarkTokenStart();
    FToken = ScanToken();
    return FToken;
}

bool TKarteiExprScanner::CheckTokenSymbol(std::string_view keyword) const {
    return FToken == tcIdentifier && CompareTextNoCase(TokenLiteralString(), keyword) == 0;
}

bool TKarteiExprScanner::CheckTokenString(std::string_view text) const {
    return FToken == tcString && CompareTextNoCase(TokenAsString(), text) == 0;
}

bool TKarteiExprScanner::TokenIsSymbol() const {
    return FToken == tcIdentifier || FToken == tcBracketed || FToken == tcQuoted;
}

std::string TKarteiExprScanner::TokenAsString() const {
    std::string_view text = TokenLiteralString();
    if (FToken == tcBracketed || FToken == tcString || FToken == tcQuoted) {
        // Both delimiters are present, because ScanQuoted returns only after it found the closing
        // one, so the size is at least 2.
        text = text.substr(1, text.size() - 2);
    }
    return CollapseDoubledQuotes(FToken == tcString ? '\'' : '\0', text);
}

std::string_view TKarteiExprScanner::TokenLiteralString() const {
    return Part(FCurrent.Start, FPos);
}

bool TKarteiExprScanner::SkipToken(char code) {
    if (FToken != code) return false;
    NextToken();
    return true;
}

bool TKarteiExprScanner::SkipSymbol(std::string_view keyword) {
    if (!CheckTokenSymbol(keyword)) return false;
    NextToken();
    return true;
}

void TKarteiExprScanner::ErrorIfNotToken(char code) const {
    if (FToken != code) ExpectedTokenError(code);
}

void TKarteiExprScanner::ErrorIfNotSymbol(std::string_view keyword) const {
    if (!CheckTokenSymbol(keyword)) ExpectedExpressionError(keyword);
}

void TKarteiExprScanner::ErrorIfNotSkipToken(char code) {
    ErrorIfNotToken(code);
    NextToken();
}

void TKarteiExprScanner::ErrorIfNotSkipSymbol(std::string_view keyword) {
    ErrorIfNotSymbol(keyword);
    NextToken();
}

std::string TKarteiExprScanner::ExpressionAsString() const {
    return RemoveLineBreaks(Part(FExpressionStart, FLastEnd));
}

std::string_view TKarteiExprScanner::SaveTokenLiteralString() const {
    return Part(FSaved.Start, FPos);
}

void TKarteiExprScanner::ExpectedTokenError(char expected) const {
    RaiseExpected({&expected, 1}, FCurrent);
}

void TKarteiExprScanner::ExpectedExpressionError(std::string_view expected, bool saved) const {
    RaiseExpected(expected, saved ? FSaved : FCurrent);
}

void TKarteiExprScanner::InvalidExpressionError(bool saved) const {
    const TMark& mark = saved ? FSaved : FCurrent;
    RaiseExprError("Invalid expression " + std::string(Part(mark.Start, FPos)) + " found ",
                   mark.Line, mark.Column);
}

void TKarteiExprScanner::RaiseExpected(std::string_view expected, const TMark& mark) const {
    const std::string found(Part(mark.Start, FPos));
    // At the end of the text nothing is found, so an absent parenthesis gives "Missing )" there,
    // but "Expected ) but instead found ," at a comma.
    RaiseExprError(found.empty()
                       ? "Missing " + std::string(expected)
                       : "Expected " + std::string(expected) + " but instead found " + found,
                   mark.Line, mark.Column);
}

std::string_view TKarteiExprScanner::Part(std::size_t start, std::size_t end) const {
    // The end can lie before the start: for the mark of the current token, TextSince passes the
    // end of the previous one. The result is then empty.
    return std::string_view(FExpression).substr(start, end > start ? end - start : 0);
}

bool TKarteiExprScanner::SkipLineBreak() {
    const char c = CharAt(FPos);
    if (c != '\r' && c != '\n') return false;
    // CR LF counts as one line break, otherwise the line number would advance twice.
    FPos += c == '\r' && CharAt(FPos + 1) == '\n' ? 2 : 1;
    ++FLine;
    FLineStart = FPos;
    FColumnOffset = 1;
    return true;
}

bool TKarteiExprScanner::SkipBlank() {
    // Must come before the blank test, which also accepts CR and LF but wouldn't count the line.
    if (SkipLineBreak()) return true;
    if (!IsBlankChar(CharAt(FPos))) return false;
    ++FPos;
    return true;
}

void TKarteiExprScanner::SkipBlanksAndComments() {
    for (;;) {
        if (SkipBlank()) continue;
        if (CharAt(FPos) == '-' && CharAt(FPos + 1) == '-') {
            // Stops in front of the line break, which SkipBlank then counts. Without a break,
            // find_first_of returns npos and the minimum gives the end of the text.
            FPos = std::min(FExpression.find_first_of("\r\n", FPos), FExpression.size());
        } else if (CharAt(FPos) == '/' && CharAt(FPos + 1) == '*') {
            SkipComment();
        } else {
            return;
        }
    }
}

void TKarteiExprScanner::SkipComment() {
    // Steps over both opening characters first, so that the opening asterisk can't also serve as
    // the closing one. Comments don't nest.
    FPos += 2;
    while (CharAt(FPos) != '*' || CharAt(FPos + 1) != '/') {
        if (SkipLineBreak()) continue;
        if (FPos == FExpression.size()) {
            // Moves the mark to the end of the text, so the quoted text is empty and the message
            // reads "Missing /" with that position.
            MarkTokenStart();
            ExpectedTokenError('/');
        }
        ++FPos;
    }
    FPos += 2;
}

void TKarteiExprScanner::MarkTokenStart() {
    // If the text is "a", a line feed, two spaces and "b", then b has FPos 4 and FLineStart 2, so
    // its column is 4 - 2 + 1 = 3.
    FCurrent = {FPos, FLine, static_cast<int>(FPos - FLineStart) + FColumnOffset};
}

char TKarteiExprScanner::ScanToken() {
    const char c = CharAt(FPos);
    if (IsIdentStart(c)) {
        while (IsNameChar(CharAt(FPos))) ++FPos;
        return tcIdentifier;
    }
    // A point starts a number only if a digit follows, as in .5; otherwise ScanToken doesn't treat
    // it as a number.
    if (IsDigitChar(c) || (c == '.' && IsDigitChar(CharAt(FPos + 1)))) return ScanNumber();
    switch (c) {
    // FPos stays put, so further calls of NextToken keep returning tcEnd.
    case 0:
        return tcEnd;
    case '#':
        do ++FPos;
        while (IsDigitChar(CharAt(FPos)));
        return tcCharacter;
    case '\'':
        return ScanQuoted('\'', true, tcString);
    case '"':
        return ScanQuoted('"', true, tcQuoted);
    case '[':
        return ScanQuoted(']', false, tcBracketed);
    default:
        // Signs are returned one at a time, so an operator such as <= arrives as two tokens.
        ++FPos;
        return c;
    }
}

// If a second delimiter follows the first, the loop's increment steps over it and scanning goes
// on: in 'it''s' the quotes at offsets 3 and 4 pass as a pair, and the one at 6 ends the token. A
// name in brackets ends at the first "]". No quoted token spans lines.
char TKarteiExprScanner::ScanQuoted(char end, bool canBeDoubled, char code) {
    const std::size_t start = FPos++;
    for (;; ++FPos) {
        const char c = CharAt(FPos);
        if (c == 0 || c == '\r' || c == '\n') {
            FPos = std::max(FPos - 1, start); // the message shows the text up to here
            ExpectedTokenError(end);
        }
        if (c != end) continue;
        ++FPos;
        if (!canBeDoubled || CharAt(FPos) != end) return code;
    }
}

// Collects characters loosely without checking the number: 1.2.3 becomes one tcFloat. A sign
// belongs to the number only directly after E, so 1E-5 is one token but 1-5 stops after the 1. A
// number that starts with a point ends before the next point.
char TKarteiExprScanner::ScanNumber() {
    const bool startsWithPoint = CharAt(FPos) == '.';
    char code = startsWithPoint ? tcFloat : tcInteger;
    for (++FPos;; ++FPos) {
        const char c = CharAt(FPos);
        const char before = CharAt(FPos - 1);
        const bool isSign = (c == '+' || c == '-') && (before == 'E' || before == 'e');
        if (isSign || c == 'E' || c == 'e' || (c == '.' && !startsWithPoint)) {
            code = tcFloat;
        } else if (!IsDigitChar(c)) {
            return code;
        }
    }
}

} // namespace kartei
