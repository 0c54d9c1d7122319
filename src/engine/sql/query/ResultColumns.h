// The columns of a SELECT's result: where their values come from, their names and their types.
#pragma once

#include "engine/sql/query/QuerySources.h"

#include <string_view>
#include <vector>

namespace kartei {

struct TKarteiResultColumn {
    TKarteiResultField& Item;                  // owned by the query
    TKarteiSourceTable* SourceTable = nullptr; // for an expression, the query's first table
    // The field in the result. For a plain column, this is the source field with a new name and
    // number.
    TKarteiFieldDefinition Field;
    // Numbers of the hidden fields from which an average or deviation is computed, otherwise 0.
    int CountNum = 0;
    int SumNum = 0;

    int ResultNum() const { return Field.FieldNum; }
    bool IsAggregate() const { return Item.CalculationType != rcNone; }
    bool IsPlain() const { return !Item.IsExpression && !IsAggregate(); }
    bool CountsAll() const { return Item.CalculationType == rcCount && Item.FieldName == "*"; }
    // Returns the expression to evaluate for each row, for an aggregate its argument.
    TKarteiExprToken& Value() const {
        return IsAggregate() ? *Item.ExpressionTokens->ArgumentExpTokens[0]
                             : *Item.ExpressionTokens;
    }
};

// The visible columns in their order, then a hidden one for each aggregate inside a larger
// expression.
using TKarteiResultColumns = std::vector<TKarteiResultColumn>;

// Checks the select list, and expands "*". The tables must be open, and the SELECTs that follow
// UNION, INTERSECT or EXCEPT must be prepared.
TKarteiResultColumns VerifyResultColumns(const TKarteiQuerySources& sources);

void ReplaceAggregateByField(TKarteiExprToken& call, const TKarteiResultColumn& column);
// Returns the aggregate calls in the tree, except those inside others.
std::vector<TKarteiExprToken*> AggregateCalls(TKarteiExprToken& tree);

[[noreturn]] void RaiseTooManyColumns(const TKarteiExprVerifier& verifier,
                                      const TKarteiExprToken& firstTooMany,
                                      std::string_view kind = "", int limit = MaxFieldCount);

} // namespace kartei
