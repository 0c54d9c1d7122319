// The columns of a SELECT's result: where their values come from, their names and their types.
#pragma once

#include "engine/sql/query/QuerySources.h"

#include <string_view>
#include <vector>

namespace kartei {

struct TKarteiResultColumn {
    TKarteiResultField& Item;                  // the query's
    TKarteiSourceTable* SourceTable = nullptr; // that of an expression is the first one
    // Of the result: its number, name and type. A plain column has the rest of its source field.
    TKarteiFieldDefinition Field;
    // Hidden fields behind the columns, for averages and deviations; 0: none.
    int CountNum = 0;
    int SumNum = 0;

    int ResultNum() const { return Field.FieldNum; }
    bool IsAggregate() const { return Item.CalculationType != rcNone; }
    bool IsPlain() const { return !Item.IsExpression && !IsAggregate(); }
    bool CountsAll() const { return Item.CalculationType == rcCount && Item.FieldName == "*"; }
    // What is evaluated for each row: of an aggregate its argument.
    TKarteiExprToken& Value() const {
        return IsAggregate() ? *Item.ExpressionTokens->ArgumentExpTokens[0]
                             : *Item.ExpressionTokens;
    }
};

// The visible columns in their order, then one for each aggregate inside of a larger expression.
using TKarteiResultColumns = std::vector<TKarteiResultColumn>;

// Checks the select list against the open tables and against the prepared queries behind UNION and
// the like. The query's items become one for each column.
TKarteiResultColumns VerifyResultColumns(const TKarteiQuerySources& sources);

// The aggregate call becomes a reference to the column that computes it.
void ReplaceAggregateByField(TKarteiExprToken& call, const TKarteiResultColumn& column);
// All in the tree that stand in no other one.
std::vector<TKarteiExprToken*> AggregateCalls(TKarteiExprToken& tree);

[[noreturn]] void RaiseTooManyColumns(const TKarteiExprVerifier& verifier,
                                      const TKarteiExprToken& firstTooMany,
                                      std::string_view kind = "", int limit = MaxFieldCount);

} // namespace kartei
