#include "engine/remote/server/SqlPasswords.h"

#include "engine/expression/ExprScanner.h"
#include "engine/support/errors/EngineError.h"
#include "engine/support/text/LocaleText.h"

#include <optional>
#include <utility>

namespace kartei {

namespace {

const std::string_view Keyword = "ENCRYPTED";
const std::string Mask = "********";

// Returns the position after the first ENCRYPTED, even one inside a text or comment.
std::size_t FindPasswordKeywordEnd(std::string_view text) {
    for (std::size_t at = 0; at + Keyword.size() <= text.size(); ++at) {
        if (CompareTextNoCase(text.substr(at, Keyword.size()), Keyword) == 0)
            return at + Keyword.size();
    }
    return std::string_view::npos;
}

// Masks each password. Returns std::nullopt if the statement's quotes or comments aren't closed.
std::optional<std::string> TryMaskPasswords(std::string_view sqlText) {
    TKarteiExprScanner scanner;
    scanner.SetExpression(sqlText, 1, 1);
    sqlText = scanner.GetExpression();
    std::string masked;
    std::size_t copied = 0;
    try {
        for (bool isPasswordNext = false; scanner.NextToken() != tcEnd;) {
            if (isPasswordNext && scanner.CheckTokenSymbol("WITH")) continue;
            if (std::exchange(isPasswordNext, scanner.CheckTokenSymbol(Keyword))) {
                const std::size_t start = scanner.CurrentMark().Start;
                masked.append(sqlText.substr(copied, start - copied)).append(Mask);
                copied = start + scanner.TokenLiteralString().size();
            }
        }
    } catch (const EKarteiEngineError&) {
        return std::nullopt;
    }
    return masked.append(sqlText.substr(copied));
}

} // namespace

std::string MaskPasswords(std::string_view sqlText) {
    const std::size_t end = FindPasswordKeywordEnd(sqlText);
    if (end == std::string_view::npos) return std::string(sqlText);
    return TryMaskPasswords(sqlText).value_or(std::string(sqlText.substr(0, end)) + " " + Mask);
}

// The parser's message may quote a word of the statement. If the masked statement lacks this word,
// the word is a password, and is masked in the message too.
std::string MaskPasswordsInMessage(const std::string& message, std::string_view sqlText) {
    const std::string_view found = "instead found ";
    const std::size_t at = message.find(found);
    if (at == std::string::npos || FindPasswordKeywordEnd(sqlText) == std::string_view::npos)
        return message;
    const std::size_t start = at + found.size();
    const std::size_t end = std::max(start, std::min(message.rfind(" in "), message.size()));
    if (MaskPasswords(sqlText).find(message.substr(start, end - start)) != std::string::npos)
        return message;
    return message.substr(0, start) + Mask + message.substr(end);
}

} // namespace kartei
