/*
 * Turns the select list into the columns of the result, each with a unique name, a type and a
 * source table. TSelectList does this in a fixed sequence: it expands stars, verifies each item
 * and builds its column, checks the grouping, replaces aggregates inside expressions by fields,
 * and last widens the fields for merged queries. It changes the query's own items and tokens on
 * the way, and needs the source tables to be open. The aggregate helpers at the top also serve the
 * HAVING clause.
 */
#include "engine/sql/query/ResultColumns.h"

#include "engine/expression/ExprTree.h"
#include "engine/expression/ExprVerifier.h"
#include "engine/sql/query/ColumnValues.h"
#include "engine/support/FieldValues.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>
#include <set>
#include <utility>

namespace kartei {

void RaiseTooManyColumns(const TKarteiExprVerifier& verifier, const TKarteiExprToken& firstTooMany,
                         std::string_view kind, int limit) {
    // The select list passes no kind, which gives "Maximum number of columns"; a clause gives
    // "Maximum number of GROUP BY columns".
    verifier.GeneralError(firstTooMany, "Maximum number of " + std::string(kind) +
                                            (kind.empty() ? "" : " ") + "columns (" +
                                            std::to_string(limit) + ") exceeded");
}

std::vector<TKarteiExprToken*> AggregateCalls(TKarteiExprToken& tree) {
    // The search stops at an aggregate, so its arguments aren't searched. SUM(A) + COUNT(B) * 2
    // gives the SUM and the COUNT token, in this order. The pointers lead into the tree and are
    // valid only as long as it lives.
    if (IsAggregateOperator(tree.TokenOperator)) return {&tree};
    std::vector<TKarteiExprToken*> calls;
    const auto collect = [&](const TKarteiExprTokenPtr& operand) {
        if (operand) std::ranges::copy(AggregateCalls(*operand), std::back_inserter(calls));
    };
    collect(tree.LeftExpToken);
    collect(tree.RightExpToken);
    std::ranges::for_each(tree.ArgumentExpTokens, collect);
    return calls;
}

void ReplaceAggregateByField(TKarteiExprToken& call, const TKarteiResultColumn& column) {
    // The text must be built first, while the operator and the arguments are still there.
    call.TokenLiteral = ExprTokensToText(&call);
    call.TokenType = etFIELD;
    call.TokenOperator = eoNOTDEFINED;
    call.ArgumentExpTokens.clear();
    call.DataSource = nullptr;
    call.FieldName = column.Field.FieldName.Str();
    // A number other than 0 also tells the HAVING check that this token needs no lookup by name.
    call.FieldNumber = column.Field.FieldNum;
    CopyFieldType(call, column.Field);
}

namespace {

// Names

std::string StrRightChars(const std::string& text, std::size_t count) {
    // Without the minimum, the unsigned subtraction would wrap around for a text shorter than
    // count.
    return text.substr(text.size() - std::min(count, text.size()));
}

std::string DerivedName(const TKarteiResultField& item) {
    static const struct {
        TKarteiResultCalculation Calculation;
        const char *BeforeField, *OfExpression;
    } names[] = {
        {rcNone, "", "Expression"},
        {rcSum, "Sum Of ", "Sum Of Expr"},
        {rcRunSum, "Running Sum Of ", "Running Sum Of Expr"},
        {rcMin, "Min Of ", "Min Of Expr"},
        {rcMax, "Max Of ", "Max Of Expr"},
        {rcAvg, "Average Of ", "Average Of Expr"},
        {rcStdDev, "StdDev Of ", "StdDev Of Expr"},
        {rcCount, "Count Of ", "Count Of Expr"},
        {rcList, "List Of ", "List of Expr"},
    };
    // The result isn't checked, so each calculation that can occur needs an entry in the table.
    const auto* name = std::ranges::find_if(
        names, [&](const auto& entry) { return entry.Calculation == item.CalculationType; });
    if (item.IsExpression) return name->OfExpression;
    return (name->BeforeField + item.FieldName).substr(0, MaxNameLength);
}

class TResultNames {
public:
    std::string BuildResultName(const TKarteiResultField& item) {
        const std::string base(TrimText(item.ResultName.empty()
                                            ? DerivedName(item)
                                            : StrRightChars(item.ResultName, MaxNameLength)));
        std::string name = base;
        // Three unnamed expressions become Expression, Expression_1 and Expression_2. Long names
        // are cut at the left, because cutting off the number would give the same taken name again
        // and the loop would not end.
        for (int number = 1; !FTaken.insert(name).second; number++)
            name = StrRightChars(base + "_" + std::to_string(number), MaxNameLength);
        return name;
    }

private:
    // Makes two names count as equal when CompareNames says so, even if their bytes differ.
    struct TLess {
        bool operator()(const std::string& a, const std::string& b) const {
            return CompareNames(a, b) < 0;
        }
    };
    // The names of the internal record fields are taken from the start, so a column called like
    // one of them gets a number.
    std::set<std::string, TLess> FTaken{RecordIDFieldName, RecordHashFieldName};
};

// Types

TKarteiFieldDefinition FieldForValue(const TKarteiExprToken& value) {
    TKarteiFieldDefinition field;
    field.DataType = value.DataType;
    // A computed value doesn't generate numbers, even if it comes from an auto-increment field.
    field.SubType = value.SubType == subAutoInc ? +subNone : value.SubType;
    field.Decimals = value.DataType == dtBcd ? value.DataDecimals : 0;
    const bool isText = value.DataType == dtString;
    if (isText || value.DataType == dtBytes || value.DataType == dtVarBytes) {
        // The size of a text is one byte more than its length. A size of 11 gives length 10, or 5
        // for wide characters; an odd number of bytes is rounded up.
        const int bytes = value.DataSize() - isText;
        // A size that is missing or too large gives the longest field allowed.
        const int length = bytes < 1 || bytes > MaxStringLength ? MaxStringLength : bytes;
        field.Length =
            static_cast<std::uint16_t>(value.SubType == subWideChar ? (length + 1) / 2 : length);
    }
    return field;
}

// Checking the select list

class TSelectList {
public:
    explicit TSelectList(const TKarteiQuerySources& sources)
        : FSources(sources), FQuery(sources.Query), FVerifier(sources.PrepareVerifier()) {}

    TKarteiResultColumns BuildAndCheckColumns();

private:
    void ExpandAllColumns();
    void ExpandAllColumns(const TKarteiResultField& star);
    void AddItem(std::unique_ptr<TKarteiResultField> item);
    void AddColumn(TKarteiResultField& item);
    void CheckValue(const TKarteiResultColumn& column) const;
    void ReplaceAggregatesByFields() const;
    void CheckForMissingGroupBy() const;
    void CheckAndFitToMergeQuery(const TKarteiQueryManager& other);
    void CheckColumnCount(const TKarteiQueryManager& other) const;

    const TKarteiQuerySources& FSources;
    TKarteiQueryManager& FQuery;
    TKarteiExprVerifier& FVerifier;
    TResultNames FNames;
    TKarteiResultColumns FColumns;
};

TKarteiResultColumns TSelectList::BuildAndCheckColumns() {
    ExpandAllColumns();
    for (const auto& item : FQuery.ResultFields) AddColumn(*item);
    // Must run before the aggregates are replaced. Afterwards SUM(A) + 1 would contain an ordinary
    // field and seem to need a GROUP BY.
    CheckForMissingGroupBy();
    ReplaceAggregatesByFields();
    if (FQuery.SubSelectType == stSubSelect && FColumns.size() > 1)
        FVerifier.GeneralError(*FColumns[1].Item.ExpressionTokens,
                               "The number of columns in an IN sub-query cannot be more than 1");
    for (const auto& other : FQuery.MergeQueries) CheckAndFitToMergeQuery(*other);
    return std::move(FColumns);
}

void TSelectList::ExpandAllColumns() {
    // The list is emptied first, because AddItem appends to it again while the old items are being
    // read.
    for (auto& item : std::exchange(FQuery.ResultFields, {})) {
        // The star in COUNT(*) has a calculation and is kept as one item.
        if (item->FieldName == "*" && item->CalculationType == rcNone)
            ExpandAllColumns(*item);
        else
            AddItem(std::move(item));
    }
    // Hidden items go last. Visible columns thus keep the numbers that the user sees, and loops
    // over them can stop at the first hidden one.
    for (auto& item : std::exchange(FQuery.HiddenResultFields, {})) AddItem(std::move(item));
}

void TSelectList::ExpandAllColumns(const TKarteiResultField& star) {
    // A star can stand for several columns, so it can't be given a name.
    if (!star.AutoResultName)
        FVerifier.GeneralError(*star.ResultExpressionTokens,
                               "Invalid use of column correlation name " + star.ResultName);
    // Catches an alias that no table has, for which the loop below would silently add nothing.
    if (!FSources.FindSourceField(star.AliasName, "*"))
        FVerifier.ExpectedTokenTypesError(*star.ExpressionTokens, {etFIELD});
    for (const auto& table : FQuery.SourceTables) {
        if (!star.AliasName.empty() && !SameName(star.AliasName, table->AliasName)) continue;
        for (TKarteiExprTokenPtr& column : AllColumnsOf(*table, *star.ExpressionTokens)) {
            auto item = std::make_unique<TKarteiResultField>();
            // The names must be copied before the token is moved away below.
            item->CopyNames(*column);
            item->ExpressionLiteral = item->FieldName;
            item->ExpressionTokens = std::move(column);
            AddItem(std::move(item));
        }
    }
}

void TSelectList::AddItem(std::unique_ptr<TKarteiResultField> item) {
    // Counts the columns from stars and the hidden items too, since they all pass through here.
    if (FQuery.ResultFields.size() == MaxFieldCount)
        RaiseTooManyColumns(FVerifier, *item->ExpressionTokens);
    FQuery.ResultFields.push_back(std::move(item));
}

void TSelectList::AddColumn(TKarteiResultField& item) {
    // The type and the field number used below are known only after this.
    FVerifier.VerifyExpression(item.ExpressionTokens, false, true, false);
    // An expression needs no particular table, so "*" gives it the first one that its alias, if
    // any, allows.
    TKarteiResultColumn column{
        item, FSources.FindSourceField(item.AliasName, item.IsExpression ? "*" : item.FieldName)};
    if (!column.SourceTable) FVerifier.ExpectedTokenTypesError(column.Value(), {etFIELD});
    CheckValue(column);
    item.AliasName = column.SourceTable->AliasName;
    item.FieldNum = item.IsExpression ? 0 : column.Value().FieldNumber;

    TKarteiFieldDefinition& field = column.Field;
    // A plain column keeps the whole definition of its source field. Anything else has only the
    // type of its value to go by.
    field = column.IsPlain()
                ? column.SourceTable->Cursor().GetPhysicalFieldDefinition(item.FieldNum)
                : FieldForValue(*item.ExpressionTokens);
    // Replaces the number from the source table. Column n is always at FColumns[n - 1], which the
    // clauses rely on.
    field.FieldNum = static_cast<std::uint16_t>(FColumns.size() + 1);
    field.FieldName = FNames.BuildResultName(item);
    field.Hidden = item.IsHidden;
    ComputeDataSize(field);
    ComputeDataDecimals(field);
    FColumns.push_back(column);
}

void TSelectList::CheckValue(const TKarteiResultColumn& column) const {
    const TKarteiExprToken& value = column.Value();
    // COUNT(*) has no value to take a type from, so it is exempt.
    if (value.DataType == dtUnknown && !column.CountsAll())
        FVerifier.GeneralError(value, "Invalid column expression");
    const bool isBytes = value.DataType == dtBytes || value.DataType == dtVarBytes;
    // FieldForValue would limit such a value to MaxStringLength, so it is refused here and not
    // shortened.
    if (isBytes && value.DataSize() > MaxStringLength)
        FVerifier.GeneralError(value, "Maximum field size (" + std::to_string(MaxStringLength) +
                                          ") exceeded for column expression " +
                                          column.Item.ExpressionLiteral);
}

void TSelectList::CheckForMissingGroupBy() const {
    const auto aggregate = std::ranges::find_if(FColumns, &TKarteiResultColumn::IsAggregate);
    const bool hasOtherColumns = std::ranges::any_of(FColumns, [](const auto& column) {
        return ExprHasNonAggregateField(*column.Item.ExpressionTokens);
    });
    // SELECT City, SUM(Price) needs a GROUP BY, but SELECT SUM(Price), 5 doesn't, because 5
    // contains no field. Whether City is among the grouped columns isn't checked here.
    if (aggregate != FColumns.end() && hasOtherColumns && FQuery.GroupByFields.empty())
        FVerifier.GeneralError(
            *aggregate->Item.ExpressionTokens,
            "Invalid use of aggregate function(s), the necessary GROUP BY clause is missing");
}

void TSelectList::ReplaceAggregatesByFields() const {
    for (const TKarteiResultColumn& column : FColumns) {
        if (!column.Item.IsAggregateExpression) continue;
        for (TKarteiExprToken* call : AggregateCalls(*column.Item.ExpressionTokens)) {
            // In such a call, DataSource points not to a table but to the result item that
            // computes the aggregate. The search is by address and must succeed, so all columns
            // have to be in FColumns before.
            ReplaceAggregateByField(*call, *std::ranges::find_if(FColumns, [&](const auto& hidden) {
                return &hidden.Item == call->DataSource;
            }));
        }
    }
}

std::size_t VisibleColumnCount(const TKarteiQueryManager& query) {
    return static_cast<std::size_t>(
        std::ranges::count(query.ResultFields, false, &TKarteiResultField::IsHidden));
}

void TSelectList::CheckColumnCount(const TKarteiQueryManager& other) const {
    const std::size_t count = VisibleColumnCount(FQuery), otherCount = VisibleColumnCount(other);
    if (count == otherCount) return;
    // Points at the first surplus column, or at the last one if there are too few. With 2 columns
    // here and 4 there it is the third; with 4 here and 2 there it is the second.
    FVerifier.GeneralError(*other.ResultFields[std::min(count, otherCount - 1)]->ExpressionTokens,
                           "The number of columns in queries involved in a UNION, INTERSECT, or "
                           "EXCEPT operation must match");
}

// Checks a SELECT that follows UNION, INTERSECT or EXCEPT. Enlarges the fields in FColumns for its
// values.
void TSelectList::CheckAndFitToMergeQuery(const TKarteiQueryManager& other) {
    // Must come first, because the loop uses the column numbers of this query to index the other
    // one's list.
    CheckColumnCount(other);
    const TKarteiMergeType type = other.MergeType;
    for (TKarteiResultColumn& column : FColumns) {
        if (column.Item.IsHidden) break;
        TKarteiExprToken& ownValue = *column.Item.ExpressionTokens;
        const TKarteiExprToken& addedValue =
            *other.ResultFields[column.ResultNum() - 1]->ExpressionTokens;
        if (ownValue.DataType == dtBlob &&
            (type == mtUnion || type == mtIntersect || type == mtExcept))
            FVerifier.GeneralError(ownValue,
                                   "You cannot perform a UNION, INTERSECT, or EXCEPT operation "
                                   "without the ALL clause on queries containing BLOB columns");
        FVerifier.CheckArgumentTypes(ownValue, addedValue, true, false);
        // If one side is a BLOB, the other must be one too.
        if (ownValue.DataType == dtBlob || addedValue.DataType == dtBlob) {
            FVerifier.CheckFamily(ownValue, tfBlob, true);
            FVerifier.CheckFamily(addedValue, tfBlob, true);
        }

        TKarteiFieldDefinition& field = column.Field;
        // The other query must already have its result cursor, as the sizes are read from there.
        const TKarteiFieldDefinition& addedField =
            other.ResultCursor->GetFieldDefinition(column.ResultNum());
        // With different types the sizes can't be compared, so the field stays as it is. With
        // equal types, lengths 10 and 25 give 25, and further merged queries can only raise it.
        if (field.DataType != addedField.DataType) continue;
        field.Length = static_cast<std::uint16_t>(std::max(+field.Length, +addedField.Length));
        field.Decimals = std::max(field.Decimals, addedField.Decimals);
    }
}

} // namespace

TKarteiResultColumns VerifyResultColumns(const TKarteiQuerySources& sources) {
    return TSelectList(sources).BuildAndCheckColumns();
}

} // namespace kartei
