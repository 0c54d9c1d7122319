// Functions that the application adds to filters and SQL, and evaluates in OnCustomFunction. While
// the engine runs, every change of the list throws.
//
//     engine.Functions.CreateFunction(ftInteger, "Alter").Params.CreateFunctionParam(ftDate);
#pragma once

#include "tables/dataset/FieldDef.h"

#include <deque>
#include <vector>

namespace kartei {
struct TKarteiFunctionDefinition;
}

class TKarteiFunctionParam {
public:
    TKarteiFunctionParam() = default;
    TKarteiFunctionParam(const TKarteiFunctionParam&) = default;
    TKarteiFunctionParam& operator=(const TKarteiFunctionParam& other);

    TFieldType DataType() const { return dataType_; }
    void SetDataType(TFieldType value);

private:
    TFieldType dataType_ = ftUnknown;
};

class TKarteiFunctionParams {
public:
    static constexpr int MaxCount = 64;

    TKarteiFunctionParams() = default;
    TKarteiFunctionParams(const TKarteiFunctionParams&) = default;
    TKarteiFunctionParams& operator=(const TKarteiFunctionParams& other);

    int Count() const { return static_cast<int>(params_.size()); }
    TKarteiFunctionParam& operator[](int index) { return params_.at(index); }
    const TKarteiFunctionParam& operator[](int index) const { return params_.at(index); }
    TKarteiFunctionParam& CreateFunctionParam(TFieldType dataType);
    bool IsEqual(const TKarteiFunctionParams& other) const;

private:
    std::deque<TKarteiFunctionParam> params_;
};

class TKarteiFunction {
public:
    // Must be the first member: assigning it can throw, and then the other members are still
    // unchanged.
    TKarteiFunctionParams Params;

    const QString& Name() const { return name_; }
    void SetName(const QString& value);
    TFieldType ResultType() const { return resultType_; }
    void SetResultType(TFieldType value);

private:
    QString name_;
    TFieldType resultType_ = ftUnknown;
};

// References to functions stay valid when other functions are added.
class TKarteiFunctions {
public:
    TKarteiFunctions() = default;
    TKarteiFunctions(const TKarteiFunctions&) = default;
    TKarteiFunctions& operator=(const TKarteiFunctions& other);

    int Count() const { return static_cast<int>(functions_.size()); }
    TKarteiFunction& operator[](int index) { return functions_.at(index); }
    TKarteiFunction& CreateFunction(TFieldType resultType, const QString& name);
    void Clear() { *this = {}; }
    // Both ignore the case of letters.
    TKarteiFunction* FindFunction(const QString& name);
    TKarteiFunction& FunctionByName(const QString& name); // throws if there is none
    // Compares the case-sensitive names and the result types.
    bool IsEqual(const TKarteiFunctions& other) const;

    // Throws if a function lacks a type or has too many parameters.
    std::vector<kartei::TKarteiFunctionDefinition> Pack() const;

private:
    std::deque<TKarteiFunction> functions_;
};

// Converts a handler's result to the engine's format. Returns an empty vector for Null and values
// that can't be converted.
std::vector<std::uint8_t> PackFunctionResult(const QVariant& value, int dataType, int subType);
