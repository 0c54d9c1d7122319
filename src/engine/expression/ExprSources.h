// What expressions need of the tables, queries and the engine around them. Each is a small
// interface, so that expressions are parsed and evaluated without any of these too.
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

// Where the value of a column comes from: a cursor, or a table or result column of a query.
class TKarteiExprDataSource {
public:
    virtual ~TKarteiExprDataSource() = default;

    // Full-text search for words in a column's text.
    virtual bool TextSearch(int fieldNumber, std::string_view fieldName, std::string_view words,
                            std::string_view text) {
        return false;
    }
    virtual int TextOccurs(int fieldNumber, std::string_view fieldName, std::string_view words,
                           std::string_view text) {
        return 0;
    }
    virtual int GetLastAutoIncID() { return 0; } // only tables of queries answer
};

// A query whose expressions may hold sub-selects, and such a sub-select itself.
class TKarteiSubSelectSource {
public:
    virtual ~TKarteiSubSelectSource() = default;

    // A new query for a sub-select inside this one, which owns it.
    virtual TKarteiSubSelectSource& AddSubSelect() = 0;
    // The parser stands at SELECT, with this query as its object context, and is left behind the
    // statement.
    virtual void ParseSubSelect(TKarteiExprParser& parser) = 0;
    // Narrows the result to the present value of argument 0 of the IN node; whether a record is
    // left.
    virtual bool BuildSubSelectFilter(TKarteiExprToken& condition) = 0;
};

// Long texts and BLOBs among a function's parameters: their slot in the record holds the length and
// then the position in this list, from 1; both are 0 for NULL. A text ends at its first zero, which
// may be among the bytes.
using TKarteiParamBlobs = std::vector<std::vector<std::uint8_t>>;

// The functions that the application added to the engine.
class TKarteiFunctionHost {
public:
    virtual ~TKarteiFunctionHost() = default;

    // Null when there is none of that name. What it gives stays while the engine runs.
    virtual const TKarteiFunctionDefinition*
    GetFunctionDefinitionByName(std::string_view name) const = 0;
    // The parameters are fields of the record. An empty result is NULL.
    virtual std::vector<std::uint8_t> CustomFunction(std::string_view functionName,
                                                     std::span<const TKarteiFieldDefinition> params,
                                                     const std::uint8_t* record,
                                                     const TKarteiParamBlobs& blobs,
                                                     int resultDataType, int resultSubType) = 0;
};

// One for the whole program, as the engine is. Without one (null) no name is a function's.
TKarteiFunctionHost* FunctionHost();
void SetFunctionHost(TKarteiFunctionHost* host); // only while no expression is in use

} // namespace kartei
