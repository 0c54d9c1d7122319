// The items in the lists of a parsed SQL statement.
//
// Each item owns its expression trees.
#pragma once

#include "engine/expression/ExprToken.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace kartei {

class TKarteiSourceTable;

template <class TItem>
using TKarteiItems = std::vector<std::unique_ptr<TItem>>; // items keep their addresses

struct TKarteiExpressionItem {
    std::string ExpressionLiteral; // source text, without line breaks
    TKarteiExprTokenPtr ExpressionTokens;
};

// An item that may be just a column.
struct TKarteiColumnItem : TKarteiExpressionItem {
    std::string AliasName; // of the table, as written before the column
    std::string FieldName; // "*" for all columns; empty when the item is no column
    std::uint16_t FieldNum = 0;

    void CopyNames(const TKarteiExprToken& column) {
        AliasName = column.SourceAlias;
        FieldName = column.FieldName;
    }
};

// SELECT

enum TKarteiResultCalculation : std::uint8_t {
    rcNone,
    rcSum,
    rcRunSum,
    rcMin,
    rcMax,
    rcAvg,
    rcStdDev,
    rcStdDevSum,
    rcCount,
    rcList
};

// An item of the select list. MAX(Name) has the AliasName and FieldName of the column Name. In
// MAX(Name) + 1, a hidden item computes MAX(Name).
struct TKarteiResultField : TKarteiColumnItem, TKarteiExprDataSource {
    std::string ResultName;                     // as written, or that of a plain column, or empty
    bool AutoResultName = true;                 // no name was written
    TKarteiExprTokenPtr ResultExpressionTokens; // the written name, for errors

    bool IsExpression = false;          // neither a column nor the aggregate of one
    bool IsAggregateExpression = false; // contains aggregate calls, but isn't one
    bool IsHidden = false;              // computes an aggregate call inside another item
    TKarteiResultCalculation CalculationType = rcNone;
    std::string ListSeparator; // between the values of LIST()
};

// The columns after GROUP BY and ORDER BY. If the statement gives a column's number, it is in
// FieldNum, and the names are empty.
struct TKarteiGroupByField : TKarteiColumnItem {};
struct TKarteiOrderByField : TKarteiColumnItem {
    bool Descending = false;
};

enum TKarteiJoinType : std::uint8_t {
    jtNone = 0,
    jtInner = 1,
    jtLeftOuter = 2,
    jtRightOuter = 3,
    jtFullOuter = 4
};

// A JOIN … ON clause.
struct TKarteiJoinExpression {
    TKarteiJoinType JoinType = jtNone;
    TKarteiSourceTable* TargetTable = nullptr; // the table after JOIN
    TKarteiExprTokenPtr JoinTokens;
};

// INSERT and UPDATE: the n-th value belongs to the n-th column.

struct TKarteiUpdateField : TKarteiColumnItem {};
struct TKarteiUpdateValue : TKarteiExpressionItem {};

// CREATE and ALTER. An optional value is only set if the statement has it.

enum TKarteiAlterAction : std::uint8_t { aaAdd, aaRedefine, aaDrop }; // CREATE only adds

struct TKarteiCreateField {
    TKarteiAlterAction Action = aaAdd;
    bool OnlyIfExists = false;
    bool OnlyIfNotExists = false;
    TKarteiExprTokenPtr ExpressionTokens; // the column
    std::string FieldName;
    std::string NewFieldName; // for REDEFINE; empty: unchanged
    std::uint16_t AtPos = 0;  // from 1; 0: not written

    std::uint8_t DataType = dtUnknown; // dtUnknown: not written
    std::uint8_t SubType = subNone;
    std::uint16_t Length = 0;
    std::uint8_t Decimals = 0;

    std::optional<std::string> Description;
    std::optional<bool> Required;
    std::optional<std::string> DefaultValue; // the constant with its sign, without quotes
    std::optional<std::string> MinimumValue;
    std::optional<std::string> MaximumValue;
    std::optional<TKarteiCharCase> CharCase;
    std::optional<std::uint8_t> Compression;
};

struct TKarteiCreateIndexField {
    TKarteiExprTokenPtr ExpressionTokens; // the column
    std::string FieldName;
    bool Descending = false;
};

struct TKarteiCreateIndex {
    TKarteiAlterAction Action = aaAdd;
    std::string IndexName; // the primary key and the text index have none
    std::vector<TKarteiCreateIndexField> FieldsList;
    bool Unique = false;
    bool CaseInsensitive = false;
    TKarteiKeyCompression CompressionLevel = icNone;
    bool NoKeyStats = false;
    const TKarteiCreateField* OptionOf = nullptr; // column whose definition contains the index
    int Line = 0;
    int Column = 0;
};

// Options of the table that a statement creates or alters. For the result table of a SELECT, only
// LocaleID and EncryptionPassword can be set.
struct TKarteiTableOptions {
    std::optional<TKarteiCreateIndex> TextIndex;
    std::optional<std::vector<std::string>> StopWords;
    std::optional<std::string> SpaceChars;
    std::optional<std::string> IncludeChars;
    std::optional<std::string> Description;
    std::optional<int> IndexPageSize;
    std::optional<int> BlobBlockSize;
    std::optional<int> LocaleID;
    std::optional<std::string> EncryptionPassword; // empty: not encrypted
    std::optional<std::uint16_t> UserMajorVersion;
    std::optional<std::uint16_t> UserMinorVersion;
    std::optional<int> LastAutoInc;
};

} // namespace kartei
