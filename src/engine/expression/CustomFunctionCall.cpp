/*
 * Evaluates a call to a function that the host provides. The arguments are evaluated, packed into
 * a parameter record and handed over, and the returned bytes become the token's value. An unknown
 * function, a wrong number of arguments, an exception or an empty result gives NULL.
 */
#include "engine/expression/ExprEvaluator.h"
#include "engine/expression/ParamRecord.h"
#include "engine/expression/ValueConversions.h"
#include "engine/support/text/LocaleText.h"

#include <algorithm>
#include <string>
#include <vector>

namespace kartei {

namespace {

// The position keeps names distinct when a field is passed twice: "c_City_1" and "c_City_2", or
// "Param_2" for other expressions.
std::string ParamName(const TKarteiExprToken& argument, std::size_t position) {
    const std::string number = "_" + std::to_string(position);
    if (argument.TokenType != etFIELD) return "Param" + number;
    return argument.SourceAlias + "_" + argument.FieldName + number;
}

} // namespace

void TKarteiExprEvaluator::CallCustomFunction(TKarteiExprToken& token) const {
    // The definition found stays in the token, so later evaluations skip the lookup.
    if (!token.FunctionDefinition && FunctionHost()) {
        token.FunctionDefinition = FunctionHost()->GetFunctionDefinitionByName(token.TokenLiteral);
    }
    EvaluateArguments(token);
    const TKarteiFunctionDefinition* definition = token.FunctionDefinition;
    if (!definition || token.ArgumentExpTokens.size() != definition->Params.size()) {
        return AssignNull(token);
    }

    TKarteiParamRecord record;
    for (const auto& argument : token.ArgumentExpTokens)
        record.Add(ParamName(*argument, record.Fields.size() + 1), *argument);
    std::string name = definition->FunctionName;
    UpperCaseLocale(0, name);
    std::vector<std::uint8_t> result;
    try {
        result = FunctionHost()->CustomFunction(name, record.Fields, record.Data.data(),
                                                record.Blobs, token.DataType, token.SubType);
    } catch (...) {
        // If the function fails, the result is NULL for this record.
    }
    // After an exception, the result is still empty and ends here too.
    if (result.empty()) return AssignNull(token);
    token.Value.Clear();
    token.SetDataSize(static_cast<std::int64_t>(result.size()));
    std::copy(result.begin(), result.end(), token.Value.Data());
}

} // namespace kartei
