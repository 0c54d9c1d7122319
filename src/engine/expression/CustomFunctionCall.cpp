// Calls of the functions that the application registered.
#include "engine/expression/ExprEvaluator.h"
#include "engine/expression/ValueConversions.h"
#include "engine/support/LocaleText.h"

#include <algorithm>
#include <string>
#include <vector>

namespace kartei {

namespace {

// The arguments as a record with a field for each.
struct TParamRecord {
    std::vector<TKarteiFieldDefinition> Fields;
    std::vector<std::uint8_t> Data;
    TKarteiParamBlobs Blobs;
};

std::string ParamName(const TKarteiExprToken& argument, std::size_t position) {
    const std::string number = "_" + std::to_string(position);
    if (argument.TokenType != etFIELD) return "Param" + number;
    return argument.SourceAlias + "_" + argument.FieldName + number;
}

// Closes the text, without the blanks behind it where they don't count. Whether something is left.
bool CloseText(std::uint8_t* data, std::size_t size, bool trims) {
    std::size_t length = strnlen(reinterpret_cast<char*>(data), size > 0 ? size - 1 : 0);
    while (trims && length > 0 && data[length - 1] == ' ') --length;
    std::memset(data + length, 0, size - length);
    return length > 0;
}

void AddParam(TParamRecord& record, const TKarteiExprToken& argument) {
    TKarteiFieldDefinition field;
    const std::size_t position = record.Fields.size() + 1;
    const auto size = static_cast<std::size_t>(argument.GetParamDataSize());
    const std::size_t offset = record.Data.size();
    field.FieldNum = static_cast<std::uint16_t>(position);
    field.FieldName = ParamName(argument, position);
    field.DataType = static_cast<std::uint8_t>(argument.GetParamDataType());
    field.SubType = static_cast<std::uint8_t>(argument.GetParamSubType());
    field.DataSize = static_cast<std::uint16_t>(size);
    field.DataDecimals = argument.DataDecimals;
    field.Offset = static_cast<std::uint16_t>(offset);
    record.Fields.push_back(field);

    record.Data.resize(offset + 1 + size);
    std::uint8_t* data = record.Data.data() + offset + 1;
    argument.GetParamData(data, record.Blobs);
    const bool trims = field.SubType != subFixedChar;
    const bool isEmpty = field.DataType == dtString && !CloseText(data, size, trims) && trims;
    data[-1] = !argument.IsNull && !isEmpty;
}

} // namespace

void TKarteiExprEvaluator::CallCustomFunction(TKarteiExprToken& token) const {
    if (!token.FunctionDefinition && FunctionHost()) {
        token.FunctionDefinition = FunctionHost()->GetFunctionDefinitionByName(token.TokenLiteral);
    }
    EvaluateArguments(token);
    const TKarteiFunctionDefinition* definition = token.FunctionDefinition;
    if (!definition || token.ArgumentExpTokens.size() != definition->Params.size()) {
        return AssignNull(token);
    }

    TParamRecord record;
    for (const auto& argument : token.ArgumentExpTokens) AddParam(record, *argument);
    std::string name = definition->FunctionName;
    UpperCaseLocale(0, name);
    std::vector<std::uint8_t> result;
    try {
        result = FunctionHost()->CustomFunction(name, record.Fields, record.Data.data(),
                                                record.Blobs, token.DataType, token.SubType);
    } catch (...) {
        // A function that fails has no value for this record; the others still have theirs.
    }
    if (result.empty()) return AssignNull(token);
    token.Value.Clear();
    token.SetDataSize(static_cast<std::int64_t>(result.size()));
    std::copy(result.begin(), result.end(), token.Value.Data());
}

} // namespace kartei
