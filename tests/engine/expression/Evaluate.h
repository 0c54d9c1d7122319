// Evaluates expressions for records that are given as text.
#pragma once

#include "Expressions.h"

#include "engine/expression/Evaluation.h"
#include "engine/expression/ValueConversions.h"
#include "engine/support/text/TextRoutines.h"

#include <string>
#include <string_view>

namespace kartei {

// A record given as text, such as "Nr=5;Name=Ann". All other columns are NULL.
class TTestRecord {
public:
    // Keeps only a view of the text, so the text has to outlive the record.
    explicit TTestRecord(std::string_view values) : FValues(values) {}

    // Takes the first entry whose name matches the column. For "Nr=5;Name=Ann" and the column
    // Name, the first round reads Nr and goes on, the second reads Name and hands over Ann. A
    // column without an entry becomes NULL.
    void Supply(TKarteiExprToken& field) const {
        std::string_view rest = FValues;
        while (!rest.empty()) {
            std::string_view value = ExtractToken(rest, ';');
            if (ExtractToken(value, '=') == field.FieldName) return SetValue(field, value);
        }
        field.IsNull = true;
        field.Value.Clear();
        // A NULL text has size 1, the room its terminator takes.
        if (field.DataType == dtString) field.SetDataSize(1);
    }

private:
    static void SetValue(TKarteiExprToken& field, std::string_view value) {
        if (field.DataType == dtString || field.DataType == dtBlob) return field.SetText(value);
        // Other types go through a text token, so that the engine's own conversion turns
        // "2024-01-31" into a date.
        TKarteiExprToken text;
        text.DataType = dtString;
        text.SetText(value);
        AssignExprValue(field, text, 0);
    }

    std::string_view FValues;
};

inline TKarteiExprTokenPtr ParseValue(std::string_view text) {
    TKarteiExprTokenPtr tree = Parse(text, SQLOptions);
    TKarteiExprVerifier verifier;
    verifier.OnVerifyField = VerifyTestColumn;
    verifier.VerifyExpression(tree, false, true, false);
    return tree;
}

inline std::string ValueText(const TKarteiExprToken& token, int localeID = 0) {
    // Tested first, so that "no text" is left for values whose conversion to text gives NULL.
    if (token.IsNull) return "NULL";
    TKarteiExprToken text;
    text.SetType(dtString, subNone, std::max(token.DataSize(), ValueBufferSize));
    AssignExprValue(text, token, localeID);
    return text.IsNull ? "no text" : std::string(text.Value.Text());
}

// Leaves the result in the root of the tree, which can be evaluated again for another record.
inline void EvaluateFor(TKarteiExprToken& tree, std::string_view values, int localeID = 0) {
    const TTestRecord record(values);
    EvaluateExprTokens(tree, nullptr, localeID,
                       [&](const std::uint8_t*, TKarteiExprToken& field) { record.Supply(field); });
}

inline std::string Evaluate(std::string_view text, std::string_view values = "", int localeID = 0) {
    const TKarteiExprTokenPtr tree = ParseValue(text);
    EvaluateFor(*tree, values, localeID);
    return ValueText(*tree, localeID);
}

} // namespace kartei
