/*
 * Turns a parsed statement into one line of words that tests can compare. DumpStatement passes a
 * TWords through several functions, which append their parts in a fixed order, and parts with
 * their default value are left out. Lists go through TWords::List, which calls the Dump overload
 * for the type of the items. Queries inside a query are such items as well, so their Dump leads
 * back to DumpStatement. Several tables of words are indexed by values of the engine's
 * enumerations and must keep their order.
 */
#include "StatementDump.h"

#include "engine/expression/ExprTree.h"
#include "engine/support/FieldValues.h"

namespace kartei {

namespace {

// Joins words such as "table=t" with blanks. Leaves out a word whose value is empty or the default.
class TWords {
public:
    std::string Text;

    // Returns the object itself, so that calls can be chained. The caller builds the word before
    // isThere is looked at, so building it must be possible in both cases.
    TWords& Word(const std::string& word, bool isThere = true) {
        if (isThere && !word.empty()) Text += (Text.empty() ? "" : " ") + word;
        return *this;
    }
    TWords& Value(const std::string& name, const std::string& value) {
        return Word(name + "=" + value, !value.empty());
    }
    // The usual value is passed in because zero is not the default everywhere: for TopRows it is
    // -1, so a limit of 0 still appears as "top=0".
    TWords& Value(const std::string& name, int value, int usual) {
        return Word(name + "=" + std::to_string(value), value != usual);
    }
    // A null tree means that the clause is missing. Otherwise the expression is written back as
    // text, as in "where[...]".
    TWords& Value(const std::string& name, const TKarteiExprTokenPtr& tree) {
        return tree ? Word(name + "[" + ExprTokensToText(tree.get()) + "]") : *this;
    }
    template <class T>
    TWords& Value(const std::string& name, const std::optional<T>& value) {
        // Here being set is what counts, not the content: an empty text that was given appears as
        // default='', unlike in the overload for plain strings.
        if (!value) return *this;
        // The choice has to be made at compile time, since std::to_string does not accept a string
        // and the other branch would not compile.
        if constexpr (std::is_same_v<T, std::string>)
            return Word(name + "='" + *value + "'");
        else
            return Word(name + "=" + std::to_string(*value));
    }
    // Defined further down, because it needs the Dump overloads, and these need TWords.
    template <class TItems>
    TWords& List(const std::string& name, const TItems& items);
};

// Indexed by the action of a column or an index. The empty first entry makes Word leave it out.
const char* const Actions[] = {"", "redefine", "drop"};

// A column given by its position has a number other than zero and appears as "#2"; otherwise the
// name follows its alias, as in "t.Name".
std::string Column(const TKarteiColumnItem& item) {
    if (item.FieldNum) return "#" + std::to_string(item.FieldNum);
    return (item.AliasName.empty() ? "" : item.AliasName + ".") + item.FieldName;
}

std::string Dump(const std::string& text) {
    return text;
}

std::string Dump(const TKarteiColumnItem& item) {
    return Column(item);
}

std::string Dump(const TKarteiOrderByField& item) {
    return TWords().Word(Column(item)).Word("desc", item.Descending).Text;
}

std::string Dump(const TKarteiUpdateValue& item) {
    return item.ExpressionLiteral;
}

std::string Dump(const TKarteiResultField& item) {
    // Indexed by CalculationType; zero stands for a field without a calculation.
    static const char* const calculations[] = {"",    "sum",    "runsum",    "min",   "max",
                                               "avg", "stddev", "stddevsum", "count", "list"};
    // A sum over the second column with a name of its own gives "sum #2 as Total". Names that the
    // engine made up itself are left out, and expressions stand in brackets to tell them from
    // columns.
    return TWords()
        .Word(calculations[item.CalculationType])
        .Word(item.IsExpression ? "[" + item.ExpressionLiteral + "]" : Column(item))
        .Word("aggregated", item.IsAggregateExpression)
        .Value("separator", item.ListSeparator)
        .Word("as " + item.ResultName, !item.AutoResultName)
        .Text;
}

std::string Dump(const TKarteiSourceTable& table) {
    const std::string& directory = table.Location.Directory;
    // The folder is mentioned when it differs from that of the query's database. An empty
    // directory means memory, so a table there appears as "t in memory", unless the query itself
    // runs in the in-memory database.
    const bool isElsewhere = directory != table.QueryManager.Database().Directory();
    return TWords()
        .Word(table.TableName())
        .Word("in " + (directory.empty() ? "memory" : directory), isElsewhere)
        .Word("as " + table.AliasName, table.AliasName != table.TableName())
        .Word("exclusive", table.Exclusive)
        .Text;
}

std::string Dump(const TKarteiJoinExpression& join) {
    // Indexed by JoinType. The target table is given as its number in the output order, not by
    // name, so the dump also shows how the tables were arranged.
    static const char* const types[] = {"none", "inner", "left", "right", "full"};
    return TWords()
        .Word(types[join.JoinType])
        .Word(std::to_string(join.TargetTable->OutputOrder))
        .Value("on", join.JoinTokens)
        .Text;
}

std::string Dump(const TKarteiCreateField& field) {
    // FieldTypeText expects the stored size, which for strings is one byte more than their length.
    // VARCHAR(10) has the length 10 and passes 11; other types pass their length unchanged.
    const int size = field.Length + (field.DataType == dtString);
    return TWords()
        .Word(Actions[field.Action])
        .Word("ifexists", field.OnlyIfExists)
        .Word("ifnotexists", field.OnlyIfNotExists)
        .Word(field.FieldName)
        .Value("new", field.NewFieldName)
        .Word(FieldTypeText(field.DataType, field.SubType, size, field.Decimals))
        .Value("at", field.AtPos, 0)
        .Value("description", field.Description)
        .Value("required", field.Required)
        .Value("default", field.DefaultValue)
        .Value("min", field.MinimumValue)
        .Value("max", field.MaximumValue)
        .Value("case", field.CharCase)
        .Value("compress", field.Compression)
        .Text;
}

std::string Dump(const TKarteiCreateIndexField& field) {
    return TWords().Word(field.FieldName).Word("desc", field.Descending).Text;
}

// An index without a name is shown as "primary".
std::string Dump(const TKarteiCreateIndex& index) {
    return TWords()
        .Word(Actions[index.Action])
        .Word(index.IndexName.empty() ? "primary" : index.IndexName)
        .List("on", index.FieldsList)
        .Word("unique", index.Unique)
        .Word("nocase", index.CaseInsensitive)
        .Value("compress", index.CompressionLevel, icNone)
        .Word("nostats", index.NoKeyStats)
        .Text;
}

std::string Dump(const TKarteiQueryManager& query) {
    return DumpStatement(query);
}

// Lists often hold their items through pointers. This overload passes on the item itself, so a
// list must not contain null.
template <class TItem>
std::string Dump(const std::unique_ptr<TItem>& item) {
    return Dump(*item);
}

// Must stay below the Dump overloads. They are in an unnamed namespace, where the lookup by
// argument type does not find them, so a template sees just those declared before it.
template <class TItems>
TWords& TWords::List(const std::string& name, const TItems& items) {
    std::string list;
    for (const auto& item : items) list += (list.empty() ? "" : ", ") + Dump(item);
    // An empty list disappears together with its name.
    return Word(name + "(" + list + ")", !items.empty());
}

// These parts are written for statements of every kind, not just for SELECT. A statement without a
// query leaves them at their defaults, and they vanish.
void AddQuery(TWords& words, const TKarteiQueryManager& query) {
    words.Word("identity", query.IdentityOnly)
        .Word("distinct", query.DistinctResult)
        .Word("all", query.SelectAllColumns)
        .List("fields", query.ResultFields)
        .List("hidden", query.HiddenResultFields)
        .List("tables", query.SourceTables)
        .Word("joined", query.JoinedResult)
        .List("joins", query.JoinExpressions)
        .List("set", query.UpdateFields)
        .List("values", query.UpdateValues)
        .Value("where", query.WhereExpressionTokens)
        .List("group", query.GroupByFields)
        .Value("having", query.HavingExpressionTokens)
        .List(query.AutoOrderedResult ? "autoorder" : "order", query.OrderByFields)
        .Word("nocase", query.OrderByCaseInsensitive)
        .Value("top", query.TopRows, -1)
        .Value("interval", query.CommitInterval)
        .Word("flush", query.CommitFlush)
        .Word("nojoinoptimize", query.NoJoinOptimizations)
        .Word("costs", query.JoinOptimizeCosts)
        .Word("nowherejoins", query.NoWhereJoins)
        .List("sub", query.SubQueries)
        .List("merge", query.MergeQueries);
}

void AddTableOptions(TWords& words, const TKarteiTableOptions& options) {
    // The word "text" appears as soon as there is a text index definition, and "stop" as soon as
    // there is a list of stop words. An empty list is thus still different from none.
    if (options.TextIndex) words.Word("text").List("on", options.TextIndex->FieldsList);
    if (options.StopWords) words.Word("stop").List("words", *options.StopWords);
    words.Value("space", options.SpaceChars)
        .Value("include", options.IncludeChars)
        .Value("description", options.Description)
        .Value("page", options.IndexPageSize)
        .Value("block", options.BlobBlockSize)
        .Value("locale", options.LocaleID)
        .Value("password", options.EncryptionPassword)
        .Value("major", options.UserMajorVersion)
        .Value("minor", options.UserMinorVersion)
        .Value("autoinc", options.LastAutoInc);
}

// The format is written even if it is the default. With ';' as delimiter and ',' as decimal
// separator it reads for example "format[;|,|dd.mm.yyyy|hh:nn:ss]".
void AddTransfer(TWords& words, const TKarteiQueryManager& query) {
    const TKarteiTextFormat& format = query.TextFormat;
    words.Word("exclusive", query.ResultExclusive)
        .Value("file", query.ResultFile)
        .Word("headers", format.Headers)
        .List("columns", query.Fields)
        .Word("format[" + std::string{format.Delimiter, '|', format.DecSeparator, '|'} +
              format.DateFormat + "|" + format.TimeFormat + "]");
}

} // namespace

std::string DumpStatement(const TKarteiQueryManager& query) {
    // Indexed by QueryType: EMPTY, for example, has the value 7.
    static const char* const kinds[] = {
        "",      "SELECT",   "INSERT",      "UPDATE",    "DELETE", "CREATE",   "ALTER",
        "EMPTY", "OPTIMIZE", "EXPORT",      "IMPORT",    "VERIFY", "REPAIR",   "UPGRADE",
        "DROP",  "RENAME",   "CREATEINDEX", "DROPINDEX", "START",  "ROLLBACK", "COMMIT"};
    TWords words;
    // A query that belongs to another one first tells how it is attached, so a subquery begins
    // with "IN SELECT".
    words.Word(MergeTypeToStr(query.MergeType))
        .Word("IN", query.SubSelectType == stSubSelect)
        .Word("INSERTED", query.SubSelectType == stInsertSelect)
        .Word(kinds[query.QueryType])
        .Word("ifexists", query.OnlyIfExists)
        .Word("ifnotexists", query.OnlyIfNotExists)
        .Value("table", query.ResultTableName)
        .Value("to", query.NewResultTableName)
        .Value("index", query.ResultIndexName)
        .List("columns", query.CreateFields)
        .List("indexes", query.CreateIndexes)
        .List("with", query.TransactionTables);
    AddQuery(words, query);
    AddTableOptions(words, query.TableOptions);
    // Asks for the file first, because AddTransfer always writes a format, which would otherwise
    // end up in the dump of each statement.
    if (!query.ResultFile.empty()) AddTransfer(words, query);
    return words.Word("nobackup", query.NoBackups).Word("rebuild", query.ForceIndexRebuild).Text;
}

} // namespace kartei
