// Parses the first words of a statement, and the parts that statements have in common.
#include "engine/sql/parser/StatementParser.h"

#include "engine/expression/Evaluation.h"
#include "engine/files/PathNames.h"
#include "engine/support/text/LocaleText.h"
#include "engine/support/text/Locales.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>

namespace kartei {

void TKarteiStatementParser::ParseQuery() {
    // The expression parser is shared with the outer query. The guard puts the outer query and its
    // error context back on every exit, including an exception. Otherwise the rest of the outer
    // statement would be parsed in the context of the inner one.
    const TKarteiScopeGuard restore(
        [this, query = FParser.ObjectContext, context = FParser.ErrorContext] {
            FParser.ObjectContext = query;
            FParser.ErrorContext = context;
        });
    FParser.ObjectContext = &FQuery;
    // Runs before any further recursion, so that deep nesting ends in an error and not in an
    // exhausted stack.
    CheckNesting();
    // The bracket is remembered because ParseSelect must read the closing one. Statements other
    // than SELECT are allowed only outermost and without a bracket.
    FUsingParentheses = FParser.SkipToken('(');
    if (FUsingParentheses || FQuery.ParentQuery) FParser.ErrorIfNotSymbol("SELECT");

    // Taken after the bracket, so the statement text begins with the first word.
    const TKarteiExprScanner::TMark start = FParser.CurrentMark();
    FParser.MarkExpression();
    const TParse parse = ParseStatementType();
    // The marked text holds just the words that ParseStatementType consumed. For "create table T",
    // the context becomes "CREATE TABLE SQL statement".
    FQuery.ErrorContext = FParser.ExpressionAsString();
    UpperCaseLocale(0, FQuery.ErrorContext);
    FParser.ErrorContext = FQuery.ErrorContext += " SQL statement";
    // Copies only the error information, the base class part of the parser. This must follow the
    // assignment of the error context, so that errors from the verifier name the same statement.
    static_cast<TKarteiExprErrorInfo&>(FVerifier) = FParser;
    FVerifier.OnVerifyField = [](TKarteiExprToken&) { return false; };

    (this->*parse)();
    // An inner query leaves the next token to the query around it, so only the outermost one may
    // insist on the end.
    if (!FQuery.ParentQuery) ParseEndOfStatement();
    FQuery.StatementText = FParser.TextSince(start);
}

void TKarteiStatementParser::CheckNesting() const {
    int depth = 0;
    // The query counts itself, so the outermost one has depth 1. Depth 32 is still accepted, and
    // depth 33 is an error. Several merged SELECTs in a row don't add up, as they share one
    // parent.
    for (const TKarteiQueryManager* query = &FQuery; query; query = query->ParentQuery) depth++;
    if (depth > MaxQueryNesting)
        FParser.RaiseExprError("Query is nested too deeply", FParser.CurLine(),
                               FParser.GetCurColumn());
}

// Parses the first words. Returns the function that parses the rest.
TKarteiStatementParser::TParse TKarteiStatementParser::ParseStatementType() {
    using TThis = TKarteiStatementParser;
    // Rows with the same first word must stay together, because both searches below only move
    // forward. The last row must not have a second word, because the second search looks at the
    // row after the current one.
    static const struct THead {
        std::string_view First;
        const char* Second;
        TKarteiStatementType Type;
        TParse Parse;
    } heads[] = {
        {"SELECT", nullptr, sqSelect, &TThis::ParseSelect},
        {"INSERT", nullptr, sqInsert, &TThis::ParseInsert},
        {"UPDATE", nullptr, sqUpdate, &TThis::ParseUpdate},
        {"DELETE", nullptr, sqDelete, &TThis::ParseDelete},
        {"CREATE", "TABLE", sqCreateTable, &TThis::ParseCreateTable},
        {"CREATE", "INDEX", sqCreateIndex, &TThis::ParseCreateIndex},
        {"CREATE", "UNIQUE", sqCreateIndex, &TThis::ParseCreateIndex},
        {"CREATE", "NOCASE", sqCreateIndex, &TThis::ParseCreateIndex},
        {"ALTER", "TABLE", sqAlterTable, &TThis::ParseAlterTable},
        {"DROP", "TABLE", sqDropTable, &TThis::ParseTargetTable},
        {"DROP", "INDEX", sqDropIndex, &TThis::ParseDropIndex},
        {"RENAME", "TABLE", sqRenameTable, &TThis::ParseRenameTable},
        {"EMPTY", "TABLE", sqEmptyTable, &TThis::ParseTargetTable},
        {"OPTIMIZE", "TABLE", sqOptimizeTable, &TThis::ParseOptimizeTable},
        {"EXPORT", "TABLE", sqExportTable, &TThis::ParseExportOrImport},
        {"IMPORT", "TABLE", sqImportTable, &TThis::ParseExportOrImport},
        {"VERIFY", "TABLE", sqVerifyTable, &TThis::ParseTargetTable},
        {"REPAIR", "TABLE", sqRepairTable, &TThis::ParseRepairTable},
        {"UPGRADE", "TABLE", sqUpgradeTable, &TThis::ParseTargetTable},
        {"START", "TRANSACTION", sqStartTransaction, &TThis::ParseStartTransaction},
        {"ROLLBACK", nullptr, sqRollback, &TThis::ParseEndTransaction},
        {"COMMIT", nullptr, sqCommit, &TThis::ParseEndTransaction},
    };
    std::vector<const char*> choices;
    const THead* head = std::begin(heads);
    // Collects the words for the error message on the way. The four CREATE rows add one choice, as
    // a word equal to the previous one is skipped. The error on the last row keeps `head` inside
    // the table.
    for (; !FParser.CheckTokenSymbol(head->First); head++) {
        if (choices.empty() || choices.back() != head->First) choices.push_back(head->First.data());
        if (head + 1 == std::end(heads)) FParser.ExpectedExpressionError(JoinChoices(choices));
    }
    FParser.NextToken();

    choices.clear();
    // Goes on from the first row that matched, through the rows with the same first word. For
    // "DROP X" it collects TABLE and INDEX, sees that the next row begins with RENAME, and reports
    // "TABLE or INDEX".
    for (; head->Second && !FParser.CheckTokenSymbol(head->Second); head++) {
        choices.push_back(head->Second);
        if (head[1].First == head->First) continue;
        FParser.ExpectedExpressionError(choices.size() == 2
                                            ? choices[0] + std::string(" or ") + choices[1]
                                            : JoinChoices(choices));
    }
    FQuery.QueryType = head->Type;
    // In "CREATE UNIQUE" and "CREATE NOCASE", the second word is already an option of the index.
    // It is recorded here because it is consumed below, before ParseCreateIndex runs.
    if (head->Type == sqCreateIndex) {
        TKarteiCreateIndex& index = AddIndex(aaAdd);
        index.Unique = FParser.CheckTokenSymbol("UNIQUE");
        index.CaseInsensitive = FParser.CheckTokenSymbol("NOCASE");
    }
    if (head->Second) FParser.NextToken();
    return head->Parse;
}

// Ignores all text after a ";".
void TKarteiStatementParser::ParseEndOfStatement() const {
    if (!FParser.CheckToken(';') && !FParser.CheckToken(tcEnd))
        FParser.ExpectedExpressionError("end of statement");
}

bool TKarteiStatementParser::IsTokenOneOf(TWords words) const {
    // Only looks at the current token. A caller that wants to move past the word has to do so
    // itself.
    return std::any_of(words.begin(), words.end(),
                       [&](std::string_view word) { return FParser.CheckTokenSymbol(word); });
}

// Returns whether the first word is there. If it is, the others must follow.
bool TKarteiStatementParser::SkipWordsIfFirstMatches(std::string_view first, TWords others) {
    if (!FParser.SkipSymbol(first)) return false;
    for (const std::string_view word : others) FParser.ErrorIfNotSkipSymbol(word);
    return true;
}

// Rejects an empty name, since the query would take it for a missing one.
std::string TKarteiStatementParser::ParseName(std::string_view expected) {
    std::string name = FParser.TokenIsSymbol() ? FParser.TokenAsString() : "";
    // Trimming serves the test alone. A name with blanks around it is returned as written.
    if (TrimText(name).empty()) FParser.ExpectedExpressionError(expected);
    FParser.NextToken();
    return name;
}

std::string TKarteiStatementParser::ParseString(std::string_view expected) {
    // Unlike ParseName, this accepts an empty string.
    if (!FParser.TokenIsString()) FParser.ExpectedExpressionError(expected);
    std::string text = FParser.TokenAsString();
    FParser.NextToken();
    return text;
}

std::string TKarteiStatementParser::ParseTableName() {
    // Remembers where the name begins, for the error below. By then the tokens of the name have
    // been consumed.
    FParser.MarkSaveToken();
    std::string name = ParseName("table name");
    // A folder and a table can be written as two names with a backslash between them. They are
    // joined into one, so that Data\Orders is returned as a single text.
    if (FParser.SkipToken('\\')) name += '\\' + ParseName("table name");
    if (TrimText(ExtractFileBaseName(name, FParser.TableExtension)).empty()) // just a folder
        FParser.ExpectedExpressionError("table name", true);
    return name;
}

int TKarteiStatementParser::ParseInteger(int maximum) {
    if (!FParser.CheckToken(tcInteger)) FParser.ExpectedExpressionError("Integer");
    std::int64_t number = 0;
    // The number is read with 64 bits, so that one beyond the maximum can be compared before it is
    // narrowed. ParseUInt16 passes 65535, so 65536 gives the message "Integer up to 65535".
    if (!TryTextToInt(FParser.TokenLiteralString(), number) || number > maximum)
        FParser.ExpectedExpressionError("Integer up to " + std::to_string(maximum));
    FParser.NextToken();
    return static_cast<int>(number);
}

std::uint16_t TKarteiStatementParser::ParseUInt16() {
    return static_cast<std::uint16_t>(ParseInteger(UINT16_MAX));
}

bool TKarteiStatementParser::ParseDescending() {
    const bool descending = IsTokenOneOf({"DESC", "DESCENDING"});
    // ASC is consumed as well, although it gives the same result as no word at all.
    if (descending || IsTokenOneOf({"ASC", "ASCENDING"})) FParser.NextToken();
    return descending;
}

TKarteiExprTokenPtr TKarteiStatementParser::ParseColumn(TKarteiParseOptions options) {
    TKarteiExprTokenPtr column = FParser.ParseExpression8(options);
    // The parse function also accepts constants, as ParseColumnOrNumber shows, so the type must be
    // checked afterwards.
    FVerifier.CheckTokenTypes(*column, {etFIELD});
    if (column->FieldName.empty()) FVerifier.ExpectedTokenTypesError(*column, {etFIELD});
    return column;
}

// The expression must not have columns.
std::string TKarteiStatementParser::EvaluateText(TKarteiExprTokenPtr tree) {
    FVerifier.VerifyExpression(tree, false, true, false);
    FVerifier.CheckFamily(*tree, tfString, true);
    EvaluateExprTokens(*tree, nullptr, 0, nullptr);
    // Null becomes an empty text. A LIST separator that evaluates to null thus joins the values
    // directly, while a missing one gives a comma.
    return std::string(tree->IsNull ? "" : tree->Value.Text());
}

void TKarteiStatementParser::ParseLocaleClause() {
    if (!FParser.SkipSymbol("LOCALE")) return;
    std::int64_t id = 0;
    if (FParser.SkipSymbol("CODE")) {
        // The order of the tests matters: the range is checked before the number is narrowed to an
        // int for the validity test.
        if (!FParser.CheckToken(tcInteger) || !TryTextToInt(FParser.TokenLiteralString(), id) ||
            id > INT32_MAX || !IsValidLocaleID(static_cast<int>(id)))
            FParser.ExpectedExpressionError("locale code");
    } else {
        if (!FParser.TokenIsSymbol() || !IsValidLocaleConstant(FParser.TokenAsString()))
            FParser.ExpectedExpressionError("locale constant");
        id = ConvertLocaleConstantToID(FParser.TokenAsString());
    }
    // Neither branch consumes its last token, so that an error points at it. This moves past the
    // code or the constant for both.
    FParser.NextToken();
    FQuery.TableOptions.LocaleID = static_cast<int>(id);
}

void TKarteiStatementParser::ParseEncryptedClause() {
    if (SkipWordsIfFirstMatches("ENCRYPTED", {"WITH"}))
        FQuery.TableOptions.EncryptionPassword = ParseString();
}

} // namespace kartei
