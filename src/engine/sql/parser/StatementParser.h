// Parses an SQL statement, or a SELECT inside one, into a query. It reads no table.
//
// Throws KARTEI_SQLPARSE, with line and column, at the first error. Clauses have a fixed order. In
// brackets or quotes, a key word is a name.
#pragma once

#include "engine/expression/ExprParser.h"
#include "engine/expression/ExprVerifier.h"
#include "engine/sql/model/QueryManager.h"

#include <initializer_list>
#include <limits>
#include <string>
#include <string_view>

namespace kartei {

// Limits the parser's recursion for SELECTs inside SELECTs.
inline constexpr int MaxQueryNesting = 32;

class TKarteiStatementParser {
public:
    TKarteiStatementParser(TKarteiExprParser& parser, TKarteiQueryManager& query)
        : FParser(parser), FQuery(query) {}

    // Begins at the current token. An inner query must be a SELECT, and ends before the first token
    // that doesn't belong to it.
    void ParseQuery();

private:
    using TWords = std::initializer_list<std::string_view>;
    using TParse = void (TKarteiStatementParser::*)();

    // The beginning of a statement, and parts that several statements share
    void CheckNesting() const;
    TParse ParseStatementType();
    void ParseEndOfStatement() const;
    bool IsTokenOneOf(TWords words) const;
    bool SkipWordsIfFirstMatches(std::string_view first, TWords others);
    std::string ParseName(std::string_view expected);
    std::string ParseString(std::string_view expected = "String");
    std::string ParseTableName();
    int ParseInteger(int maximum = std::numeric_limits<int>::max());
    std::uint16_t ParseUInt16();
    bool ParseDescending(); // true: descending
    TKarteiExprTokenPtr ParseColumn(TKarteiParseOptions options);
    std::string EvaluateText(TKarteiExprTokenPtr tree);
    void ParseLocaleClause();
    void ParseEncryptedClause();

    // Tables, joins and conditions
    TKarteiSourceTable& ParseSourceTable();
    bool IsCorrelationName(TWords following) const;
    void ParseCorrelationNameAndExclusive(TKarteiSourceTable& table, TWords following);
    void CheckDuplicateCorrelationName(const TKarteiSourceTable& table) const;
    void ParseFromItems(TWords following);
    void ParseUpdatedTableAgain(TWords following);
    void ParseJoinClauses(int& openParentheses);
    TKarteiJoinType ParseJoinType();
    void ParseWhereClause();
    void ParseOptimizerSwitches();

    // SELECT
    void ParseSelect();
    void ParseIdentityVariable();
    void ParseSelectList();
    void ParseIntoClause();
    void ParseGroupByClause();
    void ParseHavingClause();
    void ParseOrderByClause();
    void ParseColumnOrNumber(TKarteiColumnItem& item, bool* descending);
    void AddOrderByFirstColumn();
    void ParseSelectOptions();
    void ParseMergeQueries();

    void ParseResultColumn(TKarteiResultField& field);
    void SetAggregateCalculation(TKarteiResultField& field);
    void CheckAggregateExpression(TKarteiExprToken& token);

    // INSERT, UPDATE, DELETE
    void ParseInsert();
    void AddStarColumn(); // stands for all columns of the table
    void ParseUpdate();
    void ParseDelete();
    void ParseFromWhereAndCommit(bool hasFrom);
    void ParseUpdateColumn();
    void ParseUpdateValue(TKarteiParseOptions options);
    void ParseCommitClause();

    // CREATE and ALTER
    void ParseCreateTable();
    void ParseCreateIndex();
    void ParseAlterTable();
    void ParseAlterAction(TKarteiAlterAction action);
    void ParseNewNameAndType(TKarteiCreateField& field);
    void ParseColumnDefinition(TKarteiCreateField& field, bool typeRequired);
    void ParseDataType(TKarteiCreateField& field, bool typeRequired);
    void ParseColumnOptions(TKarteiCreateField& field);
    void ParseColumnKey(const TKarteiCreateField& field);
    std::string ParseDefaultConstant(std::string_view expected);
    template <class TValue>
    TValue ParseChoice(std::initializer_list<std::pair<const char*, TValue>> choices);
    TKarteiCreateIndex& AddIndex(TKarteiAlterAction action);
    void ParsePrimaryKey(TKarteiAlterAction action);
    void ParseIndexColumns(TKarteiCreateIndex& index, bool mayBeEmpty);
    void ParseIndexOptions(TKarteiCreateIndex& index);
    void ParseTableOptions();
    void ParseTextIndexClause();
    void ParseUserVersionClause();

    // Statements on whole tables (OPTIMIZE, REPAIR …), and transactions
    void ParseTargetTable();
    void ParseOptimizeTable();
    void ParseRepairTable();
    void ParseRenameTable();
    void ParseDropIndex();
    void ParseExportOrImport();
    char ParseCharacter();
    void ParseStartTransaction();
    void ParseEndTransaction();

    TKarteiExprParser& FParser;
    TKarteiQueryManager& FQuery;
    TKarteiExprVerifier FVerifier;  // for expressions without columns
    bool FUsingParentheses = false; // the SELECT began with "("
};

template <class TItem>
TItem& AddItem(TKarteiItems<TItem>& items) {
    return *items.emplace_back(std::make_unique<TItem>());
}

} // namespace kartei
