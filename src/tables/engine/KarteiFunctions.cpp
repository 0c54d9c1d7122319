/*
 * Manages the application's custom functions and converts them, and the values they return, to the
 * engine's form. Creating, assigning and changing them first asks the default engine whether it is
 * inactive, so the list should be complete before the engine is started. Types may be missing
 * while the list is being built; Pack checks for them when it translates the list for the engine.
 * PackFunctionResult works separately, on the result of each call.
 */
#include "tables/engine/KarteiFunctions.h"

#include "engine/expression/ValueConversions.h"
#include "engine/support/FieldValues.h"
#include "tables/dataset/AnsiText.h"
#include "tables/engine/KarteiEngine.h"
#include "tables/engine/KarteiFieldDefs.h"
#include "tables/engine/KarteiParams.h"

using namespace kartei;

namespace {

const std::size_t MaxFunctionNameLength = 128;

template <class TValue>
void Assign(TValue& target, const TValue& value) {
    // Comes before the assignment, so the target keeps its old value if the check throws.
    GetDefaultEngine().CheckInactive();
    target = value;
}

[[noreturn]] void Raise(const char* text, const QString& name) {
    throw EDatabaseError(QString(text).arg(name).toStdString());
}

} // namespace

TKarteiFunctionParam& TKarteiFunctionParam::operator=(const TKarteiFunctionParam& other) {
    Assign(dataType_, other.dataType_);
    return *this;
}

void TKarteiFunctionParam::SetDataType(TFieldType value) {
    // Setting the same value again skips the check and is therefore possible while the engine is
    // active.
    if (value != dataType_) Assign(dataType_, value);
}

TKarteiFunctionParams& TKarteiFunctionParams::operator=(const TKarteiFunctionParams& other) {
    Assign(params_, other.params_);
    return *this;
}

TKarteiFunctionParam& TKarteiFunctionParams::CreateFunctionParam(TFieldType dataType) {
    // SetDataType checks as well, but only once the new element is in the list. Checking first
    // means that a refused call leaves no parameter behind.
    GetDefaultEngine().CheckInactive();
    params_.emplace_back().SetDataType(dataType);
    return params_.back();
}

bool TKarteiFunctionParams::IsEqual(const TKarteiFunctionParams& other) const {
    const auto type = &TKarteiFunctionParam::DataType;
    // Compares the types in order; lists of different lengths aren't equal.
    return std::ranges::equal(params_, other.params_, {}, type, type);
}

void TKarteiFunction::SetName(const QString& value) {
    if (value != name_) Assign(name_, value);
}

void TKarteiFunction::SetResultType(TFieldType value) {
    if (value != resultType_) Assign(resultType_, value);
}

// --- The list ---

TKarteiFunctions& TKarteiFunctions::operator=(const TKarteiFunctions& other) {
    Assign(functions_, other.functions_);
    return *this;
}

TKarteiFunction& TKarteiFunctions::CreateFunction(TFieldType resultType, const QString& name) {
    // Checked before the element is added, as in CreateFunctionParam. The name isn't compared with
    // those already in the list.
    GetDefaultEngine().CheckInactive();
    TKarteiFunction& function = functions_.emplace_back();
    function.SetName(name);
    function.SetResultType(resultType);
    return function;
}

TKarteiFunction* TKarteiFunctions::FindFunction(const QString& name) {
    for (TKarteiFunction& function : functions_) {
        // Ignores case, and the first match wins if a name occurs twice.
        if (function.Name().compare(name, Qt::CaseInsensitive) == 0) return &function;
    }
    return nullptr;
}

TKarteiFunction& TKarteiFunctions::FunctionByName(const QString& name) {
    if (TKarteiFunction* const function = FindFunction(name)) return *function;
    Raise("Function '%1' not found", name);
}

bool TKarteiFunctions::IsEqual(const TKarteiFunctions& other) const {
    return std::ranges::equal(functions_, other.functions_, [](const auto& a, const auto& b) {
        return a.Name() == b.Name() && a.ResultType() == b.ResultType();
    });
}

std::vector<TKarteiFunctionDefinition> TKarteiFunctions::Pack() const {
    std::vector<TKarteiFunctionDefinition> definitions;
    for (const TKarteiFunction& function : functions_) {
        const QString& name = function.Name();
        const TKarteiFieldDefinition result = EngineTypeOf(function.ResultType());
        // Catches ftUnknown and every other type that has no row in the table of stored types.
        if (result.DataType == dtUnknown) Raise("No function result type for function '%1'", name);
        if (function.Params.Count() > TKarteiFunctionParams::MaxCount) {
            Raise("Too many parameters for function '%1'", name);
        }
        definitions.push_back(
            {ToAnsi(name).substr(0, MaxFunctionNameLength), result.DataType, result.SubType, {}});
        for (int i = 0; i < function.Params.Count(); ++i) {
            const TKarteiFieldDefinition param = EngineTypeOf(function.Params[i].DataType());
            if (param.DataType == dtUnknown) {
                Raise("Function parameter data type missing for function '%1'", name);
            }
            definitions.back().Params.push_back({param.DataType, param.SubType});
        }
    }
    return definitions;
}

// --- Results ---

std::vector<std::uint8_t> PackFunctionResult(const QVariant& value, int dataType, int subType) {
    // Uses a parameter to find the type of the value. An empty return value stands for null
    // throughout, also where a value can't be converted.
    TKarteiParam param;
    param.SetValue(value);
    if (param.IsNull() || param.DataType() == ftUnknown) return {};
    if (param.DataType() == ftString || param.DataType() == ftBlob) {
        const QByteArray text = param.AsBlob();
        std::vector<std::uint8_t> bytes(text.begin(), text.end());
        // Strings and memos end with a zero byte, so "ab" becomes 3 bytes.
        if (dataType == dtString || subType == subMemo) bytes.push_back(0);
        if (dataType == dtString || dataType == dtBlob) return bytes;
        // From here on the text has to fit into a field or be converted, so a longer one gives
        // null. BLOBs and strings have already returned.
        if (text.size() > MaxStringLength) return {};
        if (dataType == dtBytes || dataType == dtVarBytes) return bytes;
        // Turns a BLOB into a string, so that the conversion below can read its text, for example
        // "12" for an integer result.
        param.SetAsString(param.AsString());
    }
    if (dataType == dtBlob) return {};

    TKarteiExprToken source;
    param.ToToken(source);
    TKarteiExprToken result;
    // The target's type must be set first, because the conversion goes by it.
    result.SetType(dataType, subType, MaxDataSize(dataType, subType));
    if (dataType == dtBcd) result.DataDecimals = TKarteiParam::BcdDecimals;
    AssignExprValue(result, source, 0);
    if (result.IsNull) return {};
    const char* const data = result.Value.Data();
    // A string's length is that of its text plus the zero byte, so the number 12 as a string gives
    // 3 bytes. Other types have their fixed size.
    return {data, data + (dataType == dtString ? std::ssize(result.Value.Text()) + 1
                                               : result.DataSize())};
}
