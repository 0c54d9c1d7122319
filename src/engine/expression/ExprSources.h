// The interfaces through which expressions use tables, queries and the engine. All are optional.
#pragma once

#include "engine/support/FunctionDefinition.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

namespace kartei {

class TKarteiExprParser;
class TKarteiExprToken;

// Where the value of a column comes from: a cursor, a source table of a query, or a result column
// of a query.
class TKarteiExprDataSource {
public:
    virtual ~TKarteiExprDataSource() = default;

    virtual bool TextSearch(int fieldNumber, std::string_view fieldName, std::string_view words,
                            std::string_view text) {
        return false;
    }
    virtual int TextOccurs(int fieldNumber, std::string_view fieldName, std::string_view words,
                           std::string_view text) {
        return 0;
    }
    virtual int GetLastAutoIncID() { return 0; } // 0 except for tables of queries
};

// A query whose expressions may contain sub-selects, or such a sub-select itself.
class TKarteiSubSelectSource {
public:
    virtual ~TKarteiSubSelectSource() = default;

    // Adds a query for a sub-select. This query owns the new one.
    virtual TKarteiSubSelectSource& AddSubSelect() = 0;
    // Parses the whole sub-select. The parser must be at SELECT, with this query as its
    // ObjectContext.
    virtual void ParseSubSelect(TKarteiExprParser& parser) = 0;
    // Limits the sub-select's result to records that equal the current value of argument 0 of the
    // IN condition. Returns whether there are any.
    virtual bool BuildSubSelectFilter(TKarteiExprToken& condition) = 0;
};

// The long texts and BLOBs among a function's parameters. In their place, the record of parameters
// has a TKarteiBlobSlot with the value's length and its position in this list, from 1. Both are 0
// for NULL. A text ends at its first zero, which may come before its length.
using TKarteiParamBlobs = std::vector<std::vector<std::uint8_t>>;

// Finds and calls the application's functions.
class TKarteiFunctionHost {
public:
    virtual ~TKarteiFunctionHost() = default;

    // Returns null for an unknown name. The definition stays valid while the engine runs.
    virtual const TKarteiFunctionDefinition*
    GetFunctionDefinitionByName(std::string_view name) const = 0;
    // Calls the function with the parameters in `record`. An empty result means NULL.
    virtual std::vector<std::uint8_t> CustomFunction(std::string_view functionName,
                                                     std::span<const TKarteiFieldDefinition> params,
                                                     const std::uint8_t* record,
                                                     const TKarteiParamBlobs& blobs,
                                                     int resultDataType, int resultSubType) = 0;
};

// The application's functions for expressions. Null while the engine isn't initialised.
TKarteiFunctionHost* FunctionHost();
void SetFunctionHost(TKarteiFunctionHost* host); // only while no expression is in use

} // namespace kartei
