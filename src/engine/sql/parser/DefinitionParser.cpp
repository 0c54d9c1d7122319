// CREATE TABLE [IF NOT EXISTS] table (columns [, primary key] options)
// CREATE [UNIQUE] [NOCASE] INDEX [IF NOT EXISTS] name ON table (columns) [COMPRESS] [NOKEYSTATS]
// ALTER TABLE [IF EXISTS] table [ADD | REDEFINE | DROP column or primary key, …] options [NOBACKUP]
#include "engine/sql/parser/StatementParser.h"

#include "engine/expression/ExprTree.h"
#include "engine/support/text/TextRoutines.h"

namespace kartei {

namespace {

// Ends the column list in CREATE TABLE, and tells a key from a column after ADD and REDEFINE.
const std::initializer_list<std::string_view> PrimaryKeyStart = {"CONSTRAINT", "PRIMARY", "UNIQUE",
                                                                 "NOCASE"};

// ExtractToken() shortens the text as it takes words from its front, which ends the loop. Repeated
// blanks give empty words that are dropped: "a  b" yields "a" and "b", and an empty text yields an
// empty list.
std::vector<std::string> SplitAtBlanks(std::string_view text) {
    std::vector<std::string> words;
    while (!text.empty())
        if (const std::string_view word = ExtractToken(text, ' '); !word.empty())
            words.emplace_back(word);
    return words;
}

} // namespace

// The statements

void TKarteiStatementParser::ParseCreateTable() {
    FQuery.OnlyIfNotExists = SkipWordsIfFirstMatches("IF", {"NOT", "EXISTS"});
    FQuery.ResultTableName = ParseTableName();
    FParser.ErrorIfNotSkipToken('(');
    // The comma after a column is consumed at the end of a pass, so the next pass has to recognise
    // a key or table option by its first word. In (a INTEGER, PRIMARY KEY (a)), the loop stops at
    // PRIMARY instead of reading it as a column.
    while (!FParser.CheckToken(')') && !IsTokenOneOf(PrimaryKeyStart) &&
           !IsTokenOneOf({"TEXT", "DESCRIPTION", "BLOB", "LOCALE", "ENCRYPTED", "USER"})) {
        TKarteiCreateField& field = AddItem(FQuery.CreateFields);
        ParseColumnDefinition(field, true);
        ParseColumnOptions(field);
        if (!FParser.SkipToken(',')) break;
    }
    if (IsTokenOneOf(PrimaryKeyStart)) ParsePrimaryKey(aaAdd);
    ParseTableOptions();
    FParser.ErrorIfNotSkipToken(')');
}

// CREATE and the next word are already parsed, and the index has been added to the query.
void TKarteiStatementParser::ParseCreateIndex() {
    TKarteiCreateIndex& index = *FQuery.CreateIndexes.front();
    // A flag set here means that the word after CREATE was UNIQUE or NOCASE, and INDEX is still to
    // come, perhaps after the other word. With |= the flag already set survives, so UNIQUE NOCASE
    // INDEX and NOCASE UNIQUE INDEX both set the two flags. If neither is set, INDEX itself was
    // consumed and the name follows.
    if (index.Unique || index.CaseInsensitive) {
        index.Unique |= FParser.SkipSymbol("UNIQUE");
        index.CaseInsensitive |= FParser.SkipSymbol("NOCASE");
        FParser.ErrorIfNotSkipSymbol("INDEX");
    }
    FQuery.OnlyIfNotExists = SkipWordsIfFirstMatches("IF", {"NOT", "EXISTS"});
    index.IndexName = ParseName("index name");
    FParser.ErrorIfNotSkipSymbol("ON");
    FQuery.ResultTableName = ParseTableName();
    ParseIndexColumns(index, false);
    ParseIndexOptions(index);
}

void TKarteiStatementParser::ParseAlterTable() {
    ParseTargetTable();
    // The first pass may find no action, so a statement that changes just table options, such as
    // ALTER TABLE t DESCRIPTION 'x', is accepted.
    do {
        if (FParser.SkipSymbol("ADD"))
            ParseAlterAction(aaAdd);
        else if (FParser.SkipSymbol("REDEFINE"))
            ParseAlterAction(aaRedefine);
        else if (FParser.SkipSymbol("DROP"))
            ParseAlterAction(aaDrop);
        else
            break;
    } while (FParser.SkipToken(','));
    ParseTableOptions();
    FQuery.NoBackups = FParser.SkipSymbol("NOBACKUP");
}

void TKarteiStatementParser::ParseAlterAction(TKarteiAlterAction action) {
    // ParsePrimaryKey() reads UNIQUE and NOCASE for ADD and REDEFINE but not for DROP, so after
    // DROP these two words don't lead to it.
    if (action == aaDrop ? IsTokenOneOf({"CONSTRAINT", "PRIMARY"}) : IsTokenOneOf(PrimaryKeyStart))
        return ParsePrimaryKey(action);
    FParser.SkipSymbol("COLUMN");
    TKarteiCreateField& field = AddItem(FQuery.CreateFields);
    field.Action = action;
    if (action == aaAdd)
        field.OnlyIfNotExists = SkipWordsIfFirstMatches("IF", {"NOT", "EXISTS"});
    else
        field.OnlyIfExists = SkipWordsIfFirstMatches("IF", {"EXISTS"});
    // Only ADD demands a type at this point. In REDEFINE a b INTEGER, no type is found at b,
    // DataType stays dtUnknown, and ParseNewNameAndType() then takes b as the new name and INTEGER
    // as its type. In REDEFINE a INTEGER, the type is already read here.
    ParseColumnDefinition(field, action == aaAdd);
    if (action == aaDrop) return;
    if (action == aaRedefine) ParseNewNameAndType(field);
    if (FParser.SkipSymbol("AT")) field.AtPos = ParseUInt16();
    ParseColumnOptions(field);
}

// Parses the optional "new TYPE" in "REDEFINE old new TYPE". A new name without a type is an error,
// since it may be a misspelt type.
void TKarteiStatementParser::ParseNewNameAndType(TKarteiCreateField& field) {
    // A word that can follow the column in a REDEFINE, whether a column option, a table option or
    // NOBACKUP, has to be in this list. If AT were left out, REDEFINE a AT 2 would read AT as the
    // new name and then fail for want of a type.
    if (FParser.CheckToken(',') || FParser.CheckToken(';') || FParser.CheckToken(tcEnd) ||
        IsTokenOneOf({"AT",       "DESCRIPTION", "NOT",       "NULLABLE", "PRIMARY", "UNIQUE",
                      "DEFAULT",  "MIN",         "MINIMUM",   "MAX",      "MAXIMUM", "CHARCASE",
                      "COMPRESS", "TEXT",        "STOP",      "SPACE",    "INCLUDE", "INDEX",
                      "BLOB",     "LOCALE",      "ENCRYPTED", "USER",     "LAST",    "NOBACKUP"}))
        return;
    field.NewFieldName = ParseColumn(0)->FieldName;
    ParseDataType(field, true);
}

// Columns

void TKarteiStatementParser::ParseColumnDefinition(TKarteiCreateField& field, bool typeRequired) {
    field.ExpressionTokens = ParseColumn(0);
    field.FieldName = field.ExpressionTokens->FieldName;
    ParseDataType(field, typeRequired);
}

void TKarteiStatementParser::ParseDataType(TKarteiCreateField& field, bool typeRequired) {
    FParser.MarkSaveToken();
    const TKarteiExprTokenPtr type = FParser.GetNewExpToken();
    // If the type is optional and absent, the field keeps dtUnknown and its other defaults.
    if (!FParser.ParseDataTypeExpression(*type, 0, !typeRequired)) return;
    FVerifier.VerifyDataTypeToken(*type);
    const bool isBytes = type->DataType == dtBytes || type->DataType == dtVarBytes;
    field.DataType = type->DataType;
    field.SubType = type->SubType;
    // For strings, DataSize() is one more than the length stored in the field: a size of 21 gives
    // Length 20. For the two byte types the size is taken unchanged, and other types store 0.
    field.Length = static_cast<std::uint16_t>(type->DataType == dtString ? type->DataSize() - 1
                                              : isBytes                  ? type->DataSize()
                                                                         : 0);
    field.Decimals = type->DataDecimals;
}

// The options are tried once each in this order, so an option written too early or too late stays
// unconsumed: after DEFAULT 0 NOT NULL, the parser still stands at NOT.
void TKarteiStatementParser::ParseColumnOptions(TKarteiCreateField& field) {
    if (FParser.SkipSymbol("DESCRIPTION")) field.Description = ParseString();
    // If neither NOT NULL nor NULLABLE is written, Required stays unset, which is distinct from
    // false.
    if (SkipWordsIfFirstMatches("NOT", {"NULL"}))
        field.Required = true;
    else if (FParser.SkipSymbol("NULLABLE"))
        field.Required = false;
    if (IsTokenOneOf({"PRIMARY", "UNIQUE"})) ParseColumnKey(field);
    if (FParser.SkipSymbol("DEFAULT"))
        field.DefaultValue = ParseDefaultConstant("default expression");
    if (FParser.SkipSymbol("MIN") || FParser.SkipSymbol("MINIMUM"))
        field.MinimumValue = ParseDefaultConstant("minimum expression");
    if (FParser.SkipSymbol("MAX") || FParser.SkipSymbol("MAXIMUM"))
        field.MaximumValue = ParseDefaultConstant("maximum expression");
    if (FParser.SkipSymbol("CHARCASE"))
        field.CharCase = ParseChoice<TKarteiCharCase>(
            {{"UPPER", fcUpperCase}, {"LOWER", fcLowerCase}, {"NOCHANGE", fcNoChange}});
    if (FParser.SkipSymbol("COMPRESS"))
        field.Compression = static_cast<std::uint8_t>(ParseInteger(UINT8_MAX));
}

// Parses PRIMARY KEY or UNIQUE after a column. Both create an index of this column alone.
void TKarteiStatementParser::ParseColumnKey(const TKarteiCreateField& field) {
    // A renamed column is indexed under its new name: REDEFINE a b INTEGER UNIQUE gives an index
    // on b that is also named b. The copied token still carries the old name a.
    const std::string& name = field.NewFieldName.empty() ? field.FieldName : field.NewFieldName;
    TKarteiCreateIndex& index = AddIndex(field.Action);
    // The index keeps a plain pointer to the column, so the column has to stay at its address for
    // as long as OptionOf is used.
    index.OptionOf = &field;
    index.FieldsList.push_back({CopyExprTokens(field.ExpressionTokens.get()), name});
    // The caller has checked that the word is PRIMARY or UNIQUE, so one test tells them apart and
    // NextToken() can consume either.
    index.Unique = FParser.CheckTokenSymbol("UNIQUE");
    FParser.NextToken();
    if (index.Unique)
        index.IndexName = name;
    else
        FParser.ErrorIfNotSkipSymbol("KEY");
}

// A sign is a token of its own and is put in front of the constant's text, so -5 returns "-5". The
// result is text and not a value: CURRENT_DATE comes back as that word, to be evaluated later.
std::string TKarteiStatementParser::ParseDefaultConstant(std::string_view expected) {
    std::string text;
    if (FParser.CheckToken('+') || FParser.CheckToken('-')) {
        text = FParser.TokenAsString();
        FParser.NextToken();
    }
    const bool isConstant = FParser.TokenIsString() || FParser.CheckToken(tcInteger) ||
                            FParser.CheckToken(tcFloat) ||
                            IsTokenOneOf({"CURRENT_DATE", "CURRENT_TIME", "CURRENT_TIMESTAMP",
                                          "CURRENT_GUID", "TRUE", "FALSE"});
    if (text.empty() ? !isConstant : FParser.CheckToken(tcEnd))
        FParser.ExpectedExpressionError(expected);
    text += FParser.TokenAsString();
    FParser.NextToken();
    return text;
}

// Returns the value of the first word that matches and consumes the word. The words tried are
// collected so that the error can list the alternatives. As the body is in this .cpp, other
// translation units can't instantiate the template.
template <class TValue>
TValue
TKarteiStatementParser::ParseChoice(std::initializer_list<std::pair<const char*, TValue>> choices) {
    std::vector<const char*> words;
    for (const auto& [word, value] : choices) {
        if (FParser.SkipSymbol(word)) return value;
        words.push_back(word);
    }
    // Nothing is returned after this call, so it has to throw; running off the end of a function
    // with a result is undefined behaviour.
    FParser.ExpectedExpressionError(JoinChoices(words));
}

// Indexes

TKarteiCreateIndex& TKarteiStatementParser::AddIndex(TKarteiAlterAction action) {
    TKarteiCreateIndex& index = AddItem(FQuery.CreateIndexes);
    index.Action = action;
    // The position is that of the current token, so callers add the index before they consume the
    // words that define it.
    index.Line = FParser.CurLine();
    index.Column = FParser.GetCurColumn();
    return index;
}

void TKarteiStatementParser::ParsePrimaryKey(TKarteiAlterAction action) {
    TKarteiCreateIndex& index = AddIndex(action);
    if (FParser.SkipSymbol("CONSTRAINT")) FParser.NextToken(); // its name isn't stored
    // DROP PRIMARY KEY names no columns and takes no options, so its item keeps an empty
    // FieldsList and just the action and position matter.
    if (action != aaDrop) {
        index.Unique = FParser.SkipSymbol("UNIQUE");
        index.CaseInsensitive = FParser.SkipSymbol("NOCASE");
    }
    FParser.ErrorIfNotSkipSymbol("PRIMARY");
    FParser.ErrorIfNotSkipSymbol("KEY");
    if (action == aaDrop) return;
    ParseIndexColumns(index, false);
    ParseIndexOptions(index);
}

// Only the text index passes mayBeEmpty, so TEXT INDEX () is accepted while a primary key or an
// ordinary index needs at least one column.
void TKarteiStatementParser::ParseIndexColumns(TKarteiCreateIndex& index, bool mayBeEmpty) {
    FParser.ErrorIfNotSkipToken('(');
    if (mayBeEmpty && FParser.SkipToken(')')) return;
    do {
        // FieldsList holds its items by value, so this reference is valid only until the next
        // emplace_back() and mustn't be kept beyond the pass.
        TKarteiCreateIndexField& field = index.FieldsList.emplace_back();
        field.ExpressionTokens = ParseColumn(0);
        field.FieldName = field.ExpressionTokens->FieldName;
        field.Descending = ParseDescending();
    } while (FParser.SkipToken(','));
    FParser.ErrorIfNotSkipToken(')');
}

void TKarteiStatementParser::ParseIndexOptions(TKarteiCreateIndex& index) {
    // Leaving out COMPRESS has the same effect as COMPRESS NONE, since icNone is also the default.
    if (FParser.SkipSymbol("COMPRESS"))
        index.CompressionLevel = ParseChoice<TKarteiKeyCompression>({{"FULL", icFull},
                                                                     {"DUPBYTE", icDuplicateByte},
                                                                     {"TRAILBYTE", icTrailingByte},
                                                                     {"NONE", icNone}});
    index.NoKeyStats = FParser.SkipSymbol("NOKEYSTATS");
}

// The table's options

void TKarteiStatementParser::ParseTableOptions() {
    // Options are read in a fixed order, and those not written leave their optional unset, so an
    // absent description differs from an empty one.
    TKarteiTableOptions& options = FQuery.TableOptions;
    ParseTextIndexClause();
    if (FParser.SkipSymbol("DESCRIPTION")) options.Description = ParseString();
    if (SkipWordsIfFirstMatches("INDEX", {"PAGE", "SIZE"})) options.IndexPageSize = ParseInteger();
    if (SkipWordsIfFirstMatches("BLOB", {"BLOCK", "SIZE"})) options.BlobBlockSize = ParseInteger();
    ParseLocaleClause();
    ParseEncryptedClause();
    // Two calls accept the major and minor version in either order, or just one of them. If the
    // same one is written twice, the later number wins.
    ParseUserVersionClause();
    ParseUserVersionClause();
    if (SkipWordsIfFirstMatches("LAST", {"AUTOINC"})) options.LastAutoInc = ParseInteger();
}

void TKarteiStatementParser::ParseTextIndexClause() {
    if (!SkipWordsIfFirstMatches("TEXT", {"INDEX"})) return;
    TKarteiTableOptions& options = FQuery.TableOptions;
    // emplace() sets TextIndex before the columns are read, so even an empty column list counts as
    // a written clause.
    ParseIndexColumns(options.TextIndex.emplace(), true);
    // The three settings are expressions that are evaluated to text while parsing. They are read
    // only after TEXT INDEX (…), because the method returns early without it.
    const auto parseText = [&] { return EvaluateText(FParser.ParseExpression5(0)); };
    if (SkipWordsIfFirstMatches("STOP", {"WORDS"})) options.StopWords = SplitAtBlanks(parseText());
    if (SkipWordsIfFirstMatches("SPACE", {"CHARS"})) options.SpaceChars = parseText();
    if (SkipWordsIfFirstMatches("INCLUDE", {"CHARS"})) options.IncludeChars = parseText();
}

void TKarteiStatementParser::ParseUserVersionClause() {
    // A missing USER is normal, but once it is consumed, MAJOR or MINOR must follow.
    if (!FParser.SkipSymbol("USER")) return;
    if (SkipWordsIfFirstMatches("MAJOR", {"VERSION"}))
        FQuery.TableOptions.UserMajorVersion = ParseUInt16();
    else if (SkipWordsIfFirstMatches("MINOR", {"VERSION"}))
        FQuery.TableOptions.UserMinorVersion = ParseUInt16();
    else
        FParser.ExpectedExpressionError("MAJOR or MINOR");
}

} // namespace kartei
