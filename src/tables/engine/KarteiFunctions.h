// The functions that the application adds to filters and SQL. The engine reads the list when it
// starts and calls its OnCustomFunction for the values; while it runs, every change raises.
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
    // Before the other members, so that an assignment is refused before it has changed any.
    TKarteiFunctionParams Params;

    const QString& Name() const { return name_; }
    void SetName(const QString& value);
    TFieldType ResultType() const { return resultType_; }
    void SetResultType(TFieldType value);

private:
    QString name_;
    TFieldType resultType_ = ftUnknown;
};

// References hold while the list only grows.
class TKarteiFunctions {
public:
    TKarteiFunctions() = default;
    TKarteiFunctions(const TKarteiFunctions&) = default;
    TKarteiFunctions& operator=(const TKarteiFunctions& other);

    int Count() const { return static_cast<int>(functions_.size()); }
    TKarteiFunction& operator[](int index) { return functions_.at(index); }
    TKarteiFunction& CreateFunction(TFieldType resultType, const QString& name);
    void Clear() { *this = {}; }
    // Letter case doesn't count.
    TKarteiFunction* FindFunction(const QString& name);   // nullptr when there is none
    TKarteiFunction& FunctionByName(const QString& name); // raises then
    // By the names, where letter case counts, and the types of the results.
    bool IsEqual(const TKarteiFunctions& other) const;

    // Raises for a function that lacks a type, or has too many parameters.
    std::vector<kartei::TKarteiFunctionDefinition> Pack() const;

private:
    std::deque<TKarteiFunction> functions_;
};

// A handler's value as the engine takes the result of a function. Empty is Null, and so is what
// can't be converted.
std::vector<std::uint8_t> PackFunctionResult(const QVariant& value, int dataType, int subType);
