// Parses DROP INDEX, START TRANSACTION, ROLLBACK and COMMIT, and the statements EMPTY, VERIFY,
// UPGRADE, DROP, OPTIMIZE, REPAIR, RENAME, EXPORT and IMPORT TABLE.
#include "engine/sql/parser/StatementParser.h"

namespace kartei {

// ALTER TABLE starts with this too. IF EXISTS is optional and must precede the name.
void TKarteiStatementParser::ParseTargetTable() {
    FQuery.OnlyIfExists = SkipWordsIfFirstMatches("IF", {"EXISTS"});
    FQuery.ResultTableName = ParseTableName();
}

void TKarteiStatementParser::ParseOptimizeTable() {
    ParseTargetTable();
    // Without ON, ResultIndexName keeps its value, so no index is named.
    if (FParser.SkipSymbol("ON")) FQuery.ResultIndexName = ParseName("index name");
    FQuery.NoBackups = FParser.SkipSymbol("NOBACKUP");
}

void TKarteiStatementParser::ParseRepairTable() {
    ParseTargetTable();
    FQuery.ForceIndexRebuild = FParser.SkipSymbol("FORCEINDEXREBUILD");
}

void TKarteiStatementParser::ParseRenameTable() {
    ParseTargetTable();
    FParser.ErrorIfNotSkipSymbol("TO");
    FQuery.NewResultTableName = ParseTableName();
}

void TKarteiStatementParser::ParseDropIndex() {
    ParseTargetTable();
    // The index name follows the table after a dot, as in t.i; without the dot, ResultIndexName is
    // left as it was.
    if (FParser.SkipToken('.')) FQuery.ResultIndexName = ParseName("index name");
}

// table [EXCLUSIVE] TO | FROM file [DELIMITER] [WITH HEADERS] [COLUMNS] [DATE] [TIME] [DECIMAL]
void TKarteiStatementParser::ParseExportOrImport() {
    ParseTargetTable();
    FQuery.ResultExclusive = FParser.SkipSymbol("EXCLUSIVE");
    // QueryType must be set before this method runs, as it decides which of the two words is
    // required.
    FParser.ErrorIfNotSkipSymbol(FQuery.QueryType == sqExportTable ? "TO" : "FROM");
    FQuery.ResultFile = ParseName("file name");
    TKarteiTextFormat& format = FQuery.TextFormat;
    if (FParser.SkipSymbol("DELIMITER")) format.Delimiter = ParseCharacter();
    // Headers is assigned either way, while the delimiter, the formats and the decimal separator
    // keep their earlier values if they aren't written.
    format.Headers = SkipWordsIfFirstMatches("WITH", {"HEADERS"});
    if (FParser.SkipSymbol("COLUMNS")) {
        FParser.ErrorIfNotSkipToken('(');
        do FQuery.Fields.push_back(ParseName("column name"));
        while (FParser.SkipToken(','));
        FParser.ErrorIfNotSkipToken(')');
    }
    if (FParser.SkipSymbol("DATE")) format.DateFormat = ParseString("date format string");
    if (FParser.SkipSymbol("TIME")) format.TimeFormat = ParseString("time format string");
    if (FParser.SkipSymbol("DECIMAL")) format.DecSeparator = ParseCharacter();
}

// Parses a text constant, such as ';' or #9, and returns its first character.
char TKarteiStatementParser::ParseCharacter() {
    const TKarteiExprTokenPtr text = FParser.ParseExpression8(0);
    // The type check alone would let through any string expression, so the second check demands a
    // constant, whose value is known while parsing.
    FVerifier.CheckTypes(*text, {{dtString}, {subNone}}, false);
    FVerifier.CheckTokenTypes(*text, {etCONST});
    // An empty constant has to be rejected first, because front() on an empty string is undefined.
    // From a longer one such as 'ab', just the a is used.
    if (text->Value.Text().empty()) FVerifier.ExpectedExpressionError(*text, "character constant");
    return text->Value.Text().front();
}

void TKarteiStatementParser::ParseStartTransaction() {
    // Without WITH, TransactionTables gets no entries.
    if (!FParser.SkipSymbol("WITH")) return;
    do FQuery.TransactionTables.push_back(ParseTableName());
    while (FParser.SkipToken(','));
}

void TKarteiStatementParser::ParseEndTransaction() {
    FParser.SkipSymbol("WORK");
    // The && keeps ROLLBACK from consuming FLUSH: the word is left in the text, and CommitFlush
    // becomes false. WORK is optional for both statements.
    FQuery.CommitFlush = FQuery.QueryType == sqCommit && FParser.SkipSymbol("FLUSH");
}

} // namespace kartei
