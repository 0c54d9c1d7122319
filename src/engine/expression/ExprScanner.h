// Splits the source text of expressions and statements into words, names, numbers and signs. Errors
// contain the position, counted from the line and column that the caller gives.
//
// Comments begin with "--" and end with the line, or are enclosed in "/*" and "*/".
#pragma once

#include "engine/support/errors/ErrorCodes.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace kartei {

// What all error messages about an expression have in common. Set it before parsing and verifying.
struct TKarteiExprErrorInfo {
    std::uint16_t ErrorCode = KARTEI_INVALIDFILTER;
    std::string ErrorDBName;
    std::string ErrorTableName;
    std::string ErrorContext = "filter expression"; // ends every message, behind "in"

    [[noreturn]] void RaiseExprError(const std::string& message, int line, int column) const;
};

// Joins the choices for a message: "a, b, or c".
std::string JoinChoices(std::span<const char* const> choices);

// A token that isn't listed is a single character, which is also its code.
enum TKarteiExprTokenCode : char {
    tcEnd = 0,
    tcIdentifier = 1,
    tcBracketed = 2, // [name]
    tcString = 3,    // 'text'
    tcQuoted = 4,    // "name"
    tcCharacter = 5, // #65
    tcInteger = 6,
    tcFloat = 7 // with a decimal point or exponent; may still be invalid
};

class TKarteiExprScanner : public TKarteiExprErrorInfo {
public:
    // The column offset is added to positions in the first line; later lines count from 1.
    void SetExpression(std::string_view text, int lineOffset, int columnOffset);
    const std::string& GetExpression() const { return FExpression; }

    // Access to the current token. There is none before the first NextToken.
    char NextToken();
    bool CheckToken(char code) const { return FToken == code; }
    bool CheckTokenSymbol(std::string_view keyword) const; // never a name in brackets or quotes
    bool CheckTokenString(std::string_view text) const;
    bool TokenIsSymbol() const;
    bool TokenIsString() const { return FToken == tcString; }
    std::string TokenAsString() const;           // without quotes
    std::string_view TokenLiteralString() const; // as it stands in the text
    int CurLine() const { return FCurrent.Line; }
    int GetCurColumn() const { return FCurrent.Column; }

    // If the current token isn't the given one, the Skip functions return false, and the ErrorIfNot
    // functions throw.
    bool SkipToken(char code);
    bool SkipSymbol(std::string_view keyword);
    void ErrorIfNotToken(char code) const;
    void ErrorIfNotSymbol(std::string_view keyword) const;
    void ErrorIfNotSkipToken(char code);
    void ErrorIfNotSkipSymbol(std::string_view keyword);

    // Marks where a token begins. TextSince returns the text from there to the token before the
    // current one.
    struct TMark {
        std::size_t Start = 0;
        int Line = 0;
        int Column = 0;
    };
    const TMark& CurrentMark() const { return FCurrent; }
    std::string_view TextSince(const TMark& mark) const { return Part(mark.Start, FLastEnd); }
    void MarkExpression() { FExpressionStart = FCurrent.Start; }
    std::string ExpressionAsString() const; // without line breaks

    // SaveTokenLiteralString() returns the text from the token marked by MarkSaveToken() to the
    // current token.
    void MarkSaveToken() { FSaved = FCurrent; }
    std::string_view SaveTokenLiteralString() const;

    // Throw errors that quote the current token or, if `saved` is set, the text that
    // SaveTokenLiteralString() returns.
    [[noreturn]] void ExpectedTokenError(char expected) const;
    [[noreturn]] void ExpectedExpressionError(std::string_view expected, bool saved = false) const;
    [[noreturn]] void InvalidExpressionError(bool saved = false) const;

protected:
    const TMark& SavedToken() const { return FSaved; }

private:
    char CharAt(std::size_t pos) const { return FExpression.c_str()[pos]; }
    std::string_view Part(std::size_t start, std::size_t end) const;
    [[noreturn]] void RaiseExpected(std::string_view expected, const TMark& mark) const;

    bool SkipLineBreak(); // returns false if there is none
    bool SkipBlank();     // also skips a line break; returns false if there is neither
    void SkipBlanksAndComments();
    void SkipComment();
    void MarkTokenStart();

    char ScanToken();
    char ScanQuoted(char end, bool canBeDoubled, char code);
    char ScanNumber();

    std::string FExpression;
    char FToken = tcEnd;
    std::size_t FPos = 0; // behind the current token
    std::size_t FLastEnd = 0;
    TMark FCurrent;
    TMark FSaved;
    std::size_t FExpressionStart = 0;

    int FLine = 0;
    std::size_t FLineStart = 0;
    int FColumnOffset = 0;
};

} // namespace kartei
